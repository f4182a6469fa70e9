#pragma once

#include <filesystem>
#include <fstream>
#include <random>
#include <sstream>
#include <string>

// An empty folder of a test's own, gone with everything in it when the test ends:
//
//     scratch_folder scratch;
//     write_frames(scratch / "shot.0001.exr");
class scratch_folder
{
  public:
    scratch_folder()
    {
        std::random_device random;
        do {
            folder_ = std::filesystem::temp_directory_path() / ("zantor-test-" + std::to_string(random()));
        } while (!std::filesystem::create_directory(folder_));
    }
    ~scratch_folder()
    {
        std::error_code ignored;
        std::filesystem::remove_all(folder_, ignored);
    }
    scratch_folder(const scratch_folder&) = delete;
    scratch_folder& operator=(const scratch_folder&) = delete;

    std::string path() const { return folder_.string(); }
    std::string operator/(const std::string& name) const { return (folder_ / name).string(); }

    // Makes a file and returns its path.
    std::string write(const std::string& name, const std::string& bytes = "") const
    {
        std::ofstream(folder_ / name, std::ios::binary) << bytes;
        return *this / name;
    }
    std::string read(const std::string& name) const
    {
        std::ostringstream bytes;
        bytes << std::ifstream(folder_ / name, std::ios::binary).rdbuf();
        return bytes.str();
    }

  private:
    std::filesystem::path folder_;
};
