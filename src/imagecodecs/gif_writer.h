// Writes GIF images and videos. Each frame has its own palette, unless all share one.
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
    // How the colours of a frame are chosen, and assigned to its pixels.
    LPaletteMethod paletteMethod = LPaletteMethod::MedianCut;
    LIndexing indexing = LIndexing::Diffused;
    int colors = 256;                      // the largest number of colours in a frame
    std::optional<LImagePalette> palette;  // if set, all frames use this palette
    enum AfterFrame { Any, Stays, Cleared, Restored };
    // What happens to a frame before the next one is drawn; transparent videos need Cleared.
    AfterFrame afterFrame = Any;
    bool isPlain = false;  // writes the first version of the format, "87a", for opaque still images

    // Without a size, the image becomes large enough for all frames, and only Finish writes the file. `loops`: how
    // often a video is repeated; 0: for ever, -1: never.
    explicit LGifWriter(LSize size, int loops = -1) : size_(size), loops_(loops) {}

    // WriteFrame and Finish append to `file`, which the caller may save and clear in between. If a frame fails, nothing
    // is appended.
    LResult WriteFrame(LTaskContext& task, const LImageBuffer& image, int milliseconds, std::string& file,
                       LPoint at = {});
    // Does the same in two steps, so that several threads can encode frames, while one thread adds them in their order.
    LResult EncodeFrame(LTaskContext& task, const LImageBuffer& image, int milliseconds, std::string& frame,
                        LPoint at = {}) const;
    void AddFrame(const std::string& frame, std::string& file);
    // Change an encoded frame of a video.
    static void SetDuration(std::string& frame, int milliseconds);
    static void SetAfterFrame(std::string& frame, AfterFrame after);
    void Finish(std::string& file);

private:
    void AppendHeader(std::string& file, LSize size) const;

    const LSize size_;
    const int loops_;
    bool started_ = false;
    LSize extent_;         // the size that all waiting frames need
    std::string waiting_;  // frames that are written when the size is known
};
