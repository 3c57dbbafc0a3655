/*
 * Lays out and builds a UDF volume in memory. The constructor makes the tree of names, Place
 * numbers the blocks of folders and files, and Write turns these numbers into descriptors, so
 * Place must run first. The files must get their sectors between the two calls, since Write
 * records where each one lies. A common helper collects the fields of a descriptor and adds the
 * tag with its checksums. With a metadata partition, the blocks of entries count from its start,
 * while the content of files is addressed from the start of the main partition.
 */
#include "disc/image/udf.h"

#include <algorithm>
#include <ctime>

#include "corelib/files/bytes.h"
#include "corelib/text/format.h"
#include "corelib/text/unicode.h"
#include "disc/image/disc_text.h"
#include "disc/image/sectors.h"

namespace {

constexpr int kRevision250 = 0x0250;
constexpr uint32_t kMetadataUnit = 32;  // in blocks
// Each sequence takes 32768 bytes, which are 16 sectors of 2048 bytes: 32 to 47 and 48 to 63. The
// integrity descriptors follow at once.
constexpr uint32_t kMainSequence = 32, kReserveSequence = 48, kIntegrity = 64, kSequenceBytes = 32'768;
// ECMA-167 keeps the length of an extent in 30 bits. This is the largest multiple of 2048 that
// fits, so a file that is split continues at the start of a sector.
constexpr uint32_t kMaxExtent = 0x3FFF'F800;  // in bytes
constexpr uint32_t kFirstUniqueId = 16;
constexpr size_t kMaxName = 254;   // in bytes
constexpr size_t kMaxTitle = 120;  // in characters; for names that must be cut
constexpr uint32_t kFileSetBlocks = 2;

// These values go to the disc as tag identifiers of ECMA-167. Names without a value count on from
// the one before, so kTerminator is 8, and inserting a name would change those after it.
enum Tag : uint16_t {
    kPrimaryVolume = 1,
    kAnchorPointer,
    kImplementationUse = 4,
    kPartition,
    kLogicalVolume,
    kUnallocatedSpace,
    kTerminator,
    kLogicalVolumeIntegrity,
    kFileSet = 256,
    kFileIdentifier,
    kFileEntry = 261,
    kAttributeHeader,
    kExtendedFileEntry = 266,
};

enum FileType : uint8_t { kFolderType = 4, kFileType = 5, kMetadataType = 250, kMetadataMirrorType = 251 };
enum Characteristics : uint8_t { kIsFolder = 2, kIsParent = 8 };
// The lowest three bits tell the form of the extents: 0 for short ones of 8 bytes, as in
// kContiguous, and 1 for long ones of 16 bytes. kContiguous already includes kArchive.
enum IcbFlags : uint16_t { kLongExtents = 1, kArchive = 0x20, kContiguous = 0x230 };

// A character can take two bytes. 127 of them and the leading byte for the character width give
// 255, the most that the one-byte length in a file identifier can hold.
std::string FitName(const std::string& name) { return FitDiscName(name, kMaxName / 2); }

// Different names can become equal here; the volume tree then keeps them apart with numbers.
std::string FitLatinName(const std::string& name) {
    std::u32string latin = Utf8ToUtf32(name);
    std::ranges::replace_if(
        latin, [](char32_t c) { return c > 0xFF; }, U'_');
    return FitName(Utf32ToUtf8(latin));
}

constexpr LVolumeNames kWideNames{.convert = FitName, .titleBytes = kMaxTitle};
constexpr LVolumeNames kLatinNames{.convert = FitLatinName, .titleBytes = kMaxTitle};

std::string MakeExtent(uint32_t bytes, uint32_t block) {
    std::string extent;
    AppendLittle(extent, bytes, 4);
    AppendLittle(extent, block, 4);
    return extent;
}

// The CRC of ECMA-167, with the polynomial 0x1021 and the start value 0.
uint16_t Crc(std::string_view bytes) {
    uint16_t crc = 0;
    for (const char byte : bytes) {
        crc = static_cast<uint16_t>(crc ^ static_cast<uint8_t>(byte) << 8);
        for (int bit = 0; bit < 8; ++bit) crc = static_cast<uint16_t>(crc & 0x8000 ? crc << 1 ^ 0x1021 : crc << 1);
    }
    return crc;
}

// Builds a descriptor: its fields are added in order, and Finish puts the tag in front of them.
class Descriptor {
public:
    explicit Descriptor(int revision) : revision_(revision) { bytes_.resize(kTagBytes); }

    Descriptor& Number(uint64_t value, int bytes) {
        // The lowest byte comes first. Beyond eight bytes zeros follow, because shifting a 64-bit
        // value by 64 or more is undefined.
        for (int i = 0; i < bytes; ++i) bytes_ += static_cast<char>(i < 8 ? value >> 8 * i : 0);
        return *this;
    }
    Descriptor& Numbers(std::initializer_list<uint32_t> values, int bytes) {
        for (const uint32_t value : values) Number(value, bytes);
        return *this;
    }
    Descriptor& Zeros(size_t count) {
        bytes_.append(count, '\0');
        return *this;
    }
    Descriptor& Bytes(std::string_view bytes) {
        bytes_ += bytes;
        return *this;
    }
    // The text must not be longer than the size, since the unsigned difference would wrap.
    Descriptor& Padded(std::string_view text, size_t size) { return Bytes(text).Zeros(size - text.size()); }
    Descriptor& CharacterSet() { return Number(0, 1).Padded("OSTA Compressed Unicode", 63); }

    Descriptor& Program() { return Number(0, 1).Padded("*Discmoor", 31); }
    // Identifies something that the UDF standard defines.
    Descriptor& Identifier(std::string_view name, uint8_t flags = 0) {
        return Bytes(MakeIdentifier(revision_, name, flags));
    }
    static std::string MakeIdentifier(int revision, std::string_view name, uint8_t flags = 0) {
        std::string identifier = '\0' + std::string(name);
        identifier.resize(24);
        AppendLittle(identifier, static_cast<uint32_t>(revision), 2);
        identifier += static_cast<char>(flags);
        identifier.resize(32);
        return identifier;
    }

    Descriptor& Time(LDateTime time) {
        // The top four bits, 1, mean local time; the lower twelve hold -2047, the value for an
        // unspecified zone.
        constexpr uint32_t kLocalTimeOfUnknownZone = 0x1801;
        const time_t seconds = time;
        tm date{};
        gmtime_r(&seconds, &date);
        Number(kLocalTimeOfUnknownZone, 2).Number(static_cast<uint32_t>(std::clamp(date.tm_year + 1900, 1, 9999)), 2);
        for (const int part : {date.tm_mon + 1, date.tm_mday, date.tm_hour, date.tm_min, std::min(date.tm_sec, 59)})
            Number(static_cast<uint32_t>(part), 1);
        return Zeros(3);
    }

    Descriptor& Extent(uint32_t bytes, uint32_t block) { return Numbers({bytes, block}, 4); }
    // The long form has 16 bytes and names a partition. Callers pass hasMetadata_ for it: the
    // metadata partition is number 1, and without one everything is in partition 0.
    Descriptor& Extent(uint32_t bytes, uint32_t block, int partition, uint32_t uniqueId = 0) {
        return Extent(bytes, block).Number(static_cast<uint32_t>(partition), 2).Zeros(2).Number(uniqueId, 4);
    }

    size_t Size() const { return bytes_.size(); }

    // The CRC covers everything after the tag, so the tag is made last. The checksum sums the tag
    // while its own byte is still 0. The location must be the sector or block where the descriptor
    // will lie. The bytes are moved out, so a descriptor can be finished only once.
    std::string Finish(Tag tag, uint32_t location) {
        std::string head;
        AppendLittle(head, tag, 2);
        AppendLittle(head, revision_ < kRevision250 ? 2 : 3, 2);
        AppendLittle(head, 0, 2);  // the checksum, which is set below
        AppendLittle(head, 1, 2);
        AppendLittle(head, Crc(std::string_view(bytes_).substr(kTagBytes)), 2);
        AppendLittle(head, static_cast<uint32_t>(bytes_.size() - kTagBytes), 2);
        AppendLittle(head, location, 4);
        uint8_t sum = 0;
        for (const char byte : head) sum = static_cast<uint8_t>(sum + static_cast<uint8_t>(byte));
        head[4] = static_cast<char>(sum);
        bytes_.replace(0, kTagBytes, head);
        return std::move(bytes_);
    }

private:
    static constexpr size_t kTagBytes = 16;
    const int revision_;
    std::string bytes_;
};

}  // namespace

// The time is taken once, so that the descriptors of the volume agree on it.
LUdfVolume::LUdfVolume(const LDiscCompilation& disc, const std::vector<LDiscFilePlace>& files, int revision,
                       bool is8Bit)
    : label_(disc.GetLabel()),
      revision_(revision),
      is8Bit_(is8Bit),
      hasMetadata_(revision >= kRevision250),
      now_(std::time(nullptr)),
      folders_(MakeVolumeTree(disc, files, is8Bit ? kLatinNames : kWideNames)),
      fileCount_(static_cast<uint32_t>(files.size())) {}

bool LUdfVolume::CanRecord() const {
    // An entry must fit in one sector. 348 and 308 are the bytes before the extents: 216 or 176 of
    // fixed fields and 132 of attributes. With sectors of 2048 bytes this leaves room for 106 long
    // extents or 217 short ones.
    const size_t room = hasMetadata_ ? (kDiscSector - 348) / 16 : (kDiscSector - 308) / 8;
    return std::ranges::all_of(folders_, [&](const LVolumeFolder& folder) {
        return std::ranges::all_of(folder.entries, [&](const LVolumeEntry& entry) {
            return entry.folder >= 0 || entry.node->size <= uint64_t{room} * kMaxExtent;
        });
    });
}

// After the entry of each folder follow the list of its contents, and the entries of its files.
uint32_t LUdfVolume::Place(uint32_t sector) {
    // A root with two files and a list of one sector has its entry in block 2, the list in block 3
    // and the file entries in blocks 4 and 5; the next folder starts at 6.
    uint32_t block = kFileSetBlocks;
    for (LVolumeFolder& folder : folders_) {
        folder.block = block++;
        folder.sector = block;
        // The blocks of later entries are not known yet, but they are stored with a fixed width,
        // so the size of the list is already final.
        folder.sectors = static_cast<uint32_t>(ToSectors(MakeIdentifiers(folder).size()));
        block += folder.sectors;
        for (LVolumeEntry& entry : folder.entries) {
            if (entry.folder < 0) entry.block = block++;
        }
    }
    // For sector 300 and 6 blocks, a metadata partition makes the main partition start at 320 and
    // its structures take 32 + 32 + 32 = 96 blocks, so the files begin at 416. Without it they
    // begin at 306.
    partition_ = hasMetadata_ ? RoundUp(sector, kMetadataUnit) : sector;
    metadata_ = hasMetadata_ ? kMetadataUnit : 0;
    metadataBlocks_ = hasMetadata_ ? RoundUp(block, kMetadataUnit) : block;
    structureBlocks_ = metadata_ + metadataBlocks_ + metadata_;
    return partition_ + structureBlocks_;
}

void LUdfVolume::Write(std::string& image, uint32_t recognitionSector, uint32_t endOfFiles) const {
    for (const char* const name : {"BEA01", hasMetadata_ ? "NSR03" : "NSR02", "TEA01"})
        PutAtSector(image, recognitionSector++, std::string(1, '\0') + name + '\1');

    const uint32_t partitionSectors = endOfFiles - partition_;
    // Each copy is built anew, because its tags contain its own sector numbers.
    for (const uint32_t sector : {kMainSequence, kReserveSequence})
        PutAtSector(image, sector, MakeVolumeDescriptors(sector, partitionSectors));
    PutAtSector(image, kIntegrity, MakeIntegrity(partitionSectors));
    PutAtSector(image, kUdfAnchor, MakeUdfAnchor(revision_, kUdfAnchor));

    const uint32_t first = partition_ + metadata_;
    PutAtSector(image, first, MakeFileSet());
    for (const LVolumeFolder& folder : folders_) {
        PutAtSector(image, first + folder.block, MakeFolderEntry(folder));
        PutAtSector(image, first + folder.sector, MakeIdentifiers(folder));
        for (const LVolumeEntry& entry : folder.entries) {
            if (entry.folder < 0) PutAtSector(image, first + entry.block, MakeFileEntry(entry));
        }
    }
    if (!hasMetadata_) return;
    // Both entries lie outside the metadata they describe, in the first and the last block of the
    // structures. The partition map made in MakeVolumeDescriptors names the same two blocks.
    PutAtSector(image, partition_, MakeMetadataEntry(0, false));
    PutAtSector(image, partition_ + structureBlocks_ - 1, MakeMetadataEntry(structureBlocks_ - 1, true));
}

std::string MakeUdfAnchor(int revision, uint32_t sector) {
    return Descriptor(revision)
        .Extent(kSequenceBytes, kMainSequence)
        .Extent(kSequenceBytes, kReserveSequence)
        .Zeros(480)
        .Finish(kAnchorPointer, sector);
}

// Descriptors of the volume, one in each sector

std::string LUdfVolume::MakeVolumeDescriptors(uint32_t sector, uint32_t partitionSectors) const {
    std::string all;
    uint32_t number = 0;
    // The number is both the sequence number and the offset in sectors. It is read here before add
    // increases it, and each descriptor must fit in one sector, or the locations in the tags would
    // be wrong.
    const auto start = [&] { return Descriptor(revision_).Number(number, 4); };
    const auto add = [&](Descriptor& descriptor, Tag tag) {
        all += descriptor.Finish(tag, sector + number++);
        PadToSector(all);
    };

    const time_t now = now_;
    tm date{};
    localtime_r(&now, &date);
    // Packs the local time into 32 bits, with the seconds halved: 13:30:10 gives 0x6BC5 in the
    // lower half. The set name starts with these digits, which tell apart sets made at different
    // times.
    const uint32_t stamp = static_cast<uint32_t>(date.tm_year - 80) << 25 |
                           static_cast<uint32_t>(date.tm_mon + 1) << 21 | static_cast<uint32_t>(date.tm_mday) << 16 |
                           static_cast<uint32_t>(date.tm_hour) << 11 | static_cast<uint32_t>(date.tm_min) << 5 |
                           static_cast<uint32_t>(date.tm_sec / 2);
    const std::string setName = FormatString("%08x Morvane Редактор анимации", stamp);

    Descriptor primary = start();
    // This descriptor and the next two have a fixed size of 512 bytes, tag included. The zeros
    // stand for unused fields and keep the later ones at their offsets.
    primary.Number(0, 4).Bytes(MakeDString(label_, 32)).Numbers({1, 1, 2, 2}, 2).Numbers({1, 1}, 4);
    primary.Bytes(MakeDString(setName, 128)).CharacterSet().CharacterSet().Zeros(8 + 8 + 32);
    primary.Time(now_).Program().Zeros(64 + 4 + 2 + 22);
    add(primary, kPrimaryVolume);

    Descriptor use = start();
    use.Identifier("*UDF LV Info").CharacterSet().Bytes(MakeDString(label_, 128)).Zeros(3 * 36).Program().Zeros(128);
    add(use, kImplementationUse);

    constexpr uint32_t kIsAllocated = 1, kReadOnly = 1;
    Descriptor partition = start();
    partition.Number(kIsAllocated, 2).Number(0, 2).Identifier(hasMetadata_ ? "+NSR03" : "+NSR02").Zeros(128);
    partition.Numbers({kReadOnly, partition_, partitionSectors}, 4).Program().Zeros(128 + 156);
    add(partition, kPartition);

    constexpr uint8_t kNeverWritten = 3;
    Descriptor volume = start();
    volume.CharacterSet().Bytes(MakeDString(label_, 128)).Number(kDiscSector, 4);
    volume.Identifier("*OSTA UDF Compliant", kNeverWritten);
    // Leads readers to the file set, which Write puts at block 0 of the metadata or, without
    // metadata, of the main partition.
    volume.Extent(kFileSetBlocks * kDiscSector, 0, hasMetadata_);
    volume.Numbers({hasMetadata_ ? 70U : 6U, hasMetadata_ ? 2U : 1U}, 4);
    volume.Program().Zeros(128).Extent(2 * kDiscSector, kIntegrity);
    volume.Numbers({1, 6}, 1).Numbers({1, 0}, 2);
    if (hasMetadata_) {
        constexpr uint32_t kNone = 0xFFFF'FFFF;
        volume.Numbers({2, 64}, 1).Zeros(2).Identifier("*UDF Metadata Partition").Numbers({1, 0}, 2);
        // The first two numbers are the blocks of the main entry and its mirror, and must match
        // where Write puts them. kNone says that there is no bitmap of the metadata.
        volume.Numbers({0, structureBlocks_ - 1, kNone, kMetadataUnit}, 4).Number(kMetadataUnit, 2).Zeros(6);
    }
    add(volume, kLogicalVolume);

    Descriptor space = start();
    space.Number(0, 4);
    add(space, kUnallocatedSpace);
    Descriptor end(revision_);
    end.Zeros(496);
    add(end, kTerminator);
    return all;
}

std::string LUdfVolume::MakeIntegrity(uint32_t partitionSectors) const {
    // The 46 bytes are 32 for the program, 8 for the two counts and 6 for the three revisions.
    constexpr uint32_t kClosed = 1, kUseBytes = 46;
    const auto folderCount = static_cast<uint32_t>(folders_.size());
    Descriptor integrity(revision_);
    integrity.Time(now_).Number(kClosed, 4).Zeros(8);
    // The next free identifier is above all those from GetUniqueId, since the blocks of entries
    // stay below metadataBlocks_.
    integrity.Number(kFirstUniqueId + metadataBlocks_, 8).Zeros(24).Numbers({hasMetadata_ + 1U, kUseBytes}, 4);
    if (hasMetadata_) {
        integrity.Numbers({0, 0, partitionSectors, metadataBlocks_}, 4);
    } else {
        integrity.Numbers({0, partitionSectors}, 4);
    }
    const auto revision = static_cast<uint32_t>(revision_);
    integrity.Program().Numbers({fileCount_, folderCount}, 4).Numbers({revision, revision, revision}, 2);
    std::string both = integrity.Finish(kLogicalVolumeIntegrity, kIntegrity);
    PadToSector(both);
    return both + Descriptor(revision_).Zeros(496).Finish(kTerminator, kIntegrity + 1);
}

// Files and folders; blocks count from the start of the metadata

std::string LUdfVolume::MakeFileSet() const {
    Descriptor set(revision_);
    set.Time(now_).Numbers({3, 3}, 2).Numbers({1, 1, 0, 0}, 4).CharacterSet().Bytes(MakeDString(label_, 128));
    set.CharacterSet().Bytes(MakeDString(label_, 32)).Zeros(32 + 32);
    set.Extent(kDiscSector, folders_[0].block, hasMetadata_).Identifier("*OSTA UDF Compliant", 3).Zeros(64);
    std::string both = set.Finish(kFileSet, 0);
    PadToSector(both);
    return both + Descriptor(revision_).Zeros(496).Finish(kTerminator, 1);
}

std::string LUdfVolume::MakeIdentifiers(const LVolumeFolder& folder) const {
    std::string all;
    const auto add = [&](std::string_view name, uint32_t block, uint8_t characteristics) {
        const std::string text = ToCompressedUnicode(name, is8Bit_, kMaxName);
        Descriptor identifier(revision_);
        identifier.Number(1, 2).Numbers({characteristics, static_cast<uint32_t>(text.size())}, 1);
        identifier.Extent(kDiscSector, block, hasMetadata_, hasMetadata_ ? GetUniqueId(block) : 0);
        // The length must be divisible by 4. Negating the unsigned size gives the missing bytes:
        // 38 fixed bytes and a text of 3 make 41, and -41 % 4 is 3, which leads to 44.
        identifier.Zeros(2).Bytes(text).Zeros(-identifier.Size() % 4);
        // Identifiers follow each other across sector boundaries, so the tag names the block where
        // this one begins: at byte 4100 of the list, that is folder.sector + 2.
        all += identifier.Finish(kFileIdentifier, folder.sector + static_cast<uint32_t>(all.size() / kDiscSector));
    };
    add({}, folders_[folder.parent].block, kIsFolder | kIsParent);
    for (const LVolumeEntry& entry : folder.entries) {
        const bool isFolder = entry.folder >= 0;
        add(entry.name, isFolder ? folders_[entry.folder].block : entry.block, isFolder ? kIsFolder : 0);
    }
    return all;
}

struct LUdfVolume::Entry {
    uint32_t block;
    FileType type;
    int flags;
    uint64_t size;
    LDateTime time;
    uint32_t uniqueId;
    std::string extents;
};

std::string LUdfVolume::MakeFolderEntry(const LVolumeFolder& folder) const {
    // The size is that of the list in bytes, not rounded to sectors. A short extent is enough, as
    // it refers to the partition that holds the entry itself.
    const auto size = static_cast<uint32_t>(MakeIdentifiers(folder).size());
    return MakeEntry({.block = folder.block,
                      .type = kFolderType,
                      .flags = hasMetadata_ ? kArchive : kContiguous,
                      .size = size,
                      .time = folder.node->time,
                      .uniqueId = GetUniqueId(folder.block),
                      .extents = MakeExtent(size, folder.sector)});
}

std::string LUdfVolume::MakeFileEntry(const LVolumeEntry& entry) const {
    std::string extents;
    // Content lies in the main partition even when the entry is in the metadata partition, hence
    // the long extents in that case. The file must already have its sector.
    uint32_t block = entry.place->sector - partition_;
    // An empty file still gets one extent, of length 0. A file of 0x40000000 bytes gets two, of
    // 0x3FFFF800 and 0x800 bytes, the second 0x7FFFF blocks further on.
    for (uint64_t left = entry.node->size;;) {
        const auto size = static_cast<uint32_t>(std::min<uint64_t>(left, kMaxExtent));
        extents += MakeExtent(size, block);
        if (hasMetadata_) extents.append(8, '\0');  // the extent is in partition 0
        left -= size;
        if (!left) break;
        block += size / kDiscSector;
    }
    return MakeEntry({.block = entry.block,
                      .type = kFileType,
                      .flags = hasMetadata_ ? kArchive | kLongExtents : kContiguous,
                      .size = entry.node->size,
                      .time = entry.node->time,
                      .uniqueId = GetUniqueId(entry.block),
                      .extents = extents});
}

// The metadata partition is itself a file. It has two entries for safety.
std::string LUdfVolume::MakeMetadataEntry(uint32_t block, bool isMirror) const {
    const uint32_t size = metadataBlocks_ * kDiscSector;
    return MakeEntry({.block = block,
                      .type = isMirror ? kMetadataMirrorType : kMetadataType,
                      .flags = kContiguous,
                      .size = size,
                      .time = now_,
                      .uniqueId = 0,
                      .extents = MakeExtent(size, metadata_)});
}

std::string LUdfVolume::MakeEntry(const Entry& entry) const {
    // 0x14A5 repeats the bits 00101, for reading and executing, for the owner, the group and
    // others.
    constexpr uint32_t kDirectStrategy = 4, kNobody = 0xFFFF'FFFF, kAllMayRead = 0x14A5;
    Descriptor descriptor(revision_);
    descriptor.Number(0, 4).Numbers({kDirectStrategy, 0, 1}, 2).Numbers({0, entry.type}, 1).Zeros(6);
    descriptor.Number(static_cast<uint32_t>(entry.flags), 2);
    descriptor.Numbers({kNobody, kNobody, kAllMayRead}, 4).Number(1, 2).Zeros(6).Number(entry.size, 8);
    // Here and below, the extended entry has additional fields: the size of the object, a fourth
    // time, and references that stay empty.
    if (hasMetadata_) descriptor.Number(entry.size, 8);
    descriptor.Number(ToSectors(entry.size), 8).Time(entry.time).Time(entry.time).Time(entry.time);
    if (hasMetadata_) descriptor.Time(entry.time);
    descriptor.Number(1, 4).Zeros(hasMetadata_ ? 4 + 16 + 16 : 16).Program().Number(entry.uniqueId, 8);

    const std::string attributes = MakeAttributes(entry.block);
    descriptor.Numbers({static_cast<uint32_t>(attributes.size()), static_cast<uint32_t>(entry.extents.size())}, 4);
    descriptor.Bytes(attributes).Bytes(entry.extents);
    return descriptor.Finish(hasMetadata_ ? kExtendedFileEntry : kFileEntry, entry.block);
}

std::string LUdfVolume::MakeAttributes(uint32_t block) const {
    // The header of 24 bytes and the attributes of 52 and 56 bytes make 132. CanRecord counts on
    // this sum, so the two must change together.
    constexpr uint32_t kHeaderBytes = 24, kAllBytes = 132, kImplementationUseType = 2048;
    Descriptor header(revision_);
    header.Numbers({kHeaderBytes, hasMetadata_ ? 0xFFFF'FFFF : kAllBytes}, 4);
    std::string all = header.Finish(kAttributeHeader, block);
    const auto add = [&](std::string_view name, uint32_t useBytes) {
        std::string attribute;
        AppendLittle(attribute, kImplementationUseType, 4);
        AppendLittle(attribute, 1, 4);
        AppendLittle(attribute, 48 + useBytes, 4);
        AppendLittle(attribute, useBytes, 4);
        attribute += Descriptor::MakeIdentifier(revision_, name);
        // The sum covers the 48 bytes so far and goes into the first two bytes of the use area,
        // whose rest stays zero.
        uint32_t sum = 0;
        for (const char byte : attribute) sum += static_cast<uint8_t>(byte);
        AppendLittle(attribute, sum, 2);
        attribute.resize(48 + useBytes);
        all += attribute;
    };
    add("*UDF FreeEASpace", 4);
    add("*UDF DVD CGMS Info", 8);
    return all;
}

// Each entry has a separate block, whose number is unique. The UDF standard requires 0 for the root.
uint32_t LUdfVolume::GetUniqueId(uint32_t block) const {
    return block == folders_[0].block ? 0 : kFirstUniqueId + block;
}
