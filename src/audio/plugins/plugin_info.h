// Identifies a sound plug-in, and holds its presets, in the form that projects, settings and preset files store.
//
// Our older programs use plug-ins of another system, each identified by three numbers. Our own plug-ins store their id
// in the second number.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "corelib/files/chunk_file.h"

struct LSoundPluginInfo {
    // This program can only load plug-ins of the kind Hosted.
    enum Kind : int32_t { Unknown = 0, Foreign = 1, Hosted = 2 };
    struct Component {
        uint32_t type = 0, subtype = 0, manufacturer = 0, flags = 0, flagsMask = 0;
    };

    static LSoundPluginInfo MakeEffect(uint32_t id);  // `id` is the number of the plug-in in platform/sound_plugins.h
    static LSoundPluginInfo MakeInstruments();        // the instruments of General MIDI

    Kind kind = Unknown;
    Component component;

    std::string GetName() const;  // "maker: plug-in", or "" if it isn't installed
    bool IsAvailable() const;
    bool IsInstrument() const;
    bool Equals(const LSoundPluginInfo& other) const;  // always false for unknown plug-ins

    void SaveToSettings(std::string_view prefix) const;
    void LoadFromSettings(std::string_view prefix);
    void WriteChunks(LChunkFile& file) const;
    void ReadChunks(const LChunk& info);  // keeps the values that `info` doesn't contain

    // These store only the component, in 20 bytes.
    void WriteComponent(LChunkFile& file) const;
    void ReadComponent(const LChunk& chunk);
};

constexpr uint16_t kPluginComponentTag = 8196;

std::vector<LSoundPluginInfo> ListSoundPlugins();  // lists the installed effects

struct LSPAudioUnitPreset {
    std::string name;
    LSoundPluginInfo plugin;
    std::string data;  // a property list; "" if the preset has no data

    bool HasData() const { return !data.empty(); }
    bool SaveToFile(const std::string& path) const;
    bool LoadFromFile(const std::string& path);  // false if the file isn't a property list; the preset then has no data
};
