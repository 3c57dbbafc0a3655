// The settings of a sound effect. An effect processes nothing itself: Apply returns a source that does.
//
//   LSoundEchoEffect echo(50, 400);
//   sound = echo.Apply(sound);
//
// Effects that users can adjust derive from LSoundTableEffect. A table describes their settings: names, ranges,
// presets, and how projects store them. Other effects only build a source.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <limits>
#include <memory>
#include <string>
#include <vector>

#include "audio/core/source.h"
#include "corelib/files/chunk_file.h"

enum class LSoundParamKind : uint8_t { Int32 = 0, Byte = 2, Double = 3, SignedByte = 4, Int64 = 7, Normalized = 8 };

struct LSoundEffectParamInfo {
    LSoundParamKind kind = LSoundParamKind::Double;
    std::string name;
    std::string unit;
    double minimum = 0, maximum = 0, value = 0;  // in the units shown to the user
};

constexpr uint16_t kSoundEffectCommonTag = 4096;  // the chunk with the values that LSoundEffect itself stores

class LSoundEffect {
public:
    virtual ~LSoundEffect() = default;

    // Returns a source that reads from `input`, or `input` itself if the settings change nothing. The source doesn't
    // refer to this object.
    virtual LSoundSource Apply(const LSoundSource& input) const = 0;

    virtual std::string GetName() const { return "Безымянный эффект"; }
    virtual int GetKind() const { return 0; }
    virtual std::unique_ptr<LSoundEffect> Clone() const { return nullptr; }
    virtual bool IsPlugin() const { return false; }

    // Parameters are numbered from 0; unknown numbers are ignored. SetParameter doesn't check ranges; the dialogs do.
    virtual int GetParameterCount() const { return 0; }
    virtual void SetParameter(int /*number*/, double /*value*/) {}
    virtual LSoundEffectParamInfo GetParameterInfo(int /*number*/) const { return {}; }

    virtual int GetPresetCount() const { return 0; }
    virtual std::string GetPresetName(int /*number*/) const { return {}; }
    virtual void ApplyPreset(int /*number*/) {}
    virtual int GetCurrentPreset() const { return -1; }  // -1 if the settings match no preset
    virtual void ResetToDefaults() {}

    virtual void WriteChunks(LChunkFile& file) const;
    // Settings that are missing or incomplete in `effect` keep their values.
    virtual void ReadChunks(const LChunk& effect);
    // Reads the older form: values of 4 bytes, one chunk after the other, with meaningless tags.
    virtual void ReadLegacyChunks(const LChunk& /*effect*/) {}

    // True if the effect is switched off. Only some effects support it.
    bool IsBypassed() const { return bypassed_; }
    void SetBypassed(bool bypassed) { bypassed_ = bypassed; }

protected:
    LSoundEffect() = default;
    LSoundEffect(const LSoundEffect&) {}  // a copy isn't bypassed
    LSoundEffect& operator=(const LSoundEffect&) = default;

private:
    bool bypassed_ = false;
};

// One row for each setting.
struct LSoundEffectParam {
    const char* name;
    const char* unit;
    LSoundParamKind kind;
    double minimum, maximum, initial;
    double presetTolerance = 0;  // a setting matches a preset if it differs by at most this
};

struct LSoundEffectPreset {
    const char* name;
    std::initializer_list<double> values;  // one for each setting; kKeepSetting leaves the setting unchanged
};

// One row for each stored value, in the order of the file.
struct LSoundEffectField {
    uint16_t tag;
    LChunkKind kind;                      // Int32, Int64 or Float
    int param;                            // the index of its setting in `params`
    double (*toFile)(double) = nullptr;   // null if the file has the same unit as the user interface
    double (*toShown)(double) = nullptr;  // the inverse of toFile
    bool isYounger = false;               // true if the older form without tags doesn't have this value
};

struct LSoundEffectTable {
    const char* name;
    int kind;
    std::initializer_list<LSoundEffectParam> params;
    std::initializer_list<LSoundEffectPreset> presets;
    std::initializer_list<LSoundEffectField> fields;
};

constexpr double kKeepSetting = std::numeric_limits<double>::quiet_NaN();
constexpr double kAnyValue = 1e300;  // for presetTolerance: the setting matches every preset

// These convert decibels to the Q24 gains that some fields store, and back.
double DecibelsToStoredGain(double decibels);
double StoredGainToDecibels(double gain);

// An effect with settings for the user. A subclass provides a table (a constexpr in its .cpp file), Apply and Clone.
class LSoundTableEffect : public LSoundEffect {
public:
    std::string GetName() const override { return table_.name; }
    int GetKind() const override { return table_.kind; }
    int GetParameterCount() const override { return int(table_.params.size()); }
    void SetParameter(int number, double value) override;
    LSoundEffectParamInfo GetParameterInfo(int number) const override;
    int GetPresetCount() const override { return int(table_.presets.size()); }
    std::string GetPresetName(int number) const override;
    void ApplyPreset(int number) override;
    int GetCurrentPreset() const override;
    void ResetToDefaults() override;
    void WriteChunks(LChunkFile& file) const override;
    void ReadChunks(const LChunk& effect) override;
    void ReadLegacyChunks(const LChunk& effect) override;

protected:
    // Keeps a reference to the table, which must be a constant. Without `values`, the settings have their defaults.
    explicit LSoundTableEffect(const LSoundEffectTable& table, std::initializer_list<double> values = {});

    double Value(int number) const { return values_[number]; }

private:
    const LSoundEffectTable& table_;
    std::vector<double> values_;
};
