// What the media bin tells about a file.
#pragma once

#include <string>

enum class MVMediaKind { Unknown, Sound, Photo, Video };
MVMediaKind GetMediaKind(const std::string& path);  // judged by the extension
const char* GetMediaKindName(MVMediaKind kind);     // for example "Аудио"
