// Settings that several parts of the editor use, with their defaults.
#pragma once

#include <string>

#include "corelib/base/geometry.h"
#include "imaging/files/image_file.h"

std::string GetDefaultCacheFolder();  // of the media cache; always a writable one
std::string GetConvertedVideoFolder();
std::string GetProjectsFolder();

constexpr int kUsualCacheMegabytes = 1000;

// True if the folder has changed; the caches must then be opened again.
bool SetDefaultCacheFolder(const std::string& folder);
bool SetKeptCacheSize(int megabytes);    // megabytes of media cache that are kept between runs
bool SetPreviewRAMLimit(int megabytes);  // for whole frames
bool SetCacheRAMLimit(int megabytes);    // for everything else in the renderer's memory

bool IsOpenGLUsable();  // for rendering

bool IsSnappingEnabled();
void SetSnappingEnabled(bool enabled);

void SetHtml5CanvasSize(LSize size);
LImageSaveSettings LoadHtml5ImageSettings();
