#pragma once

#include "platform/replace_file.h"
#include "player/formats/qivf.h"
#include "player/movies/wave_context.h"

#include <memory>
#include <string>
#include <vector>

// Writes a QIVF movie. Results are those of img::qivf_result; the first failed write is what every later call
// returns.
//
// Another program may be reading the file that is there already: it stays until the new movie is complete.
// One that is given up, by destroying this, keeps its full batches unless they would replace such a file.
class qivf_save_context2
{
  public:
    // `sound` is null for a silent movie, `rate` in frames per 100 seconds. The context is of no use unless
    // `result` is 0.
    qivf_save_context2(const std::string& path, int width, int height, int quality,
                       const std::string& creator, const wave_format* sound, int rate, int& result);
    ~qivf_save_context2();

    // An 8-bit frame with blue, green and red; its alpha is left out. Frames are written in batches.
    int add_frame(const img::image& frame, std::vector<unsigned char> audio);
    int flush();
    int finish(); // only now is the movie in its place

  private:
    int commit();

    platform::file_replacement file_;
    std::shared_ptr<img::qivf_writer> writer_;
    bool replaces_ = false;
    bool has_frames_ = false;             // in the file
    std::vector<img::qivf_frame> frames_; // the first `pending_` are still to be written
    std::vector<std::vector<unsigned char>> sounds_;
    std::size_t pending_ = 0;
    int result_ = 0;
};

// What is known about the frame goes with it: its number, rate, keycode and timecodes.
void write_frame_metadata(img::qivf_frame& to, const img::image& frame);
