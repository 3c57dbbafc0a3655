// Films into files: a session names what is written and where to, and EncodePump writes it.
//
//   LExportSession session;
//   session.video = film;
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

// Takes the pictures of a film. What it has written is a whole file only after Finish.
class LVideoWriter : public LCounted {
public:
    virtual LMediaStatus GetStatus() const { return status_; }  // NoComponent: the encoder is missing
    bool IsFailed() const { return GetStatus() != LMediaStatus::Working; }
    const LMediaVideoFormat& GetFormat() const { return format_; }
    int64_t GetFinalTime() const { return finalTime_; }  // milliseconds written

    // Players can start there. A chapter has to be known before its picture; sooner is better.
    virtual void SetChapters(const std::vector<int64_t>& /*times*/) {}
    [[nodiscard]] virtual bool WriteFrame(LTaskContext& task, const LVideoFrame& frame) = 0;
    [[nodiscard]] virtual bool WriteSubtitle(size_t /*track*/, const LSubtitleEntry& /*entry*/) { return true; }
    virtual LResult Finish(LTaskContext& task) = 0;
    virtual bool IsInFirstPass() const { return false; }  // Finish ends the pass; then it wants the film once more
    virtual void Abort() = 0;  // deletes what this writer has made; an older file of that name stays

protected:
    void Fail(LMediaStatus status) { status_ = status; }

    LMediaVideoFormat format_;
    int64_t finalTime_ = 0;

private:
    LMediaStatus status_ = LMediaStatus::Working;
};

using LVideoWriterRef = LCountedPtr<LVideoWriter>;

// What stands in for a file that can't be written.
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

    // Belong to the caller, who may add to them while the film is read, as long as the time hasn't come.
    const LChapterList* chapters = nullptr;
    const std::vector<LSubtitleTrack>* subtitles = nullptr;  // the tracks themselves have to be there from the start

    uint64_t fileLimit = 0;     // bytes; the film goes on in the next file, so that "film_1.vob" needs its number
    int64_t lengthLimit = 0;    // milliseconds; 0: as long as the film
    bool endWithVideo = true;   // the sound is cut or padded to the film
    int64_t writtenLength = 0;  // milliseconds, after the pump
};

// Opens the writers that the settings ask for, and fits the session's film and that sound to them. False: nothing was
// made; the video writer's status tells whether an encoder is missing.
bool BuildAudioConversionChain(LTaskContext& task, LExportSession& session, LSoundSource sound, const std::string& path,
                               const LOutputSettings& settings);

// Numbered pictures into a folder that is there, one for each frame of the session's film. Sound is the caller's.
struct LImageSequenceSettings {
    int format = 0;  // as stored: JPEG, PNG, JPEG 2000, GIF, TIFF, PNG with transparency
    int quality = 85;
    LSize size;
};
bool OpenImageSequence(LExportSession& session, const std::string& folder, const LImageSequenceSettings& settings);

// Writes all of it and finishes the file. Cancelled or failed, it leaves nothing behind.
LResult EncodePump(LTaskContext& task, LExportSession& session,
                   const std::string& text = "Видео файл конвертируется...");

// For pictures that the caller makes one by one.
LVideoWriterRef OpenVideoFileWriter(LTaskContext& task, const std::string& path, const LMediaVideoFormat& format,
                                    const LOutputSettings& settings);

bool CanEncode(int storedCodec);  // one of LCodec; false when FFmpeg lacks the encoder
