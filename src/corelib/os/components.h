// Codecs and tools that don't belong to the program itself: it finds them on the machine, or in a folder of its own.
#pragma once

#include <string>

#include "corelib/threads/task_context.h"

// Finds the library "lame", the tools "webp" and "ffmpeg-tool", or one by its own name such as "faad". Returns the
// file to load or to run; "" when any file of the component is missing. The other files of a tool lie in the same
// folder. (FFmpeg's libraries: EnsureFFmpegComponent.)
std::string FindComponent(const std::string& id);

std::string GetComponentsFolder();         // what was installed; searched before the system's folders
std::string GetBundledComponentsFolder();  // what came with the program and waits to be installed

// Called at the start of the program. Installs each folder, archive or file that came with it and isn't there yet.
void InstallBundledComponents(LTaskContext& task, const std::string& bundled = GetBundledComponentsFolder());

// Licences and credits for the "About" box, in the order of their notices, the newest first.
void RegisterNotice(const std::string& licence, const std::string& credits = {});
void JoinNotices(std::string& licences, std::string& credits);  // appends to what the texts already hold
