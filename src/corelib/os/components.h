// Codecs and tools that aren't part of the program. They are searched on the machine and in a folder of the program.
#pragma once

#include <string>

#include "corelib/threads/task_context.h"

// Finds the library "lame", the tools "webp" and "ffmpeg-tool", or one by its own name such as "faad". Returns the
// file to load or to run; "" when any file of the component is missing. The other files of a tool lie in the same
// folder. (FFmpeg's libraries: EnsureFFmpegComponent.)
std::string FindComponent(const std::string& id);

std::string GetComponentsFolder();         // installed components; searched before the folders of the system
std::string GetBundledComponentsFolder();  // components that came with the program and will be installed

// Called when the program starts. Installs the components that came with the program and aren't installed yet.
void InstallBundledComponents(LTaskContext& task, const std::string& bundled = GetBundledComponentsFolder());

// Licences and credits for the "About" box, with the most recently registered ones first.
void RegisterNotice(const std::string& licence, const std::string& credits = {});
void JoinNotices(std::string& licences, std::string& credits);  // appends to the texts
