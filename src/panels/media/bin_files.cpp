#include "panels/media/bin_files.h"

#include "corelib/files/path.h"
#include "imaging/files/image_file.h"
#include "media/file_types.h"
#include "project/project_file.h"

MVMediaKind GetMediaKind(const std::string& path) {
    if (IsAudioExtension(path)) return MVMediaKind::Sound;
    if (FileTypeFromExtension(PathExtension(path))) return MVMediaKind::Photo;
    return IsVideoExtension(path) ? MVMediaKind::Video : MVMediaKind::Unknown;
}

const char* GetMediaKindName(MVMediaKind kind) {
    return kind == MVMediaKind::Sound ? "Аудио" : kind == MVMediaKind::Photo ? "Фото" : "Видео";
}
