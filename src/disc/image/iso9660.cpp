/*
 * Builds the structures of an ISO 9660 or Joliet volume: a descriptor, two path tables and the
 * directories, all made from the folder list in `folders_`. The Place functions run the same Make
 * functions as Write, but only to measure their output. This works because the sizes depend on
 * names and file sizes, not on sector numbers, which may still be unset at that time. Write then
 * makes everything again with the final numbers. The functions at the end make the records for
 * starting a computer from the disc.
 */
#include "disc/image/iso9660.h"

#include <algorithm>
#include <ctime>

#include "corelib/files/bytes.h"
#include "corelib/files/path.h"
#include "corelib/text/format.h"
#include "disc/image/disc_text.h"
#include "disc/image/sectors.h"
#include "platform/text.h"

namespace {

constexpr uint8_t kFolderFlag = 2, kMoreExtentsFlag = 0x80;
// Equals 2,097,151 sectors. Being a multiple of the sector size, it lets the next extent of a file
// begin exactly where the previous one ends.
constexpr uint32_t kMaxExtent = 0xFFFF'F800;  // in bytes; the greatest number of whole sectors that fits into 32 bits
constexpr size_t kIsoTitle = 8, kIsoExtension = 3, kIsoLabel = 32;
constexpr size_t kJolietName = 63;   // in units of UTF-16
constexpr size_t kJolietTitle = 57;  // in bytes of UTF-8
// The lengths are explicit because a literal that begins with a zero byte would otherwise give an
// empty text.
constexpr std::string_view kSelf{"\0", 1}, kParent{"\1", 1};

// Reduces names to 8 + 3 permitted characters: "report final.jpeg" becomes "REPORTFI.JPE", and a
// Russian title becomes "_".
constexpr LVolumeNames kIsoNames{.convert =
                                     [](const std::string& name) {
                                         const std::string extension = PathExtension(name);
                                         std::string title = ToDCharacters(FileTitle(name), kIsoTitle, false);
                                         if (title.empty()) title = "_";
                                         if (extension.empty()) return title;
                                         const std::string allowed = ToDCharacters(extension, kIsoExtension, false);
                                         // An extension without permitted characters leaves only a
                                         // mark: "a.я" becomes "A_.". The title is cut to 7
                                         // characters to make room for it.
                                         return allowed.empty() ? title.substr(0, kIsoTitle - 1) + "_."
                                                                : title + "." + allowed;
                                     },
                                 .titleBytes = kIsoTitle};

constexpr LVolumeNames kJolietNames{.convert =
                                        [](const std::string& name) {
                                            // All of these are ASCII, so replacing single bytes
                                            // can't damage a longer UTF-8 character. ";" is among
                                            // them because it separates the version that
                                            // MakeDirectory adds.
                                            constexpr std::string_view kForbidden = "*/:;?\\";
                                            std::string allowed = platform::composed(name);
                                            std::ranges::replace_if(
                                                allowed, [&](char c) { return kForbidden.find(c) != kForbidden.npos; },
                                                '_');
                                            return FitDiscName(allowed, kJolietName);
                                        },
                                    .record = [](const std::string& name) { return ToUtf16Big(name); },
                                    .titleBytes = kJolietTitle};

// Stores a number twice, first little-endian and then big-endian.
void AppendBoth(std::string& to, uint32_t value, int bytes) {
    AppendLittle(to, value, bytes);
    AppendBig(to, value, bytes);
}

// Makes one directory record: 33 fixed bytes, then the name. The total length must be even, so a
// name of even length is followed by a zero byte: 7 bytes of name give 40, and 12 give 46. The
// length has to fit into the first byte.
std::string MakeRecord(std::string_view name, uint32_t sector, uint32_t bytes, LDateTime time, uint8_t flags) {
    const time_t seconds = time;
    tm date{};
    gmtime_r(&seconds, &date);
    std::string record;
    AppendLittle(record, static_cast<uint32_t>(33 + name.size() + (name.size() % 2 == 0)), 1);
    AppendLittle(record, 0, 1);
    AppendBoth(record, sector, 4);
    AppendBoth(record, bytes, 4);
    // The date is in UTC, hence the final 0 for the time zone. The year counts from 1900 in one
    // byte, so 2024 is stored as 124 and years outside 1900 to 2155 are clamped. A leap second
    // becomes 59.
    for (const int part : {std::clamp(date.tm_year, 0, 255), date.tm_mon + 1, date.tm_mday, date.tm_hour, date.tm_min,
                           std::min(date.tm_sec, 59), 0})
        record += static_cast<char>(part);
    record += static_cast<char>(flags);
    AppendLittle(record, 0, 2);
    AppendBoth(record, 1, 2);
    record += static_cast<char>(name.size());
    record += name;
    if (name.size() % 2 == 0) record += '\0';
    return record;
}

// A record must not continue in the next sector.
void AppendRecord(std::string& directory, const std::string& record) {
    // With 2030 bytes used, a record of 40 bytes would end at 2070, so it goes to the next sector.
    if (directory.size() % kDiscSector + record.size() > kDiscSector) PadToSector(directory);
    directory += record;
}

std::string MakeDescriptorStart(uint8_t type) {
    std::string start(1, static_cast<char>(type));
    start += "CD001\1";
    return start;
}

// Overwrites bytes in place. The descriptor must already reach the end of the written range,
// otherwise it would grow or the call would throw.
void Put(std::string& descriptor, size_t at, std::string_view bytes) { descriptor.replace(at, bytes.size(), bytes); }

}  // namespace

LIso9660Volume::LIso9660Volume(const LDiscCompilation& disc, const std::vector<LDiscFilePlace>& files, bool isJoliet)
    : label_(disc.GetLabel()),
      isJoliet_(isJoliet),
      folders_(MakeVolumeTree(disc, files, isJoliet ? kJolietNames : kIsoNames)) {}

uint32_t LIso9660Volume::PlacePathTables(uint32_t sector) {
    pathTables_ = sector;
    // Both byte orders give tables of the same size, so measuring one is enough. Each table starts
    // at its own sector.
    return sector + 2 * static_cast<uint32_t>(ToSectors(MakePathTable(false).size()));
}

uint32_t LIso9660Volume::PlaceDirectories(uint32_t sector) {
    for (LVolumeFolder& folder : folders_) {
        folder.sector = sector;
        // Records in this directory may refer to folders that have no sector yet. That doesn't
        // matter here, since only the size is used.
        folder.sectors = static_cast<uint32_t>(ToSectors(MakeDirectory(folder).size()));
        sector += folder.sectors;
    }
    return sector;
}

// Folders refer to each other and the path tables refer to all of them, so everything must be
// placed before the first directory is made.
void LIso9660Volume::Write(std::string& image, uint32_t descriptorSector, uint32_t imageSectors) const {
    PutAtSector(image, descriptorSector, MakeDescriptor(imageSectors));
    const std::string table = MakePathTable(false);
    PutAtSector(image, pathTables_, table);
    PutAtSector(image, pathTables_ + static_cast<uint32_t>(ToSectors(table.size())), MakePathTable(true));
    for (const LVolumeFolder& folder : folders_) PutAtSector(image, folder.sector, MakeDirectory(folder));
}

std::string LIso9660Volume::MakeDirectory(const LVolumeFolder& folder) const {
    std::string directory;
    const auto addFolder = [&](std::string_view name, const LVolumeFolder& other) {
        AppendRecord(directory,
                     MakeRecord(name, other.sector, other.sectors * kDiscSector, other.node->time, kFolderFlag));
    };
    // Only the names of files get a version. In Joliet it takes 4 bytes.
    const std::string version = isJoliet_ ? ToUtf16Big(";1") : ";1";
    addFolder(kSelf, folder);
    // `parent` must be a valid index for the root too.
    addFolder(kParent, folders_[folder.parent]);
    for (const LVolumeEntry& entry : folder.entries) {
        if (entry.folder >= 0) {
            addFolder(entry.name, folders_[entry.folder]);
            continue;
        }
        const std::string name = entry.name + version;
        uint32_t sector = entry.place->sector;
        // The loop ends at the bottom so that an empty file also gets a record. A file of 5 GiB
        // gets two: the first has 4,294,965,248 bytes and the flag for more extents, the second
        // has the remaining 1,073,743,872 bytes and starts 2,097,151 sectors later.
        for (uint64_t left = entry.node->size;;) {  // one record for each 4 GiB
            const auto bytes = static_cast<uint32_t>(std::min<uint64_t>(left, kMaxExtent));
            left -= bytes;
            AppendRecord(directory, MakeRecord(name, sector, bytes, entry.node->time, left ? kMoreExtentsFlag : 0));
            if (!left) break;
            sector += bytes / kDiscSector;
        }
    }
    PadToSector(directory);
    return directory;
}

// Lists the folders level by level, so that each parent has a lower number than its subfolders.
std::string LIso9660Volume::MakePathTable(bool isBigEndian) const {
    const auto append = isBigEndian ? AppendBig : AppendLittle;
    std::string table;
    const auto addRecord = [&](std::string_view name, uint32_t sector, uint32_t parent) {
        AppendLittle(table, static_cast<uint32_t>(name.size()), 1);
        AppendLittle(table, 0, 1);
        append(table, sector, 4);
        // Numbers of parents have 16 bits, so a parent can't have a number above 65,535.
        append(table, parent, 2);
        table += name;
        // The fixed part has 8 bytes here, so odd names are the ones to be padded, unlike in
        // MakeRecord.
        if (name.size() % 2) table += '\0';
    };
    addRecord(kSelf, folders_[0].sector, 1);
    // `order` is both the queue and the numbering: the folder at index i has the number i + 1. If
    // the root contains A and B, they get 2 and 3, and a subfolder of A gets 4 with the parent 2.
    // The loop uses an index because the list grows meanwhile.
    std::vector<int> order{0};
    for (size_t i = 0; i < order.size(); ++i) {
        for (const LVolumeEntry& entry : folders_[order[i]].entries) {
            if (entry.folder < 0) continue;
            addRecord(entry.name, folders_[entry.folder].sector, static_cast<uint32_t>(i + 1));
            order.push_back(entry.folder);
        }
    }
    return table;
}

std::string LIso9660Volume::MakeDescriptor(uint32_t imageSectors) const {
    // The positions of the texts: system, label, and all texts from the volume set up to the dates.
    constexpr size_t kSystem = 8, kLabel = 40, kSet = 190, kDates = 813, kDate = 17, kNoDates = 847;
    // Type 1 is the primary descriptor, and type 2 the supplementary one that Joliet uses.
    std::string descriptor = MakeDescriptorStart(isJoliet_ ? 2 : 1);
    descriptor.resize(kDiscSector);
    const auto putBoth = [&](size_t at, uint32_t value, int bytes) {
        std::string number;
        AppendBoth(number, value, bytes);
        Put(descriptor, at, number);
    };

    const std::string space = isJoliet_ ? std::string("\0 ", 2) : " ";
    const auto fill = [&](size_t at, size_t size) {
        // Joliet's spaces take two bytes, so in a field of 37 bytes the last one stays 0.
        for (; size >= space.size(); at += space.size(), size -= space.size()) Put(descriptor, at, space);
    };
    fill(kSystem, kLabel - kSystem);
    // Four fields of 128 bytes, from 190 up to 702, followed by three of 37 bytes up to the dates
    // at 813.
    for (size_t at = kSet; at < 702; at += 128) fill(at, 128);
    for (const size_t at : {702, 739, 776}) fill(at, 37);
    if (isJoliet_) {
        // At most 16 units of UTF-16. The rest of the field stays zero, while the ISO label below
        // is padded with spaces.
        Put(descriptor, kLabel, ToUtf16Big(label_, kIsoLabel));
        Put(descriptor, 88, "%/E");  // UCS-2, level 3
    } else {
        std::string label = ToDCharacters(label_, kIsoLabel, true);
        label.resize(kIsoLabel, ' ');
        Put(descriptor, kLabel, label);
    }

    const size_t tableBytes = MakePathTable(false).size();
    putBoth(80, imageSectors, 4);
    putBoth(120, 1, 2);
    putBoth(124, 1, 2);
    putBoth(128, kDiscSector, 2);
    putBoth(132, static_cast<uint32_t>(tableBytes), 4);
    std::string tables;
    // The little-endian table is at 140 and the big-endian one at 148. The zeros after each say
    // that there is no optional second copy.
    AppendLittle(tables, pathTables_, 4);
    AppendLittle(tables, 0, 4);
    AppendBig(tables, pathTables_ + static_cast<uint32_t>(ToSectors(tableBytes)), 4);
    Put(descriptor, 140, tables);
    const LVolumeFolder& root = folders_[0];
    // The record of the root has 34 bytes and exactly fills the space up to the volume set at 190.
    Put(descriptor, 156, MakeRecord(kSelf, root.sector, root.sectors * kDiscSector, root.node->time, kFolderFlag));

    const time_t now = std::time(nullptr);
    tm date{};
    gmtime_r(&now, &date);
    // Makes 16 digits, the last two for hundredths of a second. The 17th byte of each date stays
    // 0, which stands for UTC.
    const std::string text = FormatString("%.4d%.2d%.2d%.2d%.2d%.2d00", date.tm_year + 1900, date.tm_mon + 1,
                                          date.tm_mday, date.tm_hour, date.tm_min, date.tm_sec);
    Put(descriptor, kDates, text);
    Put(descriptor, kDates + kDate, text);
    if (!isJoliet_) {
        // A date of all "0" digits means that none is given.
        Put(descriptor, kNoDates, std::string(kDate - 1, '0'));
        Put(descriptor, kNoDates + kDate, std::string(kDate - 1, '0'));
    }
    descriptor[881] = 1;
    return descriptor;
}

std::string MakeVolumeSetTerminator() { return MakeDescriptorStart(255); }

// Starting a computer from the disc

std::string MakeBootRecord(uint32_t catalogSector) {
    std::string record = MakeDescriptorStart(0) + "EL TORITO SPECIFICATION";
    // The name of the boot system is padded with zeros so that the sector of the catalog lands at
    // byte 71.
    record.resize(71);
    AppendLittle(record, catalogSector, 4);
    return record;
}

std::string MakeBootCatalog(uint32_t imageSector, size_t imageBytes) {
    constexpr size_t kCheckSum = 28;
    // The length is explicit because the text contains zero bytes: 4 bytes of header and 9
    // letters.
    std::string catalog("\1\0\0\0Microsoft", 13);
    catalog.resize(30);
    catalog += "\x55\xAA";
    LByteReader reader(catalog);
    // The 16-bit words of the first 32 bytes must add up to 0 modulo 65,536. The field of the
    // checksum is still 0 during the sum, so the negated sum is stored: 0x1234 would give 0xEDCC.
    uint32_t sum = 0;
    while (reader.Left()) sum += reader.Little(2);
    std::string checkSum;
    AppendLittle(checkSum, -sum, 2);
    Put(catalog, kCheckSum, checkSum);

    catalog += '\x88';  // bootable, without floppy emulation
    AppendLittle(catalog, 0, 4);
    AppendLittle(catalog, 0, 1);
    // The size counts units of 512 bytes, rounded up: 2049 bytes give 5. It has 16 bits, so the
    // image must stay below 32 MiB.
    AppendLittle(catalog, static_cast<uint32_t>((imageBytes + 511) / 512), 2);
    AppendLittle(catalog, imageSector, 4);
    return catalog;
}
