// What the media bin tells about a file.
#pragma once

#include <string>

enum class MVMediaKind { Unknown, Sound, Photo, Video };
// Judged by the extension, or by the content if the extension doesn't tell.
MVMediaKind GetMediaKind(const std::string& path);
const char* GetMediaKindName(MVMediaKind kind);  // for example "Аудио"
