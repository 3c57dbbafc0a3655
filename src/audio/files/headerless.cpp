/*
 * Keeps the format that the user chose for a sound file without a header, and opens the file with
 * it. Writing stores a format twice, under the kind of file alone and under the kind plus the
 * path, and reading takes one of these two sections. The codec number then decides the reader: 0
 * goes to the ADPCM reader, and the others pick a PCM format from a table.
 */
#include "audio/files/headerless.h"

#include <algorithm>
#include <utility>

#include "audio/files/raw_reader.h"
#include "audio/files/readers.h"
#include "corelib/settings/settings.h"

namespace {

// DialogicAdpcm is 0 and has no entry, so the index is the codec minus 1: Int16 is 3 and finds
// kFormats[2].
constexpr LPcmFormat kFormats[] = {
    // In the order of LRawAudioSettings::Codec, starting with MuLaw.
    LPcmFormat::MuLaw, LPcmFormat::ALaw,     LPcmFormat::Int16,   LPcmFormat::UInt8,
    LPcmFormat::Int8,  LPcmFormat::Int16Big, LPcmFormat::Float32, LPcmFormat::Float32Big,
};

std::string SectionOf(LRawAudioKind kind) { return kind == LRawAudioKind::Vox ? "VoxAudio" : "RawAudio"; }

}  // namespace

const std::array<std::string_view, LRawAudioSettings::kCodecs> kRawAudioCodecNames = {
    "Dialogic ADPCM",
    "G711 uLaw",
    "G711 aLaw",
    "16 бит PCM (младший байт)",
    "8 бит не подписаны",
    "8 бит подписаны",
    "16 бит PCM (старший байт)",
    "32 бита с плавающей точкой (младший байт)",
    "32 бита с плавающей точкой (старший байт)",
};

LRawAudioSettings ReadRawAudioSettings(LRawAudioKind kind, const std::string& path) {
    // One section serves for all keys. A key that is missing in the section of the file gets the
    // default below, not the general value.
    const std::string ofFile = SectionOf(kind) + path,
                      section = SettingSectionExists(ofFile) ? ofFile : SectionOf(kind);
    const bool isVox = kind == LRawAudioKind::Vox;
    const auto isSet = [&](std::string_view key) {
        const std::string text = ReadSetting(section, key);
        return !text.empty() && text != "0";
    };
    LRawAudioSettings settings;
    settings.sampleRate = ReadSettingInt(section, "SampleRate", isVox ? 8000 : 44100);
    settings.channels = std::clamp(ReadSettingInt(section, "Channels", 1), 1, 255);
    // The stored number isn't checked here, but in OpenRawSoundReader.
    settings.codec =
        ReadSettingInt(section, "Codec", isVox ? LRawAudioSettings::DialogicAdpcm : LRawAudioSettings::Int16);
    settings.matchSourceChannels = isSet("MatchSourceChannels");
    settings.matchSourceSampleRate = isSet("MatchSourceSampleRate");
    return settings;
}

void WriteRawAudioSettings(LRawAudioKind kind, const std::string& path, const LRawAudioSettings& settings) {
    for (const std::string& section : {SectionOf(kind), SectionOf(kind) + path}) {
        WriteSettingNumber(section, "SampleRate", settings.sampleRate);
        WriteSettingNumber(section, "Channels", std::max(settings.channels, 1));
        WriteSettingNumber(section, "Codec", settings.codec);
        WriteSettingNumber(section, "MatchSourceChannels", settings.matchSourceChannels);
        WriteSettingNumber(section, "MatchSourceSampleRate", settings.matchSourceSampleRate);
    }
}

LSoundSource OpenRawSoundReader(const std::string& path, const LRawAudioSettings& settings) {
    LFile file;
    if (!file.Open(path, LFile::Read)) return MakeFailedSoundSource(LSoundStatus::CannotOpen);
    // Must come before the table, where codec 0 would give the index -1. The number of channels
    // isn't used for this codec.
    if (settings.codec == LRawAudioSettings::DialogicAdpcm) return OpenVoxReader(std::move(file), settings.sampleRate);
    if (settings.codec < 0 || settings.codec >= LRawAudioSettings::kCodecs) return {};
    const LPcmLayout layout{kFormats[settings.codec - 1], settings.sampleRate, settings.channels};
    return MakeCounted<LRawSoundReader>(std::move(file), layout);
}
