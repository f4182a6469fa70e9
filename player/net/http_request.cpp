#include "player/net/http_request.h"

#include "player/base/text.h"

#include <algorithm>
#include <array>
#include <string_view>

namespace {

constexpr std::size_t longest_line = 8 << 10;
constexpr std::size_t longest_request = 64 << 10;

class line_reader
{
  public:
    explicit line_reader(const http_source& source) : source_(source) {}

    // Without its end, CR LF or LF.
    std::optional<std::string> next()
    {
        std::size_t end;
        while ((end = buffer_.find('\n', begin_)) == buffer_.npos) {
            if (buffer_.size() - begin_ > longest_line || buffer_.size() >= longest_request) return {};
            char piece[4096];
            const std::size_t count = source_(piece, sizeof piece);
            if (count == 0) return {};
            buffer_.append(piece, count);
        }
        if (end - begin_ > longest_line || end >= longest_request) return {};
        std::string line = buffer_.substr(begin_, end - begin_);
        begin_ = end + 1;
        if (line.ends_with('\r')) line.pop_back();
        return line;
    }

  private:
    const http_source& source_;
    std::string buffer_;
    std::size_t begin_ = 0; // of the next line
};

// Missing ones are empty.
std::array<std::string_view, 3> first_words(std::string_view line)
{
    constexpr std::string_view blanks = " \t\v\f\r";
    std::array<std::string_view, 3> words;
    for (std::string_view& word : words) {
        line.remove_prefix(std::min(line.find_first_not_of(blanks), line.size()));
        word = line.substr(0, line.find_first_of(blanks));
        line.remove_prefix(word.size());
    }
    return words;
}

void take_login(std::string_view line, http_request& request)
{
    const auto [name, scheme, code] = first_words(line);
    if (name != "Authorization:" || scheme != "Basic") return;
    const std::string login = base64_decode(code);
    const std::size_t colon = login.find(':');
    if (colon == login.npos) return;
    request.user = login.substr(0, colon);
    request.password = login.substr(colon + 1);
}

} // namespace

std::optional<http_request> read_http_request(const http_source& source)
{
    line_reader lines(source);
    std::optional<std::string> line = lines.next();
    if (!line) return {};
    const auto [method, path, version] = first_words(*line);
    if (method != "GET" || !version.starts_with("HTTP/")) return {};
    http_request request{std::string(path), {}, {}};
    while ((line = lines.next())) {
        if (line->empty()) return request;
        take_login(*line, request);
    }
    return {};
}
