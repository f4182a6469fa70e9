#include "player/shell/mail.h"

#include "platform/process.h"
#include "platform/system.h"
#include "player/base/app_folders.h"
#include "player/base/paths.h"
#include "player/base/text.h"
#include "player/formats/format.h"

#include <ctime>
#include <stdexcept>

namespace {

// A mail program may still be reading the picture of the same second.
std::string sent_file_name(const std::string& folder, const std::string& kind, const std::string& extension)
{
    const std::time_t now = std::time(nullptr);
    char time[32];
    std::strftime(time, sizeof time, "_%Y%m%d_%H%M%S", std::localtime(&now));
    const std::string stem = "zantorplayer_" + kind + time;
    std::string name = stem + "." + extension;
    for (int k = 2; is_regular_file(folder + name); ++k)
        name = stem + "_" + std::to_string(k) + "." + extension;
    return name;
}

void mail_file(const std::string& name, const std::string& path)
{
    const std::string url = "mailto:?subject=" + name + "&attach=" + url_encode(path, false, false);
    if (const int error = platform::start_detached({"xdg-email", url}))
        throw std::runtime_error("The mail program can't be started: " + platform::error_text(error));
}

template <class Image>
void mail(const Image& image,
          void (*save)(const Image&, const std::string&, std::string_view, const img::export_options&),
          const std::string& kind, const std::string& extension)
{
    const std::string folder = app_folder_path(app_folder::sent, true);
    if (folder.empty()) throw std::runtime_error("There is no folder for sent pictures");
    const std::string name = sent_file_name(folder, kind, extension);
    save(image, folder + name, {}, {.ignore_alpha = extension == "png"});
    mail_file(name, folder + name);
}

} // namespace

void mail_image(const img::image& image, const std::string& kind, const std::string& extension)
{
    mail(image, img::save_image, kind, extension);
}

void mail_image_fp(const img::image_fp& image, const std::string& kind, const std::string& extension)
{
    mail(image, img::save_image_fp, kind, extension);
}
