/*
 * Gives FFmpeg its input and output through callbacks, so that new files can be split into parts
 * and committed together. Open hooks the callbacks into a container; each stream then keeps its
 * own position in a NewFile, which several streams can share and which spreads its bytes over
 * parts of `limit_` bytes. A failed write is noted in the NewFile. Commit closes the streams, and
 * commits the files only if none has failed.
 */
#include "media/ffmpeg/files.h"

#include <algorithm>
#include <cerrno>

#include <unistd.h>

#include "corelib/files/path.h"

namespace {

constexpr int kBufferBytes = 256 << 10;

// Repeats interrupted and partial transfers. Returns the number of bytes, or a negative FFmpeg error.
template <class Transfer, class Byte>
int TransferAll(Transfer transfer, int descriptor, Byte* bytes, int count, int64_t position) {
    int done = 0;
    while (done < count) {
        const ssize_t part = transfer(descriptor, bytes + done, static_cast<size_t>(count - done), position + done);
        if (part == 0) break;
        if (part > 0) {
            done += static_cast<int>(part);
        } else if (errno != EINTR) {
            return AVERROR(errno);
        }
    }
    return done;
}

std::string GetPartPath(std::string path, size_t part) {
    // Replaces the character before the extension: for "video_1.vob", the part with index 1
    // becomes "video_2.vob". One digit is enough for the nine parts that AddPart allows.
    path[path.size() - PathExtension(path).size() - 1] = static_cast<char>('1' + part);
    return path;
}

}  // namespace

// Without a limit, INT64_MAX keeps all positions in the first part.
LFFmpegFiles::NewFile::NewFile(std::string name, uint64_t limit)
    : path(std::move(name)), limit_(limit > 0 ? static_cast<int64_t>(limit) : INT64_MAX) {
    isFailed = !AddPart();
}

bool LFFmpegFiles::NewFile::AddPart() {
    constexpr size_t kMostParts = 9;
    const size_t number = parts_.size();
    if (number == kMostParts) return false;
    parts_.push_back(std::make_unique<LSaveFile>());
    return parts_.back()->Open(number == 0 ? path : GetPartPath(path, number));
}

template <class Transfer, class Byte>
int LFFmpegFiles::NewFile::TransferParts(Transfer transfer, Byte* bytes, int count, int64_t position) {
    int done = 0;
    while (done < count) {
        // With a limit of 1000, 200 bytes at position 950 become 50 bytes at 950 of part 0 and 150
        // bytes at the start of part 1.
        const auto part = static_cast<size_t>((position + done) / limit_);
        const int64_t at = (position + done) % limit_;
        const int wanted = static_cast<int>(std::min<int64_t>(count - done, limit_ - at));
        // Reading behind the last part ends here; Write has already added the parts it needs.
        if (part >= parts_.size()) break;
        const int result = TransferAll(transfer, parts_[part]->File().Descriptor(), bytes + done, wanted, at);
        if (result < 0) return result;
        done += result;
        if (result < wanted) break;
    }
    return done;
}

// pread takes the position as an argument and leaves the descriptor's own alone, so streams that
// share a file don't disturb each other. Write relies on the same with pwrite.
int LFFmpegFiles::NewFile::Read(uint8_t* to, int count, int64_t position) {
    return TransferParts(pread, to, count, position);
}

int LFFmpegFiles::NewFile::Write(const uint8_t* from, int count, int64_t position) {
    // Looks at the last byte, so that a write that just fills a part doesn't add an empty one: 50
    // bytes at 950 with a limit of 1000 stay in part 0.
    while (static_cast<size_t>((position + count - 1) / limit_) >= parts_.size())
        if (!AddPart()) return AVERROR(EFBIG);
    return TransferParts(pwrite, from, count, position);
}

int64_t LFFmpegFiles::NewFile::GetSize() {
    // Counts all parts but the last as full: three parts with 200 bytes in the last and a limit of
    // 1000 give 2200.
    return static_cast<int64_t>(parts_.back()->File().Size()) + static_cast<int64_t>(parts_.size() - 1) * limit_;
}

bool LFFmpegFiles::NewFile::Commit() {
    // Files in several parts are temporary files for a disc, so they needn't survive a crash.
    const bool isWhole = limit_ == INT64_MAX;
    return std::ranges::all_of(parts_, [&](const auto& part) { return part->Commit(isWhole); });
}

LFFmpegFiles::Stream::~Stream() {
    if (!context) return;
    // This may be another buffer than the original one, since FFmpeg can replace it.
    ffmpeg.av_freep(static_cast<void*>(&context->buffer));
    ffmpeg.avio_context_free(&context);
}

bool LFFmpegFiles::Open(AVFormatContext& container, const std::string& path, uint64_t limit) {
    limit_ = limit;
    // The callbacks find this object through `opaque`, so it must stay at its address as long as
    // the container can open or close streams.
    container.opaque = this;
    container.io_open = [](AVFormatContext* context, AVIOContext** opened, const char* name, int flags,
                           AVDictionary**) {
        *opened = static_cast<LFFmpegFiles*>(context->opaque)->OpenStream(name, flags & AVIO_FLAG_WRITE);
        return *opened ? 0 : AVERROR(EIO);
    };
    container.io_close2 = [](AVFormatContext* context, AVIOContext* opened) {
        return static_cast<LFFmpegFiles*>(context->opaque)->CloseStream(opened) ? 0 : AVERROR(EIO);
    };
    if (container.oformat->flags & AVFMT_NOFILE) return true;  // this container opens its files itself
    container.pb = OpenStream(path, true);
    return container.pb != nullptr;
}

bool LFFmpegFiles::Commit() {
    while (!streams_.empty()) CloseStream(streams_.front().context);
    // All files are checked before the first is committed, so one failed file holds back the
    // others too. The streams are closed before that, since closing writes what is left in their
    // buffers and can still fail.
    return std::ranges::none_of(files_, [](const auto& file) { return file->isFailed; }) &&
           std::ranges::all_of(files_, [](const auto& file) { return file->Commit(); });
}

AVIOContext* LFFmpegFiles::OpenStream(const std::string& path, bool toWrite) {
    if (IsStopped()) return nullptr;
    if (toWrite) {
        // The file is written again from the start.
        std::erase_if(files_, [&](const auto& file) { return file->path == path; });
        // Streams that are still open on the replaced file keep it alive through their shared
        // pointer.
        files_.push_back(std::make_shared<NewFile>(path, limit_));
    }
    // Only files written through this object can be opened for reading.
    const auto found = std::ranges::find(files_, path, [](const auto& file) { return file->path; });
    if (found == files_.end() || (*found)->isFailed) return nullptr;
    auto* const buffer = static_cast<unsigned char*>(ffmpeg.av_malloc(kBufferBytes));
    if (!buffer) return nullptr;
    // FFmpeg gets the address of this element for the callbacks, so `streams_` must not move its
    // elements while they are open.
    Stream& stream = streams_.emplace_back();
    stream.files = this;
    stream.file = *found;
    stream.context = ffmpeg.avio_alloc_context(buffer, kBufferBytes, toWrite, &stream, Read, Write, Seek);
    return stream.context;
}

bool LFFmpegFiles::CloseStream(AVIOContext* context) {
    const auto stream = std::ranges::find(streams_, context, &Stream::context);
    if (stream == streams_.end()) return false;
    // Flushing calls Write, which can still set isFailed, so it precedes the check. Erasing the
    // stream then frees `context`.
    if (context->write_flag) ffmpeg.avio_flush(context);
    const bool isWhole = context->error >= 0 && !stream->file->isFailed;
    streams_.erase(stream);
    return isWhole;
}

int LFFmpegFiles::Read(void* opaque, uint8_t* to, int count) {
    Stream& stream = *static_cast<Stream*>(opaque);
    if (stream.files->IsStopped()) return AVERROR_EXIT;
    const int done = stream.file->Read(to, count, stream.position);
    stream.position += std::max(done, 0);
    return done == 0 ? AVERROR_EOF : done;
}

int LFFmpegFiles::Write(void* opaque, uint8_t* from, int count) {
    Stream& stream = *static_cast<Stream*>(opaque);
    if (stream.files->IsStopped()) return AVERROR_EXIT;
    const int done = stream.file->Write(from, count, stream.position);
    if (done != count) stream.file->isFailed = true;  // needed because FFmpeg doesn't always report a full disk
    if (done < 0 && IsOutOfSpace(AVUNERROR(done))) stream.files->isDiskFull_ = true;
    stream.position += std::max(done, 0);
    return done;
}

int64_t LFFmpegFiles::Seek(void* opaque, int64_t offset, int whence) {
    Stream& stream = *static_cast<Stream*>(opaque);
    const int64_t size = stream.file->GetSize();
    switch (whence & ~AVSEEK_FORCE) {
        case AVSEEK_SIZE: return size;
        case SEEK_SET: break;
        case SEEK_CUR: offset += stream.position; break;
        case SEEK_END: offset += size; break;
        default: return AVERROR(EINVAL);
    }
    if (offset < 0) return AVERROR(EINVAL);
    // Positions behind the end are accepted; a later Write there adds the missing parts.
    return stream.position = offset;
}
