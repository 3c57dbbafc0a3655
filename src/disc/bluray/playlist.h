// Creates the playlist of a Blu-ray disc. It contains all clips of all titles in sequence, with their chapter marks.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

constexpr int64_t kBlurayStart = 600'000;  // in milliseconds; the time stamp at which the first stream of a disc begins

struct LPlaylistClip {  // the first clip stands for the stream "00001.m2ts", and so on
    int64_t duration = 0;
    double frameRate = 0;
    std::vector<int64_t> marks;  // in milliseconds from the start of the clip; if empty, there is one mark at 0
};

[[nodiscard]] bool WriteMoviePlaylist(const std::vector<LPlaylistClip>& clips, const std::string& path);
