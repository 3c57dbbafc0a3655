// Every effect that the program knows, as one entry of the table in effect_types.cpp: its names, its values, and the
// parameters that the timeline shows of them. All that stores, copies, animates or lists effects reads that table: a
// new effect needs its entry, and what applies it: mostly one function in effects/nodes/, and its row in the table of
// video_nodes.cpp.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <optional>

#include "model/effect_ids.h"
#include "model/ids.h"

class MVEffectParams;

struct MVEffectField {
    // The first two may have keys; a toggle is 1 or 0. Flag: every text that begins with 1 sets it; Switch: 1 alone.
    enum Kind : uint8_t { Number, Toggle, Integer, Flag, Switch };

    struct Range {
        double initial = 0, minimum = 0, maximum = 0;
    };
    struct Parameter {
        int property = 0;  // its id in the MVEffect of an object. Three fields with one id are the channels of a colour
        const char* caption = "";
        std::optional<Range> own;  // where it differs from the field's
    };

    const char* key;  // names it in texts. An effect that is one number has none: its text is that of the number
    Kind kind;
    Range range;
    double neutral = 0;              // at this value the effect does nothing
    std::optional<double> ifAbsent;  // what a text without it sets; otherwise it stays as it was
    Parameter parameter;             // that the timeline shows
    bool decides = false;            // alone, whether the effect does anything
    bool holdsKeys = false;          // they stay where they are when those of the effect are moved or cut

    bool HasKeys() const { return kind <= Toggle; }
};

struct MVEffectNames {
    MVEffectId id;
    const char* name;
    const char* keyName = "";  // counts its uses in the settings
    int property = 0;          // of the MVEffect; 0: objects can't have it
};

struct MVEffectType : MVEffectNames {
    enum Traits : uint8_t {
        Plain = 0,
        AlwaysActive = 1,     // whatever its values are
        ChangesByItself = 2,  // over time, with or without keys
        IgnoresKeys = 4,      // the constants hold throughout
        HasNoParams = 8,      // only its name is known
    };

    std::initializer_list<MVEffectField> fields = {};
    int traits = Plain;
    std::unique_ptr<MVEffectParams> (*create)(const MVEffectType&) = nullptr;  // for more than fields
};

// Of the normalisation: the gain follows from the loudest sample. Texts hold one that was measured before.
inline constexpr int kGainByPeak = 0;

const MVEffectType* FindEffectType(int effectId);
bool IsKnownEffectId(int effectId);  // objects can have it

// Empty for what isn't in the table.
const char* GetEffectName(int effectId);
const char* GetEffectKeyName(int effectId);
const char* GetEffectParameterCaption(MVPropertyId parameter);
