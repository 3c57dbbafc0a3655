/*
 * Converts the identity of a plug-in between memory, the settings and project chunks, and reads or
 * writes preset files. The kind decides how much is stored and whether a name can be looked up,
 * since the three numbers count only for the kind Hosted. Names are looked up among what is
 * installed each time they are asked for, so a stored name is never read back. Whatever is read
 * passes through ToKind or a size check before it is used.
 */
#include "audio/plugins/plugin_info.h"

#include <algorithm>

#include "audio/midi/midi_player.h"
#include "corelib/files/bytes.h"
#include "corelib/files/file.h"
#include "corelib/parsers/property_list.h"
#include "corelib/settings/settings.h"
#include "corelib/text/strings.h"
#include "platform/sound_plugins.h"

namespace {

// Packs four letters into a number with the first letter in the highest byte: "aufx" gives
// 0x61756678. The array has five elements because of the closing zero, so text of another length
// doesn't compile.
constexpr uint32_t FourLetters(const char (&letters)[5]) {
    uint32_t number = 0;
    for (int i = 0; i < 4; ++i) number = number << 8 | static_cast<uint8_t>(letters[i]);
    return number;
}
constexpr uint32_t kEffect = FourLetters("aufx"), kInstrument = FourLetters("aumu"), kOurs = FourLetters("ldsp");
constexpr LSoundPluginInfo::Component kInstruments{kInstrument, FourLetters("dls "), FourLetters("appl")};

constexpr char kSection[] = "Settings";
constexpr uint16_t kDescriptionTag = 0x4000, kKindTag = 0x4001, kNameTag = 0x4002;
constexpr size_t kComponentBytes = 20, kMostNameBytes = 259;
constexpr uint64_t kMostPresetBytes = 16 << 20;

// A number from a file must not become an enum value that the program doesn't know, so all others
// end as Unknown.
LSoundPluginInfo::Kind ToKind(int64_t number) {
    return number == LSoundPluginInfo::Foreign || number == LSoundPluginInfo::Hosted
               ? static_cast<LSoundPluginInfo::Kind>(number)
               : LSoundPluginInfo::Unknown;
}

}  // namespace

LSoundPluginInfo LSoundPluginInfo::MakeEffect(uint32_t id) { return {Hosted, {kEffect, id, kOurs}}; }
LSoundPluginInfo LSoundPluginInfo::MakeInstruments() { return {Hosted, kInstruments}; }

bool LSoundPluginInfo::IsInstrument() const { return kind == Hosted && component.type == kInstrument; }

// The kind has to be tested too, because GetName returns a text that isn't empty for the other
// kinds.
bool LSoundPluginInfo::IsAvailable() const { return kind == Hosted && !GetName().empty(); }

std::string LSoundPluginInfo::GetName() const {
    if (kind != Hosted) return "Неизвестный тип плагина";
    // The instruments aren't in the platform's list of plug-ins, so their name depends on
    // HasMidiInstruments.
    if (Equals(MakeInstruments())) return HasMidiInstruments() ? "FluidSynth: General MIDI" : "";
    // The second number is one of our ids only if the other two say so; another maker's plug-in
    // could have the same number there.
    const bool isOurs = component.type == kEffect && component.manufacturer == kOurs;
    const platform::SoundPluginType* const type = isOurs ? platform::findSoundPlugin(component.subtype) : nullptr;
    return type ? type->maker + ": " + type->name : "";
}

// The flags aren't compared, so entries that differ only in them count as the same plug-in.
bool LSoundPluginInfo::Equals(const LSoundPluginInfo& other) const {
    return kind == Hosted && other.kind == Hosted && component.type == other.component.type &&
           component.subtype == other.component.subtype && component.manufacturer == other.component.manufacturer;
}

void LSoundPluginInfo::SaveToSettings(std::string_view prefix) const {
    const auto write = [&](const char* key, uint32_t value) {
        // Settings hold signed numbers. 0xFFFFFFFF is stored as -1, and the cast in
        // LoadFromSettings turns it back.
        WriteSettingNumber(kSection, std::string(prefix) + key, static_cast<int32_t>(value));
    };
    write("PluginType", kind);
    // For other kinds only the kind is written; numbers stored earlier under this prefix stay in
    // the settings.
    if (kind != Hosted) return;
    write("Type", component.type);
    write("SubType", component.subtype);
    write("componentManufacturer", component.manufacturer);
}

void LSoundPluginInfo::LoadFromSettings(std::string_view prefix) {
    const auto read = [&](const char* key) {
        // A missing key reads as 0, which for the kind means Unknown. The flags aren't stored in
        // the settings, so loading leaves them as they are.
        return static_cast<uint32_t>(ReadSettingNumber(kSection, std::string(prefix) + key, 0));
    };
    kind = ToKind(read("PluginType"));
    component.type = read("Type");
    component.subtype = read("SubType");
    component.manufacturer = read("componentManufacturer");
}

void LSoundPluginInfo::WriteChunks(LChunkFile& file) const {
    const auto writeKindAndName = [&] {
        file.WriteInt32(kKindTag, kind);
        file.WriteString(kNameTag, CutText(GetName(), kMostNameBytes));
    };
    // The kind has to come before the description, because ReadChunks skips a description until it
    // has seen a kind.
    file.WriteInt32(kKindTag, kind);
    file.WriteContainer(kDescriptionTag, [&] {
        // For Hosted, the kind and name lie one level deeper, next to the component. Other kinds
        // have no component, so both stand directly in the description.
        if (kind != Hosted) return writeKindAndName();
        file.WriteContainer(kDescriptionTag, writeKindAndName);
        WriteComponent(file);
    });
}

void LSoundPluginInfo::ReadChunks(const LChunk& info) {
    bool isKnown = false;
    for (const LChunk& chunk : info) {
        // A kind starts afresh and clears the component with its flags. Without a kind in `info`,
        // nothing changes.
        if (chunk.tag == kKindTag) {
            *this = {.kind = ToKind(chunk.Integer())};
            isKnown = true;
        } else if (chunk.tag == kDescriptionTag && isKnown) {
            // Looks only at direct children, so the inner description with the name is passed
            // over.
            for (const LChunk& field : chunk)
                if (field.tag == kPluginComponentTag) ReadComponent(field);
        }
    }
}

// Five numbers of four bytes each, lowest byte first, make the 20 bytes that ReadComponent expects
// in the same order.
void LSoundPluginInfo::WriteComponent(LChunkFile& file) const {
    std::string bytes;
    for (const uint32_t number :
         {component.type, component.subtype, component.manufacturer, component.flags, component.flagsMask})
        AppendLittle(bytes, number, 4);
    file.WriteBytes(kPluginComponentTag, bytes);
}

void LSoundPluginInfo::ReadComponent(const LChunk& chunk) {
    // A chunk that is too short changes nothing, rather than filling only some of the numbers.
    // Bytes after the twentieth are ignored.
    if (chunk.data.size() < kComponentBytes) return;
    LByteReader bytes(chunk.data);
    for (uint32_t* const number :
         {&component.type, &component.subtype, &component.manufacturer, &component.flags, &component.flagsMask})
        *number = bytes.Little(4);
}

std::vector<LSoundPluginInfo> ListSoundPlugins() {
    std::vector<LSoundPluginInfo> plugins;
    for (const platform::SoundPluginType& type : platform::soundPlugins())
        plugins.push_back(LSoundPluginInfo::MakeEffect(type.id));
    return plugins;
}

// HasData is tested first, so a preset without data neither creates a file nor replaces one.
bool LSPAudioUnitPreset::SaveToFile(const std::string& path) const { return HasData() && WriteWholeFile(path, data); }

bool LSPAudioUnitPreset::LoadFromFile(const std::string& path) {
    // Cleared before anything can fail, so that HasData is false after each failure. The name and
    // the plug-in keep their values then.
    data.clear();
    LFile file;
    if (!file.Open(path, LFile::Read) || file.Size() > kMostPresetBytes) return false;
    std::string text(static_cast<size_t>(file.Size()), 0);
    // Keeps only the bytes that were really read, in case there are fewer than the size promised.
    text.resize(file.ReadBytes(text.data(), text.size()));
    LPropertyList list;
    if (!list.Read(text)) return false;
    const auto read = [&](const char* key) {  // some programs store negative numbers
        // The range takes both signed and unsigned notations: -1 becomes 0xFFFFFFFF by way of the
        // 64-bit integer. Clamping comes first because converting a double that doesn't fit is
        // undefined. A missing key gives 0.
        const double number = std::clamp<double>(list.GetNumber(key).value_or(0), INT32_MIN, UINT32_MAX);
        return static_cast<uint32_t>(static_cast<int64_t>(number));
    };
    plugin = {LSoundPluginInfo::Hosted, {read("type"), read("subtype"), read("manufacturer")}};
    data = std::move(text);
    return true;
}
