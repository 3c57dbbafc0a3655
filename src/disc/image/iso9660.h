// The file system of data CDs, which has short names, and its extension Joliet with long names. Call the Place
// functions first, then Write.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "disc/image/volume_tree.h"

class LIso9660Volume {
public:
    LIso9660Volume(const LDiscCompilation& disc, const std::vector<LDiscFilePlace>& files, bool isJoliet);

    size_t FolderCount() const { return folders_.size(); }
    // These return the next free sector.
    uint32_t PlacePathTables(uint32_t sector);
    uint32_t PlaceDirectories(uint32_t sector);

    // All files must have their sectors before this call.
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
