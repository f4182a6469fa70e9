#pragma once

#include "utility/grow_array.h"

#include <array>

// The kinds of lines in an action log, from which a product is uninstalled.
enum class ActionKind { modifyFile, dir, file, env, ini, shortcut, firewall, var, regKey, regVal };
constexpr int actionKindCount = 10;

// An action log that was read: whole lines in their order, by kind.
struct ParsedActionLog {
    TUtils::CharStringArray& operator[](ActionKind kind) { return lines[static_cast<std::size_t>(kind)]; }
    const TUtils::CharStringArray& operator[](ActionKind kind) const
    {
        return lines[static_cast<std::size_t>(kind)];
    }

    TUtils::CharString descriptionPath; // the product description kept for uninstalling
    TUtils::CharString backupPath;
    std::array<TUtils::CharStringArray, actionKindCount> lines;
    int lineCount = 0;
};
