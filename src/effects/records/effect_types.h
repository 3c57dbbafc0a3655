// Every effect that the program knows has an entry in the table of effect_types.cpp: its names, its values, and the
// parameters that the timeline shows. Code that stores, copies, animates or lists effects reads this table. A new
// effect needs an entry there and a function that applies it, usually in effects/nodes/, with a row in video_nodes.cpp.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <optional>

#include "model/effect_ids.h"
#include "model/ids.h"

class MVEffectParams;

struct MVEffectField {
    // Numbers and toggles (0 or 1) may have keys. In texts, "1" sets a flag or a switch; a flag is also set by longer
    // texts that begin with 1.
    enum Kind : uint8_t { Number, Toggle, Integer, Flag, Switch };

    struct Range {
        double initial = 0, minimum = 0, maximum = 0;
    };
    struct Parameter {
        int property = 0;  // its id in an object's MVEffect; three fields with the same id are the channels of a colour
        const char* caption = "";
        std::optional<Range> own;  // if the parameter's range differs from the field's
    };

    const char* key;  // its name in texts; empty if the effect is a single value
    Kind kind;
    Range range;
    double neutral = 0;              // the value with which the effect does nothing
    std::optional<double> ifAbsent;  // its value when a text lacks the field; none: the field keeps its value
    Parameter parameter;             // how the timeline shows the field
    bool decides = false;            // this field alone tells whether the effect is active
    bool holdsKeys = false;          // its keys stay when the effect's other keys are moved or cut

    bool HasKeys() const { return kind <= Toggle; }
};

struct MVEffectNames {
    MVEffectId id;
    const char* name;
    const char* keyName = "";  // its name in the settings, where its uses are counted
    int property = 0;          // the id of its MVEffect; 0: objects can't have this effect
};

struct MVEffectType : MVEffectNames {
    enum Traits : uint8_t {
        Plain = 0,
        AlwaysActive = 1,     // with any values
        ChangesByItself = 2,  // its result changes over time, even without keys
        IgnoresKeys = 4,      // only the constants count
        HasNoParams = 8,      // it has a name, but no fields
        // Web pages go by these two. Effects that objects can't have don't need them.
        AddsTransparency = 16,  // it can make parts of an opaque image transparent
        DependsOnPlace = 32,    // its result depends on the object's place on the canvas
    };

    std::initializer_list<MVEffectField> fields = {};
    int traits = Plain;
    std::unique_ptr<MVEffectParams> (*create)(const MVEffectType&) = nullptr;  // for effects with a class of their own
};

// A gain of the normalisation: the loudest sample decides. Texts of older projects hold a gain that was measured.
inline constexpr int kGainByPeak = 0;

const MVEffectType* FindEffectType(int effectId);
bool IsKnownEffectId(int effectId);  // true if objects can have the effect
bool HasEffectTrait(int effectId, MVEffectType::Traits trait);

// These return "" for unknown effects and parameters.
const char* GetEffectName(int effectId);
const char* GetEffectKeyName(int effectId);
const char* GetEffectParameterCaption(MVPropertyId parameter);
