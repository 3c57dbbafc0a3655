// A compilation as one file system sees it: the same folders, with names that it can record.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "disc/image/compilation.h"

// Where a file's content lies. All file systems of a disc and the writer share one list of these.
struct LDiscFilePlace {
    const LDiscFileNode* file = nullptr;
    uint32_t sector = 0, sectors = 1;  // an empty file has one, too
};

struct LVolumeNames {
    std::string (*convert)(const std::string& name);
    std::string (*record)(const std::string& name) = nullptr;  // the name's bytes on the disc; null: unchanged
    size_t titleBytes;                                         // longest title of a name with a number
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
    int parent;                         // the root has itself as parent
    std::vector<LVolumeEntry> entries;  // by recorded names
    uint32_t sector = 0, sectors = 0;   // of the list of its entries
    uint32_t block = 0;                 // where UDF describes the folder
};

// The root comes first, each folder before those in it.
std::vector<LVolumeFolder> MakeVolumeTree(const LDiscCompilation& disc, const std::vector<LDiscFilePlace>& files,
                                          const LVolumeNames& names);
