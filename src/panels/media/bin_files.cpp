/*
 * Classifies a path by a chain of tests in which the first match wins, and turns the result into a
 * Russian label.
 */
#include "panels/media/bin_files.h"

#include "audio/files/open.h"
#include "corelib/files/path.h"
#include "corelib/text/strings.h"
#include "imaging/files/image_file.h"
#include "media/file_types.h"
#include "media/open.h"

MVMediaKind GetMediaKind(const std::string& path) {
    const std::string extension = PathExtension(path);
    const bool isRawSound = EqualNoCase(extension, ".raw") && FindRawAudioKind(path);  // or else a photo
    if (IsAudioExtension(path) || isRawSound) return MVMediaKind::Sound;
    if (FileTypeFromExtension(extension)) return MVMediaKind::Photo;
    if (IsVideoExtension(path)) return MVMediaKind::Video;
    if (FindImageCodec(path)) return MVMediaKind::Photo;
    // The content is asked only for a path without an extension, so "clip.xyz" stays Unknown.
    return extension.empty() && HoldsVideoOrSound(path) ? MVMediaKind::Video : MVMediaKind::Unknown;
}

const char* GetMediaKindName(MVMediaKind kind) {
    // Whatever is neither sound nor photo reads as video.
    return kind == MVMediaKind::Sound ? "Аудио" : kind == MVMediaKind::Photo ? "Фото" : "Видео";
}
