#include "audio/files/open.h"

#include <string_view>

#include "audio/files/wave.h"
#include "corelib/files/file.h"

namespace {

constexpr size_t kHeadBytes = 64;  // what a format is recognised by

bool IsWave(std::string_view head) { return head.starts_with("RIFF") && head.substr(8).starts_with("WAVE"); }

constexpr struct {
    bool (*probe)(std::string_view head);
    LSoundSource (*open)(const std::string& path);
} kFormats[] = {
    {IsWave, OpenWaveReader},
};

}  // namespace

LSoundSource OpenSoundFile(const std::string& path) {
    LFile file;
    if (!file.Open(path, LFile::Read)) return MakeFailedSoundSource(LSoundStatus::CannotOpen);
    std::string head(kHeadBytes, 0);
    file.ReadBytes(head.data(), head.size());
    for (const auto& format : kFormats)
        if (format.probe(head)) return format.open(path);
    return MakeFailedSoundSource(LSoundStatus::UnknownEncoding);
}
