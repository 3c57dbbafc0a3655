// The file system of data CDs, with names of eight letters, and its extension Joliet with long names. First let the
// volume choose its sectors, then write it.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "disc/image/volume_tree.h"

class LIso9660Volume {
public:
    LIso9660Volume(const LDiscCompilation& disc, const std::vector<LDiscFilePlace>& files, bool isJoliet);

    size_t FolderCount() const { return folders_.size(); }
    // Both return the next free sector.
    uint32_t PlacePathTables(uint32_t sector);
    uint32_t PlaceDirectories(uint32_t sector);

    // By then all files must have their sectors.
    void Write(std::string& image, uint32_t descriptorSector, uint32_t imageSectors) const;

private:
    std::string MakeDirectory(const LVolumeFolder& folder) const;
    std::string MakePathTable(bool isBigEndian) const;
    std::string MakeDescriptor(uint32_t imageSectors) const;

    const std::string label_;
    const bool isJoliet_;
    std::vector<LVolumeFolder> folders_;
    uint32_t pathTables_ = 0;
};

std::string MakeVolumeSetTerminator();
std::string MakeBootRecord(uint32_t catalogSector);
std::string MakeBootCatalog(uint32_t imageSector, size_t imageBytes);
