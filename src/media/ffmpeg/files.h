// Files that FFmpeg writes. They replace older files only after all of them are complete.
#pragma once

#include <list>
#include <memory>
#include <string>
#include <vector>

#include "corelib/files/file.h"
#include "media/ffmpeg/library.h"

class LFFmpegFiles {
public:
    LFFmpegFiles() = default;
    LFFmpegFiles(const LFFmpegFiles&) = delete;
    LFFmpegFiles& operator=(const LFFmpegFiles&) = delete;

    // The container writes into such a file and opens others through this object, which has to outlive it. With a limit
    // for its bytes "video_1.vob" goes on in "video_2.vob".
    bool Open(AVFormatContext& container, const std::string& path, uint64_t limit = 0);

    // Writing fails once the task is stopped: finishing a video can take as long as copying all of it.
    void StopWith(LTaskContext& task) { task_ = &task; }

    // From now on everything fails.
    void Reject() { isRejected_ = true; }

    bool IsDiskFull() const { return isDiskFull_; }  // the reason of the failure

    // Call it after the container's trailer has been written. Without Commit, the new files are deleted.
    [[nodiscard]] bool Commit();

private:
    class NewFile {
    public:
        NewFile(std::string name, uint64_t limit);

        int Read(uint8_t* to, int count, int64_t position);
        int Write(const uint8_t* from, int count, int64_t position);
        int64_t GetSize();
        bool Commit();

        const std::string path;
        bool isFailed;

    private:
        template <class Transfer, class Byte>
        int TransferParts(Transfer transfer, Byte* bytes, int count, int64_t position);
        bool AddPart();

        const int64_t limit_;
        std::vector<std::unique_ptr<LSaveFile>> parts_;
    };
    // An opened file: a container may open its file again to read what it has written.
    struct Stream {
        ~Stream();
        LFFmpegFiles* files;
        std::shared_ptr<NewFile> file;
        int64_t position = 0;
        AVIOContext* context = nullptr;
    };

    bool IsStopped() const { return isRejected_ || (task_ && task_->ShouldStop()); }
    AVIOContext* OpenStream(const std::string& path, bool toWrite);
    bool CloseStream(AVIOContext* context);

    static int Read(void* stream, uint8_t* to, int count);
    static int Write(void* stream, uint8_t* from, int count);
    static int64_t Seek(void* stream, int64_t offset, int whence);

    uint64_t limit_ = 0;
    std::vector<std::shared_ptr<NewFile>> files_;  // playlists come after the files that they name
    std::list<Stream> streams_;
    LTaskContext* task_ = nullptr;
    bool isRejected_ = false, isDiskFull_ = false;
};
