// The playlist of a Blu-ray disc: all clips of all titles one after the other, with their chapter marks.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

constexpr int64_t kBlurayStart = 600'000;  // milliseconds: when the first stream of a disc begins, by its own clock

struct LPlaylistClip {  // of the stream "00001.m2ts", and so on
    int64_t duration = 0;
    double frameRate = 0;
    std::vector<int64_t> marks;  // milliseconds from its start; without any there is one at 0
};

[[nodiscard]] bool WriteMoviePlaylist(const std::vector<LPlaylistClip>& clips, const std::string& path);
