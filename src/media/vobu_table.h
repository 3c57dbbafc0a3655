// The video of a DVD is stored in VOB files, in units of about half a second (VOBUs). Each begins with a navigation
// pack, in which players find the places of its neighbours.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

constexpr uint32_t kVobPack = 2048;             // bytes: one pack, and one sector of the disc
constexpr uint64_t kMostVobBytes = 0x3FFFF800;  // of one file; the next one continues it
constexpr int kMostVobFiles = 9;                // of one title

// Times are in 1/90000 s, distances in sectors from the unit's navigation pack.
struct LVobUnit {
    uint32_t sector = 0;      // of the navigation pack, from the start of the first file
    int file = 1;             // 1 to 9
    uint64_t fileOffset = 0;  // of the navigation pack in it, in bytes
    int64_t start = -1, end = -1;
    uint32_t firstVideo = 0, firstAudio = 0;  // 0: none
    uint32_t referenceEnds[3] = {};           // the ends of the first three reference frames
    int cell = 1;                             // the cell, that is the chapter, that it belongs to
};

using LVobuTable = std::vector<LVobUnit>;

// Converts to the time code of a DVD's tables: hours, minutes, seconds and frames as binary-coded decimals.
uint32_t MakeDvdTimeCode(int64_t milliseconds, double frameRate);

// The places of one title's files.
struct LVobFiles {
    std::string folder;
    int title = 1;  // 0: the menus of the whole disc
    bool isMenu = false;

    std::string GetPath(int file) const;  // "VTS_01_1.VOB"; of menus "VTS_01_0.VOB" or "VIDEO_TS.VOB"
};
