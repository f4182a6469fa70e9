/*
 * Edits C texts in place and builds new ones by replacing or cutting out parts. The editing
 * functions only ever shorten, so they need no buffer size; they move the kept characters to the
 * front, end them with a NUL and return how many went. Character sets are indexed by unsigned
 * value, since a plain char may be negative.
 */
#include "utility/edit_text.h"

#include "utility/string_builder.h"
#include "utility/text_buffer.h"

#include <algorithm>
#include <cstring>
#include <optional>

namespace TUtils {

namespace {

bool holds(const CharSet& set, char c)
{
    return set[static_cast<unsigned char>(c)];
}

// Moves what squeezeChars keeps to the front of the range, in walking order, and returns its end.
template <class Iterator>
Iterator squeeze(Iterator begin, Iterator end, char c, const CharSet& set)
{
    // Captured by reference, since remove_if may copy the predicate and the state has to outlive
    // the copies. A dropped character doesn't change it, so a whole run goes.
    std::optional<char> last; // the kept character behind which others are dropped
    return std::remove_if(begin, end, [&](char next) {
        if (last && (holds(set, next) || (c == '\0' && next == *last))) return true;
        // With a backslash for c, "a\\\b" keeps the first backslash and drops two; then b is kept
        // and clears this, so what follows b stays.
        last = c == '\0' || next == c ? std::optional(next) : std::nullopt;
        return false;
    });
}

std::optional<std::string_view> between(const char* text, char start, char end)
{
    if (!text) return std::nullopt;
    const std::string_view whole = text;
    const std::size_t first = whole.find(start);
    // With the same mark for start and end, a single one in the text puts begin behind stop, which
    // gives no result.
    const std::size_t begin = first == whole.npos ? 0 : first + 1;
    // A missing end gives npos, which is cut to the text's length.
    const std::size_t stop = std::min(whole.rfind(end), whole.size());
    if (stop < begin) return std::nullopt;
    return whole.substr(begin, stop - begin);
}

} // namespace

int trim(char* text)
{
    return trimSet(text, whitespaceCharset());
}

int trimSet(char* text, const CharSet& set)
{
    if (!text) return 0;
    const std::size_t length = std::strlen(text);
    std::size_t end = length;
    while (end > 0 && holds(set, text[end - 1]))
        --end;
    std::size_t begin = 0;
    // Stops at the trimmed end, so a text made up of the set alone becomes empty and nothing is
    // counted twice.
    while (begin < end && holds(set, text[begin]))
        ++begin;
    std::memmove(text, text + begin, end - begin);
    text[end - begin] = '\0';
    return static_cast<int>(length - (end - begin));
}

int squeezeChars(char* text, char c, const CharSet* set, bool backward)
{
    if (!text || !*text) return -1;
    CharSet dropped = set ? *set : CharSet();
    if (!set && c) dropped.set(static_cast<unsigned char>(c));
    char* end = text + std::strlen(text);
    char* kept = end;
    if (backward) {
        // Walking from the end gathers the kept characters at the back of the text; base() is
        // where they begin, and they are then copied to the front.
        char* begin = squeeze(std::reverse_iterator(end), std::reverse_iterator(text), c, dropped).base();
        kept = std::copy(begin, end, text);
    } else {
        kept = squeeze(text, end, c, dropped);
    }
    *kept = '\0';
    return static_cast<int>(end - kept);
}

int unescape(char* text, char escape, const char* escapable)
{
    if (!text || !escapable) return -1;
    const CharSet set = charsOf(escapable);
    int removed = 0;
    char* out = text;
    while (*text) {
        // The character behind a dropped escape is copied below without a test, so of two escapes
        // the second can't escape anything itself.
        if (*text == escape && holds(set, text[1])) {
            ++text;
            ++removed;
        }
        *out++ = *text++;
    }
    *out = '\0';
    return removed;
}

CharString replaceAll(const char* text, const StringPairArray& replacements)
{
    if (!text) return {};
    std::string result;
    for (std::string_view rest = text; !rest.empty();) {
        const auto* pair = std::find_if(replacements.begin(), replacements.end(), [&](const StringPair& one) {
            // An empty text to find would fit everywhere and take nothing away, and the loop would
            // never end.
            return !one.first.empty() && rest.starts_with(one.first.view());
        });
        const bool found = pair != replacements.end();
        result += found ? pair->second.view() : rest.substr(0, 1);
        rest.remove_prefix(found ? pair->first.view().size() : 1);
    }
    return result;
}

bool substringBetweenToBuffer(const char* text, char start, char end, char* buffer, int size)
{
    if (!buffer || size <= 0) return false;
    const auto found = between(text, start, end);
    *buffer = '\0';
    // The piece has no NUL of its own, so the size is limited to its length plus one: "value"
    // gives 6, and a buffer of 4 gets "val".
    if (found) copyStringN(buffer, found->data(), std::min(size, static_cast<int>(found->size()) + 1));
    return found.has_value();
}

} // namespace TUtils
