#include "player/formats/exr_attributes.h"

#include "player/base/printed.h"

#include <OpenEXR/ImfBoxAttribute.h>
#include <OpenEXR/ImfChannelListAttribute.h>
#include <OpenEXR/ImfChromaticitiesAttribute.h>
#include <OpenEXR/ImfCompressionAttribute.h>
#include <OpenEXR/ImfDoubleAttribute.h>
#include <OpenEXR/ImfEnvmapAttribute.h>
#include <OpenEXR/ImfFloatAttribute.h>
#include <OpenEXR/ImfIntAttribute.h>
#include <OpenEXR/ImfKeyCodeAttribute.h>
#include <OpenEXR/ImfLineOrderAttribute.h>
#include <OpenEXR/ImfMatrixAttribute.h>
#include <OpenEXR/ImfPreviewImageAttribute.h>
#include <OpenEXR/ImfRationalAttribute.h>
#include <OpenEXR/ImfStandardAttributes.h>
#include <OpenEXR/ImfStringAttribute.h>
#include <OpenEXR/ImfStringVectorAttribute.h>
#include <OpenEXR/ImfTileDescriptionAttribute.h>
#include <OpenEXR/ImfTimeCodeAttribute.h>
#include <OpenEXR/ImfVecAttribute.h>

#include <algorithm>
#include <cstdint>
#include <limits>
#include <span>

namespace img {

namespace {

constexpr const char* compression_names[] = {
    "NO_COMPRESSION",    "RLE_COMPRESSION", "ZIPS_COMPRESSION", "ZIP_COMPRESSION",  "PIZ_COMPRESSION",
    "PXR24_COMPRESSION", "B44_COMPRESSION", "B44A_COMPRESSION", "DWAA_COMPRESSION", "DWAB_COMPRESSION"};
constexpr const char* line_order_names[] = {"INCREASING_Y", "DECREASING_Y", "RANDOM_Y"};
constexpr const char* envmap_names[] = {"ENVMAP_LATLONG", "ENVMAP_CUBE"};
constexpr const char* pixel_type_names[] = {"Imf::UINT", "Imf::HALF", "Imf::FLOAT"};
constexpr const char* level_mode_names[] = {"ONE_LEVEL", "MIPMAP_LEVELS", "RIPMAP_LEVELS"};
constexpr const char* level_rounding_names[] = {"ROUND_DOWN", "ROUND_UP"};

// Codes that a newer library knows are shown as numbers.
std::string name_of(int code, std::span<const char* const> names)
{
    if (code >= 0 && static_cast<std::size_t>(code) < names.size()) return names[code];
    return printed("%d", code);
}

template <class Items, class Text>
std::string braced(const Items& items, Text text)
{
    std::string all = "{";
    for (const auto& item : items) {
        if (all.size() > 1) all += ',';
        all += text(item);
    }
    return all + '}';
}

// One `text` for each kind of value, in the order in which exr_attribute_text tries them.
std::string text(int value)
{
    return printed("%d", value);
}

std::string text(double value)
{
    return printed("%.10g", value);
}

std::string text(const std::string& value)
{
    return value;
}

template <class T>
std::string text(const Imath::Vec2<T>& v)
{
    return "{" + text(v.x) + "," + text(v.y) + "}";
}

template <class T>
std::string text(const Imath::Vec3<T>& v)
{
    return "{" + text(v.x) + "," + text(v.y) + "," + text(v.z) + "}";
}

template <class T>
std::string text(const Imath::Box<T>& box)
{
    return "{" + text(box.min) + "," + text(box.max) + "}";
}

template <class T, std::size_t N>
std::string matrix_text(const T (&rows)[N][N])
{
    return braced(rows, [](const T(&row)[N]) { return braced(row, [](T value) { return text(value); }); });
}

template <class T>
std::string text(const Imath::Matrix33<T>& matrix)
{
    return matrix_text(matrix.x);
}

template <class T>
std::string text(const Imath::Matrix44<T>& matrix)
{
    return matrix_text(matrix.x);
}

std::string text(const Imf::Rational& value)
{
    return printed("%d/%u", value.n, value.d);
}

std::string text(Imf::Compression value)
{
    return name_of(value, compression_names);
}

std::string text(Imf::LineOrder value)
{
    return name_of(value, line_order_names);
}

std::string text(Imf::Envmap value)
{
    return name_of(value, envmap_names);
}

std::string text(const Imf::Channel& channel)
{
    std::string type = name_of(channel.type, pixel_type_names);
    if (channel.xSampling != 1 || channel.ySampling != 1) type += printed("/%d", channel.xSampling);
    if (channel.ySampling != channel.xSampling) type += printed(":%d", channel.ySampling);
    return type;
}

std::string text(const Imf::ChannelList& channels)
{
    std::string all;
    for (auto c = channels.begin(); c != channels.end(); ++c)
        all += (all.empty() ? "{" : ",{") + std::string(c.name()) + "," + text(c.channel()) + "}";
    return "{" + all + "}";
}

std::string text(const Imf::StringVector& items)
{
    std::string all;
    for (const std::string& item : items)
        all += (&item == items.data() ? "" : ",") + item;
    return "{" + all + "}";
}

std::string text(const Imf::TimeCode& t)
{
    return printed("%02d:%02d:%02d:%02d df:%d cf:%d f/p:%d bgf0:%d bgf1:%d bgf2:%d", t.hours(), t.minutes(),
                   t.seconds(), t.frame(), t.dropFrame(), t.colorFrame(), t.fieldPhase(), t.bgf0(), t.bgf1(),
                   t.bgf2());
}

std::string text(const Imf::KeyCode& k)
{
    return printed("%02d %02d %06d %04d %02d ppf:%d ppc:%d", k.filmMfcCode(), k.filmType(), k.prefix(),
                   k.count(), k.perfOffset(), k.perfsPerFrame(), k.perfsPerCount());
}

std::string text(const Imf::Chromaticities& c)
{
    return "{" + text(c.red) + "," + text(c.green) + "," + text(c.blue) + "," + text(c.white) + "}";
}

std::string text(const Imf::TileDescription& tiles)
{
    return printed("{%u,%u,", tiles.xSize, tiles.ySize) + name_of(tiles.mode, level_mode_names) + "," +
           name_of(tiles.roundingMode, level_rounding_names) + "}";
}

std::string text(const Imf::PreviewImage& preview)
{
    return printed("[preview image %dx%d]", preview.width(), preview.height());
}

template <class T>
bool text_if(const Imf::Attribute& attribute, std::string& out)
{
    const auto* typed = dynamic_cast<const Imf::TypedAttribute<T>*>(&attribute);
    if (typed) out = text(typed->value());
    return typed != nullptr;
}

// The first type that fits makes the text.
template <class... Types>
std::string text_of_first(const Imf::Attribute& attribute)
{
    std::string out;
    if (!(text_if<Types>(attribute, out) || ...)) out = "[type " + std::string(attribute.typeName()) + "]";
    return out;
}

// Frames a second times 100, or 0. The numbers come from a file, so the sum needs 64 bits.
int rate_in_hundredths(std::int64_t n, std::int64_t d)
{
    if (n <= 0 || d <= 0) return 0;
    return static_cast<int>(std::min<std::int64_t>((n * 100 + d / 2) / d, std::numeric_limits<int>::max()));
}

// An attribute that the library refuses is left out.
template <class Add>
void add_if_valid(Add add)
{
    try {
        add();
    } catch (const std::exception&) {
    }
}

} // namespace

std::string exr_attribute_text(const Imf::Attribute& attribute)
{
    using namespace Imath;
    return text_of_first<int, float, double, std::string, V2i, V2f, V2d, V3i, V3f, V3d, Box2i, Box2f, M33f,
                         M33d, M44f, M44d, Imf::Rational, Imf::Compression, Imf::LineOrder, Imf::Envmap,
                         Imf::ChannelList, Imf::StringVector, Imf::TimeCode, Imf::KeyCode,
                         Imf::Chromaticities, Imf::TileDescription, Imf::PreviewImage>(attribute);
}

void exr_header_to_image(const Imf::Header& header, image& out)
{
    int rate = 0;
    if (Imf::hasFramesPerSecond(header)) {
        const Imf::Rational& fps = Imf::framesPerSecond(header);
        rate = rate_in_hundredths(fps.n, fps.d);
        if (fps.d > 0 && fps.d <= std::numeric_limits<std::int32_t>::max()) {
            out.rate_num = fps.n;
            out.rate_den = static_cast<std::int32_t>(fps.d);
        }
    }
    if (Imf::hasTimeCode(header)) {
        const Imf::TimeCode& time = Imf::timeCode(header);
        const auto packing = rate == 5000 ? Imf::TimeCode::TV50_PACKING : Imf::TimeCode::TV60_PACKING;
        out.timecode = make_timecode(time.timeAndFlags(packing), time.userData());
        out.timecode.set_rate(rate);
    }
    if (Imf::hasKeyCode(header)) {
        const Imf::KeyCode& k = Imf::keyCode(header);
        out.keycode = make_keycode(k.filmMfcCode(), k.filmType(), k.prefix(), k.count(), k.perfOffset(),
                                   k.perfsPerFrame(), k.perfsPerCount());
    }
    for (auto a = header.begin(); a != header.end(); ++a)
        out.metadata[a.name()] = exr_attribute_text(a.attribute());
}

void exr_image_to_header(Imf::Header& header, int rate_num, int rate_den, const timecode& time,
                         const keycode& code)
{
    if (rate_num > 0 && rate_den > 0)
        Imf::addFramesPerSecond(header, Imf::Rational(rate_num, static_cast<unsigned>(rate_den)));
    if (time.is_valid()) {
        const bool fifty = rate_den > 0 && rate_num == std::int64_t{rate_den} * 50;
        add_if_valid([&] {
            Imf::addTimeCode(
                header, Imf::TimeCode(time.time, time.user_bits,
                                      fifty ? Imf::TimeCode::TV50_PACKING : Imf::TimeCode::TV60_PACKING));
        });
    }
    if (code.is_valid()) {
        add_if_valid([&] {
            Imf::addKeyCode(header,
                            Imf::KeyCode(code.film_mfc_code, code.film_type, code.prefix, code.count,
                                         code.perf_offset, code.perfs_per_frame, code.perfs_per_count));
        });
    }
}

} // namespace img
