#pragma once

#include "platform/file.h"

#include <sys/stat.h>

#include <optional>
#include <string>
#include <string_view>

// Whoever may write to a folder can exchange what lies in it at any time, also between two calls of ours. So
// root goes to a file's folder once, from one open folder to the next, and works there by the name alone.
//
// A link may lead to files that aren't its maker's. So root follows its own ones, and those whose makers own
// what is behind them. Behind all others it changes nothing, and reads what everybody may read.
//
// For other users the system sees to that, and every link leads on. Only in a folder like /tmp a stranger may
// have put one in their way.
namespace platform {

class place
{
  public:
    enum class purpose { change, read };

    explicit place(purpose why = purpose::change) : purpose_(why) {}

    // The path's folder, and its last part as a name there. EACCES when a link on the way isn't followed.
    int find(std::string_view path);
    int folder() const { return folder_.descriptor(); }
    const char* name() const { return name_.c_str(); }
    std::string path_of(const std::string& name) const { return way_ + name; } // of another one in the folder
    bool is_shared() const; // others than root may write to the folder

    // Goes on to where the links at the name lead. One that isn't followed stays the name.
    int follow();
    bool is_barred() const { return !barred_.empty(); }
    // The path of the link that isn't followed, also when it is one of the folders.
    const std::string& barred() const { return barred_; }
    // What follow() has found, for looking at it alone; not open when nothing is there.
    const file& entry() const { return entry_; }
    // True in a folder like /tmp for what neither we nor the folder's owner have put there.
    bool is_planted() const;

    // As openat() does it, behind the links at the name.
    int open(file& opened, struct stat& status, int flags, mode_t rights = 0);
    // The same without following any.
    int open_entry(file& opened, int flags) const;

  private:
    int lead(const std::string& path);
    int step(const std::string& part);
    int enter(const std::string& part, int flags);
    int look(int flags);
    int check(const struct stat& status) const;
    uid_t owner() const;
    place from_here(const std::string& name) const;

    purpose purpose_;
    file folder_;
    std::string way_, name_, barred_;
    file entry_;
    struct stat status_ = {};
    std::optional<uid_t> owner_; // who has to own the entry, as their link has led here
    int links_ = 0;
    bool is_in_proc_ = false; // the name is a link that the system follows
    bool is_strange_ = false; // behind a link that is followed to read alone
    bool is_public_ = true;   // everybody may look into the folders that links have led through
};

} // namespace platform
