// A sound plug-in that is used like any other effect. All parameters range from 0 to 1; the plug-in scales them to its
// own ranges.
//
//   LSPAudioUnitPlugin plugin(ListSoundPlugins()[0]);
//   plugin.SetParameter(0, 0.5);
//   sound = plugin.Apply(sound);
//
// A plug-in that isn't installed has no name and no parameters, and doesn't change the sound. Its stored state is kept
// for computers on which it is installed.
#pragma once

#include <optional>

#include "audio/core/effect.h"
#include "audio/midi/midi_file.h"
#include "audio/plugins/plugin_info.h"

class LSPAudioUnitPlugin : public LSoundEffect {
public:
    explicit LSPAudioUnitPlugin(const LSoundPluginInfo& info) { SetInfo(info); }

    const LSoundPluginInfo& GetPluginInfo() const { return info_; }
    bool IsInstrument() const { return info_.IsInstrument(); }

    LSoundSource Apply(const LSoundSource& input) const override;
    // Only for instruments; for other plug-ins, the returned source isn't usable.
    LSoundSource CreateMidiPlayer(const LMidiFile& song, int32_t sampleRate,
                                  std::optional<size_t> soloTrack = {}) const;

    std::string GetName() const override { return info_.GetName(); }
    int GetKind() const override { return 32766; }
    std::unique_ptr<LSoundEffect> Clone() const override;
    bool IsPlugin() const override { return true; }

    int GetParameterCount() const override { return static_cast<int>(values_.size()); }
    void SetParameter(int number, double value) override;
    LSoundEffectParamInfo GetParameterInfo(int number) const override;
    void ResetToDefaults() override;

    void WriteChunks(LChunkFile& file) const override;
    void ReadChunks(const LChunk& effect) override;

    // Presets. Named presets are files in a folder for each plug-in, which our other programs also use.
    LSPAudioUnitPreset GetCurrentState() const;  // has the preset's name if nothing has changed since it was applied
    void ApplyPresetObject(const LSPAudioUnitPreset& preset);  // ignores presets of other plug-ins
    bool PresetMatches(const LSPAudioUnitPreset& preset) const { return info_.Equals(preset.plugin); }
    std::string GetPresetFolder() const;                  // "" if the folder can't be created
    bool SaveNamedPreset(const std::string& name) const;  // also false if the name is already in use
    bool DeleteNamedPreset(const std::string& name) const;
    std::vector<LSPAudioUnitPreset> ListPresets() const;

    std::string presetNameText;  // the name to show in the user interface; stored with the effect

private:
    void SetInfo(const LSoundPluginInfo& info);
    std::string DescribeState() const;
    bool ReadState(const std::string& text);

    LSoundPluginInfo info_;
    std::vector<float> values_;   // the parameters in the plug-in's own ranges
    std::string foreignState_;    // the stored state of a plug-in that isn't installed
    LSPAudioUnitPreset current_;  // the last preset that was applied
};
