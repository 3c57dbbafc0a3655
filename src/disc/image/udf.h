// The file system of DVDs (revision 1.02) and Blu-ray discs (2.50). From revision 2.50 on, file entries and folders are
// in a separate metadata partition.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "disc/image/volume_tree.h"

constexpr uint32_t kUdfAnchor = 256, kUdfHead = kUdfAnchor + 1;  // sector numbers

// Anchors tell readers where the volume is. Write puts one at kUdfAnchor; the caller must add another one at the end of
// the disc.
std::string MakeUdfAnchor(int revision, uint32_t sector);

class LUdfVolume {
public:
    // If `is8Bit` is true, names are stored with one byte per character, as video players expect.
    LUdfVolume(const LDiscCompilation& disc, const std::vector<LDiscFilePlace>& files, int revision, bool is8Bit);

    bool CanRecord() const;           // false if a file is too large for this file system
    uint32_t Place(uint32_t sector);  // returns the next free sector, at which the files can begin
    void Write(std::string& image, uint32_t recognitionSector, uint32_t endOfFiles) const;

private:
    std::string MakeVolumeDescriptors(uint32_t sector, uint32_t partitionSectors) const;
    std::string MakeIntegrity(uint32_t partitionSectors) const;
    std::string MakeFileSet() const;
    std::string MakeIdentifiers(const LVolumeFolder& folder) const;

    struct Entry;
    std::string MakeFolderEntry(const LVolumeFolder& folder) const;
    std::string MakeFileEntry(const LVolumeEntry& entry) const;
    std::string MakeMetadataEntry(uint32_t block, bool isMirror) const;
    std::string MakeEntry(const Entry& entry) const;
    std::string MakeAttributes(uint32_t block) const;
    uint32_t GetUniqueId(uint32_t block) const;

    const std::string label_;
    const int revision_;
    const bool is8Bit_, hasMetadata_;
    const LDateTime now_;
    std::vector<LVolumeFolder> folders_;
    uint32_t fileCount_ = 0;
    uint32_t partition_ = 0;  // the first sector of the partition
    uint32_t metadata_ = 0;   // the first block of the metadata partition
    uint32_t metadataBlocks_ = 0, structureBlocks_ = 0;
};
