// A state of a project and its panes, as the bytes of a project file. Successive snapshots share equal parts, usually
// all objects but one, so that each takes little more memory than the change.
//
// Each one is written from the whole project, so that no change can be missed.
#pragma once

#include <memory>

#include "project/project_file.h"

class MVSnapshot {
public:
    MVSnapshot() = default;  // empty
    // Shares equal parts with `earlier`. Empty on failure.
    MVSnapshot(const MVProject& project, const MVProjectUi* ui, const MVSnapshot& earlier);

    bool IsEmpty() const { return pieces_.empty(); }
    bool operator==(const MVSnapshot& other) const;
    LSharedBytes GetBytes() const;

    static size_t GetMemory();  // of all snapshots; shared parts count once

private:
    struct Piece;

    std::vector<std::shared_ptr<const Piece>> pieces_;
    std::vector<LChunkFile::Length> lengths_;
};
