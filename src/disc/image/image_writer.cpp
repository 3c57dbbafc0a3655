/*
 * Streams an image through an LDiscWriteBuffer to a sink, or compares it with what the sink holds;
 * both tasks take the same path. A planned image is sent as its head, the contents of the files in
 * the order of the plan, and its tail. Missing files and failed comparisons are collected while
 * the stream goes on, whereas other errors end it. The sink is finished only after writing without
 * errors.
 */
#include "disc/image/image_writer.h"

#include <algorithm>
#include <cstring>

#include <sys/stat.h>

#include "corelib/files/path.h"
#include "corelib/text/format.h"
#include "disc/image/write_buffer.h"

namespace {

// A source file. Its content must not change after planning, otherwise the file on the disc would be damaged.
class Source {
public:
    // The size must still be the planned one, because the plan reserves sectors for exactly this
    // many bytes.
    explicit Source(const LDiscFileNode& node) {
        isWhole_ = file_.Open(node.source, LFile::Read) && fstat(file_.Descriptor(), &info_) == 0 &&
                   static_cast<uint64_t>(info_.st_size) == node.size;
    }

    // The amount of data stays as planned even if the file can't be read, so the files after it
    // keep their sectors. The error shows up later in IsUnchanged.
    void Read(std::span<uint8_t> to) {  // returns zeros after the first error
        const size_t got = isWhole_ ? file_.ReadBytes(to.data(), to.size()) : 0;
        if (got == to.size()) return;
        isWhole_ = false;
        std::ranges::fill(to.subspan(got), 0);
    }

    bool IsWhole() const { return isWhole_; }
    bool IsUnchanged() const {  // compares the file with its state when it was opened
        struct stat now;
        return isWhole_ && fstat(file_.Descriptor(), &now) == 0 && now.st_size == info_.st_size &&
               now.st_mtim.tv_sec == info_.st_mtim.tv_sec && now.st_mtim.tv_nsec == info_.st_mtim.tv_nsec;
    }

private:
    LFile file_;
    struct stat info_ = {};
    bool isWhole_ = false;
};

void AddFault(LBurnStatus& faults, LBurnStatus fault) {
    // The first fault determines the code and text of the whole status. They are copied before the
    // fault is moved into `details`.
    if (faults.IsDone()) {
        faults.code = fault.code;
        faults.text = fault.text;
    }
    faults.details.push_back(std::move(fault));
}

LBurnStatus StreamFile(LTaskContext& task, const LDiscFilePlace& place, LDiscWriteBuffer& buffer, uint32_t allSectors) {
    const LDiscFileNode& node = *place.file;
    Source source(node);
    // Without this, zeros would be compared with the disc, and the missing file would be reported
    // as a failed comparison.
    if (buffer.Compares() && !source.IsWhole()) return {LBurnCode::FileMissing, node.source};
    for (uint64_t left = node.size; left;) {
        const std::span<uint8_t> room = buffer.Room();
        const auto part = room.first(std::min<uint64_t>(left, room.size()));
        source.Read(part);
        left -= part.size();
        if (LBurnStatus status = buffer.Fill(task, part.size()); !status.IsDone()) return status;
        task.SetProgress(static_cast<double>(buffer.Sector()) / allSectors);
    }
    // Fills the rest of the last sector with zeros: a file of 5000 bytes in 3 sectors gets 6144 -
    // 5000 = 1144 of them.
    LBurnStatus status = buffer.Write(task, nullptr, uint64_t{place.sectors} * kDiscSector - node.size);
    // Checked after the last read, so that a change at any time since opening is noticed.
    if (status.IsDone() && !source.IsUnchanged()) return {LBurnCode::FileMissing, node.source};
    return status;
}

// Returns a status other than Done if the whole process has to stop. Errors of single files are added to `faults`.
LBurnStatus StreamFileData(LTaskContext& task, const LDiscImagePlan& plan, LDiscWriteBuffer& buffer,
                           LBurnStatus& faults) {
    for (const LDiscFilePlace& place : plan.files) {
        task.SetStatusLine(GetFileName(place.file->source), 1);
        LBurnStatus status = StreamFile(task, place, buffer, plan.sectors);
        if (buffer.Compares()) {
            // Compares what is still in the buffer now, so that a difference is blamed on this
            // file and not on the next one.
            if (status.IsDone()) status = buffer.Flush(task);
            if (status.Is(LBurnCode::VerifyFailed)) {
                const uint32_t behind = buffer.Sector(), compared = buffer.SectorsPerWrite();
                // A difference is only known to lie in the last compared block. With `behind` at
                // 1000 and 32 sectors per write, the text says 968 to 999, or 980 to 999 if the
                // file begins at 980. The inner minimum keeps the unsigned subtraction from going
                // below 0.
                status.text = FormatString("Ошибка подтверждения файла %s секторы от %d до %d", place.file->source,
                                           std::max(place.sector, behind - std::min(behind, compared)), behind - 1);
            }
            // After an error, the buffer may have stopped anywhere in the file. The next file must
            // start at its own sector.
            buffer.MoveTo(place.sector + place.sectors);
        }
        if (status.Is(LBurnCode::VerifyFailed) || status.Is(LBurnCode::FileMissing)) {
            AddFault(faults, std::move(status));
        } else if (!status.IsDone()) {
            return status;
        }
    }
    return {};
}

// Called before the first sector is written, so that no disc is wasted.
LBurnStatus FindMissingFiles(const LDiscImagePlan& plan) {
    LBurnStatus faults;
    for (const LDiscFilePlace& place : plan.files) {
        if (!Source(*place.file).IsWhole()) AddFault(faults, {LBurnCode::FileMissing, place.file->source});
    }
    return faults;
}

}  // namespace

LBurnStatus WriteDiscImage(LTaskContext& task, const LDiscImagePlan& plan, LBlockSink& sink, bool compares) {
    LBurnStatus faults;
    if (!compares) {
        faults = FindMissingFiles(plan);
        if (!faults.IsDone()) return faults;
    }
    LDiscWriteBuffer buffer(sink, compares);
    task.SetProgress(0);
    LBurnStatus status = buffer.Write(task, plan.head.data(), plan.head.size());
    // Finishes the comparison of the head first. Otherwise a difference in it could be reported as
    // an error of the first file.
    if (status.IsDone() && compares) status = buffer.Flush(task);
    if (status.IsDone()) status = StreamFileData(task, plan, buffer, faults);
    if (status.IsDone()) status = buffer.Write(task, plan.tail.data(), plan.tail.size());
    if (status.IsDone()) status = buffer.Flush(task);
    // An error that ended the stream takes precedence over the collected faults.
    if (!status.IsDone()) return status;
    if (!faults.IsDone()) return faults;
    return compares ? LBurnStatus{} : sink.Finish(task);
}

LBurnStatus WriteImageFile(LTaskContext& task, LFile& image, LBlockSink& sink, bool compares) {
    constexpr double kStart = 0.05, kEnd = 0.95;
    LDiscWriteBuffer buffer(sink, compares);
    const uint64_t size = image.Size();
    if (!image.Seek(0)) return {LBurnCode::ReadFailed};
    for (uint64_t left = size; left;) {
        // Maps the copied part to the range from 5% to 95%; half of the image gives 50%. An empty
        // image never gets here, so there is no division by 0.
        task.SetProgress(kStart + (kEnd - kStart) * static_cast<double>(size - left) / static_cast<double>(size));
        const std::span<uint8_t> room = buffer.Room();
        const size_t part = std::min<uint64_t>(left, room.size());
        if (image.ReadBytes(room.data(), part) != part) return {LBurnCode::ReadFailed};
        left -= part;
        if (LBurnStatus status = buffer.Fill(task, part); !status.IsDone()) return status;
    }
    LBurnStatus status;
    // Less room than a whole block means that the last block is partly filled, and zeros complete
    // it. An empty image also gets zeros, as many as there is room for.
    if (!size || buffer.Room().size() < size_t{buffer.SectorsPerWrite()} * kDiscSector)
        status = buffer.Write(task, nullptr, buffer.Room().size());
    return status.IsDone() && !compares ? sink.Finish(task) : status;
}
