/*
 * Keeps the undo states of a sketch as differences between neighbours. Only the current state is
 * held in memory as a whole; the file with number n holds the bits that differ between states n -
 * 1 and n. Save appends such a file, and Step applies one to move either way. After a change, the
 * current state is also written as a complete image, which can be recovered if the program is cut
 * off.
 */
#include "canvas/sketch/sketch_snapshots.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <optional>
#include <vector>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/text/format.h"
#include "imaging/files/image_file.h"

namespace {

// Pixels that follow each other, also over the end of a row, and differ by the same bits. A change leads to the next
// state and back.
struct Run {
    uint32_t length, change;
};

// Both images must have the same size. If the middle two of five pixels change by the same bits d,
// the runs are {2, 0}, {2, d}, {1, 0} when the first two and the last are equal.
std::vector<Run> Compare(const LImageBuffer& a, const LImageBuffer& b) {
    std::vector<Run> runs;
    for (int y = 0; y < a.GetHeight(); ++y) {
        const auto *const from = a.Row<uint32_t>(y), *const to = b.Row<uint32_t>(y);
        for (int x = 0; x < a.GetWidth(); ++x) {
            const uint32_t change = from[x] ^ to[x];
            if (runs.empty() || runs.back().change != change) runs.push_back({0, change});
            ++runs.back().length;
        }
    }
    return runs;
}

void Apply(const std::vector<Run>& runs, LImageBuffer& image) {
    int x = 0, y = 0;
    for (const Run& run : runs) {
        // The check of y keeps runs that are longer than the image from writing past its end.
        for (uint32_t i = 0; i < run.length && y < image.GetHeight(); ++i) {
            image.Row<uint32_t>(y)[x] ^= run.change;
            if (++x == image.GetWidth()) x = 0, ++y;
        }
    }
}

}  // namespace

std::string LSketchSnapshots::GetUnfinishedPath() {
    return JoinPath(MakeAppDataSubfolder("SketchFolder"), "unfinished.bmp");
}

LSketchSnapshots::LSketchSnapshots() : folder_(GetCachesFolder()) {}
LSketchSnapshots::~LSketchSnapshots() { std::remove(GetUnfinishedPath().c_str()); }

void LSketchSnapshots::KeepUnfinished() const {
    std::string file;
    if (EncodeImageMemory(state_, file, "bmp")) (void)WriteWholeFile(GetUnfinishedPath(), file, 0600, false);
}

std::string LSketchSnapshots::GetPath(int number) const {
    return JoinPath(folder_.GetPath(), FormatString("%i.dat", number));
}

bool LSketchSnapshots::Save(const LImageBuffer& image) {
    if (folder_.GetPath().empty() || !image.HasPixels()) return false;
    // The first state has no predecessor, so no file is written for it.
    if (current_ > 0) {
        const std::vector<Run> runs = Compare(state_, image);
        const std::string_view data(reinterpret_cast<const char*>(runs.data()), runs.size() * sizeof(Run));
        if (!WriteWholeFile(GetPath(current_ + 1), data, 0600, false)) return false;
    }
    if (!state_.CopyFrom(image)) return false;
    ++current_;
    // If state 2 of 5 was current, 3.dat has just been overwritten, and 5.dat and 4.dat are
    // removed here.
    for (; last_ > current_; --last_) std::remove(GetPath(last_).c_str());
    last_ = current_;
    if (current_ > 1) KeepUnfinished();
    return true;
}

bool LSketchSnapshots::Step(int distance, LImageBuffer& image) {
    const int wanted = current_ + distance;
    if (wanted < 1 || wanted > last_) return false;
    // Undo from 3 to 2 and redo from 2 to 3 both need 3.dat. As only one file is applied, the
    // distance must be -1 or 1.
    const std::optional<std::string> data = ReadWholeFile(GetPath(std::max(current_, wanted)));
    // This copy may fail, so it is made before state_ changes.
    if (!data || !image.CopyFrom(state_)) return false;
    std::vector<Run> runs(data->size() / sizeof(Run));
    std::memcpy(runs.data(), data->data(), runs.size() * sizeof(Run));
    Apply(runs, state_);
    current_ = wanted;
    KeepUnfinished();
    return image.CopyPixels(state_);
}
