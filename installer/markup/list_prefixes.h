#pragma once

#include "installer/markup/markup_translator.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

// What stands before the items of lists in lists: "- ", "2. ", "b. " or "IV. ".
class ListPrefixes
{
  public:
    void open(ZGMTranslator::ListKind kind, int first = 1) { open("-1a"[kind], first, false); }
    // The style is '-' or what HTML calls it: '1', 'a', 'A', 'i' or 'I'.
    void open(char style, int first, bool jumps)
    {
        const bool isUsual = style == '-' || (style == '1' && first == 1 && !jumps);
        lists_.push_back({style, first, !isUsual, {}});
    }
    void close() { lists_.pop_back(); }
    int depth() const { return static_cast<int>(lists_.size()); }
    bool isUnusual() const { return lists_.back().isUnusual; } // windows only count 1., 2., 3.
    const std::string& current() const { return lists_.back().prefix; }

    void jumpTo(int item) { lists_.back().next = item; }
    const std::string& next()
    {
        List& list = lists_.back();
        return list.prefix = list.style == '-' ? "- " : numberOf(list.next++, list.style) + ". ";
    }

  private:
    struct List {
        char style;
        int next;
        bool isUnusual;
        std::string prefix;
    };

    static std::string numberOf(int item, char style)
    {
        const bool isRoman = style == 'i' || style == 'I';
        if (style == '1' || item < 1 || (isRoman && item > 3999)) return std::to_string(item);
        std::string text = isRoman ? roman(item) : letters(item);
        if (style == 'A' || style == 'I')
            for (char& letter : text)
                letter = static_cast<char>(letter - 'a' + 'A');
        return text;
    }

    static std::string roman(int item)
    {
        constexpr std::pair<int, const char*> digits[] = {
            {1000, "m"}, {900, "cm"}, {500, "d"}, {400, "cd"}, {100, "c"}, {90, "xc"}, {50, "l"},
            {40, "xl"},  {10, "x"},   {9, "ix"},  {5, "v"},    {4, "iv"},  {1, "i"}};
        std::string text;
        for (const auto& [value, digit] : digits)
            for (; item >= value; item -= value)
                text += digit;
        return text;
    }

    // After "z" comes "aa".
    static std::string letters(int item)
    {
        std::string text;
        for (; item > 0; item = (item - 1) / 26)
            text += static_cast<char>('a' + (item - 1) % 26);
        std::ranges::reverse(text);
        return text;
    }

    std::vector<List> lists_;
};
