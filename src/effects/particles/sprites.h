// The images of which balloons and snowflakes are made. They come with the program; a download server may have
// others, which are kept in a folder of the user.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

// Names of files, with commas between them. Each of the eleven flakes follows with two less sharp images of it.
std::string_view GetBalloonSpriteList();
std::string_view GetSnowflakeSpriteList();

bool HasParticleSprites(std::string_view list);  // in the user's folder, damaged or not

// Gets those of the list that aren't in the user's folder, or are damaged there, and stops at the first that it can't
// get.
LResult DownloadParticleSprites(LTaskContext& task, std::string_view list);

// The images of a list, for particles that fit into a square at a scale of 1. Each is read when it is first asked for
// and shared by all sets; one that can't be found is a white square.
class MVSpriteSet {
public:
    MVSpriteSet(std::string_view list, int side);
    explicit MVSpriteSet(LImageBuffer sprite);  // of one

    const std::vector<LSize>& GetSizes() const { return sizes_; }
    std::shared_ptr<const LImageBuffer> GetSprite(
        int number) const;  // premultiplied; may be smaller than it is painted

private:
    std::vector<std::string> names_;
    std::vector<LSize> sizes_;
    std::shared_ptr<const LImageBuffer> only_;
};

// A white dot for snow on images of that width. `blurriness`: 0 to 1, at which nothing is left of it.
LImageBuffer BuildSnowSprite(int frameWidth, double blurriness);
