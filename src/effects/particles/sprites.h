// The images of balloons and snowflakes. They come with the program. Others may come from a download server, and are
// kept in a folder of the user.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

// File names, separated by commas. Each of the eleven flakes has three images, from the sharpest to the most blurred.
std::string_view GetBalloonSpriteList();
std::string_view GetSnowflakeSpriteList();

bool HasParticleSprites(std::string_view list);  // in the user's folder, damaged or not

// Downloads the files of the list that are missing or damaged in the user's folder. Stops at the first one that fails.
LResult DownloadParticleSprites(LTaskContext& task, std::string_view list);

// The sprites of a list, which fit into a square with the given side. Each file is read when it is first needed, and
// shared by all sets. A missing file becomes a white square.
class MVSpriteSet {
public:
    MVSpriteSet(std::string_view list, int side);
    explicit MVSpriteSet(LImageBuffer sprite);  // the only one of the set

    const std::vector<LSize>& GetSizes() const { return sizes_; }
    // Premultiplied. May be smaller than the size at which it is painted.
    std::shared_ptr<const LImageBuffer> GetSprite(int number) const;

private:
    std::vector<std::string> names_;
    std::vector<LSize> sizes_;
    std::shared_ptr<const LImageBuffer> only_;
};

// A white dot for snow on images of that width. `blurriness`: from 0 to 1, with which the dot is invisible.
LImageBuffer BuildSnowSprite(int frameWidth, double blurriness);
