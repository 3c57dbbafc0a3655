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
#include "media/output/output_settings.h"
#include "media/source.h"

class LChapterList;
struct LSubtitleEntry;
struct LSubtitleTrack;

// Writes the frames of a video to a file, which is complete only after Finish.
class LVideoWriter : public LCounted {
public:
    virtual LMediaStatus GetStatus() const { return status_; }  // NoComponent if the encoder is missing
    bool IsFailed() const { return GetStatus() != LMediaStatus::Working; }
    const LMediaVideoFormat& GetFormat() const { return format_; }
    int64_t GetFinalTime() const { return finalTime_; }  // the length of the written video in milliseconds

    // Players can start at chapters. Pass each chapter before its frame is written, and earlier if possible.
    virtual void SetChapters(const std::vector<int64_t>& /*times*/) {}
    [[nodiscard]] virtual bool WriteFrame(LTaskContext& task, const LVideoFrame& frame) = 0;
    [[nodiscard]] virtual bool WriteSubtitle(size_t /*track*/, const LSubtitleEntry& /*entry*/) { return true; }
    virtual LResult Finish(LTaskContext& task) = 0;
    virtual bool IsInFirstPass() const { return false; }  // if true, the whole video must be written again after Finish
    virtual void Abort() = 0;  // deletes the unfinished file, but keeps an older file with the same name

protected:
    void Fail(LMediaStatus status) { status_ = status; }

    LMediaVideoFormat format_;
    int64_t finalTime_ = 0;

private:
    LMediaStatus status_ = LMediaStatus::Working;
};

using LVideoWriterRef = LCountedPtr<LVideoWriter>;

// The writer for files that can't be written.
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

    // The caller owns both lists, and may add later chapters and subtitles while the video is being read.
    const LChapterList* chapters = nullptr;
    const std::vector<LSubtitleTrack>* subtitles = nullptr;  // the number of tracks must not change

    // In bytes; longer videos continue in further files, so the name needs a number, as in "video_1.vob".
    uint64_t fileLimit = 0;
    int64_t lengthLimit = 0;    // in milliseconds; 0 exports the whole video
    bool isVariable = false;    // allows a variable frame rate: half of the usual one while nothing moves
    bool endWithVideo = true;   // if true, the sound is cut or padded to the length of the video
    int64_t writtenLength = 0;  // in milliseconds; set by EncodePump
};

// Opens the writers for the given settings, and converts the session's video and the sound to their formats. Returns
// false if this fails; the status of the video writer then tells whether an encoder is missing.
bool BuildAudioConversionChain(LTaskContext& task, LExportSession& session, LSoundSource sound, const std::string& path,
                               const LOutputSettings& settings);

// Writes each frame of the session's video as a numbered image into an existing folder. Sound is ignored.
struct LImageSequenceSettings {
    int format = 0;  // the stored numbers stand for JPEG, PNG, JPEG 2000, GIF, TIFF, and PNG with transparency
    int quality = 85;
    LSize size;
};
bool OpenImageSequence(LExportSession& session, const std::string& folder, const LImageSequenceSettings& settings);

// Writes the whole video and finishes the file. Deletes the unfinished file on errors, and if the task is stopped.
LResult EncodePump(LTaskContext& task, LExportSession& session,
                   const std::string& text = "Видео файл конвертируется...");

// Opens a writer for frames that the caller creates itself.
LVideoWriterRef OpenVideoFileWriter(LTaskContext& task, const std::string& path, const LMediaVideoFormat& format,
                                    const LOutputSettings& settings);

bool CanEncode(int storedCodec);  // takes a number of LCodec; false if FFmpeg doesn't have the encoder
