// The video of a DVD is stored in VOB files. They consist of units of about half a second (VOBUs). Each unit begins
// with a navigation pack, which tells players the positions of neighbouring units.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

constexpr uint32_t kVobPack = 2048;             // in bytes; a pack has the size of a disc sector
constexpr uint64_t kMostVobBytes = 0x3FFFF800;  // for one file; longer videos continue in further files
constexpr int kMostVobFiles = 9;                // for one title

// Times are in 1/90000 s. Distances are in sectors from the navigation pack of the unit.
struct LVobUnit {
    uint32_t sector = 0;      // the position of the navigation pack, counted from the start of the first file
    int file = 1;             // the number of the file, from 1 to 9
    uint64_t fileOffset = 0;  // the position of the navigation pack in this file, in bytes
    int64_t start = -1, end = -1;
    uint32_t firstVideo = 0, firstAudio = 0;  // 0 if there is none
    uint32_t referenceEnds[3] = {};           // the ends of the first three reference frames
    int cell = 1;  // the number of the cell to which the unit belongs; each chapter is a cell
};

using LVobuTable = std::vector<LVobUnit>;

// Converts a time to the form that the tables of a DVD use: hours, minutes, seconds and frames as binary-coded
// decimals.
uint32_t MakeDvdTimeCode(int64_t milliseconds, double frameRate);

// The VOB files of one title.
struct LVobFiles {
    std::string folder;
    int title = 1;  // 0 for the menus of the whole disc
    bool isMenu = false;

    std::string GetPath(int file) const;  // "VTS_01_1.VOB"; for menus "VTS_01_0.VOB" or "VIDEO_TS.VOB"
};
