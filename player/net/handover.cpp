#include "player/net/handover.h"

#include "platform/datagram.h"
#include "platform/path.h"

#include <algorithm>

namespace {

// How long a player may be busy, with an export say, before the sender gives up.
constexpr int sender_patience = 10000;

bool names_file(const std::string& word)
{
    return !word.empty() && word.rfind("--", 0) != 0 && word.rfind("shm:", 0) != 0;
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

void make_files_absolute(command_words& words)
{
    for (std::size_t i = 1; i < words.size(); ++i)
        if (names_file(words[i])) words[i] = platform::absolute_path(words[i]);
}

int hand_over_command_line(command_words words, std::uint16_t port)
{
    make_files_absolute(words);
    return platform::send_local_datagram(port, pack_command_line(words), sender_patience);
}

attached_cmds_handler::attached_cmds_handler(std::uint16_t port,
                                             std::function<void(const command_words&)> run,
                                             std::function<bool()> busy, QObject* parent)
    : QObject(parent), run_(std::move(run)), busy_(std::move(busy))
{
    // Another player may have the port; this one then hears nothing.
    socket_.bind(QHostAddress::LocalHost, port);
    connect(&socket_, &QUdpSocket::readyRead, this, [this] { handle_cmdline(); });
}

void attached_cmds_handler::handle_cmdline()
{
    while (socket_.hasPendingDatagrams()) {
        std::string datagram(static_cast<std::size_t>(std::max<qint64>(socket_.pendingDatagramSize(), 0)),
                             '\0');
        quint16 sender = 0;
        const qint64 size =
            socket_.readDatagram(datagram.data(), static_cast<qint64>(datagram.size()), nullptr, &sender);
        if (size <= 0 || !platform::is_own_datagram_port(sender)) continue;
        datagram.resize(static_cast<std::size_t>(size));
        waiting_.push_back(unpack_command_line(datagram));
    }
    run_waiting();
}

void attached_cmds_handler::run_waiting()
{
    if (running_) return; // a command runs its own event loop, as a dialog does
    running_ = true;
    while (!waiting_.empty() && !busy_()) {
        const command_words words = std::move(waiting_.front());
        waiting_.pop_front();
        run_(words);
    }
    running_ = false;
    if (!waiting_.empty() && !timer_) {
        timer_ = startTimer(50);
    } else if (waiting_.empty() && timer_) {
        killTimer(timer_);
        timer_ = 0;
    }
}

void attached_cmds_handler::timerEvent(QTimerEvent*)
{
    run_waiting();
}
