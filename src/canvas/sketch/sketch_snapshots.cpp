#include "canvas/sketch/sketch_snapshots.h"

#include <cstdio>

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/files/temporary.h"
#include "corelib/text/format.h"

LSketchSnapshots::LSketchSnapshots() : folder_(MakeTemporaryFolder()) {}

LSketchSnapshots::~LSketchSnapshots() {
    if (!folder_.empty()) DeleteFolderTree(folder_);
}

std::string LSketchSnapshots::GetPath(int number) const { return JoinPath(folder_, FormatString("%i.dat", number)); }

bool LSketchSnapshots::Save(const LImageBuffer& image) {
    if (folder_.empty() || !image.HasPixels()) return false;
    LSaveFile file;
    if (!file.Open(GetPath(current_ + 1), 0600)) return false;
    for (int y = 0; y < image.GetHeight(); ++y) {
        file.Write({image.Row<char>(y), image.GetFormat().PlaneRowBytes(0)});
    }
    if (!file.Commit(false)) return false;
    ++current_;
    for (; last_ > current_; --last_) std::remove(GetPath(last_).c_str());
    last_ = current_;
    return true;
}

bool LSketchSnapshots::Step(int distance, LImageBuffer& image) {
    const int wanted = current_ + distance;
    LFile file;
    LImageBuffer restored(image.GetFormat());
    if (wanted < 1 || wanted > last_ || !restored.HasPixels() || !file.Open(GetPath(wanted), LFile::Read)) return false;
    for (int y = 0; y < restored.GetHeight(); ++y) {
        const size_t bytes = restored.GetFormat().PlaneRowBytes(0);
        if (file.ReadBytes(restored.Row(y), bytes) != bytes) return false;
    }
    image = std::move(restored);
    current_ = wanted;
    return true;
}
