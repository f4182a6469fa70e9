/*
 * Reads the headers of DPX and Cineon files: what the pixel reader needs goes into a dpx_layout,
 * the rest into the image's metadata, keycode, timecode and rate. The first four bytes tell the
 * kind of file and its byte order, which is then handed to header_bytes, through which the later
 * numbers are read. Tables of fields drive the texts of the DPX metadata, while the numbers for
 * the layout are fetched by their offsets. Both readers check the header before the image gets its
 * planes, and add attributes after that.
 */
#include "player/formats/dpx_header.h"

#include "player/base/printed.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <span>

namespace img {

namespace {

// The kind decides how the bytes become text and which pattern means that there is no attribute.
// For word16 and byte there is no such pattern: they are printed even with all bits set.
enum class field {
    text,
    word32,
    word16,
    byte,
    word16_or_none, // all bits set: no attribute
    byte_or_none,
    real,
    smpte, // four pairs of hexadecimal digits
    transfer,
    colorimetric
};

// The offset counts from where the header_bytes used with the table begin: the start of the file
// for the generic header, the start of the industry header for industry_fields.
struct header_field {
    int offset;
    field kind;
    const char* key;
    int width = 0; // of texts
};

// Must stay within the 1644 bytes that read_dpx_header loads, since header_bytes::number doesn't
// check its offset.
constexpr header_field general_fields[] = {
    {8, field::text, "dpx_version", 8},
    {24, field::word32, "generic_header_size"},
    {28, field::word32, "industry_header_size"},
    {32, field::word32, "user_header_size"},
    {36, field::text, "image_filename", 100},
    {136, field::text, "creation_date_time", 24},
    {160, field::text, "creator", 100},
    {260, field::text, "project_name", 200},
    {460, field::text, "copyright", 200},
    {768, field::word16, "image_orientation"},
    {770, field::word16_or_none, "image_elements"},
    {772, field::word32, "image_width"},
    {776, field::word32, "image_height"},
    {780, field::word32, "e0_data_sign"},
    {784, field::word32, "e0_reference_low_code"},
    {788, field::real, "e0_reference_low_quantity"},
    {792, field::word32, "e0_reference_high_code"},
    {796, field::real, "e0_reference_high_quantity"},
    {800, field::byte, "e0_descriptor"},
    {801, field::transfer, "e0_transfer_characteristic"},
    {802, field::colorimetric, "e0_colorimetric_specification"},
    {803, field::byte, "e0_bit_depth"},
    {804, field::word16, "e0_packing"},
    {806, field::word16, "e0_encoding"},
    {812, field::word32, "e0_line_padding"},
    {816, field::word32, "e0_image_padding"},
    {820, field::text, "e0_description", 32},
};

// In generic headers of more than 1635 bytes.
constexpr header_field source_fields[] = {
    {1408, field::word32, "source_x_offset"},
    {1412, field::word32, "source_y_offset"},
    {1416, field::real, "source_x_center"},
    {1420, field::real, "source_y_center"},
    {1424, field::word32, "source_width"},
    {1428, field::word32, "source_height"},
    {1432, field::text, "source_image_filename", 100},
    {1532, field::text, "source_image_date_time", 24},
    {1556, field::text, "input_device_name", 32},
    {1588, field::text, "input_device_serial_no", 32},
    {1628, field::word32, "pixel_aspect_x"},
    {1632, field::word32, "pixel_aspect_y"},
};

// In generic headers of more than 1643 bytes.
constexpr header_field scan_fields[] = {
    {1636, field::real, "scanned_size_x"},
    {1640, field::real, "scanned_size_y"},
};

// Behind the generic header, when they have their proper size.
constexpr int industry_size = 384;
// Edge code, frame position, both frame rates, time code and user bits are read a second time in
// read_industry_header, by offsets that have to agree with these.
constexpr header_field industry_fields[] = {
    {0, field::text, "film_edge_code", 16},
    {16, field::text, "film_format", 32},
    {48, field::word32, "frame_position"},
    {52, field::word32, "sequence_length"},
    {56, field::word32, "held_count"},
    {60, field::real, "frame_rate"},
    {64, field::real, "shutter_angle"},
    {68, field::text, "frame_identification", 32},
    {100, field::text, "slate_information", 100},
    {256, field::smpte, "smpte_time_code"},
    {260, field::smpte, "smpte_user_bits"},
    {264, field::byte_or_none, "tv_interlaced"},
    {265, field::byte_or_none, "tv_field_number"},
    {266, field::byte_or_none, "tv_video_standard"},
    {268, field::real, "tv_horizontal_sampling_rate"},
    {272, field::real, "tv_vertical_sampling_rate"},
    {276, field::real, "tv_frame_rate"},
    {280, field::real, "tv_time_offset"},
    {284, field::real, "tv_gamma"},
    {288, field::real, "tv_black_level"},
    {292, field::real, "tv_black_gain"},
    {296, field::real, "tv_breakpoint"},
    {300, field::real, "tv_white_level"},
    {304, field::real, "tv_integration_time"},
};

// The index is the code in the file, so the order is fixed. Transfer and colorimetric fields share
// the names.
constexpr const char* characteristic_names[] = {"user defined",
                                                "printing density",
                                                "linear",
                                                "unspecified logarithmic",
                                                "unspecified video",
                                                "SMPTE 274M",
                                                "ITU-R 709-4",
                                                "ITU-R 601-5 B/G (625)",
                                                "ITU-R 601-5 M (525)",
                                                "NTSC (SMPTE 170M)",
                                                "PAL (ITU-R 624-4)",
                                                "linear depth",
                                                "homogeneous depth"};

// The codes 0 to 12 have names, and 13 to 254 are reserved.
const char* dpx_characteristic_name(unsigned code)
{
    if (code < std::size(characteristic_names)) return characteristic_names[code];
    return code == 255 ? "undefined" : "reserved";
}

// Part of a header in memory. Where the file is too short all bits are set, which means "undefined".
class header_bytes
{
  public:
    header_bytes(const input_file& file, std::int64_t offset, std::size_t size, bool big_endian)
        : bytes_(size, 0xff), big_endian_(big_endian)
    {
        file.read_at(offset, bytes_.data(), static_cast<std::int64_t>(size));
    }

    // The caller must keep offset + sizeof(T) within the size given to the constructor. T also
    // decides how many bytes are read.
    template <class T>
    T number(int offset) const
    {
        const unsigned char* at = bytes_.data() + offset;
        return big_endian_ ? load_big<T>(at) : load_little<T>(at);
    }
    // Up to the first 0; empty when undefined.
    std::string text(int offset, int width) const
    {
        // The first byte alone tells whether the text is undefined. A text that fills its field
        // has no 0 and ends at the width.
        const auto first = bytes_.begin() + offset;
        if (*first == 0xff) return {};
        return {first, std::find(first, first + width, 0)};
    }

  private:
    std::vector<unsigned char> bytes_;
    bool big_endian_;
};

// The attribute's text, empty when there is none.
std::string attribute_text(const header_bytes& header, const header_field& f)
{
    // The cast back is needed for the short types: ~ widens them to int, so 0xff as a byte becomes
    // 0xffffff00, which is 0 only after the cast.
    const auto unless_ones = [](auto value) {
        return static_cast<decltype(value)>(~value) == 0 ? "" : printed("%u", value);
    };
    switch (f.kind) {
    case field::text:
        return header.text(f.offset, f.width);
    case field::word32:
        return unless_ones(header.number<std::uint32_t>(f.offset));
    case field::word16:
        return printed("%u", header.number<std::uint16_t>(f.offset));
    case field::byte:
        return printed("%u", header.number<std::uint8_t>(f.offset));
    case field::word16_or_none:
        return unless_ones(header.number<std::uint16_t>(f.offset));
    case field::byte_or_none:
        return unless_ones(header.number<std::uint8_t>(f.offset));
    case field::real: {
        // Compared as bits, because all ones make a NaN, which as a float equals nothing, not even
        // itself.
        const auto bits = header.number<std::uint32_t>(f.offset);
        return bits == 0xffffffff ? "" : printed("%f", std::bit_cast<float>(bits));
    }
    case field::smpte: {
        const auto word = header.number<std::uint32_t>(f.offset);
        if (word == 0xffffffff) return "";
        // Each digit has four bits of its own, so 0x01020304 becomes "01:02:03:04".
        return printed("%02X:%02X:%02X:%02X", word >> 24, word >> 16 & 0xff, word >> 8 & 0xff, word & 0xff);
    }
    case field::transfer:
    case field::colorimetric: {
        const unsigned code = header.number<std::uint8_t>(f.offset);
        // Linear, unspecified logarithmic and the two kinds of depth: names for a transfer
        // characteristic that say nothing about colours.
        const bool no_color = code == 2 || code == 3 || code == 11 || code == 12;
        return printed("%u (%s)", code,
                       f.kind == field::colorimetric && no_color ? "not applicable"
                                                                 : dpx_characteristic_name(code));
    }
    }
    return {};
}

void add_attributes(image& out, const header_bytes& header, std::span<const header_field> fields)
{
    // An undefined or empty field adds no key at all, rather than one with an empty value.
    for (const header_field& f : fields) {
        std::string text = attribute_text(header, f);
        if (!text.empty()) out.metadata[f.key] = std::move(text);
    }
}

// Frames a second times 100; 0 for rates that no film has.
int rate_in_hundredths(float rate)
{
    // A rate of 23.976 gives 2398. A NaN, which is what an undefined field holds, fails the
    // comparisons and gives 0. The upper limit keeps the product within an int.
    return rate > 0 && rate < 1e6f ? static_cast<int>(rate * 100 + 0.5f) : 0;
}

// The 16 digits divide into 2, 2, 2, 6 and 4: "0102031234560078" has manufacturer 1, type 2,
// offset 3, prefix 123456 and count 78. If fewer than five numbers are found, the keycode is a
// default one. In make_keycode the offset comes after the count.
keycode parse_edge_code(const std::string& text)
{
    int manufacturer, type, offset, prefix, count;
    if (std::sscanf(text.c_str(), "%2d%2d%2d%6d%4d", &manufacturer, &type, &offset, &prefix, &count) != 5)
        return {};
    return make_keycode(manufacturer, type, prefix, count, offset, 4, 64);
}

// Some fields are used twice: as texts in the metadata and as numbers in members of the image.
void read_industry_header(image& out, const header_bytes& header)
{
    add_attributes(out, header, industry_fields);
    out.keycode = parse_edge_code(header.text(0, 16));
    // An undefined position becomes -1 as a signed number.
    out.frame = header.number<std::int32_t>(48);
    out.rate_num = rate_in_hundredths(header.number<float>(60));
    // The television rate steps in when the film rate is undefined or out of range.
    if (out.rate_num == 0) out.rate_num = rate_in_hundredths(header.number<float>(276));
    // 24 frames a second are thus 2400 / 100, and an unknown rate is 0 / 0.
    out.rate_den = out.rate_num ? 100 : 0;
    out.timecode = make_timecode(header.number<std::uint32_t>(256), header.number<std::uint32_t>(260));
    // Without a known rate the timecode stays as make_timecode returned it.
    if (out.rate_num) out.timecode.set_rate(out.rate_num);
}

void check(bool fine, const input_file& file, const char* message)
{
    if (!fine) throw io::invalid_format(file.path(), message);
}

// For unsigned types, where the maximum is the pattern with all bits set. It suits fields for
// which 0 is a sensible default, such as paddings.
template <class T>
T zero_if_undefined(T value)
{
    return value == std::numeric_limits<T>::max() ? 0 : value;
}

// Gives the image its planes.
void begin_dpx_picture(image& out, const input_file& file, const dpx_layout& layout, std::uint32_t width,
                       std::uint32_t height)
{
    // Comes first so that the number of bytes left, computed below, is above 0.
    check(layout.offset < file.size(), file, "Invalid offset");
    const bool bytes = layout.bits == 8;
    // Takes the size as the file has it: in the layout it is already an int, which would be
    // negative from 0x80000000 on.
    check_picture_size(file.path(), width, height, bytes ? 3 : 4, file.size() - layout.offset);
    const bool swapped = layout.packed_words() && layout.big_endian;
    // 8 bits get a plane of bytes for each channel. The other depths share one plane of 32 bits,
    // named "U" instead of "u" for packed big-endian words.
    const char* planes = !bytes ? (swapped ? "U" : "u") : layout.alpha ? "BGRA" : "BGR";
    begin_picture(out, file.path(), planes, bytes ? 8 : 32, layout.width, layout.height);
}

// Fills the layout first and checks it afterwards, so values out of range may stand in it for a
// while, but they don't get returned.
dpx_layout read_dpx_header(const input_file& file, bool big_endian, image& out)
{
    // The last of scan_fields ends here: 1640 + 4.
    constexpr std::size_t longest = 1644;
    const header_bytes header(file, 0, longest, big_endian);
    const auto generic_size = header.number<std::uint32_t>(24);
    const auto width = header.number<std::uint32_t>(772);
    const auto height = header.number<std::uint32_t>(776);
    const unsigned descriptor = header.number<std::uint8_t>(800);
    const unsigned packing = header.number<std::uint16_t>(804);

    dpx_layout layout;
    layout.big_endian = big_endian;
    layout.width = static_cast<int>(width);
    layout.height = static_cast<int>(height);
    layout.bits = header.number<std::uint8_t>(803);
    layout.alpha = descriptor == 51;
    layout.filled = packing != 0;
    // An undefined orientation has to count as 0, since all bits set would include this one and
    // turn the picture over.
    layout.bottom_up = zero_if_undefined(header.number<std::uint16_t>(768)) & 2;
    // The offset of the image element goes first; if it is 0 or undefined, the one at the
    // beginning of the file is used.
    layout.offset = zero_if_undefined(header.number<std::uint32_t>(808));
    if (layout.offset == 0) layout.offset = header.number<std::uint32_t>(4);
    layout.line_padding = zero_if_undefined(header.number<std::uint32_t>(812));

    // A file that ends before byte 800 is refused here, as its descriptor reads as 255.
    check(descriptor == 50 || descriptor == 51, file, "Unsupported descriptor");
    check(layout.bits == 8 || layout.bits == 10 || layout.bits == 12 || layout.bits == 16, file,
          "Unsupported bit depth");
    // 12 bits may be packed as 0 or 1, 10 bits as 1 alone; for 8 and 16 bits the packing isn't
    // checked.
    check(layout.bits != 12 || packing <= 1, file, "Unsupported packing type for 12 bit image");
    check(layout.bits != 10 || packing == 1, file, "Unsupported packing type for 10 bit image");
    check(header.number<std::uint16_t>(806) == 0, file, "Unsupported encoding");

    // Nothing in the image has changed up to here, so a header refused above leaves it as it was.
    begin_dpx_picture(out, file, layout, width, height);
    add_attributes(out, header, general_fields);
    // The last source field takes the bytes 1632 to 1635, so the header needs at least 1636. In a
    // shorter one these bytes belong to whatever follows it.
    if (generic_size > 1635) add_attributes(out, header, source_fields);
    if (generic_size > 1643) add_attributes(out, header, scan_fields);
    // The industry header begins where the generic one ends. Any other size, undefined included,
    // means that it isn't read.
    if (header.number<std::uint32_t>(28) == industry_size)
        read_industry_header(out, header_bytes(file, generic_size, industry_size, big_endian));
    return layout;
}

dpx_layout read_cineon_header(const input_file& file, bool big_endian, image& out)
{
    // The frame number at 1068 is the last that is read, and it ends here.
    constexpr std::size_t longest = 1072;
    const header_bytes header(file, 0, longest, big_endian);
    const auto width = header.number<std::uint32_t>(200);
    const auto height = header.number<std::uint32_t>(204);
    const unsigned packing = header.number<std::uint8_t>(681);

    check(header.number<std::uint8_t>(193) == 3, file, "Unsupported number of channels");
    // The descriptions of the three channels lie 28 bytes apart, with the depths at 198, 226 and
    // 254. They must agree, because the layout has room for a single size and depth.
    for (const int channel : {0, 28, 56}) {
        check(header.number<std::uint8_t>(198 + channel) == 10, file, "Unsupported bit depth");
        check(header.number<std::uint32_t>(200 + channel) == width &&
                  header.number<std::uint32_t>(204 + channel) == height,
              file, "Unsupported variant");
    }
    check(header.number<std::uint8_t>(680) == 0, file, "Unsupported interleave type");
    check(packing == 1 || packing == 3 || packing == 5, file, "Unsupported packing type");

    // Depth, alpha, filling and orientation aren't set here, so Cineon files rely on what
    // dpx_layout gives them.
    dpx_layout layout;
    layout.big_endian = big_endian;
    layout.width = static_cast<int>(width);
    layout.height = static_cast<int>(height);
    layout.offset = header.number<std::uint32_t>(4);
    layout.line_padding = zero_if_undefined(header.number<std::uint32_t>(684));
    begin_dpx_picture(out, file, layout, width, height);

    // Without a film header the pixels begin here.
    if (layout.offset < static_cast<std::int64_t>(longest)) return layout;
    const unsigned perforation = header.number<std::uint8_t>(1026);
    const auto prefix = header.number<std::uint32_t>(1028);
    const auto count = header.number<std::uint32_t>(1032);
    // The limits are two, six and four digits, as in the edge code of DPX. Undefined numbers, 255
    // or 0xffffffff, lie above them and leave the keycode alone. The limits also make the casts to
    // int exact.
    if (perforation <= 99 && prefix <= 999999 && count <= 9999)
        out.keycode = make_keycode(0, 0, static_cast<int>(prefix), static_cast<int>(count),
                                   static_cast<int>(perforation), 4, 64);
    // As in DPX, an undefined number becomes -1.
    out.frame = header.number<std::int32_t>(1068);
    return layout;
}

} // namespace

// The file must stand at its beginning, since the four bytes are taken from the current position.
// The headers are then read by offset, these bytes included.
dpx_layout read_dpx_layout(input_file& file, image& out)
{
    switch (file.big<std::uint32_t>()) {
    case 0x53445058: // "SDPX"
        return read_dpx_header(file, true, out);
    // The same letters in a little-endian file, which come out as "XPDS" when read in big-endian
    // order. The two Cineon numbers below are each other's reverse in the same way.
    case 0x58504453:
        return read_dpx_header(file, false, out);
    case 0x802a5fd7:
        return read_cineon_header(file, true, out);
    case 0xd75f2a80:
        return read_cineon_header(file, false, out);
    default:
        throw io::invalid_signature(file.path());
    }
}

} // namespace img
