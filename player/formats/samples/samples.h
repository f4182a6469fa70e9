#pragma once

#include "tests/scratch_folder.h"
#include "tests/source_dir.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>
#include <vector>

// Picture files of every kind that the player reads, made by public tools. Each is compared with what an
// independent reader finds in it, and then damaged in many ways.
namespace samples {

struct sample {
    const char* file; // its extension chooses the format
    // A shell command that makes the file from rgb.png, rgba.png, grey.png or greya.png (8 bits, 61 x 43), or
    // from the same as .pam or .ppm. $SAMPLES is the folder of the makers.
    const char* make;
    // Makes readable.png of files that oiiotool can't read.
    const char* other_reader = nullptr;
    double within = 0; // difference allowed from the independent reader, in steps of 1/255
    // False where oiiotool reads the format wrongly or in another encoding: tested elsewhere.
    bool compare = true;
};

inline std::ostream& operator<<(std::ostream& out, const sample& s)
{
    return out << s.file;
}

inline const std::vector<sample> all = {
    {"palette.bmp", "convert rgb.png -colors 100 -type palette -compress none BMP3:palette.bmp"},
    {"rgb.bmp", "convert rgb.png BMP3:rgb.bmp"},
    {"alpha.dpx", "oiiotool rgba.png -d uint8 -o alpha.dpx"},
    {"ten.dpx", "oiiotool rgb.png -d uint10 -o ten.dpx", nullptr, 0.25},
    {"twelve.dpx", "oiiotool rgb.png -d uint12 --attrib dpx:Packing Packed -o twelve.dpx", nullptr, 0.25},
    {"zip.exr", "oiiotool rgba.png -d half --compression zip -o zip.exr"},
    {"floats.exr", "oiiotool rgb.png -d float --compression zips -o floats.exr", nullptr, 0.13},
    {"piz.exr", "oiiotool rgb.png -d half --compression piz -o piz.exr"},
    {"tiled.exr", "oiiotool rgba.png -d half --compression dwaa --tile 16 16 -o tiled.exr"},
    {"rgb.hdr", "oiiotool rgb.png -o rgb.hdr", nullptr, 2},
    {"grey.jpg", "cjpeg -quality 90 -outfile grey.jpg grey.ppm", nullptr, 1},
    {"rgb.jpg", "cjpeg -quality 90 -outfile rgb.jpg rgb.ppm", nullptr, 1},
    {"progressive.jpg", "cjpeg -progressive -arithmetic -outfile progressive.jpg rgb.ppm", nullptr, 1},
    {"grey.png", "cp grey.png x && mv x grey.png"},
    {"greya.png", "cp greya.png x && mv x greya.png"},
    {"transparent.png", "convert rgba.png -colors 200 PNG8:transparent.png"},
    {"bits.png", "convert grey.png -monochrome -depth 1 bits.png"},
    {"interlaced.png", "convert rgba.png -interlace PNG interlaced.png"},
    {"deep.png", "oiiotool rgba.png -d uint16 -o deep.png", nullptr, 1},
    {"palette.png", "pnmquant 200 rgb.ppm 2>x | pnmtopng > palette.png"},
    {"grey.psd", "convert greya.png -compress none grey.psd"},
    {"rgb.psd", "convert rgb.png -compress none rgb.psd"},
    {"packed.psd", "convert rgba.png -compress rle packed.psd", "cp rgba.png readable.png"},
    {"rgba.rla", "oiiotool rgba.png -d uint8 -o rgba.rla"},
    {"deep.rla", "oiiotool rgb.png -d uint16 -o deep.rla", nullptr, 1},
    {"float.rpf", "oiiotool rgb.png -d float -o rgb.rla && cp rgb.rla float.rpf", nullptr, 0, false},
    {"grey.sgi", "convert grey.png -compress none grey.sgi"},
    {"rgb.sgi", "pnmtosgi -rle rgb.ppm > rgb.sgi"},
    {"deep.rgb", "oiiotool rgb.png -d uint16 -o deep.rgb"},
    {"rgba.sgi", "convert rgba.png -compress rle rgba.sgi"},
    {"grey.tga", "convert grey.png -compress none grey.tga"},
    {"rgb.tga", "ffmpeg -v error -i rgb.png -rle 1 -pix_fmt bgr24 rgb.tga"},
    {"rgba.tga", "convert rgba.png -compress rle rgba.tga"},
    {"small.tga", "ffmpeg -v error -i rgb.png -pix_fmt rgb555le small.tga", nullptr, 4},
    {"lzw.tif", "convert rgb.png -compress lzw lzw.tif"},
    {"tiled.tif", "oiiotool rgba.png -d uint8 --tile 16 16 -o tiled.tif"},
    {"float.tif", "oiiotool rgb.png -d float --planarconfig separate -o float.tif", nullptr, 0.13},
    {"half.tx", "oiiotool rgba.png -d half -otex half.tx", nullptr, 0.13},
    {"rgb.pic", "python3 $SAMPLES/pic.py rgb.ppm rgb.pic"},
    {"apart.pic", "python3 $SAMPLES/pic.py --raw --apart rgba.pam apart.pic", "cp rgba.png readable.png"},
    {"dxt1.dds", "convert rgb.png -crop 60x40+0+0 +repage -define dds:compression=dxt1 dxt1.dds", nullptr, 2},
    {"dxt5.dds", "convert rgba.png -crop 60x40+0+0 +repage -define dds:compression=dxt5 dxt5.dds", nullptr,
     2},
    {"plain.dds", "convert rgba.png -define dds:compression=none plain.dds"},
    {"rgba.iff", "oiiotool rgba.png -d uint8 -o rgba.iff"},
    {"deep.iff", "oiiotool rgba.png -d uint16 -o deep.iff"},
    {"raw.iff", "oiiotool rgba.png -d uint16 --compression none -o raw.iff"},
    {"planes.iff", "pnmquant 30 rgb.ppm 2>x | ppmtoilbm -fixplanes 5 >planes.iff 2>x",
     "ilbmtoppm planes.iff 2>x | pnmtopng >readable.png"},
    {"packed.iff", "ppmtoilbm -24force -compress rgb.ppm >packed.iff 2>x", "cp rgb.png readable.png"},
    {"floats.tvimg", "python3 $SAMPLES/tvimg.py rgb.ppm floats.tvimg", "cp rgb.png readable.png", 0.13},
    {"packed.tvimg", "python3 $SAMPLES/tvimg.py --pack rgba.pam packed.tvimg", "cp rgba.png readable.png",
     0.13},
    {"bytes.tvi", "python3 $SAMPLES/tvimg.py --bytes rgb.ppm bytes.tvi", "cp rgb.png readable.png"},
    {"frame.yuv", "convert rgb.png -resize 352x240! -depth 8 -sampling-factor 4:2:2 UYVY:frame.yuv",
     "ffmpeg -v error -f rawvideo -pix_fmt uyvy422 -s 352x240 -i frame.yuv readable.png", 4},
};

// A folder with the source pictures, and a shell in it.
class workshop
{
  public:
    workshop();
    std::string operator/(const std::string& name) const { return folder_ / name; }
    const scratch_folder& folder() const { return folder_; }
    // Fails the test when the command does.
    bool run(const std::string& command) const
    {
        // Without an IFS a path with blanks stays one word.
        const std::string line = "IFS=; export SAMPLES='" + source_dir() + "/player/formats/samples'; cd " +
                                 folder_.path() + " && { " + command + "; }";
        const int result = std::system(line.c_str());
        EXPECT_EQ(result, 0) << command;
        return result == 0;
    }

  private:
    scratch_folder folder_;
};

// Flat areas, slopes and noise, so that run lengths, predictors and tables all have something to do.
inline std::string pam(int channels)
{
    constexpr int width = 61, height = 43;
    const char* kinds[] = {"", "GRAYSCALE", "GRAYSCALE_ALPHA", "RGB", "RGB_ALPHA"};
    std::string text = "P7\nWIDTH 61\nHEIGHT 43\nDEPTH " + std::to_string(channels) +
                       "\nMAXVAL 255\nTUPLTYPE " + kinds[channels] + "\nENDHDR\n";
    unsigned noise = 1;
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++)
            for (int c = 0; c < channels; c++) {
                noise = noise * 1664525 + 1013904223;
                int value = 40 * (c + 1);                                    // flat
                if (x > 20) value = (x * 4 + y * (c + 1)) & 255;             // slopes
                if (x > 40 && y > 20) value = static_cast<int>(noise >> 24); // noise
                text += static_cast<char>(value);
            }
    return text;
}

inline workshop::workshop()
{
    const char* names[] = {"", "grey", "greya", "rgb", "rgba"};
    for (int channels = 1; channels <= 4; channels++)
        folder_.write(names[channels] + std::string(".pam"), pam(channels));
    run("for n in grey greya rgb rgba; do pamtopng $n.pam > $n.png || exit 1; done; "
        "for n in grey rgb; do pamtopnm $n.pam > $n.ppm || exit 1; done");
}

} // namespace samples
