// The files that FFmpeg writes. They replace older files only when all of them are complete.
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

    // Lets the container write its files through this object, which must outlive the container. With a `limit` in
    // bytes, "video_1.vob" is continued in "video_2.vob".
    bool Open(AVFormatContext& container, const std::string& path, uint64_t limit = 0);

    // Writing fails as soon as the task is stopped. This matters at the end, since finishing a video can take as long
    // as copying it.
    void StopWith(LTaskContext& task) { task_ = &task; }

    // Makes all further reading and writing fail.
    void Reject() { isRejected_ = true; }

    bool IsDiskFull() const { return isDiskFull_; }  // true if writing failed because the disk is full

    // Call it after writing the container's trailer. Without Commit, the new files are deleted.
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
    // An opened file. A container may open a file several times, for example to read what it has written.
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
    std::vector<std::shared_ptr<NewFile>> files_;  // a playlist comes after the files to which it refers
    std::list<Stream> streams_;
    LTaskContext* task_ = nullptr;
    bool isRejected_ = false, isDiskFull_ = false;
};
