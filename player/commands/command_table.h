#pragma once

#include "player/document/state.h"

#include <concepts>
#include <functional>
#include <initializer_list>
#include <string>
#include <type_traits>
#include <vector>

// Everything that users can ask for by name, whether on the command line, in a menu or with a key. A command
// is one line in a table:
//
//   {"next_frame", "Advance one frame", &state::next_frame}
//   {"toggle_grid", "Toggle grid", &state::toggle_grid, always, &state::grid}     with its two tests
//   {"window_size=W,H", "Set window size to W,H", set_size}                      takes an argument
//
// One name may stand for two commands, with an argument and without.

// A function of the document or of nothing, called with the one document.
template <class Result>
class of_document
{
  public:
    of_document() = default;
    template <std::invocable<jiv::state&> Function>
    of_document(Function function) : call_(function)
    {
    }
    template <std::invocable<> Function>
    of_document(Function function) : call_([function](jiv::state&) { return function(); })
    {
    }
    explicit operator bool() const { return bool(call_); }
    Result operator()() const { return call_(jiv::document()); }

  private:
    std::function<Result(jiv::state&)> call_;
};

// The same for what a command does. A function that takes the command's argument, too, returns whether that
// is any good.
class command_body
{
  public:
    template <class Function>
    command_body(Function function)
        : call_([function](jiv::state& state, const std::string& argument) {
              if constexpr (std::is_invocable_v<Function, jiv::state&, const std::string&>)
                  return std::invoke(function, state, argument);
              else if constexpr (std::is_invocable_v<Function, const std::string&>)
                  return std::invoke(function, argument);
              else if constexpr (std::is_invocable_v<Function, jiv::state&>)
                  return std::invoke(function, state), true;
              else
                  return function(), true;
          })
    {
    }
    bool operator()(const std::string& argument) const { return call_(jiv::document(), argument); }

  private:
    std::function<bool(jiv::state&, const std::string&)> call_;
};

inline bool always()
{
    return true;
}

struct command {
    std::string usage; // the name, for some with "=" and what its argument looks like
    std::string help;  // further lines begin with two blanks; "~" keeps the command out of lists
    command_body run;
    of_document<bool> enabled = always;     // menus ask; commands run whatever it says
    of_document<bool> checked = {};         // empty: its entry in a menu has no mark
    of_document<std::u16string> label = {}; // empty: the message text of its name
};

// For a command whose entry has a label, but no mark.
inline const of_document<bool> no_mark;

// A name that is there already only gets the new function.
void register_commands(std::initializer_list<command> table);

// Runs "name" or "name=argument". False when there is no such command, or it refuses the argument. Whatever
// else goes wrong has been reported then.
bool execute_command(const std::string& word);

// Whether there is a command "name=argument"; all else of that form sets a field.
bool command_takes_argument(const std::string& name);
// Whether the command's argument names a file.
bool command_takes_file(const std::string& name);

// For menus; only commands without an argument can stand there. False for unknown names.
std::u16string command_label(const std::string& name);
bool command_is_checkable(const std::string& name);
bool command_is_checked(const std::string& name);
bool command_is_enabled(const std::string& name);

// All of them, by usage.
std::vector<const command*> list_commands();
