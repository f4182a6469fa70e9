#include "platform/usb_devices.h"

#include "platform/directory.h"
#include "platform/environment.h"
#include "platform/file.h"

#include <algorithm>
#include <charconv>

namespace platform {

namespace {

// Four hexadecimal digits and a line end.
int read_number(const std::string& path)
{
    char text[8] = {};
    std::int64_t length = 0;
    int number = -1;
    file source;
    if (source.open(path, open_mode::read) == 0 && source.read(text, sizeof text, length) == 0)
        std::from_chars(text, text + length, number, 16);
    return number;
}

} // namespace

bool is_usb_device_attached(unsigned vendor, unsigned product)
{
    const std::string folder = get_environment("ZANTOR_USB_DEVICES").value_or("/sys/bus/usb/devices");
    std::vector<directory_entry> devices;
    read_directory(folder, devices);
    return std::ranges::any_of(devices, [&](const directory_entry& device) {
        const std::string path = folder + "/" + device.name;
        return read_number(path + "/idVendor") == static_cast<int>(vendor) &&
               read_number(path + "/idProduct") == static_cast<int>(product);
    });
}

} // namespace platform
