#include "player/base/command_messages.h"
#include "player/base/exceptions.h"
#include "player/export/lookup_export.h"
#include "player/export/lookup_import.h"
#include "player/image/color_encoding.h"
#include "tests/scratch_folder.h"

#include <gmock/gmock.h>

#include <cmath>

using img::lookup_table;

namespace {

class LookupTables : public testing::Test
{
  protected:
    lookup_table import(const std::string& name, const std::string& text)
    {
        lookup_table table;
        import_lookup_table(folder.write(name, text), table);
        return table;
    }

    scratch_folder folder;
};

// A cube whose colours differ in every node and channel.
lookup_table some_cube(bool srgb)
{
    std::vector<std::uint16_t> values(lookup_table::size_3d);
    for (std::size_t i = 0; i < values.size(); i++)
        if (i % 4 != 3) values[i] = static_cast<std::uint16_t>(512 + (i * 7) % 4000);
    return img::make_lookup_table_3d(std::move(values), srgb);
}

TEST_F(LookupTables, ComeBackAsTheyWere)
{
    std::vector<double> curves(lookup_table::size_1d);
    for (std::size_t i = 0; i < curves.size(); i++)
        curves[i] = static_cast<double>(i) / 4000;
    const lookup_table cube = some_cube(true), linear = some_cube(false),
                       curve = img::make_lookup_table_1d(curves, true);
    const struct {
        const char* name;
        const lookup_table& table;
    } cases[] = {{"a.CUBE", cube}, {"a.3dl", cube}, {"a.cms", linear}, {"b.cube", curve}, {"b.lut", curve}};
    for (const auto& [name, table] : cases) {
        export_lookup_table(folder / name, table);
        EXPECT_THAT(folder.read(name), testing::HasSubstr("\r\n"));
        lookup_table again;
        import_lookup_table(folder / name, again);
        EXPECT_EQ(again.flag_3d(), table.flag_3d()) << name;
        EXPECT_EQ(again.flag_1d(), table.flag_1d()) << name;
        EXPECT_THAT(again.values_3d(),
                    testing::Pointwise(testing::Truly([](const auto& pair) {
                                           return std::abs(std::get<0>(pair) - std::get<1>(pair)) <= 1;
                                       }),
                                       table.values_3d()))
            << name;
        EXPECT_THAT(again.values_1d(), testing::Pointwise(testing::DoubleNear(1e-5), table.values_1d()))
            << name;
    }
    EXPECT_THROW(export_lookup_table(folder / "c.lut", cube), io::invalid_format);
    EXPECT_THROW(export_lookup_table(folder / "c.txt", curve), io::invalid_format);
    EXPECT_THROW(export_lookup_table(folder / "none/c.cube", cube), io::open_error);
    EXPECT_EQ(folder.read("c.lut"), "");
}

TEST_F(LookupTables, WithoutATableFilmBecomesLight)
{
    export_lookup_table(folder / "a.cube", {});
    EXPECT_THAT(folder.read("a.cube"),
                testing::StartsWith("TITLE \"1D lookup table exported by Zantor Player\"\r\n"
                                    "LUT_1D_SIZE 1024\r\n\r\n0.000000 0.000000 0.000000\r\n"));
    EXPECT_THAT(folder.read("a.cube"), testing::EndsWith("\r\n1.000000 1.000000 1.000000\r\n"));
}

TEST_F(LookupTables, OfOtherSizesAndScales)
{
    const auto corner = [](const lookup_table& table) { // white
        return img::from_fixed_4_12(table.table_3d()[lookup_table::size_3d - 4]);
    };
    const std::string inputs = "0 64 128 1023\n";
    EXPECT_NEAR(corner(import("10.3dl", inputs + "0 0 0\n1023 1023 1023\nLUT8\n")), 0, 1e-3); // a single node
    const std::string dark = "0 0 0\n0 0 0\n0 0 0\n0 0 0\n0 0 0\n0 0 0\n0 0 0\n";
    EXPECT_NEAR(corner(import("10.3dl", inputs + dark + "1023 0 0\ngamma 1.0\n")), 1, 1e-3);
    EXPECT_NEAR(corner(import("16.3dl", inputs + dark + "65535 0 0\n")), 1, 1e-3);
    EXPECT_NEAR(corner(import("own.3dl", own_3dl_line + ("\r\n" + inputs) + dark + "1023 0 0\n")), 0.25,
                1e-3);
    EXPECT_NEAR(corner(import("real.3dl", "0 0.3 0.6 1\n" + dark + "0.5 0 0\n")), 0.5, 1e-3);

    // Red comes first in a cube, and its range is one of linear values.
    const lookup_table cube =
        import("a.cube", "\uFEFFTITLE \"x\"\nLUT_3D_SIZE 2\nLUT_3D_INPUT_RANGE 0 1\n\n0 0 0\n1 0 0\n" +
                             dark.substr(0, 36));
    const std::size_t red = 8 * 289 * 4; // film code 512
    EXPECT_NEAR(img::from_fixed_4_12(cube.table_3d()[red]), img::cineon_code_to_linear(512), 1e-3);
    EXPECT_TRUE(cube.flag_3d());

    const lookup_table curve = import("a.cms", "NUCODA\nLUT_1D_SIZE 2\n0 0 1\n1 0.5 0\n");
    EXPECT_DOUBLE_EQ(curve.table_1d()[1023], 1);
    EXPECT_NEAR(curve.table_1d()[2 * 1024 + 341], 2 / 3.0, 1e-6);
    EXPECT_FALSE(curve.flag_1d());

    const lookup_table faint = import("a.lut", "LUT: 3 2 4096\n0 819 0 819 0 819\n");
    EXPECT_NEAR(faint.table_1d()[1023], 0.2, 1e-6);
    EXPECT_EQ(faint.table_1d()[1024], 0);
}

TEST_F(LookupTables, TellWhatIsWrongWithThem)
{
    const struct {
        const char *name, *text, *message;
    } cases[] = {
        {"a.cube", "LUT_1D_SIZE 1\n0 0 0\n", "Invalid 1D table size"},
        {"a.cube", "LUT_1D_SIZE 65537\n0 0 0\n", "Invalid 1D table size"},
        {"a.cube", "LUT_3D_SIZE 99999999999\n0 0 0\n", "Invalid 3D table size"},
        {"a.cube", "LUT_3D_SIZE -2\n0 0 0\n", "Invalid 3D table size"},
        {"a.cube", "LUT_3D_SIZE 2\nLUT_1D_SIZE 2\n0 0 0\n", "3D+1D tables are not supported"},
        {"a.cube", "0 0 0\n", "Missing table size"},
        {"a.cube", "LUT_1D_SIZE 2\n0 0 0\n0 nan 0\n", "Invalid data line"},
        {"a.cube", "LUT_3D_SIZE 256\n0 0 0\n", "Unexpected end of file"},
        {"a.cube", "LUT_3D_SIZE 2\n", "Unexpected end of file"},
        {"a.3dl", "0 1 2 3\n", "Unexpected end of file"},
        {"a.lut", "LUT: 4 256\n", "Unsupported channel count or invalid table size"},
        {"a.lut", "LUT: 3 2\n0 1 2 3 4\n", "Unexpected end of file"},
        {"a.lut", "LUT: 3 2 65536f\n0 15360 0 15360 0 15360\n", "Unsupported depth"},
        {"a.txt", "", "Unrecognized file type"},
    };
    for (const auto& [name, text, message] : cases) {
        lookup_table table = some_cube(true);
        try {
            import_lookup_table(folder.write(name, text), table);
            ADD_FAILURE() << text;
        } catch (const io::exception& error) {
            EXPECT_STREQ(error.message(), message) << text;
        }
        EXPECT_EQ(table.values_3d(), some_cube(true).values_3d());
    }

    // What is left of a cube with five nodes an axis is more than one with three. It counts all the same.
    static std::string told;
    command_message_hook = [](const std::string& line) { told += line; };
    std::string cut = "0 1 2 3 4\n";
    for (int i = 0; i < 60; i++)
        cut += "1 1 1\n";
    EXPECT_NE(import("cut.3dl", cut).table_3d(), nullptr);
    command_message_hook = nullptr;
    EXPECT_THAT(told, testing::HasSubstr("cut.3dl\": Unexpected end of file"));
}

TEST_F(LookupTables, ViewsOfAConfiguration)
{
    const std::string path = folder.write("a,b.ocio", R"(ocio_profile_version: 2
roles: {default: lin, scene_linear: lin}
displays:
  screen:
    - !<View> {name: plain, colorspace: out}
    - !<View> {name: dark, colorspace: out, looks: quarter}
looks:
  - !<Look> {name: quarter, process_space: lin, transform: !<CDLTransform> {slope: [0.25, 0.25, 0.25]}}
colorspaces:
  - !<ColorSpace> {name: lin}
  - !<ColorSpace> {name: out, from_scene_reference: !<ExponentTransform> {value: [2, 2, 2, 1], direction: inverse}}
)");
    const auto at_half = [&](const std::string& settings) {
        lookup_table table;
        import_lookup_table(path + settings, table);
        EXPECT_TRUE(table.flag_3d());
        return img::from_fixed_4_12(table.table_3d()[(8 * 289 + 8 * 17 + 8) * 4]); // film code 512
    };
    EXPECT_NEAR(at_half(""), std::sqrt(img::cineon_code_to_linear(512)), 1e-3);
    EXPECT_NEAR(at_half(",lin,screen,dark"), std::sqrt(img::cineon_code_to_linear(512) / 4), 1e-3);
    EXPECT_NEAR(at_half(",@lin"), std::sqrt(512 / 1023.0), 1e-3);
    EXPECT_ANY_THROW(at_half(",nowhere"));
}

} // namespace
