// A project as it was at some moment, with the state of its panes: the bytes of its file. Snapshots that follow each
// other share what is the same, mostly all objects but one, so that each costs little more than what has changed.
//
// They are always written from the whole project, so that no change can be missed.
#pragma once

#include <memory>

#include "project/project_file.h"

class MVSnapshot {
public:
    MVSnapshot() = default;  // an empty one, which isn't a file
    // Empty when the project can't be written. `earlier`: what is equal there is shared.
    MVSnapshot(const MVProject& project, const MVProjectUi* ui, const MVSnapshot& earlier);

    bool IsEmpty() const { return pieces_.empty(); }
    bool operator==(const MVSnapshot& other) const;
    LSharedBytes GetBytes() const;

    static size_t GetMemory();  // the bytes of all that there are; what they share counts once

private:
    struct Piece;

    std::vector<std::shared_ptr<const Piece>> pieces_;
    std::vector<LChunkFile::Length> lengths_;
};
