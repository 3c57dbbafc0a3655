// Opens media files for reading, and describes them.
//
//   const LMediaSourceRef video = OpenMediaSource(path);
//   const LSoundSource sound = OpenMediaSound(path);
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
bool HoldsVideoOrSound(const std::string& path);        // whatever its name
int64_t ProbeMediaDurationMs(const std::string& path);  // 0 when it isn't known

LMediaSourceRef OpenMediaSource(const std::string& path);  // a failed one when it can't be read

// Its first sample is heard together with the video's first frame. Channels: 0 leaves as many as there are, else they
// are mixed by their speakers' places. Stream -1: the best one. Not usable when there is none.
LSoundSource OpenMediaSound(const std::string& path, int channels = 0, int stream = -1);

// Opens both at once. Changes nothing if the file is missing, is empty, or has the extension of another kind of file.
void OpenClipMediaFile(const std::string& path, LMediaSourceRef& video, LSoundSource& sound);

// Facts about a video, which are stored since it takes a while to find them.
struct LMediaInfoRecord {
    std::string path;      // the file to read: the video, or a converted copy
    int64_t duration = 0;  // milliseconds
    LMediaVideoFormat format;
};

// A video that can't seek is first converted into a new file in `folder`.
LResult ProbeOrConvertMedia(LTaskContext& task, const std::string& path, const std::string& folder,
                            const LOutputSettings& settings, LMediaInfoRecord& info);

bool ReadMediaInfo(const std::string& file, LMediaInfoRecord& info);
bool WriteMediaInfo(const std::string& file, const LMediaInfoRecord& info);
