// Opens media files for reading, and describes them.
//
//   const LMediaSourceRef video = OpenMediaSource(path);
//   const LSoundSource sound = OpenMediaSound(path);
//
// All this needs FFmpeg's libraries. If they are missing, EnsureFFmpegComponent returns false.
#pragma once

#include <string>

#include "audio/core/source.h"
#include "corelib/base/result.h"
#include "media/output/output_settings.h"
#include "media/source.h"

bool EnsureFFmpegComponent();  // false if the libraries are missing or too old

bool HoldsVideoOrSound(const std::string& path);        // checks the contents; the name doesn't matter
int64_t ProbeMediaDurationMs(const std::string& path);  // 0 if the duration is unknown

// Returns a failed source if the file can't be read. With `readOnly`, frames mustn't be changed: they may still belong
// to the decoder, which saves copying them.
LMediaSourceRef OpenMediaSource(const std::string& path, bool readOnly = false);

// The first sample is heard together with the first frame of the video. `stream` -1 chooses the best stream. The source
// isn't usable if the file has no sound.
LSoundSource OpenMediaSound(const std::string& path, int stream = -1);

// Opens video and sound. Changes nothing if the file is missing or empty, or has the extension of another kind of file.
void OpenClipMediaFile(const std::string& path, LMediaSourceRef& video, LSoundSource& sound);

// Information about a video. It is stored, since it takes a while to determine.
struct LMediaInfoRecord {
    std::string path;      // the file to read, which is the video itself or a converted copy
    int64_t duration = 0;  // in milliseconds
    LMediaVideoFormat format;
};

// If the video doesn't support seeking, or is an animated WebP image, converts it to a new file in `folder`.
LResult ProbeOrConvertMedia(LTaskContext& task, const std::string& path, const std::string& folder,
                            const LOutputSettings& settings, LMediaInfoRecord& info);

bool ReadMediaInfo(const std::string& file, LMediaInfoRecord& info);
bool WriteMediaInfo(const std::string& file, const LMediaInfoRecord& info);
