/*
 * Wraps the data of a dictation in the head of a WAVE file, so that OpenMediaSound can read it.
 * The sound is loaded into memory behind the new head and written to a temporary copy, because
 * OpenMediaSound takes a path.
 */
#include "media/dart.h"

#include <algorithm>
#include <utility>

#include <unistd.h>

#include "corelib/files/bytes.h"
#include "corelib/files/file.h"
#include "corelib/files/temporary.h"
#include "media/open.h"

namespace {

constexpr uint64_t kHeadBytes = 1024, kMostBytes = 1 << 30;
constexpr uint32_t kFormatBytes = 50;

// The sound uses the codec TrueSpeech, which WAVE files can also contain.
std::string MakeWaveHead(uint32_t bytes) {
    std::string wave = "RIFF";
    // This size counts all that follows it: 4 bytes for "WAVE", 8 for the head of each of the two
    // chunks, the format and the data.
    AppendLittle(wave, bytes + kFormatBytes + 20, 4);
    wave += "WAVEfmt ";
    AppendLittle(wave, kFormatBytes, 4);
    for (const auto& [value, size] :
         {std::pair{0x22, 2}, {1, 2}, {8000, 4}, {1067, 4}, {32, 2}, {1, 2}, {32, 2}, {1, 2}, {240, 2}})
        AppendLittle(wave, static_cast<uint32_t>(value), size);
    // The values above take 22 bytes, so these zeros fill the format up to 50.
    wave.append(28, '\0');
    wave += "data";
    AppendLittle(wave, bytes, 4);
    return wave;
}

}  // namespace

LSoundSource OpenDartFile(LTaskContext& task, const std::string& path) {
    task.SetStatusLine("Загрузка Dart файла");
    task.SetStatusLine(path, 1);
    LFile file;
    if (!file.Open(path, LFile::Read)) return MakeFailedSoundSource(LSoundStatus::CannotOpen);
    // A file shorter than the head gives 0 here instead of wrapping around, and is rejected below.
    const uint64_t bytes = file.Size() - std::min(file.Size(), kHeadBytes);
    if (bytes == 0 || bytes > kMostBytes || !file.Seek(kHeadBytes))
        return MakeFailedSoundSource(LSoundStatus::Malformed);

    std::string wave = MakeWaveHead(static_cast<uint32_t>(bytes));
    const size_t start = wave.size();
    wave.resize(start + static_cast<size_t>(bytes));
    if (file.ReadBytes(wave.data() + start, static_cast<size_t>(bytes)) != bytes)
        return MakeFailedSoundSource(LSoundStatus::Malformed);

    const std::string copy = MakeTemporaryFile(".wav");
    if (copy.empty()) return MakeFailedSoundSource(LSoundStatus::CannotOpen);
    const LSoundSource sound = WriteWholeFile(copy, wave, -1, false) ? OpenMediaSound(copy) : LSoundSource();
    unlink(copy.c_str());  // the source has opened the file, so its data remains readable
    return sound;
}
