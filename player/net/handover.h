#pragma once

#include <QBasicTimer>
#include <QUdpSocket>

#include <cstdint>
#include <deque>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

// A second start of the player can hand its command line to the one that runs already: one datagram to this
// port of the local host.
inline constexpr std::uint16_t handover_port = 40404;

using command_words = std::vector<std::string>; // the program's path first

// The words as a datagram: each followed by a blank, or by a NUL when one of them holds a blank itself.
std::string pack_command_line(const command_words& words);
command_words unpack_command_line(std::string_view datagram);

// What another player needs to understand the words: names of files get their folder, since it runs in
// another one, and a sequence is named by its first frame alone. The first word becomes this folder, for
// names that come up later, as in command files.
void prepare_for_another_player(command_words& words);
// Empty when the words come from a player that doesn't tell.
std::string sender_folder(const command_words& words);

// Returns an errno: ECONNREFUSED when no player of this user listens, EMSGSIZE when the words are too many.
int hand_over_command_line(const command_words& words, std::uint16_t port = handover_port);

// The receiving side. Command lines run one after another, as if typed here, but not while `busy` says that a
// drag, a menu or a dialog is open: they change what those hold on to. Only this user's programs are heard.
// Of several players the first one listens, and another one once that has ended.
class attached_cmds_handler : public QObject
{
  public:
    attached_cmds_handler(std::uint16_t port, std::function<void(const command_words&)> run,
                          std::function<bool()> busy, QObject* parent);
    // Reads what has arrived. It runs with the event loop's next turn.
    void handle_cmdline();

  private:
    void timerEvent(QTimerEvent* event) override;
    void listen();
    void run_waiting();

    std::uint16_t port_;
    QUdpSocket socket_;
    std::function<void(const command_words&)> run_;
    std::function<bool()> busy_;
    std::deque<command_words> waiting_;
    QBasicTimer timer_;
    QBasicTimer port_timer_; // while another player has the port
    bool running_ = false;
};
