// A compilation as one file system sees it: the same folders, with names that it can record.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "disc/image/compilation.h"

// Where a file's bytes lie. All file systems of a disc and the writer go by this one list.
struct LDiscFilePlace {
    const LDiscFileNode* file = nullptr;
    uint32_t sector = 0, sectors = 1;  // an empty file has one, too
};

struct LVolumeNames {
    std::string (*convert)(const std::string& name);
    std::string (*record)(const std::string& name) = nullptr;  // its bytes on the disc, where these aren't the name's
    size_t titleBytes;                                         // of a name with a number
};

struct LVolumeEntry {
    const LDiscFileNode* node;
    std::string name;  // as recorded
    int folder = -1;   // index among the volume's folders; -1: it is a file
    const LDiscFilePlace* place = nullptr;
    uint32_t block = 0;  // where UDF describes the file
};

struct LVolumeFolder {
    const LDiscFileNode* node;
    std::string name;
    int parent;                         // the root is its own
    std::vector<LVolumeEntry> entries;  // by recorded names
    uint32_t sector = 0, sectors = 0;   // of the list of its entries
    uint32_t block = 0;                 // where UDF describes the folder
};

// The root comes first, each folder before those in it.
std::vector<LVolumeFolder> MakeVolumeTree(const LDiscCompilation& disc, const std::vector<LDiscFilePlace>& files,
                                          const LVolumeNames& names);
