/*
 * Hosts an audio unit as a sound effect and saves its state as property lists, in chunks and in
 * preset files. SetInfo chooses the plug-in and resets values_, which then holds one number per
 * parameter, or nothing if FindType finds no type. Apply opens a new plug-in with these values and
 * wraps it in LAudioUnitEffectSource, which converts the samples on the way in and out.
 * DescribeState and ReadState translate between the values and text, and both chunks and presets
 * build on them.
 */
#include "audio/plugins/plugin.h"

#include <algorithm>

#include <unistd.h>

#include "audio/core/process.h"
#include "audio/core/samples.h"
#include "audio/midi/midi_player.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/parsers/property_list.h"
#include "corelib/text/numbers.h"
#include "platform/sound_plugins.h"

namespace {

// These numbers are stored in files, so changing one would make existing data unreadable.
constexpr uint16_t kStateTag = 8197, kPresetNumberTag = 8198, kPresetNameTag = 8199;
constexpr char kPresetExtension[] = ".aupreset";
constexpr float kNearlyEqual = 0x1p-23F;

const platform::SoundPluginType* FindType(const LSoundPluginInfo& info) {
    // Null for instruments and unavailable plug-ins, which therefore have no parameters and leave
    // the sound unchanged in Apply.
    return info.IsInstrument() || !info.IsAvailable() ? nullptr : platform::findSoundPlugin(info.component.subtype);
}

class LAudioUnitEffectSource : public LSoundProcessor {
public:
    LAudioUnitEffectSource(const LSoundSource& input, std::unique_ptr<platform::SoundPlugin> plugin)
        : LSoundProcessor(input),
          plugin_(std::move(plugin)),
          channels_(input->GetChannels(), std::vector<float>(kSoundBlock)) {
        // The plug-in may change the level, so the peak of the input says nothing about the
        // output.
        SetPeak(kUnknownPeak);
    }

private:
    // Plug-ins work on one float array per channel, while the samples alternate between channels:
    // with two channels, frame 3 of the second one is samples[7]. The arrays hold kSoundBlock
    // frames, so `frames` must not exceed that.
    void Process(int32_t* samples, int64_t frames) override {
        const size_t width = channels_.size(), count = static_cast<size_t>(frames);
        for (size_t channel = 0; channel < width; ++channel)
            for (size_t i = 0; i < count; ++i)
                channels_[channel][i] = static_cast<float>(samples[i * width + channel]) / kFullScale;
        plugin_->process(channels_, static_cast<int>(frames));
        for (size_t channel = 0; channel < width; ++channel)
            for (size_t i = 0; i < count; ++i) samples[i * width + channel] = ToSample(channels_[channel][i]);
    }
    void Restart() override { plugin_->reset(); }

    // Limits the samples, since plug-ins may return any values.
    static int32_t ToSample(float value) {
        constexpr float kLoudest = 64;
        // Only NaN differs from itself. It needs its own case because clamp would pass it on, and
        // its conversion to an integer is undefined.
        return value == value ? static_cast<int32_t>(std::clamp(value, -kLoudest, kLoudest) * kFullScale) : 0;
    }

    const std::unique_ptr<platform::SoundPlugin> plugin_;
    std::vector<std::vector<float>> channels_;
};
// Process hands over whole blocks, so a plug-in has to accept the largest one.
static_assert(kSoundBlock <= platform::SoundPlugin::kMostFrames);

// The names of plug-ins and makers may contain any characters.
std::string MakeFolderName(std::string_view text) {
    while (!text.empty() && static_cast<unsigned char>(text.front()) <= ' ') text.remove_prefix(1);
    // Leading spaces and control characters are gone by now, so the " Echo" that follows a colon
    // becomes "Echo".
    return SanitizeFileName(text);
}

}  // namespace

void LSPAudioUnitPlugin::SetInfo(const LSoundPluginInfo& info) {
    info_ = info;
    current_ = {};
    foreignState_.clear();
    // Needs the new info_, because the defaults come from the type that it names. The old values
    // are lost, so a stored state has to be read after this call.
    ResetToDefaults();
}

LSoundSource LSPAudioUnitPlugin::Apply(const LSoundSource& input) const {
    if (!FindType(info_)) return input;
    auto plugin = platform::openSoundPlugin(info_.component.subtype, input->GetSampleRate(), input->GetChannels());
    // A plug-in that can't be opened leaves the sound as it was, rather than causing an error.
    if (!plugin) return input;
    // The new plug-in gets copies of the values. Later changes to values_ don't reach a source
    // that was already returned.
    for (size_t i = 0; i < values_.size(); ++i) plugin->setParameter(i, values_[i]);
    return MakeCounted<LAudioUnitEffectSource>(input, std::move(plugin));
}

LSoundSource LSPAudioUnitPlugin::CreateMidiPlayer(const LMidiFile& song, int32_t sampleRate,
                                                  std::optional<size_t> soloTrack) const {
    // An effect can't play notes, so the caller gets a source with a failure status, not a null
    // pointer.
    if (!IsInstrument()) return MakeFailedSoundSource(LSoundStatus::NoInput);
    return MakeMidiPlayer(song, sampleRate, soloTrack);
}

std::unique_ptr<LSoundEffect> LSPAudioUnitPlugin::Clone() const { return std::make_unique<LSPAudioUnitPlugin>(*this); }

// Parameters

void LSPAudioUnitPlugin::SetParameter(int number, double value) {
    if (number < 0 || number >= GetParameterCount()) return;
    const auto& parameter = FindType(info_)->parameters[static_cast<size_t>(number)];
    const auto share = static_cast<float>(std::clamp(value, 0.0, 1.0));
    // Maps a share from 0 to 1 to the plug-in's own range: with limits of -20 and 20, 0.75 becomes
    // 10.
    values_[static_cast<size_t>(number)] = parameter.minimum + (parameter.maximum - parameter.minimum) * share;
}

LSoundEffectParamInfo LSPAudioUnitPlugin::GetParameterInfo(int number) const {
    if (number < 0 || number >= GetParameterCount()) return {};
    // The names are bound by position, so they depend on the order of the members in the
    // platform's structure.
    const auto& [name, minimum, maximum, initial] = FindType(info_)->parameters[static_cast<size_t>(number)];
    const float value = values_[static_cast<size_t>(number)];
    double share = 0;
    // The inverse of SetParameter. Testing for the minimum first avoids a division by zero if both
    // limits and the value are equal, and values within rounding of a limit give exactly 0 or 1.
    if (std::abs(value - minimum) > kNearlyEqual)
        share = std::abs(value - maximum) <= kNearlyEqual ? 1 : (value - minimum) / (maximum - minimum);
    return {LSoundParamKind::Normalized, name, "", 0, 1, share};
}

void LSPAudioUnitPlugin::ResetToDefaults() {
    values_.clear();
    if (const platform::SoundPluginType* const type = FindType(info_))
        for (const auto& parameter : type->parameters) values_.push_back(parameter.value);
}

// State

std::string LSPAudioUnitPlugin::DescribeState() const {
    // Without the plug-in, the text that ReadState kept is returned as it is, so loading and
    // saving don't lose the settings.
    if (!info_.IsAvailable()) return foreignState_;
    std::string text =
        "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
        "<plist version=\"1.0\">\n<dict>\n";
    const auto append = [&](const char* key, uint32_t value) {
        text += std::string("\t<key>") + key + "</key>\n\t<integer>" + std::to_string(value) + "</integer>\n";
    };
    append("manufacturer", info_.component.manufacturer);
    text += "\t<key>parameters</key>\n\t<array>\n";
    // The values have no names. ReadState assigns them by position, so their order must remain
    // that of the type's parameters.
    for (const float value : values_) text += "\t\t<real>" + FormatShortest(value) + "</real>\n";
    text += "\t</array>\n";
    append("subtype", info_.component.subtype);
    append("type", info_.component.type);
    return text + "</dict>\n</plist>\n";
}

bool LSPAudioUnitPlugin::ReadState(const std::string& text) {
    LPropertyList list;
    // Text that is not a property list changes nothing.
    if (!list.Read(text)) return false;
    if (!info_.IsAvailable()) {
        foreignState_ = text;
        return true;
    }
    const std::vector<double> stored = list.GetNumbers("parameters");
    // Surplus numbers are ignored, and parameters without a stored number keep their present
    // value. If there is no type, values_ is empty and the loop never uses the null pointer.
    for (size_t i = 0; i < std::min(values_.size(), stored.size()); ++i) {
        const auto& parameter = FindType(info_)->parameters[i];
        values_[i] = std::clamp(static_cast<float>(stored[i]), parameter.minimum, parameter.maximum);
    }
    return true;
}

void LSPAudioUnitPlugin::WriteChunks(LChunkFile& file) const {
    file.WriteContainer(kSoundEffectCommonTag, [&] { LSoundEffect::WriteChunks(file); });
    // The component must come before the state, because reading it calls SetInfo, which discards
    // any state read earlier.
    info_.WriteComponent(file);
    const std::string state = DescribeState();
    if (!state.empty()) file.WriteBytes(kStateTag, state);
    if (!presetNameText.empty()) file.WriteString(kPresetNameTag, presetNameText);
}

void LSPAudioUnitPlugin::ReadChunks(const LChunk& effect) {
    for (const LChunk& chunk : effect) {
        switch (chunk.tag) {
            case kSoundEffectCommonTag: LSoundEffect::ReadChunks(chunk); break;
            case kPluginComponentTag: {
                LSoundPluginInfo info{.kind = LSoundPluginInfo::Hosted};
                info.ReadComponent(chunk);
                SetInfo(info);
                break;
            }
            case kStateTag: ReadState(std::string(chunk.data)); break;
            // This tag is understood when reading, but WriteChunks doesn't write it; the state
            // holds the values themselves.
            case kPresetNumberTag: ApplyPreset(static_cast<int>(chunk.Integer())); break;
            case kPresetNameTag: presetNameText = chunk.Text(); break;
            // Unknown chunks are skipped, so their presence doesn't prevent reading the others.
            default: break;
        }
    }
}

// Presets

LSPAudioUnitPreset LSPAudioUnitPlugin::GetCurrentState() const {
    LSPAudioUnitPreset state{.plugin = info_, .data = DescribeState()};
    // The preset's name applies only while the state still matches it exactly. Changing a
    // parameter drops the name, and restoring the same value brings it back.
    if (current_.HasData() && current_.data == state.data) state.name = current_.name;
    return state;
}

void LSPAudioUnitPlugin::ApplyPresetObject(const LSPAudioUnitPreset& preset) {
    // ReadState comes last because it changes the values; a preset that is empty or doesn't match
    // is rejected before that.
    if (!preset.HasData() || !PresetMatches(preset) || !ReadState(preset.data)) return;
    current_ = preset;
    // Replaces the preset's text with our own form of it. Its layout may differ and ReadState may
    // have limited some values, so GetCurrentState would not recognize the original text.
    current_.data = DescribeState();
}

std::string LSPAudioUnitPlugin::GetPresetFolder() const {
    std::string folder = MakeAppDataSubfolder("Presets");
    const std::string name = GetName();
    const size_t colon = name.find(':');
    // "Maker: Echo" leads to Presets/Maker/Echo. Without a colon, or if either part ends up empty,
    // the Presets folder itself is used.
    if (colon != std::string::npos) {
        const std::string maker = MakeFolderName(name.substr(0, colon)),
                          plugin = MakeFolderName(name.substr(colon + 1));
        if (!maker.empty() && !plugin.empty()) folder = JoinPath(JoinPath(folder, maker), plugin);
    }
    CreateFolderTree(folder);
    // An empty result means that the folder could not be created; callers must check for it before
    // using a path.
    return IsFolder(folder) ? folder : "";
}

bool LSPAudioUnitPlugin::SaveNamedPreset(const std::string& name) const {
    const std::string folder = GetPresetFolder(), path = JoinPath(folder, SanitizeFileName(name), kPresetExtension);
    // An existing preset is never overwritten. Names that become equal in SanitizeFileName count
    // as the same preset.
    return !folder.empty() && !FileExists(path) && GetCurrentState().SaveToFile(path);
}

bool LSPAudioUnitPlugin::DeleteNamedPreset(const std::string& name) const {
    const std::string folder = GetPresetFolder(), path = JoinPath(folder, SanitizeFileName(name), kPresetExtension);
    if (folder.empty()) return false;
    unlink(path.c_str());
    // Success means that the file is gone, so deleting a preset that never existed also returns
    // true.
    return !FileExists(path);
}

std::vector<LSPAudioUnitPreset> LSPAudioUnitPlugin::ListPresets() const {
    std::vector<LSPAudioUnitPreset> presets;
    const std::string folder = GetPresetFolder();
    if (folder.empty()) return presets;
    for (LDirectoryIterator entry(folder, std::string("*") + kPresetExtension); entry.Next();) {
        LSPAudioUnitPreset preset{.name = FileTitle(entry.Name()), .plugin = info_};
        preset.LoadFromFile(entry.Path());
        // Plug-ins without a folder of their own share Presets, so files of others can turn up
        // here.
        if (PresetMatches(preset)) presets.push_back(std::move(preset));
    }
    // Directories are read in no particular order.
    std::ranges::sort(presets, {}, &LSPAudioUnitPreset::name);
    return presets;
}
