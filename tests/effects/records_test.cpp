#include <cmath>
#include <random>

#include <gtest/gtest.h>

#include "corelib/text/format.h"
#include "effects/records/clip_properties.h"
#include "effects/records/color_curves.h"
#include "effects/records/equalizer.h"
#include "effects/records/object_effects.h"
#include "effects/records/params.h"
#include "effects/records/surround.h"
#include "model/project_io.h"
#include "model/source_object.h"
#include "tests/support/scratch.h"

namespace {

constexpr int kHighestId = 1100;

std::string textOf(const MVEffectParams& params) {
    std::string text;
    params.WriteText(text);
    return text;
}

std::unique_ptr<MVEffectParams> parsed(int effectId, std::string_view text) {
    auto params = CreateEffectParams(effectId);
    params->ParseText(text);
    return params;
}

// All values anew, with keys where there may be some. The channels of a colour share their handles.
void change(MVEffectParams& params, std::mt19937& random) {
    const size_t eased = random() % 3;
    for (MVEffectParamNumber& field : params.fields) {
        const auto& [initial, minimum, maximum] = field.Type().range;
        const auto value = [&, low = minimum, high = maximum] {
            if (field.Type().kind == MVEffectField::Number) return low + (high - low) * (random() % 9) / 8;
            return 1.0 * (random() % 2);
        };
        field.constant = value();
        if (!field.Type().HasKeys()) continue;
        for (const double time : {-10.5, 40.0, 2000.0}) field.SetKeyAtTime(value(), time);
        field.SetEaseHandles(field.Keys()[eased]);
    }
}

}  // namespace

TEST(EffectRecords, EveryEffectComesBack) {
    const RussianLocale comma;
    std::mt19937 random(1);
    int count = 0, known = 0;
    for (int id = -1; id <= kHighestId; ++id) {
        const auto fresh = CreateEffectParams(id);
        EXPECT_FALSE(!fresh && IsKnownEffectId(id)) << id;
        if (!fresh) continue;
        ++count;
        const auto params = fresh->Clone();
        change(*params, random);
        const std::string text = textOf(*params);
        EXPECT_EQ(textOf(*params->Clone()), text) << id;
        EXPECT_EQ(textOf(*parsed(id, text)), text) << id;
        EXPECT_STRNE(GetEffectName(id), "") << id;

        const auto effect = CloneEffectParams(id, params.get());
        EXPECT_EQ(effect != nullptr, IsKnownEffectId(id)) << id;
        if (!effect) continue;
        ++known;
        for (const auto& parameter : effect->GetChildren()) {
            EXPECT_STRNE(GetEffectParameterCaption(parameter->Id()), "") << static_cast<int>(parameter->Id());
        }
        if (effect->GetChildren().empty()) continue;
        const auto set = CreateEffectParameterSet(*effect);
        ASSERT_TRUE(set) << id;
        for (size_t i = 0; i < set->fields.size(); ++i) {
            const MVEffectParamNumber &expected = params->fields[i], &actual = set->fields[i];
            if (!expected.Type().parameter.property) continue;
            for (const double time : {-20, 0, 15, 1000, 3000}) {
                EXPECT_NEAR(actual.GetValueAtTime(time), expected.GetValueAtTime(time), 1e-9)
                    << id << ' ' << expected.Type().key;
            }
        }
    }
    EXPECT_EQ(count, 60);
    EXPECT_EQ(known, 33);
}

TEST(EffectRecords, Texts) {
    const struct {
        int id;
        const char *read, *written;
    } cases[] = {
        {1, "value=300&keys=1&value0=-5", "value=300.000000&userdata=0&keys=1&position0=0.000000&value0=0.000000"},
        {1001, "", "amplify=value%3D100.000000%26userdata%3D0%26keys%3D0"},
        {14, "value=2", "value=0&userdata=0&keys=0"},
        {65, "", "fadeduration=0"},
        {31, "fg=value%3D0&fg=value%3D900&mode=", "&fg=value%3D255.000000%26"},
        {31, "mode=7", "&enabled=value%3D1%26userdata%3D0%26keys%3D0&mode=7"},
        {4, "value=1", "&spots=value%3D0%26"},
        {4, "enable=value%3D0", "&spots=value%3D1%26"},
        {82, "c3=1&usedefaultcolor=1", "pf=0&lt=0&randsize=0&r="},
        {82, "c3=1&usedefaultcolor=1", "&usedefaultcolor=1&c0=255&c1=255&c2=255&c3=1&c4=255"},
        {42, "", "rgbcount=0&redcount=0&greencount=0&bluecount=0"},
        {42, "rgbcount=3&rgbx0=300&rgby0=-5&rgbx1=9&rgbx2=9&rgby2=8",
         "rgbcount=3&rgbx0=9&rgby0=0&rgbx1=9&rgby1=8&rgbx2=255&rgby2=0&redcount=0"},
        {1010, "nPoints=1&Point0X=12345&Point0Y=-1500",
         "iPresetIndex=0&iDisplayIndex=0&nPoints=1&Point0X=12345&Point0Y=-1500"},
        {1010, "iDisplayIndex=1&Depth2=-6&fQ3=5", "iPresetIndex=0&iDisplayIndex=1&nSliders=20&Depth2=-6"},
        {1010, "iDisplayIndex=1&nSliders=25", "iPresetIndex=0&iDisplayIndex=1&nSliders=0"},
        {1010, "nPoints=-3", "iPresetIndex=0&iDisplayIndex=0&nPoints=0"},
        {1013, "nSpeaks=1&bLFEChannel0=1&posx0=0.5", "nSpeaks=1&bLFEChannel0=1&dWeight0=1.000000&posx0=0.500000"},
        {1013, "nSource=1&szFileName0=a%26b%3Dc.wav", "&nSource=1&iChannelAssign0=-1&szFileName0=a%26b%3Dc.wav"},
    };
    for (const auto& c : cases) {
        const std::string text = textOf(*parsed(c.id, c.read));
        EXPECT_NE(text.find(c.written), std::string::npos) << c.id << ": " << text;
        EXPECT_EQ(textOf(*parsed(c.id, text)), text) << c.id;
    }
    EXPECT_EQ(GetDefaultEqualizerBands(10), (std::vector{30, 60, 120, 240, 480, 960, 1920, 3840, 7680, 15360}));
}

TEST(EffectRecords, HostileTexts) {
    std::string digits = "2000000000", nested = "value=1";
    for (int i = 0; i < 12; ++i) nested = FormatString("value=%U&keys=%s", nested, digits);
    for (int id = 0; id <= kHighestId; ++id) {
        const auto fresh = CreateEffectParams(id);
        if (!fresh) continue;
        const std::string text = textOf(*fresh);
        for (size_t cut = 0; cut < text.size(); cut += 7) fresh->ParseText(text.substr(0, cut));
        std::string huge = "keys=2000000000&value=nan&position0=inf&" + nested;
        for (const MVEffectParamNumber& field : fresh->fields) {
            AppendFormat(huge, "&%s=%U", field.Type().key, "value=1e999&keys=2000000000&position1=-nan");
        }
        for (const char* const count :
             {"size", "fadepoints", "rgbcount", "nSpeaks", "nSource", "nPoints", "nSliders"}) {
            AppendFormat(huge, "&%s=2000000000", count);
        }
        fresh->ParseText(huge);
        EXPECT_LT(textOf(*fresh).size(), 1'000'000u) << id;
        for (const MVEffectParamNumber& field : fresh->fields) EXPECT_TRUE(std::isfinite(field.GetValueAtTime(5)));
    }
    EXPECT_LT(ReadClipProperties("size=2000000000&fadepoints=2000000000").fadePoints.size(), 3u);
}
