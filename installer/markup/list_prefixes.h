#pragma once

#include "installer/markup/markup_translator.h"

#include <algorithm>
#include <string>
#include <vector>

// What stands before the items of lists in lists: "- ", "2. " or "b. ".
class ListPrefixes
{
  public:
    void open(ZGMTranslator::ListKind kind, int first = 1)
    {
        lists_.push_back({kind, first - 1, first != 1, {}});
    }
    void close() { lists_.pop_back(); }
    int depth() const { return static_cast<int>(lists_.size()); }
    // Windows only count from 1.
    bool isUnusual() const { return lists_.back().kind == ZGMTranslator::letterList || lists_.back().goesOn; }
    const std::string& current() const { return lists_.back().prefix; }

    const std::string& next()
    {
        List& list = lists_.back();
        const int item = ++list.count;
        if (list.kind == ZGMTranslator::bulletList)
            list.prefix = "- ";
        else if (list.kind == ZGMTranslator::numberedList)
            list.prefix = std::to_string(item) + ". ";
        else
            list.prefix = letters(item) + ". ";
        return list.prefix;
    }

  private:
    struct List {
        ZGMTranslator::ListKind kind;
        int count;
        bool goesOn; // where an earlier list has ended
        std::string prefix;
    };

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
