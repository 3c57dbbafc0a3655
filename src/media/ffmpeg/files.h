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

    // The container writes into such a file and opens others through this object, which has to outlive it. With a limit
    // for its bytes "film_1.vob" goes on in "film_2.vob".
    bool Open(AVFormatContext& container, const std::string& path, uint64_t limit = 0);

    // Everything fails once the task is stopped: the end of a film can take as long as copying all of it.
    void StopWith(LTaskContext& task) { task_ = &task; }

    // From now on everything fails.
    void Reject() { isRejected_ = true; }

    bool IsDiskFull() const { return isDiskFull_; }  // this is why it failed

    // Once the container's trailer is written. Without it, nothing is left of the new files.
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

    uint64_t limit_ = 0;
    std::vector<std::shared_ptr<NewFile>> files_;  // a list of files comes after those that it names
    std::list<Stream> streams_;
    LTaskContext* task_ = nullptr;
    bool isRejected_ = false, isDiskFull_ = false;
};
