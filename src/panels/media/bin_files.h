// The media files that the user has gathered for a project, in the order in which they came.
#pragma once

#include <string>
#include <vector>

#include "corelib/files/chunk_file.h"

enum class MVMediaKind { Unknown, Sound, Photo, Video };
MVMediaKind GetMediaKind(const std::string& path);  // by its extension
const char* GetMediaKindName(MVMediaKind kind);     // "Аудио"

class MVMediaBinFiles {
public:
    const std::vector<std::string>& GetPaths() const { return paths_; }
    bool Contains(const std::string& path) const;

    void Add(const std::string& path);            // once
    void Remove(const std::vector<int>& places);  // any order; what isn't there is passed over
    void Replace(const std::string& path, const std::string& by);
    void Clear() { paths_.clear(); }

    void WriteState(LChunkFile& file) const;
    void ReadStateField(const LChunk& field);

private:
    std::vector<std::string> paths_;
};
