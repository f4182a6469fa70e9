#include "player/net/handover.h"

#include "platform/datagram.h"
#include "platform/path.h"
#include "player/base/paths.h"
#include "player/commands/command_table.h"
#include "player/document/frame_words.h"
#include "player/fields/scoped_fields.h"

#include <QTimerEvent>

#include <algorithm>

namespace {

// How long a player may be busy, with an export say, before the sender gives up.
constexpr int sender_patience = 10000;

// Between two turns of reading the window lives on, however much arrives.
constexpr int datagrams_a_turn = 8;

// Where the name of a file begins in a word: none for one that will be absolute anyway, as
// "%{selected:path}" and "%HOME%/a.png" are.
std::size_t find_file_name(const std::string& word)
{
    std::size_t begin = 0;
    if (word.starts_with("--")) {
        const std::size_t equals = word.find('=');
        if (equals == word.npos) return word.npos;
        const std::string name = word.substr(2, equals - 2);
        begin = equals + 1;
        if (!command_takes_file(name) && !field_takes_file(name, word.substr(begin))) return word.npos;
    }
    const std::string_view name = std::string_view(word).substr(begin);
    const std::string_view field = name.starts_with("%{") ? name.substr(0, name.find('}')) : "";
    const bool path_field = field.ends_with("path") || field.ends_with("lookup_table");
    const bool variable = name.starts_with('%') && !name.starts_with("%{") && name.find('%', 1) != name.npos;
    return name.empty() || name.starts_with("shm:") || path_field || variable ? word.npos : begin;
}

} // namespace

std::string pack_command_line(const command_words& words)
{
    const bool blanks = std::any_of(words.begin(), words.end(), [](const std::string& word) {
        return word.find(' ') != std::string::npos;
    });
    std::string datagram;
    for (const std::string& word : words) {
        datagram += word;
        datagram += blanks ? '\0' : ' ';
    }
    return datagram;
}

command_words unpack_command_line(std::string_view datagram)
{
    const char separator = datagram.find('\0') != std::string_view::npos ? '\0' : ' ';
    command_words words;
    while (!datagram.empty()) {
        const std::size_t end = std::min(datagram.find(separator), datagram.size());
        words.emplace_back(datagram.substr(0, end));
        datagram.remove_prefix(std::min(end + 1, datagram.size()));
    }
    return words;
}

void prepare_for_another_player(command_words& words)
{
    words.at(0) = ensure_trailing_slash(platform::current_directory());
    for (std::size_t i = 1; i < words.size(); ++i) {
        const std::size_t name = find_file_name(words[i]);
        if (name == std::string::npos) continue;
        words[i].replace(name, std::string::npos, platform::absolute_path(words[i].substr(name)));
        if (name > 0) continue;
        const auto next = words.begin() + static_cast<std::ptrdiff_t>(i) + 1;
        const std::size_t others = count_other_frames(words[i], {next, words.end()});
        words.erase(next, next + static_cast<std::ptrdiff_t>(others));
    }
}

std::string sender_folder(const command_words& words)
{
    return !words.empty() && words[0].ends_with('/') ? words[0] : "";
}

int hand_over_command_line(const command_words& words, std::uint16_t port)
{
    return platform::send_local_datagram(port, pack_command_line(words), sender_patience);
}

attached_cmds_handler::attached_cmds_handler(std::uint16_t port,
                                             std::function<void(const command_words&)> run,
                                             std::function<bool()> busy, QObject* parent)
    : QObject(parent), port_(port), run_(std::move(run)), busy_(std::move(busy))
{
    connect(&socket_, &QUdpSocket::readyRead, this, [this] { handle_cmdline(); });
    listen();
}

void attached_cmds_handler::listen()
{
    if (socket_.bind(QHostAddress::LocalHost, port_))
        port_timer_.stop();
    else if (!port_timer_.isActive())
        port_timer_.start(500, this);
}

void attached_cmds_handler::handle_cmdline()
{
    for (int i = 0; i < datagrams_a_turn && socket_.hasPendingDatagrams(); ++i) {
        std::string datagram(static_cast<std::size_t>(std::max<qint64>(socket_.pendingDatagramSize(), 0)),
                             '\0');
        // The sender goes as soon as its datagram is taken, and then nobody can tell whose it was.
        const bool own = platform::is_next_datagram_own(static_cast<int>(socket_.socketDescriptor()));
        QHostAddress sender;
        quint16 port = 0;
        const qint64 size =
            socket_.readDatagram(datagram.data(), static_cast<qint64>(datagram.size()), &sender, &port);
        if (size <= 0 || !own) continue;
        socket_.writeDatagram("", 0, sender, port); // it needn't wait for what others have sent
        datagram.resize(static_cast<std::size_t>(size));
        waiting_.push_back(unpack_command_line(datagram));
    }
    // A command may open a dialog, and until this function has returned the socket tells of nothing new.
    if (!waiting_.empty() && !timer_.isActive()) timer_.start(0, this);
}

void attached_cmds_handler::run_waiting()
{
    if (running_) return; // a command runs its own event loop, as a dialog does
    const struct run {
        bool& running;
        explicit run(bool& flag) : running(flag) { running = true; }
        ~run() { running = false; }
    } run(running_);
    timer_.start(50, this); // for lines that have to wait, and for those behind one that fails
    while (!waiting_.empty() && !busy_()) {
        const command_words words = std::move(waiting_.front());
        waiting_.pop_front();
        run_(words);
    }
    if (waiting_.empty()) timer_.stop();
}

void attached_cmds_handler::timerEvent(QTimerEvent* event)
{
    if (event->timerId() == port_timer_.timerId())
        listen();
    else
        run_waiting();
}
