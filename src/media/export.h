// Exports videos: a session holds the video, the sound and the writers, and EncodePump does the work.
//
//   LExportSession session;
//   session.video = video;
//   if (!BuildAudioConversionChain(task, session, sound, path, settings)) ...  // opens the file's writers
//   LResult result = EncodePump(task, session);
#pragma once

#include <string>

#include "audio/core/source.h"
#include "audio/core/writer.h"
#include "corelib/base/result.h"
#include "corelib/settings/output_settings.h"
#include "media/source.h"

class LChapterList;
struct LSubtitleEntry;
struct LSubtitleTrack;

// Writes the frames of a video to a file, which is complete only after Finish.
class LVideoWriter : public LCounted {
public:
    virtual LMediaStatus GetStatus() const { return status_; }  // NoComponent: the encoder is missing
    bool IsFailed() const { return GetStatus() != LMediaStatus::Working; }
    const LMediaVideoFormat& GetFormat() const { return format_; }
    int64_t GetFinalTime() const { return finalTime_; }  // milliseconds written

    // Chapters become places where players can start. Announce each one before its frame, and earlier if possible.
    virtual void SetChapters(const std::vector<int64_t>& /*times*/) {}
    [[nodiscard]] virtual bool WriteFrame(LTaskContext& task, const LVideoFrame& frame) = 0;
    [[nodiscard]] virtual bool WriteSubtitle(size_t /*track*/, const LSubtitleEntry& /*entry*/) { return true; }
    virtual LResult Finish(LTaskContext& task) = 0;
    virtual bool IsInFirstPass() const { return false; }  // after its Finish the video must be written again
    virtual void Abort() = 0;  // deletes the unfinished file; an older file of that name stays

protected:
    void Fail(LMediaStatus status) { status_ = status; }

    LMediaVideoFormat format_;
    int64_t finalTime_ = 0;

private:
    LMediaStatus status_ = LMediaStatus::Working;
};

using LVideoWriterRef = LCountedPtr<LVideoWriter>;

// Stands in for a file that can't be written.
class LNullVideoWriter : public LVideoWriter {
public:
    LNullVideoWriter() { Fail(LMediaStatus::Failed); }
    bool WriteFrame(LTaskContext&, const LVideoFrame&) override { return false; }
    LResult Finish(LTaskContext&) override { return LResult::Failed; }
    void Abort() override {}
};

struct LExportSession {
    LMediaSourceRef video = GetNullMediaSource();
    LSoundSource sound;
    LVideoWriterRef videoWriter = MakeCounted<LNullVideoWriter>();
    LSoundWriterRef soundWriter = MakeNullSoundWriter();

    // Both belong to the caller, who may add later chapters and subtitles while the video is being read.
    const LChapterList* chapters = nullptr;
    const std::vector<LSubtitleTrack>* subtitles = nullptr;  // the number of tracks is fixed at the start

    uint64_t fileLimit = 0;    // bytes; a longer video is continued in the next file, so "video_1.vob" needs its number
    int64_t lengthLimit = 0;   // milliseconds; 0: as long as the video
    bool endWithVideo = true;  // the sound is cut or padded to the video
    int64_t writtenLength = 0;  // milliseconds, after the pump
};

// Opens the writers for the settings, and converts the session's video and the sound for them. False: nothing was made;
// the video writer's status tells whether an encoder is missing.
bool BuildAudioConversionChain(LTaskContext& task, LExportSession& session, LSoundSource sound, const std::string& path,
                               const LOutputSettings& settings);

// Writes numbered images into an existing folder, one for each frame of the session's video, without sound.
struct LImageSequenceSettings {
    int format = 0;  // as stored: JPEG, PNG, JPEG 2000, GIF, TIFF, PNG with transparency
    int quality = 85;
    LSize size;
};
bool OpenImageSequence(LExportSession& session, const std::string& folder, const LImageSequenceSettings& settings);

// Writes the whole video and finishes the file. If it is cancelled or fails, no file is left.
LResult EncodePump(LTaskContext& task, LExportSession& session,
                   const std::string& text = "Видео файл конвертируется...");

// A writer for frames that the caller makes one by one.
LVideoWriterRef OpenVideoFileWriter(LTaskContext& task, const std::string& path, const LMediaVideoFormat& format,
                                    const LOutputSettings& settings);

bool CanEncode(int storedCodec);  // one of LCodec; false when FFmpeg lacks the encoder
