// Which sound plug-in somebody means, and what it was set to: as projects, settings and preset files keep it.
//
// The maker's older programs host plug-ins of another system, each known by three numbers. Ours carry their own number
// in the second one.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "corelib/files/chunk_file.h"

struct LSoundPluginInfo {
    enum Kind : int32_t { Unknown = 0, Foreign = 1, Hosted = 2 };  // this program can host the last kind only
    struct Component {
        uint32_t type = 0, subtype = 0, manufacturer = 0, flags = 0, flagsMask = 0;
    };

    static LSoundPluginInfo MakeEffect(uint32_t id);  // as platform/sound_plugins.h numbers them
    static LSoundPluginInfo MakeInstruments();        // of General MIDI

    Kind kind = Unknown;
    Component component;

    std::string GetName() const;  // "maker: plug-in"; "" when it isn't installed
    bool IsAvailable() const;
    bool IsInstrument() const;
    bool Equals(const LSoundPluginInfo& other) const;  // never true of unknown ones

    void SaveToSettings(std::string_view prefix) const;
    void LoadFromSettings(std::string_view prefix);
    void WriteChunks(LChunkFile& file) const;
    void ReadChunks(const LChunk& info);  // what it doesn't tell stays

    // The component alone, in 20 bytes.
    void WriteComponent(LChunkFile& file) const;
    void ReadComponent(const LChunk& chunk);
};

constexpr uint16_t kPluginComponentTag = 8196;

std::vector<LSoundPluginInfo> ListSoundPlugins();  // the effects that are installed

struct LSPAudioUnitPreset {
    std::string name;
    LSoundPluginInfo plugin;
    std::string data;  // a property list; "": there is none

    bool HasData() const { return !data.empty(); }
    bool SaveToFile(const std::string& path) const;
    bool LoadFromFile(const std::string& path);  // false: it is no property list, and the preset has no data
};
