#pragma once

#include <string>

// Shows lines in a box beside the window, which can be used meanwhile. They join those that are still there.
void show_messages(const std::string& lines);

// What commands and fields have to say while one of these lives is shown in one message box afterwards. For
// whatever somebody starts in the window: keys, menu entries, the buttons of dialogs.
//
// Only what they do themselves counts, on this thread: while a menu or a dialog is open, playback and others
// go on and may fail, too.
class command_messages_shown
{
  public:
    command_messages_shown();
    ~command_messages_shown();
    command_messages_shown(const command_messages_shown&) = delete;
    command_messages_shown& operator=(const command_messages_shown&) = delete;

  private:
    const command_messages_shown* outer_;
    int loops_; // that were running when it began
    static thread_local const command_messages_shown* innermost;
    static void hear(const std::string& line);
};
