// Where FFmpeg writes to: new files that take the places of older ones only once all of them are complete.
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

    // The container writes into such a file and opens others through this object, which has to outlive it.
    bool Open(AVFormatContext& container, const std::string& path);

    // Everything fails once the task is stopped: the end of a film can take as long as copying all of it.
    void StopWith(LTaskContext& task) { task_ = &task; }

    // From now on everything fails.
    void Reject() { isRejected_ = true; }

    bool IsDiskFull() const { return isDiskFull_; }  // this is why it failed

    // Once the container's trailer is written. Without it, nothing is left of the new files.
    [[nodiscard]] bool Commit();

private:
    struct NewFile {
        explicit NewFile(const std::string& name) : path(name), isFailed(!file.Open(name)) {}
        const std::string path;
        LSaveFile file;
        bool isFailed;
    };
    // One opening of a file: a container may read again what it has written.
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

    std::vector<std::shared_ptr<NewFile>> files_;  // a list of files comes after those that it names
    std::list<Stream> streams_;
    LTaskContext* task_ = nullptr;
    bool isRejected_ = false, isDiskFull_ = false;
};
