#pragma once

namespace platform {

// The system lists attached devices in /sys/bus/usb/devices; ZANTOR_USB_DEVICES names another folder.
bool is_usb_device_attached(unsigned vendor, unsigned product);

} // namespace platform
