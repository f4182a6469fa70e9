#pragma once

#include <string>

// Whoever may write to a folder can put a link there that leads root to files which aren't theirs. So root
// follows a link only if root, or the owner of what is behind it, has made it. For all other users every link
// leads on. Paths are native ones.
namespace platform {

bool is_followed(const std::string& link); // true for what is no link
// Where the link at the path's last part leads, and nothing when there is none.
std::string target_of_link(const std::string& path);
// EACCES when one of the path's folders is a link that isn't followed.
int check_way(const std::string& path);

} // namespace platform
