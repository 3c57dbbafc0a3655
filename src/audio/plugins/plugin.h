// A sound plug-in as an effect like any other. Its parameters go from 0 to 1, whatever the plug-in makes of that.
//
//   LSPAudioUnitPlugin plugin(ListSoundPlugins()[0]);
//   plugin.SetParameter(0, 0.5);
//   sound = plugin.Apply(sound);
//
// One that isn't installed has neither name nor parameters, changes nothing, and keeps its state for machines that have
// it.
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
    // Of an instrument; another plug-in gives a source that can't be used.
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

    // Presets. Those with a name lie in a folder for each plug-in, which our programs share.
    LSPAudioUnitPreset GetCurrentState() const;                // with its name, while nothing has been changed since
    void ApplyPresetObject(const LSPAudioUnitPreset& preset);  // of another plug-in: nothing happens
    bool PresetMatches(const LSPAudioUnitPreset& preset) const { return info_.Equals(preset.plugin); }
    std::string GetPresetFolder() const;                  // "": it can't be made
    bool SaveNamedPreset(const std::string& name) const;  // false also when there is one of that name
    bool DeleteNamedPreset(const std::string& name) const;
    std::vector<LSPAudioUnitPreset> ListPresets() const;

    std::string presetNameText;  // stored with the effect, for those who show it

private:
    void SetInfo(const LSoundPluginInfo& info);
    std::string DescribeState() const;
    bool ReadState(const std::string& text);

    LSoundPluginInfo info_;
    std::vector<float> values_;   // as the plug-in counts
    std::string foreignState_;    // of a plug-in that isn't installed
    LSPAudioUnitPreset current_;  // the last one that was applied
};
