#include "utility/ascii.h"
#include "utility/file_stream.h"
#include "utility/xml.h"
#include "utility/xml_entities.h"

#include <algorithm>
#include <array>
#include <memory>
#include <new>

using TUtils::ErrorCode;
using TUtils::trimmed;

namespace {

constexpr std::string_view blanks = "\t\n\r ";
constexpr std::string_view never_in_names = "!\"#$%&'()*+,/;<=>?@[\\]^`{|}~";
constexpr std::string_view never_first_in_names = "-.0123456789";

bool is_name(std::string_view text)
{
    return text.find_first_of(never_in_names) == text.npos &&
           (text.empty() || never_first_in_names.find(text[0]) == text.npos);
}

std::string decoded(std::string_view text)
{
    std::string result;
    for (;;) {
        const std::size_t ampersand = text.find('&');
        result += text.substr(0, ampersand);
        if (ampersand == text.npos) return result;
        text.remove_prefix(ampersand);
        const auto* entity = std::find_if(std::begin(xmlEntities), std::end(xmlEntities),
                                          [&](const XmlEntity& e) { return text.starts_with(e.name); });
        const bool known = entity != std::end(xmlEntities);
        result += known ? entity->character : '&';
        text.remove_prefix(known ? entity->name.size() : 1);
    }
}

// A part of the document for a message.
struct quote {
    explicit quote(std::string_view part) : text(part.substr(0, 1000)) {}
    const char* c_str() const { return text.c_str(); }
    std::string text;
};

} // namespace

// Goes over the document once. Positions are bytes from its beginning.
class PXML::Parser
{
  public:
    Parser(PXML& tree, std::string_view document, int insertion, int flags)
        : tree_(tree), document_(document), insertion_(insertion), flags_(flags), parent_(insertion)
    {
    }
    ErrorCode parse();

  private:
    std::size_t skipComment(std::size_t begin) const;
    std::size_t skipDeclaration(std::size_t begin) const;
    std::size_t findTagEnd(std::size_t begin, ErrorCode& error) const;
    ErrorCode open(std::size_t begin, std::string_view tag);
    ErrorCode close(std::size_t end, std::string_view tag, std::string_view text);
    ErrorCode readTag(std::string_view tag, Node& node) const;
    ErrorCode readAttributes(std::string_view rest, std::vector<Attribute>& attributes) const;
    void countLines(std::size_t end);

    PXML& tree_;
    const std::string_view document_;
    const int insertion_;
    const int flags_;
    int parent_;
    int opened_ = -1;         // the element that was opened last, whether it is closed or not
    std::size_t counted_ = 0; // up to here the tree's last line is counted
};

// Two hyphens directly before the '>' end it, three don't.
std::size_t PXML::Parser::skipComment(std::size_t begin) const
{
    int hyphens = 0;
    for (std::size_t i = begin + 4; i < document_.size(); i++) {
        if (hyphens < 2 && document_[i] == '-')
            hyphens++;
        else if (hyphens == 2 && document_[i] == '>')
            return i + 1;
        else
            hyphens = 0;
    }
    return document_.size();
}

// Up to its end mark, which joins the text that follows.
std::size_t PXML::Parser::skipDeclaration(std::size_t begin) const
{
    std::size_t i = begin + 2;
    while (i < document_.size() && document_[i] != '?' && document_.substr(i + 1, 1) != ">")
        i++;
    return i;
}

std::size_t PXML::Parser::findTagEnd(std::size_t begin, ErrorCode& error) const
{
    const std::size_t end = document_.find('>', begin);
    const char* before = tree_.name(opened_);
    if (flags_ & noBracketsInTags) {
        const std::size_t bracket = document_.substr(0, end).find('<', begin);
        const int at = static_cast<int>(bracket);
        if (bracket != document_.npos && before) {
            error = ErrorCode::make(nullptr, 1, "Opening tag at byte %d before previous tag (<%s>) is closed",
                                    at, before);
        } else if (bracket != document_.npos) {
            error = ErrorCode::make(nullptr, 1, "Opening tag at byte %d before root tag is closed", at);
        }
    }
    if (!error && end == document_.npos && flags_ & completeTags) {
        error = before ? ErrorCode::make(nullptr, 1, "Reached EOF before closing tag <%s>", before)
                       : ErrorCode::make(nullptr, 1, "Reached EOF before closing root tag");
    }
    return std::min(end, document_.size());
}

void PXML::Parser::countLines(std::size_t end)
{
    const std::string_view more = document_.substr(counted_, end - counted_);
    tree_.lastLine_ += static_cast<int>(std::ranges::count(more, '\n'));
    counted_ = end;
}

ErrorCode PXML::Parser::parse()
{
    tree_.lastLine_ = 1;
    for (std::size_t position = 0;;) {
        const std::size_t begin = document_.find('<', position);
        if (begin == document_.npos) break;
        const std::string_view text = document_.substr(position, begin - position);
        const std::string_view markup = document_.substr(begin);
        countLines(begin);
        if (markup.starts_with("<!--")) {
            position = skipComment(begin);
        } else if (markup.starts_with("<?")) {
            position = skipDeclaration(begin);
        } else {
            ErrorCode error;
            const std::size_t end = findTagEnd(begin + 1, error);
            if (error) return error;
            const std::string_view tag = document_.substr(begin + 1, end - begin - 1);
            error = tag.starts_with('/') ? close(end, tag, text) : open(begin + 1, tag);
            if (error) return error;
            position = std::min(end + 1, document_.size());
        }
    }
    if (flags_ & everythingClosed && parent_ != insertion_)
        return ErrorCode::make(nullptr, 1, "Root tag (<%s>) never closed",
                               tree_.name(std::max(insertion_, 0)));
    return {};
}

ErrorCode PXML::Parser::open(std::size_t begin, std::string_view tag)
{
    if (flags_ & oneRoot && opened_ >= 0 && parent_ < 0)
        return ErrorCode::make(nullptr, -1, "Multiple root tags: <%s> and then <%s> at byte %d",
                               tree_.name(0), quote(trimmed(tag, blanks)).c_str(), static_cast<int>(begin));
    Node node;
    node.line = tree_.lastLine_;
    if (auto error = readTag(trimmed(tag, blanks), node)) {
        if (parent_ < 0) return error;
        const int code = error.getCode();
        return ErrorCode::wrap(std::move(error), nullptr, code, "Tag parent: %s (%d)", tree_.name(parent_),
                               parent_);
    }
    const bool closed = tag.ends_with('/');
    if (closed) node.text = std::string();
    opened_ = tree_.append(parent_, std::move(node));
    if (!closed) parent_ = opened_;
    return {};
}

// Only elements without children have their closing tag compared: the others' text was decided when their
// first child was closed.
ErrorCode PXML::Parser::close(std::size_t end, std::string_view tag, std::string_view text)
{
    const std::string_view name = trimmed(tag, blanks).substr(1);
    if (parent_ == insertion_)
        return ErrorCode::make(nullptr, 1, "Closing tag (</%s>) at byte %d doesn't belong to an opening tag",
                               quote(name).c_str(), static_cast<int>(end));
    Node& node = tree_.node(opened_);
    if (flags_ & allClosingNames && parent_ != opened_ && name != tree_.node(parent_).name)
        return ErrorCode::make(nullptr, 1,
                               "Closing tag (</%s>) at byte %d doesn't match its opening tag (<%s>)",
                               quote(name).c_str(), static_cast<int>(end), tree_.name(parent_));
    if (tag.ends_with('/')) {
        node.text = std::string();
    } else if (!node.text) {
        if (flags_ & closingNames && name != node.name)
            return ErrorCode::make(nullptr, 1,
                                   "Closing tag (</%s>) at byte %d doesn't match last opening tag (<%s>)",
                                   quote(name).c_str(), static_cast<int>(end), node.name.c_str());
        node.text = decoded(trimmed(text, blanks));
    }
    parent_ = tree_.parent(parent_);
    return {};
}

ErrorCode PXML::Parser::readTag(std::string_view tag, Node& node) const
{
    const std::size_t end = std::min(tag.find_first_of("\t\n\r /"), tag.size());
    if (end == 0) return ErrorCode::make(nullptr, -1, "Invalid tag name - no name or leading whitespace");
    node.name = tag.substr(0, end);
    if (flags_ & tagNames && !is_name(node.name))
        return ErrorCode::make(nullptr, -1, "Invalid characters in tagname: %s", node.name.c_str());
    return readAttributes(tag.substr(end), node.attributes);
}

ErrorCode PXML::Parser::readAttributes(std::string_view rest, std::vector<Attribute>& attributes) const
{
    for (;;) {
        rest.remove_prefix(std::min(rest.find_first_not_of("\t\n\r /"), rest.size()));
        if (rest.empty()) return {};
        const std::size_t end = rest.find_first_of("\t\n\r =");
        if (end == rest.npos)
            return ErrorCode::make(nullptr, -1, "Invalid attrib name - length overrun (not possible?)");
        Attribute& attribute = attributes.emplace_back();
        attribute.name = rest.substr(0, end);
        if (flags_ & attributeNames && !is_name(attribute.name))
            return ErrorCode::make(nullptr, -1, "Invalid attrib name - invalid characters: %s",
                                   attribute.name.c_str());
        const std::size_t opening = rest.find_first_of("\"'", end);
        if (opening == rest.npos)
            return ErrorCode::make(nullptr, -2, "Missing opening quotation for attribute: %s",
                                   attribute.name.c_str());
        const std::size_t closing = rest.find(rest[opening], opening + 1);
        if (closing == rest.npos)
            return ErrorCode::make(nullptr, -3, "Missing closing quotation for attribute: %s",
                                   attribute.name.c_str());
        attribute.value = decoded(rest.substr(opening + 1, closing - opening - 1));
        rest.remove_prefix(closing + 1);
    }
}

ErrorCode PXML::ParseFileStrict(const char* path, int flags)
{
    constexpr const char* location = "PXML::ParseFileStrict";
    if (!path || !*path) return ErrorCode::make(location, -1, "Empty file name");
    PFileStream file;
    // Answers may come through a pipe: -configFile=<(...).
    if (auto error = file.OpenFile(path, PFileStream::readAccess, PFileStream::anyKind))
        return ErrorCode::wrap(std::move(error), location, -1, "Could not open file %s for parsing.", path);
    if (auto error = ParseStreamStrict(file, flags)) {
        const int code = error.getCode();
        return ErrorCode::wrap(std::move(error), location, code, "Failed parsing XML file: %s", path);
    }
    return {};
}

ErrorCode PXML::ParseStreamStrict(PStream& stream, int flags)
{
    return ParseAndInsertStreamStrict(stream, -1, flags);
}

ErrorCode PXML::ParseAndInsertStreamStrict(PStream& stream, int parent, int flags)
{
    constexpr const char* location = "PXML::ParseAndInsertStreamStrict";
    constexpr std::int64_t largest = INT32_MAX - 2;
    if (parent != -1 && !has(parent))
        return ErrorCode::make(nullptr, 4, "Trying to insert XML with non-existent parent tag");
    if (stream.GetOpenCount() == 0) {
        if (auto error = stream.Open())
            return ErrorCode::wrap(std::move(error), location, -1, "The provided stream could not be opened");
    }
    const struct Closer {
        ~Closer() { stream.Close().release(); }
        PStream& stream;
    } closer{stream};

    const std::int64_t size = stream.GetSize();
    if (size < 0 || size > largest)
        return ErrorCode::make(nullptr, 3, "Can't read an XML text of %lli bytes",
                               static_cast<long long>(size));
    try {
        if (size == 0) { // a pipe doesn't know how much will come
            std::string text;
            char block[4096];
            for (std::int32_t got = 1; got > 0; text.append(block, static_cast<std::size_t>(got)))
                if (auto error = stream.Read(block, sizeof block, &got)) return error;
            return Parser(*this, text, parent, flags).parse();
        }
        const auto n = static_cast<std::int32_t>(size);
        const auto text = std::make_unique_for_overwrite<char[]>(static_cast<std::size_t>(n) + 1);
        std::int32_t got = 0;
        if (auto error = stream.Read(text.get(), n, &got)) {
            const TUtils::CharString reason = error.toString();
            return ErrorCode::wrap(std::move(error), location, -1,
                                   "Error occurred while reading the input stream: %s", reason.c_str());
        }
        if (got != n)
            return ErrorCode::make(nullptr, 3, "Read data does not match file size (read: %d, file size: %d)",
                                   got, n);
        return Parser(*this, {text.get(), static_cast<std::size_t>(n)}, parent, flags).parse();
    } catch (const std::bad_alloc&) {
        return ErrorCode::fromResultCode(4);
    }
}
