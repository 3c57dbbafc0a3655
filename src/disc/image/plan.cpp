/*
 * Computes where everything on a disc lies and builds all bytes of the image except the contents
 * of the files. PlanDiscImage lists the files, builds a volume tree for each file system of the
 * disc type and lets these reserve their sectors; only then do the files get theirs. The tail
 * comes next, because the descriptors written last record its position and the size of the image.
 * The trees keep pointers into plan.files, so that vector must not grow or be reordered once
 * Volumes exists.
 */
#include "disc/image/plan.h"

#include <algorithm>
#include <optional>
#include <tuple>
#include <utility>

#include "corelib/files/path.h"
#include "corelib/text/strings.h"
#include "disc/image/iso9660.h"
#include "disc/image/sectors.h"
#include "disc/image/udf.h"

namespace {

// This lies after UDF's integrity descriptors in sectors 64 and 65. Up to the anchor in sector
// 256, it leaves 186 sectors for the path tables.
constexpr uint32_t kPathTablesBesideUdf = 70;
constexpr size_t kMaxFolders = 0xFFFF;  // path tables have 16-bit numbers for folders

void ListFiles(const LDiscFileNode& folder, std::vector<LDiscFilePlace>& files) {
    for (const auto& child : folder.children) {
        if (child->isFolder) {
            ListFiles(*child, files);
        } else {
            files.push_back({.file = child.get(), .sectors = static_cast<uint32_t>(ToSectors(child->size))});
        }
    }
}

// Players find the files of a DVD by their sectors. The order for each title set is: the IFO file, the videos, the
// backup of the IFO file.
auto GetPlayOrder(const LDiscFilePlace& place) {
    const std::string& name = place.file->name;
    const std::string extension = PathExtension(name);
    const int kind = EqualNoCase(extension, ".IFO") ? 0 : EqualNoCase(extension, ".VOB") ? 1 : 2;
    const bool isOfDisc = EqualNoCase(FileTitle(name), "VIDEO_TS");
    constexpr size_t kSetName = 6;  // "VTS_01"
    // Tuples compare from left to right. The empty set name puts VIDEO_TS.IFO and its companions
    // first; then VTS_01_0.IFO (kind 0) precedes VTS_01_1.VOB (kind 1) and VTS_01_0.BUP (kind 2).
    return std::make_tuple(isOfDisc ? std::string() : name.substr(0, kSetName), kind, name);
}

void SortForPlayers(std::vector<LDiscFilePlace>& files) {
    const auto isVideo = [](const LDiscFilePlace& place) { return place.file->parent->name == "VIDEO_TS"; };
    // Files outside VIDEO_TS move behind the videos but keep their order.
    const auto others = std::stable_partition(files.begin(), files.end(), isVideo);
    std::sort(files.begin(), others,
              [](const LDiscFilePlace& a, const LDiscFilePlace& b) { return GetPlayOrder(a) < GetPlayOrder(b); });
}

// The sectors of the volume descriptors, which follow each other.
struct DescriptorSectors {
    // A sector of 0 means that there is no such descriptor. A bootable disc with Joliet gets 16,
    // 17, 18 and 19, and end is 20. El Torito wants its boot record in sector 17, so it comes
    // before Joliet.
    DescriptorSectors(const LDiscTypeInfo& info, bool isBootable) {
        uint32_t next = primary + (info.iso ? 1 : 0);
        bootRecord = isBootable ? next++ : 0;
        joliet = info.joliet ? next++ : 0;
        terminator = info.iso ? next++ : 0;
        end = next;
    }
    uint32_t primary = 16, bootRecord, joliet, terminator, end;
};

// Creates the content after the files in whole blocks: the boot image, and UDF's last anchor in a separate block.
void MakeTail(const LDiscTypeInfo& info, const LDiscPlanOptions& options, bool isBootable, LDiscImagePlan& plan) {
    if (isBootable) {
        PutAtSector(plan.tail, 0, MakeBootCatalog(plan.tailSector + 1, options.bootImage.size()));
        PutAtSector(plan.tail, 1, options.bootImage);
    }
    // With a tail sector of 1000, no boot image and blocks of 16 sectors, the size is rounded up
    // to 1008, and UDF adds a block to make it 1024. The anchor then goes to sector 1023, and the
    // tail has 24 sectors.
    const auto used = static_cast<uint32_t>(ToSectors(plan.tail.size()));
    plan.sectors = RoundUp(plan.tailSector + used, options.sectorsPerBlock);
    if (info.udf) plan.sectors += options.sectorsPerBlock;
    plan.tail.resize(size_t{plan.sectors - plan.tailSector} * kDiscSector);
    const uint32_t last = plan.sectors - 1;
    if (info.udf) PutAtSector(plan.tail, last - plan.tailSector, MakeUdfAnchor(info.udfRevision, last));
}

// The file systems of an image. All of them lead to the same files.
class Volumes {
public:
    Volumes(const LDiscCompilation& disc, const std::vector<LDiscFilePlace>& files, LDiscType type) {
        const LDiscTypeInfo& info = GetDiscTypeInfo(type);
        if (info.iso) iso_.emplace(disc, files, false);
        if (info.joliet) joliet_.emplace(disc, files, true);
        if (info.udf) udf_.emplace(disc, files, info.udfRevision, type == LDiscType::DvdVideo);
    }

    LBurnCode Check() const {
        if (iso_ && iso_->FolderCount() > kMaxFolders) return LBurnCode::CannotMakeFileSystem;
        return udf_ && !udf_->CanRecord() ? LBurnCode::CannotMakeUdf : LBurnCode::Done;
    }

    // Returns the sector of the first file.
    uint32_t Place(const DescriptorSectors& descriptors) {
        // If there is room, the path tables lie before UDF's anchor. The folders follow after it.
        uint32_t sector = PlacePathTables(udf_ ? kPathTablesBesideUdf : descriptors.end);
        // The returned sector is the first free one, so 256 still fits. Otherwise the path tables
        // are placed again behind the anchor, and these later positions count.
        if (udf_) sector = sector <= kUdfAnchor ? kUdfHead : PlacePathTables(kUdfHead);
        if (iso_) sector = iso_->PlaceDirectories(sector);
        if (joliet_) sector = joliet_->PlaceDirectories(sector);
        return udf_ ? udf_->Place(sector) : sector;
    }

    void Write(const DescriptorSectors& descriptors, LDiscImagePlan& plan) const {
        if (iso_) {
            iso_->Write(plan.head, descriptors.primary, plan.sectors);
            if (descriptors.bootRecord) PutAtSector(plan.head, descriptors.bootRecord, MakeBootRecord(plan.tailSector));
            if (joliet_) joliet_->Write(plan.head, descriptors.joliet, plan.sectors);
            PutAtSector(plan.head, descriptors.terminator, MakeVolumeSetTerminator());
        }
        // UDF's recognition sequence follows the terminator of ISO 9660, or starts at sector 16 if
        // there is no ISO 9660.
        if (udf_) udf_->Write(plan.head, descriptors.end, plan.tailSector);
    }

private:
    uint32_t PlacePathTables(uint32_t sector) {
        if (iso_) sector = iso_->PlacePathTables(sector);
        return joliet_ ? joliet_->PlacePathTables(sector) : sector;
    }

    std::optional<LIso9660Volume> iso_, joliet_;
    std::optional<LUdfVolume> udf_;
};

}  // namespace

LBurnCode PlanDiscImage(LTaskContext& task, const LDiscCompilation& disc, LDiscType type,
                        const LDiscPlanOptions& options, LDiscImagePlan& plan) {
    const LDiscTypeInfo& info = GetDiscTypeInfo(type);
    const bool isBootable = info.iso && !options.bootImage.empty();
    if (!info.iso && !info.udf) return LBurnCode::CannotMakeFileSystem;
    if (isBootable && options.bootImage.size() > LDiscPlanOptions::kMaxBootImage)
        return LBurnCode::CannotMakeFileSystem;
    plan = {};
    std::vector<LDiscFilePlace>& files = plan.files;
    ListFiles(disc.Root(), files);
    if (type == LDiscType::DvdVideo) SortForPlayers(files);
    uint64_t dataSectors = 0;
    for (LDiscFilePlace& place : files) dataSectors += place.sectors = std::max(place.sectors, 1U);
    // The rest of the 32-bit range, 0x10000000 sectors, is left for the file systems and the tail.
    constexpr uint64_t kMaxSectors = 0xF000'0000;
    if (disc.Root().size / kDiscSector + dataSectors > kMaxSectors) return LBurnCode::NoSpace;

    Volumes volumes(disc, files, type);
    if (const LBurnCode code = volumes.Check(); code != LBurnCode::Done) return code;
    if (task.ShouldStop()) return LBurnCode::Cancelled;
    const DescriptorSectors descriptors(info, isBootable);
    const uint32_t firstFile = volumes.Place(descriptors);
    if (task.ShouldStop()) return LBurnCode::Cancelled;

    plan.tailSector = firstFile;
    // Takes the old end and advances it: files of 2 and 1 sectors, placed from sector 300 on, get
    // 300 and 302, and the tail starts at 303.
    for (LDiscFilePlace& place : files) place.sector = std::exchange(plan.tailSector, plan.tailSector + place.sectors);
    MakeTail(info, options, isBootable, plan);
    // The head must end exactly where the first file begins. Gaps between the structures stay
    // zero.
    plan.head.resize(size_t{firstFile} * kDiscSector);
    volumes.Write(descriptors, plan);
    return task.ShouldStop() ? LBurnCode::Cancelled : LBurnCode::Done;
}
