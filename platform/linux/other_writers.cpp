#include "platform/other_writers.h"

#include "platform/caller.h"
#include "platform/path.h"

#include <grp.h>
#include <pwd.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <memory>
#include <vector>

namespace platform {

namespace {

// An access list as the kernel hands it out: a number for its version, then these.
struct access_entry {
    enum kind : std::uint16_t { user = 2, owning_group = 4, group = 8, mask = 16, others = 32 };
    std::uint16_t whose = 0;
    std::uint16_t rights = 0;
    std::uint32_t id = 0;
};

constexpr std::uint16_t may_write = 2;

std::vector<access_entry> writers_of(const std::string& path, const struct stat& status)
{
    constexpr std::size_t version = 4;
    std::array<char, 4096> list;
    const ssize_t size = getxattr(path.c_str(), "system.posix_acl_access", list.data(), list.size());
    std::vector<access_entry> entries;
    if (size > static_cast<ssize_t>(version)) {
        entries.resize((static_cast<std::size_t>(size) - version) / sizeof(access_entry));
        std::memcpy(entries.data(), list.data() + version, entries.size() * sizeof(access_entry));
    } else {
        entries = {{access_entry::owning_group, static_cast<std::uint16_t>(status.st_mode >> 3 & 7)},
                   {access_entry::others, static_cast<std::uint16_t>(status.st_mode & 7)}};
    }
    const auto mask = std::ranges::find(entries, access_entry::mask, &access_entry::whose);
    const bool is_masked = mask != entries.end() && !(mask->rights & may_write);
    std::erase_if(entries, [&](const access_entry& entry) {
        const bool is_limited = is_masked && entry.whose != access_entry::others;
        const bool is_somebody = entry.whose == access_entry::user || entry.whose == access_entry::group ||
                                 entry.whose == access_entry::owning_group ||
                                 entry.whose == access_entry::others;
        return !is_somebody || is_limited || !(entry.rights & may_write);
    });
    for (access_entry& entry : entries)
        if (entry.whose == access_entry::owning_group)
            entry = {access_entry::group, may_write, status.st_gid};
    return entries;
}

// Who isn't asked about.
class trusted_people
{
  public:
    explicit trusted_people(const std::optional<caller>& caller) : caller_(caller)
    {
        if (stat("/", &top_) != 0) top_ = {};
    }
    bool has(uid_t id) const
    {
        return id == 0 || id == geteuid() || id == top_.st_uid || (caller_ && id == caller_->id);
    }
    // Somebody else in the group, or the group itself when nobody can list its members.
    std::string other_member(gid_t id) const;

  private:
    struct stat top_;
    const std::optional<caller> caller_;
};

std::string name_of(uid_t id)
{
    char buffer[4096];
    passwd entry, *found = nullptr;
    const bool is_known = getpwuid_r(id, &entry, buffer, sizeof buffer, &found) == 0 && found;
    return is_known ? entry.pw_name : "User " + std::to_string(id);
}

// Directory services don't list their users, many of whom have such a group from the start.
bool is_local(gid_t id)
{
    const std::unique_ptr<FILE, int (*)(FILE*)> groups(std::fopen("/etc/group", "re"), std::fclose);
    const group* entry = nullptr;
    while (groups && (entry = fgetgrent(groups.get())))
        if (entry->gr_gid == id) return true;
    return false;
}

std::string trusted_people::other_member(gid_t id) const
{
    // Groups that a container doesn't know all look like that of its root.
    if (id != 0 && id == top_.st_gid) return {};
    const group* entry = getgrgid(id);
    const std::string name = entry ? entry->gr_name : std::to_string(id);
    std::vector<std::string> others;
    for (char** member = entry ? entry->gr_mem : nullptr; member && *member; member++)
        others.emplace_back(*member);
    std::erase_if(others, [&](const std::string& member) {
        const passwd* user = getpwnam(member.c_str());
        return !user || has(user->pw_uid);
    });
    setpwent();
    while (const passwd* user = getpwent())
        if (user->pw_gid == id && !has(user->pw_uid)) others.emplace_back(user->pw_name);
    endpwent();
    const bool is_callers_own = caller_ && caller_->group == id && caller_->name == name;
    if (others.empty() && (id == 0 || is_local(id) || is_callers_own)) return {}; // images may lack the list
    return others.size() == 1 ? others[0] : "The group " + name;
}

std::string find_other(const trusted_people& trusted, const std::string& path, const struct stat& status)
{
    if (!trusted.has(status.st_uid)) return name_of(status.st_uid);
    // In a folder like /tmp others can't touch what isn't theirs.
    if (S_ISLNK(status.st_mode) || (S_ISDIR(status.st_mode) && (status.st_mode & S_ISVTX))) return {};
    for (const access_entry& entry : writers_of(path, status)) {
        std::string other;
        if (entry.whose == access_entry::others) return "Everybody";
        if (entry.whose == access_entry::group) other = trusted.other_member(entry.id);
        if (entry.whose == access_entry::user && !trusted.has(entry.id)) other = name_of(entry.id);
        if (!other.empty()) return other;
    }
    return {};
}

// `rest` is a whole path. Also tells whether a file is there already.
std::optional<other_writer> find_on_the_way(const trusted_people& trusted, std::string rest, bool& is_file)
{
    constexpr int most_links = 40; // as the system has it
    is_file = false;
    std::string done;
    // From the top: what nobody else could exchange so far is the same when the system walks there.
    for (int links = 0; links < most_links;) {
        struct stat status;
        const std::string place = done.empty() ? "/" : done;
        if (lstat(place.c_str(), &status) != 0) return std::nullopt; // it will be ours
        if (std::string name = find_other(trusted, place, status); !name.empty())
            return other_writer{std::move(name), place};
        if (S_ISLNK(status.st_mode)) {
            std::error_code gone;
            const std::filesystem::path target = std::filesystem::read_symlink(done, gone);
            rest = (std::filesystem::path(done).parent_path() / target).string() +
                   rest; // its folders count as well
            done.clear();
            links++;
            continue;
        }
        const std::size_t start = rest.find_first_not_of('/');
        if (start == rest.npos) {
            is_file = S_ISREG(status.st_mode);
            return std::nullopt;
        }
        const std::size_t end = std::min(rest.find('/', start), rest.size());
        const std::string part = rest.substr(start, end - start);
        rest.erase(0, end);
        if (part == "..")
            done.resize(std::min(done.rfind('/'), done.size()));
        else if (part != ".")
            done += '/' + part;
    }
    return std::nullopt; // nobody gets there
}

} // namespace

std::optional<other_writer> find_other_writer(std::string_view path)
{
    std::optional<caller> who = served_caller();
    if (who && !who->may_be_root) who.reset();
    bool is_file;
    return find_on_the_way(trusted_people(who), native_path(absolute_path(path)), is_file);
}

bool only_root_can_change(const std::string& path)
{
    bool is_file;
    return path.starts_with('/') && !find_on_the_way(trusted_people(std::nullopt), path, is_file) && is_file;
}

} // namespace platform
