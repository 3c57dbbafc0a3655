// Writes GIF images and videos, each frame with the colours that suit it best.
//
//     LGifWriter writer({width, height}, 0);
//     while (NextFrame(image)) writer.WriteFrame(task, image, 40, file);
//     writer.Finish(file);
#pragma once

#include <optional>
#include <string>

#include "imaging/files/indexed.h"

class LGifWriter {
public:
    // How a frame's colours are chosen and spread.
    LPaletteMethod paletteMethod = LPaletteMethod::MedianCut;
    LIndexing indexing = LIndexing::Diffused;
    int colors = 256;                      // at most, of each frame
    std::optional<LImagePalette> palette;  // the same colours for all frames
    enum AfterFrame { Any, Stays, Cleared, Restored };
    AfterFrame afterFrame = Any;  // what the next one finds; videos that one can see through need them cleared
    bool isPlain = false;         // of the first version, "87a": a still image that nobody sees through

    // Without a size the image becomes large enough for all frames. The file is then written as a whole by Finish.
    // loops: how often a video starts again; 0: for ever, -1: never.
    explicit LGifWriter(LSize size, int loops = -1) : size_(size), loops_(loops) {}

    // WriteFrame and Finish append to `file`, which the caller may save and clear in between. A frame that fails adds
    // nothing.
    LResult WriteFrame(LTaskContext& task, const LImageBuffer& image, int milliseconds, std::string& file,
                       LPoint at = {});
    // The same in two steps: several threads may encode at once, and one adds the frames in their order.
    LResult EncodeFrame(LTaskContext& task, const LImageBuffer& image, int milliseconds, std::string& frame,
                        LPoint at = {}) const;
    void AddFrame(const std::string& frame, std::string& file);
    static void SetDuration(std::string& frame, int milliseconds);  // of an encoded frame of a video
    void Finish(std::string& file);

private:
    void AppendHeader(std::string& file, LSize size) const;

    const LSize size_;
    const int loops_;
    bool started_ = false;
    LSize extent_;         // of the frames that wait
    std::string waiting_;  // until the size is known
};
