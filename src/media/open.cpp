#include "media/open.h"

#include <algorithm>
#include <span>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/text/strings.h"

namespace {

constexpr std::string_view kVideoExtensions[] = {
    ".264",  ".3g2",  ".3gp",    ".3gpp", ".amv", ".apng", ".asf",   ".asx", ".avi",  ".bik",  ".dat",  ".div",
    ".divx", ".dv",   ".dvr-ms", ".f4v",  ".flc", ".fli",  ".flv",   ".gif", ".h264", ".h265", ".hevc", ".ivf",
    ".m1v",  ".m2t",  ".m2ts",   ".m2v",  ".m4v", ".mj2",  ".mjpeg", ".mkv", ".mod",  ".mov",  ".mp4",  ".mp4v",
    ".mpe",  ".mpeg", ".mpg",    ".mpv",  ".mts", ".mtv",  ".mxf",   ".nsv", ".nut",  ".obu",  ".ogg",  ".ogm",
    ".ogv",  ".qt",   ".rm",     ".rmvb", ".roq", ".smk",  ".swf",   ".tod", ".tp",   ".trp",  ".ts",   ".ts4",
    ".vob",  ".webm", ".wmv",    ".wtv",  ".xmv", ".xvid", ".y4m",
};
constexpr std::string_view kNoMedia[] = {".com", ".dll", ".exe", ".pdf", ".sndproj", ".txt", ".vidproj"};

bool HasExtension(std::string_view path, std::span<const std::string_view> extensions) {
    const std::string extension = PathExtension(path);
    return std::ranges::any_of(extensions, [&](std::string_view one) { return EqualNoCase(one, extension); });
}

}  // namespace

bool IsVideoExtension(std::string_view path) { return HasExtension(path, kVideoExtensions); }

void OpenClipMediaFile(const std::string& path, LMediaSourceRef& video, LSoundSource& sound) {
    LFile file;
    if (HasExtension(path, kNoMedia) || !file.Open(path, LFile::Read) || file.Size() == 0) return;
    video = OpenMediaSource(path);
    sound = OpenMediaSound(path);
}
