#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

enum class open_mode {
    read,           // an existing file; a folder is refused
    write,          // emptied or created
    create,         // a new file; an existing one is EEXIST
    create_private, // the same, for nobody but its user to read
    append,         // created if missing, written at the end
    read_write,     // created if missing, kept as it is
    update,         // the same for an existing file
    renew,          // the same, emptied or created
    access          // an existing file or folder, to change who may use it
};

enum class access_hint { none, sequential, random };

// An open file. Every operation returns an error number (errno's, 0 for success) and never throws, so that
// the layers above can report failures in their own way. Reads and writes go on over partial results.
class file
{
  public:
    file() = default;
    explicit file(int descriptor) : handle_(descriptor) {} // closes it in the end
    ~file();
    file(file&& other) noexcept;
    file& operator=(file&& other) noexcept;
    file(const file&) = delete;
    file& operator=(const file&) = delete;

    int open(std::string_view path, open_mode mode, access_hint hint = access_hint::none);
    // For what others may have put there: EINVAL for a pipe, which would keep us waiting, EACCES for secrets.
    int open_ordinary(std::string_view path, open_mode mode, access_hint hint = access_hint::none);
    bool is_open() const { return handle_ >= 0; }
    // Reports what the system held back until now; a file that couldn't be closed isn't written.
    int close();

    // `done` is short only at the end of the file or after an error.
    int read(void* buffer, std::int64_t count, std::int64_t& done);
    int read_at(std::int64_t offset, void* buffer, std::int64_t count, std::int64_t& done) const;
    int read_whole(std::string& text) const; // from its beginning to its end
    // For large pieces that are read once: straight from the disk into the buffer, which spares a copy and
    // leaves other files in the system's cache. False when the cache has the piece already, and when the
    // disk, the file's size or an address that isn't aligned forbids it: read_at is right then. No other
    // thread may use the file meanwhile.
    bool read_uncached(std::int64_t offset, void* buffer, std::int64_t count);
    int write(const void* buffer, std::int64_t count);
    int write_at(std::int64_t offset, const void* buffer, std::int64_t count);

    enum class from { begin, current, end };
    int seek(std::int64_t distance, from where, std::int64_t& position);
    int size(std::int64_t& bytes) const;
    int truncate(std::int64_t bytes);
    // Puts everything written so far on the disk.
    int sync();

    // Advisory: other programs of ours that lock the same file are kept out. False when one holds it already.
    // Comes right after opening: the file may be opened anew for it.
    bool try_lock(bool exclusive);

    int descriptor() const { return handle_; }

  private:
    int open_kind(std::string_view path, open_mode mode, access_hint hint, bool is_ordinary);

    int handle_ = -1;
};

struct file_info {
    std::int64_t size = 0;
    std::int64_t modified = 0;    // seconds since 1970
    std::int64_t modified_ns = 0; // the rest, in nanoseconds
    std::uint64_t identity = 0;   // equal for two names of one file
    bool directory = false;
    bool regular = false;

    // Another number for another file, and for the same one after somebody has written to it.
    std::uint64_t stamp() const;
};

// Follows links; empty when there is nothing at the path.
std::optional<file_info> examine(std::string_view path);
std::optional<file_info> examine(const file& opened); // whatever its name is now
// As the server has it now, for what may have changed since the last look. An NFS client answers examine()
// from memory for up to a minute.
std::optional<file_info> examine_anew(std::string_view path);

bool is_link(std::string_view path);

// The disk that a file or folder lies on.
struct volume_info {
    std::uint64_t identity = 0; // differs between disks
    std::int64_t free = 0;      // bytes, whoever may use them
};
std::optional<volume_info> examine_volume(std::string_view path);
// How often this program could not write something for want of room: the disk was full, or somebody's share
// of it. For those who only learn that a change has failed.
int lacks_of_room();

int remove_file(std::string_view path);
int make_executable(const file& opened);                     // for everybody who may read it
int rename_file(std::string_view from, std::string_view to); // replaces `to`
int link_file(std::string_view path, std::string_view name); // one more name for the file, on the same disk
// The same, also from one disk to another.
int move_file(std::string_view from, std::string_view to);
int make_directory(std::string_view path);         // one level; an existing folder is EEXIST
int make_private_directory(std::string_view path); // the same, for nobody but its user to look into
int make_directories(std::string_view path);       // all levels; existing ones are fine
int remove_directory(std::string_view path);       // an empty one

// True for files on another machine, where many small reads are slow.
bool is_remote(std::string_view path);

} // namespace platform
