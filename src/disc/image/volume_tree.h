// The folders and files of a compilation, with names that a certain file system can store.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "disc/image/compilation.h"

// The position of a file's content. All file systems of a disc and the writer share these positions.
struct LDiscFilePlace {
    const LDiscFileNode* file = nullptr;
    uint32_t sector = 0, sectors = 1;  // even an empty file has one sector
};

struct LVolumeNames {
    std::string (*convert)(const std::string& name);
    // Converts a name to the bytes on the disc; null if names are stored unchanged.
    std::string (*record)(const std::string& name) = nullptr;
    size_t titleBytes;  // the longest title of a name to which a number was added
};

struct LVolumeEntry {
    const LDiscFileNode* node;
    std::string name;  // as stored on the disc
    int folder = -1;   // the index of the folder in the volume tree; -1 for files
    const LDiscFilePlace* place = nullptr;
    uint32_t block = 0;  // the position of the UDF entry for this file
};

struct LVolumeFolder {
    const LDiscFileNode* node;
    std::string name;
    int parent;                         // the index of the parent folder; the root is its own parent
    std::vector<LVolumeEntry> entries;  // sorted by their stored names
    uint32_t sector = 0, sectors = 0;   // the position of the list of entries
    uint32_t block = 0;                 // the position of the UDF entry for this folder
};

// The root is the first element. Each folder comes before its subfolders.
std::vector<LVolumeFolder> MakeVolumeTree(const LDiscCompilation& disc, const std::vector<LDiscFilePlace>& files,
                                          const LVolumeNames& names);
