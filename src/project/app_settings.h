// Settings that several parts of the editor share, with the defaults that they have in common.
#pragma once

#include <string>

#include "corelib/base/geometry.h"
#include "imaging/files/image_file.h"

std::string GetDefaultCacheFolder();  // of the media cache; one that can be written
std::string GetConvertedVideoFolder();
std::string GetProjectsFolder();

constexpr int kUsualCacheMegabytes = 1000;

// True when this changed something, which the caches have to follow.
bool SetDefaultCacheFolder(const std::string& folder);
bool SetKeptCacheSize(int megabytes);    // of media files, between two runs
bool SetPreviewRAMLimit(int megabytes);  // for whole frames
bool SetCacheRAMLimit(int megabytes);    // for everything else that the renderer keeps

bool IsOpenGLUsable();  // for rendering

bool IsSnappingEnabled();
void SetSnappingEnabled(bool enabled);

void SetHtml5CanvasSize(LSize size);
LImageSaveSettings LoadHtml5ImageSettings();
