#pragma once

#include "player/image/image.h"
#include "player/image/image_fp.h"

#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

namespace img {

class transfer;

// Which layer of a file that holds several. The default is the file's own picture.
struct layer {
    int key = 0; // 0: the default picture, 1: a channel of a tvimg file, 2: a named layer of an OpenEXR file
    int index = -1;
    std::string name;
    friend bool operator==(const layer&, const layer&) = default;
};

struct export_options {
    int compression = 0; // Targa: 2 writes run-length packets; OpenEXR: the method
    int quality = 90;    // JPEG, 1 to 100
    bool ignore_alpha = false;
};

// An image file format. Its objects hold no state: every operation may run on any thread.
//
// Failures are io exceptions that carry the path, or a std::runtime_error with the text of the library that
// decodes the format.
class format
{
  public:
    virtual ~format() = default;
    virtual const char* name() const = 0;

    // None for formats that hold one picture.
    virtual std::vector<layer> layers(const std::string& path) const;
    // Every pixel that the file doesn't hold is zero.
    virtual void load(image& out, const std::string& path, const layer& which) const = 0;
    // The result has 8 bits. `scratch` keeps memory, and maybe the decoded image, for the next call.
    virtual void load_with_transfer(image& out, const std::string& path, const layer& which,
                                    const transfer& colors, image* scratch = nullptr) const;
    virtual void load_fp(image_fp& out, const std::string& path, const layer& which, const transfer& colors,
                         bool srgb_saturation, image* scratch = nullptr) const;

    // A file at the path stays as it was unless the new one is complete. Formats that can't write refuse.
    virtual void save(const image& in, const std::string& path, const export_options& options) const;
    virtual void save_fp(const image_fp& in, const std::string& path, const export_options& options) const;

    virtual bool capability_flag() const { return false; }
};

// What the colours of most files with an extension mean: those of a screen, light, or the densities of film.
enum class file_colors { screen, linear, log };

// Enters a format under its extensions (lower case, no dot). Each format's source file has one at its end:
//     const png_fmt png;
//     const format_registration registration(png, {"png"});
struct format_registration {
    format_registration(const format& entry, std::initializer_list<const char*> extensions,
                        file_colors colors = file_colors::screen);
};
// The last registration of an extension wins. Before main only: afterwards all threads read the registry.
void register_format(const char* extension, const format& entry, file_colors colors = file_colors::screen);

// Looks for the type if there is one, else for what follows the path's last dot. Null when nothing fits. The
// file itself isn't opened.
const format* find_format(std::string_view path, std::string_view type = {});
bool is_supported_image(std::string_view path, std::string_view type = {});
file_colors colors_of_file(std::string_view path);

// These pass on to the format, or throw io::invalid_format "Unrecognized file type".
std::vector<layer> read_layers(const std::string& path, std::string_view type = {});
void load_image(image& out, const std::string& path, std::string_view type = {}, const layer& which = {});
void save_image(const image& in, const std::string& path, std::string_view type = {},
                const export_options& options = {});
void save_image_fp(const image_fp& in, const std::string& path, std::string_view type = {},
                   const export_options& options = {});

} // namespace img
