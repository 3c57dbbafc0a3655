#include "media/ffmpeg/library.h"

#include <cstdarg>

#include <dlfcn.h>

#include "corelib/log/log.h"

namespace {

// In bytes. Larger than a plane of any video. Without this limit, a text of a damaged file can take 2 GB.
constexpr size_t kLargestBlock = 512 << 20;

LFFmpegLibrary functions;

// Only the library versions for which the headers were written are loaded. In older minor versions, the last members of
// structures may be missing.
#define LIBRARY_NAME(name, major) "lib" name ".so." AV_STRINGIFY(major)
bool IsNewEnough(unsigned version, unsigned built) { return version >> 16 == built >> 16 && version >= built; }

class Binder {
public:
    explicit Binder(const char* file) : library_(dlopen(file, RTLD_NOW | RTLD_LOCAL)) {
        if (!library_) LogMessage("FFmpeg: %s", dlerror());
    }

    template <class Function>
    bool Bind(Function& function, const char* name) {
        if (library_) function = reinterpret_cast<Function>(dlsym(library_, name));
        return library_ && function;
    }

private:
    void* const library_;  // never unloaded
};

void WriteToLog(void* object, int level, const char* format, va_list arguments) {
    if (level > AV_LOG_ERROR) return;
    char line[512];
    int prefix = 1;
    ffmpeg.av_log_format_line2(object, level, format, arguments, line, sizeof(line), &prefix);
    std::string_view text = line;
    while (text.ends_with('\n')) text.remove_suffix(1);
    LogMessage("FFmpeg: %s", text);
}

bool BindAll() {
    bool complete = true;
    // The order matters, since each library depends on the previous ones.
    const auto bind = [&](const char* file, auto bindFunctions) {
        Binder binder(file);
        if (complete) bindFunctions(binder);
    };
#define F(name) complete = complete && binder.Bind(functions.name, #name);
    bind(LIBRARY_NAME("avutil", LIBAVUTIL_VERSION_MAJOR), [&](Binder& binder) { FFMPEG_AVUTIL(F) });
    bind(LIBRARY_NAME("swresample", LIBSWRESAMPLE_VERSION_MAJOR), [&](Binder& binder) { FFMPEG_SWRESAMPLE(F) });
    bind(LIBRARY_NAME("swscale", LIBSWSCALE_VERSION_MAJOR), [&](Binder& binder) { FFMPEG_SWSCALE(F) });
    bind(LIBRARY_NAME("avcodec", LIBAVCODEC_VERSION_MAJOR), [&](Binder& binder) { FFMPEG_AVCODEC(F) });
    bind(LIBRARY_NAME("avformat", LIBAVFORMAT_VERSION_MAJOR), [&](Binder& binder) { FFMPEG_AVFORMAT(F) });
#undef F
    if (!complete) return false;
    if (!IsNewEnough(ffmpeg.avutil_version(), LIBAVUTIL_VERSION_INT) ||
        !IsNewEnough(ffmpeg.swresample_version(), LIBSWRESAMPLE_VERSION_INT) ||
        !IsNewEnough(ffmpeg.swscale_version(), LIBSWSCALE_VERSION_INT) ||
        !IsNewEnough(ffmpeg.avcodec_version(), LIBAVCODEC_VERSION_INT) ||
        !IsNewEnough(ffmpeg.avformat_version(), LIBAVFORMAT_VERSION_INT)) {
        LogMessage("FFmpeg: its libraries are older than the program");
        return false;
    }
    ffmpeg.av_log_set_callback(WriteToLog);
    ffmpeg.av_max_alloc(kLargestBlock);
    return true;
}

}  // namespace

const LFFmpegLibrary& ffmpeg = functions;

bool LoadFFmpeg() {
    static const bool loaded = BindAll();
    return loaded;
}

std::string DescribeFFmpegError(int error) {
    char text[AV_ERROR_MAX_STRING_SIZE] = "";
    ffmpeg.av_strerror(error, text, sizeof(text));
    return text;
}
