// Opens media files for reading, and tells what is in them.
//
//   LMediaInfoRecord info;
//   if (ProbeMedia(path, info) && info.HasVideo()) film = OpenMediaSource(path);
//
// FFmpeg's libraries do the work. Without them no file can be read, and EnsureFFmpegComponent tells why.
#pragma once

#include <string>
#include <string_view>

#include "audio/core/source.h"
#include "corelib/base/result.h"
#include "corelib/settings/output_settings.h"
#include "media/source.h"

bool EnsureFFmpegComponent();  // false: the libraries are missing, or too old

bool IsVideoExtension(std::string_view path);

struct LMediaInfoRecord {
    std::string path;      // of the file to read: the media file, or what it was converted into
    int64_t duration = 0;  // milliseconds; 0: not known
    LMediaVideoFormat video;
    int videoStream = -1, audioStream = -1;
    int turn = 0;  // degrees clockwise that bring the pictures upright; the format is theirs after that
    int sampleRate = 0, channels = 0;
    uint64_t channelLayout = 0;           // a bit for each speaker; 0: not known
    int64_t fileSize = 0, changedAt = 0;  // of the media file

    bool HasVideo() const { return videoStream >= 0; }
    bool HasSound() const { return audioStream >= 0; }
};

bool ProbeMedia(const std::string& path, LMediaInfoRecord& info);
int64_t ProbeMediaDurationMs(const std::string& path);  // 0 when it can't be read

// Also makes a film readable that can't be sought in: converts it into a new file in `folder`, and changes `path`.
LResult ProbeOrConvertMedia(LTaskContext& task, std::string& path, const std::string& folder,
                            const LOutputSettings& settings, LMediaInfoRecord& info);

bool ReadMediaInfo(const std::string& file, LMediaInfoRecord& info);
bool WriteMediaInfo(const std::string& file, const LMediaInfoRecord& info);

LMediaSourceRef OpenMediaSource(const std::string& path);  // a failed one when it can't be read

// The sound of a media file, its first frame being that of the first picture; stream -1: the best one. Not usable when
// there is none.
LSoundSource OpenMediaSound(const std::string& path, int stream = -1, uint64_t* channelLayout = nullptr);

// Both at once. Left alone when the file isn't there, is empty, or is by its name no media file.
void OpenClipMediaFile(const std::string& path, LMediaSourceRef& video, LSoundSource& sound);
