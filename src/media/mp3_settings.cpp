/*
 * Moves the options of the MP3 encoder between memory and the settings file. Reading and writing
 * both go through VisitFields, so they can't disagree about a key.
 */
#include "corelib/settings/settings.h"
#include "media/mp3_writer.h"

namespace {

constexpr const char* kSection = "MP3Encoder";

// Calls `field` for each setting with its key, in the order of the settings file.
template <class Settings, class Field>
void VisitFields(Settings& settings, Field field) {
    field("ConstantBitRate", settings.constantBitrate);
    field("CBRBitRate", settings.bitrate);
    field("HighQuality", settings.highQuality);
    field("VBRMinBitRate", settings.minBitrate);
    field("VBRMaxBitRate", settings.maxBitrate);
    field("VBRQuality", settings.variableQuality);
    field("ErrorProtection", settings.errorProtection);
    field("ChannelMode", settings.channelMode);
    field("Quality", settings.quality);
    field("BitRateControlMethod", settings.controlMethod);
    field("Lowpass", settings.lowpass);
    field("ABRBitRate", settings.averageBitrate);
}

}  // namespace

void LMp3EncoderSettings::Load() {
    *this = {};
    // The fields hold their defaults by now, and each one is handed over as the fallback for its
    // key.
    VisitFields(*this, [](const char* key, auto& value) {
        // `value` is a reference, so its type is bool& and never plain bool.
        if constexpr (std::is_same_v<decltype(value), bool&>) {
            value = ReadSettingBool(kSection, key, value);
        } else {
            value = ReadSettingInt(kSection, key, value);
        }
    });
    // Needs both limits, so it comes after all fields are read: 8 and 320 become 32 and 320, while
    // 8 and 160 stay.
    if (maxBitrate > 160 && minBitrate < 32) minBitrate = 32;  // no sample rate supports both limits
}

void WriteMp3EncoderSettings(const LMp3EncoderSettings& settings) {
    LParamMap values;
    VisitFields(settings, [&](const char* key, auto value) { values.SetInt(key, value); });
    WriteSettings(kSection, values);
}
