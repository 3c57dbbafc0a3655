// Sound files without a header. The user has to specify their format.
//
//   const LSoundSource sound = OpenRawSoundReader(path, ReadRawAudioSettings(LRawAudioKind::Raw, path));
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "audio/core/source.h"

enum class LRawAudioKind { Raw, Vox };  // ".vox" files have separate settings

struct LRawAudioSettings {
    // The numbers are stored in settings, and are the order of the list in the dialog.
    enum Codec { DialogicAdpcm, MuLaw, ALaw, Int16, UInt8, Int8, Int16Big, Float32, Float32Big, kCodecs };

    int32_t sampleRate = 44100;
    int channels = 1;
    int codec = Int16;
    bool matchSourceChannels = false, matchSourceSampleRate = false;  // choices of the dialog

    bool operator==(const LRawAudioSettings&) const = default;
};
extern const std::array<std::string_view, LRawAudioSettings::kCodecs> kRawAudioCodecNames;

// The format that was stored for this file, or else the last one that was stored for any file. `path` is absolute.
LRawAudioSettings ReadRawAudioSettings(LRawAudioKind kind, const std::string& path);
void WriteRawAudioSettings(LRawAudioKind kind, const std::string& path, const LRawAudioSettings& settings);

LSoundSource OpenRawSoundReader(const std::string& path, const LRawAudioSettings& settings);
