/*
 * Checks the stored form of effects and what is built from it. Effect parameters are read from
 * key=value texts, changed, written back and compared, with odd, cut and oversized texts among
 * them. The same parameters also go into the effects of an object and back into a parameter set,
 * through project chunks, and out of old clip texts along with speed, volume and fade points.
 * Tests that register the effect catalogue take it away again once they have read with it, since
 * the whole program shares it.
 */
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
#include "model/effect_catalogue.h"
#include "model/io/node_io.h"
#include "tests/support/scratch.h"

namespace {

// The loops over ids end here and skip ids without an effect, so an effect with a higher id would
// go untested until this is raised.
constexpr int kHighestId = 1100;

std::string TextOf(const MVEffectParams& params) {
    std::string text;
    params.WriteText(text);
    return text;
}

// A field that the text lacks doesn't always keep the value of new parameters: balloons read
// without pf get 0, though new ones have births every 200 ms.
std::unique_ptr<MVEffectParams> Parsed(int effectId, std::string_view text) {
    auto params = CreateEffectParams(effectId);
    params->ParseText(text);
    return params;
}

// Gives all fields random values, with keys where they are allowed. The channels of a colour share their handles.
void Change(MVEffectParams& params, std::mt19937& random) {
    // Drawn once for all fields, and below 3 because each field with keys gets exactly three of
    // them.
    const size_t eased = random() % 3;
    for (MVEffectParamNumber& field : params.fields) {
        const auto& [initial, minimum, maximum] = field.Type().range;
        const auto value = [&, low = minimum, high = maximum] {
            // Steps of an eighth reach both ends of the range: from -1000 to 1000, a draw of 3
            // gives -250 and a draw of 8 gives 1000. Between whole limits they need three decimals
            // at most, so the six decimals of the texts lose nothing.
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
    // Russian number format has a decimal comma. The texts must come out with a point all the
    // same, or they couldn't be read back elsewhere.
    const RussianLocale comma;
    std::mt19937 random(1);
    int count = 0, known = 0;
    for (int id = -1; id <= kHighestId; ++id) {
        const auto fresh = CreateEffectParams(id);
        // Each id that objects know must have parameters. The reverse isn't asked for, since some
        // effects live on only in the texts of projects.
        EXPECT_FALSE(!fresh && IsKnownEffectId(id)) << id;
        if (!fresh) continue;
        ++count;
        const auto params = fresh->Clone();
        Change(*params, random);
        const std::string text = TextOf(*params);
        EXPECT_EQ(TextOf(*params->Clone()), text) << id;
        // Texts are compared instead of fields, which also covers what an effect stores outside
        // its list of fields.
        EXPECT_EQ(TextOf(*Parsed(id, text)), text) << id;
        EXPECT_STRNE(GetEffectName(id), "") << id;

        const auto effect = CloneEffectParams(id, params.get());
        EXPECT_EQ(effect != nullptr, IsKnownEffectId(id)) << id;
        if (!effect) continue;
        ++known;
        for (const auto& parameter : effect->GetChildren()) {
            EXPECT_STRNE(GetEffectParameterCaption(parameter->Id()), "") << static_cast<int>(parameter->Id());
        }
        if (effect->GetChildren().empty()) continue;
        // The way back from the object: its children are turned into a parameter set, whose fields
        // line up by index with those of the original.
        const auto set = CreateEffectParameterSet(*effect);
        ASSERT_TRUE(set) << id;
        for (size_t i = 0; i < set->fields.size(); ++i) {
            const MVEffectParamNumber &expected = params->fields[i], &actual = set->fields[i];
            // A field without a property has no counterpart in the object, so its random value
            // can't have come through.
            if (!expected.Type().parameter.property) continue;
            // The keys lie at -10.5, 40 and 2000, so these times fall before the first key,
            // between both pairs and after the last one.
            for (const double time : {-20, 0, 15, 1000, 3000}) {
                EXPECT_NEAR(actual.GetValueAtTime(time), expected.GetValueAtTime(time), 1e-9)
                    << id << ' ' << expected.Type().key;
            }
        }
    }
    EXPECT_GE(count, 60) << "projects hold effects that are gone";
    EXPECT_GE(known, 33);
}

TEST(EffectRecords, Texts) {
    // Each text is read and written again, and the result must contain the third column. The text
    // of a field is percent-encoded inside that of its effect:
    // amplify=value%3D100.000000%26userdata%3D0 holds value=100.000000&userdata=0. Both old film
    // texts lack spots, yet one gives 0 and the other 1, so what a missing field becomes can
    // depend on the other keys.
    const struct {
        int id;
        // In the first case the constant 300 stays, but the key's -5 is raised to 0. The curve
        // points (300, -5), (9, missing) and (9, 8) are brought into 0..255 and sorted by x into
        // (9, 0), (9, 8), (255, 0); the two at 9 keep their order. Of two fg entries the later one
        // counts, and its 900 becomes 255. For the equalizer, 25 sliders and -3 points both end up
        // as a count of 0.
        const char *read, *written;
    } cases[] = {
        {EffectBlackWhite, "value=300&keys=1&value0=-5",
         "value=300.000000&userdata=0&keys=1&position0=0.000000&value0=0.000000"},
        {EffectAmplify, "", "amplify=value%3D100.000000%26userdata%3D0%26keys%3D0"},
        {EffectColorStretch, "value=2", "value=0&userdata=0&keys=0"},
        {EffectFadeIn, "", "&fadeduration=0"},
        {EffectGreenScreen, "fg=value%3D0&fg=value%3D900&mode=", "&fg=value%3D255.000000%26"},
        {EffectGreenScreen, "mode=7", "&enabled=value%3D1%26userdata%3D0%26keys%3D0&mode=7"},
        {EffectOldFilm, "value=1", "&spots=value%3D0%26"},
        {EffectOldFilm, "enable=value%3D0", "&spots=value%3D1%26"},
        {EffectBalloons, "c3=1&usedefaultcolor=1", "pf=0&lt=0&randsize=0&r="},
        {EffectBalloons, "usedefaultcolor=10&ftb=10", "&usedefaultcolor=0&"},
        {EffectBalloons, "usedefaultcolor=10&ftb=10", "&ftb=1"},
        {EffectBalloons, "c3=1&usedefaultcolor=1", "&usedefaultcolor=1&c0=255&c1=255&c2=255&c3=1&c4=255"},
        {EffectColorCurves, "", "rgbcount=0&redcount=0&greencount=0&bluecount=0"},
        {EffectColorCurves, "rgbcount=3&rgbx0=300&rgby0=-5&rgbx1=9&rgbx2=9&rgby2=8",
         "rgbcount=3&rgbx0=9&rgby0=0&rgbx1=9&rgby1=8&rgbx2=255&rgby2=0&redcount=0"},
        {EffectEqualizer, "nPoints=1&Point0X=12345&Point0Y=-1500",
         "iPresetIndex=0&iDisplayIndex=0&nPoints=1&Point0X=12345&Point0Y=-1500"},
        {EffectEqualizer, "iDisplayIndex=1&Depth2=-6&fQ3=5", "iPresetIndex=0&iDisplayIndex=1&nSliders=20&Depth2=-6"},
        {EffectEqualizer, "iDisplayIndex=1&nSliders=25", "iPresetIndex=0&iDisplayIndex=1&nSliders=0"},
        {EffectEqualizer, "nPoints=-3", "iPresetIndex=0&iDisplayIndex=0&nPoints=0"},
        {EffectSurround, "nSpeaks=1&bLFEChannel0=1&posx0=0.5",
         "nSpeaks=1&bLFEChannel0=1&dWeight0=1.000000&posx0=0.500000"},
        {EffectSurround, "nSource=1&szFileName0=a%26b%3Dc.wav",
         "&nSource=1&iChannelAssign0=-1&szFileName0=a%26b%3Dc.wav"},
    };
    for (const auto& c : cases) {
        const std::string text = TextOf(*Parsed(c.id, c.read));
        EXPECT_NE(text.find(c.written), std::string::npos) << c.id << ": " << text;
        // What has been written is already in its final form, so reading it once more must change
        // nothing.
        EXPECT_EQ(TextOf(*Parsed(c.id, text)), text) << c.id;
    }
    const auto equalizer = CreateEffectParams(EffectEqualizer);
    // The text holds whole thousandths: 62.5099 becomes 62509, and -1.5009 becomes -1500, so
    // negative numbers are cut towards zero and not downwards. The cast is unchecked and relies on
    // the id above.
    static_cast<MVEffectParamsEqualizer&>(*equalizer).points = {{62.5099f, -1.5009f}};
    EXPECT_NE(TextOf(*equalizer).find("&Point0X=62509&Point0Y=-1500"), std::string::npos) << "cut, not rounded";
    // Ten bands double from one to the next: 30 * 2^9 = 15360.
    EXPECT_EQ(GetDefaultEqualizerBands(10), (std::vector{30, 60, 120, 240, 480, 960, 1920, 3840, 7680, 15360}));
}

TEST(EffectRecords, HostileTexts) {
    std::string digits = "2000000000", nested = "value=1";
    // Each round puts the text so far inside the value of a new one, twelve deep, and gives every
    // level a count of two thousand million keys.
    for (int i = 0; i < 12; ++i) nested = FormatString("value=%U&keys=%s", nested, digits);
    for (int id = 0; id <= kHighestId; ++id) {
        const auto fresh = CreateEffectParams(id);
        if (!fresh) continue;
        const std::string text = TextOf(*fresh);
        // Steps of 7 characters make the cuts fall inside names, numbers and percent codes alike.
        // All pieces go into the same parameters, so each one also meets what the last one left
        // there.
        for (size_t cut = 0; cut < text.size(); cut += 7) fresh->ParseText(text.substr(0, cut));
        std::string huge = "keys=2000000000&value=nan&position0=inf&" + nested;
        for (const MVEffectParamNumber& field : fresh->fields) {
            // 1e999 is beyond the range of a double, so it can turn into infinity when read;
            // together with nan it tries the check for finite values below.
            AppendFormat(huge, "&%s=%U", field.Type().key, "value=1e999&keys=2000000000&position1=-nan");
        }
        // The counts that different effects read. Most effects know none of them and must pass
        // over the rest.
        for (const char* const count :
             {"size", "fadepoints", "rgbcount", "nSpeaks", "nSource", "nPoints", "nSliders"}) {
            AppendFormat(huge, "&%s=2000000000", count);
        }
        fresh->ParseText(huge);
        // Had a count been believed, the written text would list its entries and be far longer
        // than this.
        EXPECT_LT(TextOf(*fresh).size(), 1'000'000u) << id;
        for (const MVEffectParamNumber& field : fresh->fields) EXPECT_TRUE(std::isfinite(field.GetValueAtTime(5)));
    }
    EXPECT_LT(ReadClipProperties("size=2000000000&fadepoints=2000000000").fadePoints.size(), 3u);
}

TEST(EffectRecords, ActiveAndKeyframed) {
    const struct {
        int id;
        const char* text;
        // A strength of 0.005 already counts as nothing, but a key of 3 makes an effect active
        // even though its constant is 0. Opacity is the other way round: it does nothing at 100.
        // Noise is keyframed without having any keys, and chorus isn't although its delay has two,
        // while the same keys do count for amplify.
        bool isActive, isKeyframed;
    } cases[] = {
        {EffectBlackWhite, "", true, false},
        {EffectBlackWhite, "value=0.005", false, false},
        {EffectBlackWhite, "value=0&keys=1&value0=3", true, true},
        {EffectSepia, "value=0", true, false},
        {EffectOpacity, "value=100", false, false},
        {EffectNoise, "intensity=value%3D0", false, true},
        {EffectGreenScreen, "enabled=value%3D0", false, false},
        {EffectChorus, "delay=keys%3D2%26position1%3D9", true, false},
        {EffectAmplify, "amplify=keys%3D2%26position1%3D9", true, true},
    };
    for (const auto& c : cases) {
        const auto params = Parsed(c.id, c.text);
        EXPECT_EQ(params->IsActive(), c.isActive) << c.id << ' ' << c.text;
        EXPECT_EQ(params->IsKeyframed(), c.isKeyframed) << c.id << ' ' << c.text;
    }

    // The first field has keys from 5 to 20. Those of the second one, from 10 to 90, have no effect.
    const auto params = Parsed(EffectColorAdjust,
                               "brightness=keys%3D2%26value0%3D1%26position0%3D5%26position1%3D20"
                               "&contrast=keys%3D2%26position0%3D10%26position1%3D90");
    ASSERT_TRUE(params->GetKeyRange());
    EXPECT_EQ(params->GetKeyRange()->last, 20);
    EXPECT_FALSE(Parsed(EffectColorAdjust, "")->GetKeyRange());
    // Noise has no keys in its text but still reports a range, in line with its being keyframed in
    // the table above.
    EXPECT_EQ(Parsed(EffectNoise, "")->GetKeyRange()->last, 1);
}

TEST(ObjectEffects, ParametersOfAnObject) {
    // Objects don't offer these effects, so the result is null even where parameters for the id
    // exist.
    EXPECT_FALSE(CloneEffectParams(EffectOldFilm) || CloneEffectParams(EffectOilPainting) ||
                 CloneEffectParams(EffectVideoSpeed) || CloneEffectParams(1000));
    const auto balloons = CloneEffectParams(EffectBalloons);
    std::vector<int> ids;
    for (const auto& parameter : balloons->GetChildren()) ids.push_back(static_cast<int>(parameter->Id()));
    // The order matters as well as the ids: the lines below, like the tests further down, reach
    // the children by index.
    EXPECT_EQ(ids, (std::vector{111, 112, 90, 91, 92, 93, 94}));
    EXPECT_EQ(balloons->GetChildren()[0]->Type(), MVNodeType::Integer);
    EXPECT_EQ(static_cast<MVColorParameter&>(*balloons->GetChildren()[4]).constant, (MVColor{1, 0, 0}));

    const auto valueOf = [](const MVEffect& effect) {
        return static_cast<const MVNumberParameter&>(*effect.GetChildren()[0]).constant;
    };
    const auto blur = Parsed(EffectBlurSharpen, "value=30");
    EXPECT_EQ(valueOf(*CloneEffectParams(EffectBlurSharpen)), 10);
    EXPECT_EQ(valueOf(*CloneEffectParams(EffectBlurSharpen, blur.get())), 30);
    EXPECT_EQ(valueOf(*CloneEffectParams(EffectPixelate, blur.get())), 5) << "those of another effect";

    const auto screen = CloneEffectParams(EffectGreenScreen);
    // With one parameter gone the whole set is refused and null comes back, not a set with a hole
    // in it.
    screen->TakeChild(*screen->FindById(MVPropertyId{109}));
    EXPECT_FALSE(CreateEffectParameterSet(*screen));

    MVEffectList effects;
    for (const int id : {EffectAmplify, EffectEcho, EffectColorAdjust}) effects.AppendChild(CloneEffectParams(id));
    // The echo is switched off and the colour effect has no sound, so of the three only amplify
    // gets into the chain.
    effects.Effects()[1].enabled = false;
    const auto chain = BuildAudioChain(effects);
    ASSERT_EQ(chain.size(), 1u);
    EXPECT_EQ(chain[0]->EffectId(), EffectAmplify);
    // Removal doesn't look at enabled: the echo goes along with amplify, although it was left out
    // of the chain.
    effects.RemoveAudioEffects();
    ASSERT_EQ(effects.Effects().size(), 1u);
    EXPECT_EQ(effects.Effects()[0].effectId, EffectColorAdjust);
}

TEST(EffectRecords, KeysOfAllFields) {
    const auto params = Parsed(EffectColorAdjust,
                               "brightness=keys%3D2%26value0%3D1%26position0%3D0%26value1%3D3%26position1%3D1"
                               "&contrast=keys%3D1%26value0%3D7%26position0%3D0.75");
    const auto later = Parsed(EffectColorAdjust, "");
    // Brightness runs from 1 to 3, so both halves meet at 2. The contrast key at 0.75 lies in the
    // second half, at (0.75 - 0.5) / 0.5 = 0.5 of it, behind a key added at the cut.
    params->SplitKeys(*later, 0.5);
    EXPECT_EQ(params->GetField("brightness").GetValueAtTime(1), 2);
    EXPECT_EQ(later->GetField("brightness").GetValueAtTime(0), 2);
    EXPECT_EQ(later->GetField("contrast").Keys()[1].time, 0.5);
    later->ReverseKeys();
    EXPECT_EQ(later->GetField("brightness").GetValueAtTime(0), 3);
    later->ScaleKeys(100);
    // After the scaling, so that the last key goes from 1 to 100 and then to 110; the other order
    // would give 1100.
    later->ShiftKeys(10);
    EXPECT_EQ(later->GetField("brightness").Keys()[1].time, 110);

    // The parameters find the field that owns the key by themselves, so the caller needn't know
    // that it is contrast.
    EXPECT_TRUE(later->RetimeKey(later->GetField("contrast").Keys()[0], 500));
    EXPECT_FALSE(later->RemoveKey(MVKey())) << "the key of none of them";
    later->FlattenKeys();
    EXPECT_FALSE(later->IsKeyframed());
    // Reversed, brightness starts at 3, and that first value is what stays when the keys go.
    EXPECT_EQ(later->GetField("brightness").constant, 3);

    // These two keep their keys' times.
    const auto flakes = Parsed(EffectSnowflakes, "dv=keys%3D1%26position0%3D5&sf=keys%3D1%26position0%3D5");
    // The shift of 10 moves the key of sf from 5 to 15 but leaves that of dv at 5.
    flakes->ShiftKeys(10);
    EXPECT_EQ(flakes->GetField("dv").Keys()[0].time, 5);
    EXPECT_EQ(flakes->GetField("sf").Keys()[0].time, 15);
}

TEST(EffectRecords, PartsOfAnEffect) {
    const auto part = Parsed(EffectMirror, ""), fadingPart = Parsed(EffectFadeIn, "fadeduration=7"),
               curves = Parsed(EffectColorCurves, "");
    // The settings go from the object the method is called on into its argument, replacing what
    // the part had.
    Parsed(EffectMirror, "mirrordirection=2")->CopySettingsToPart(*part);
    EXPECT_EQ(part->GetField("mirrordirection").constant, 2);
    Parsed(EffectFadeIn, "fadeduration=500")->CopySettingsToPart(*fadingPart);
    EXPECT_EQ(fadingPart->GetField("fadeduration").constant, 0) << "it has faded in before";
    Parsed(EffectColorCurves, "redcount=1&redx0=3&redy0=4")->CopySettingsToPart(*curves);
    EXPECT_NE(TextOf(*curves).find("redcount=1&redx0=3&redy0=4"), std::string::npos);
}

TEST(EffectRecords, SizesOfTheirImages) {
    const struct {
        int id;
        const char* text;
        // The sides of the zoom area are percentages. With x2 at 50 the width is 1920 / 2 = 960,
        // and with y1 at 75 the height is a quarter of 1080, or 270. With y1 at 100 no height
        // would be left, and the frame keeps its full size.
        LSize size;
    } cases[] = {
        {EffectBlackWhite, "", {1920, 1080}},
        {EffectMotion, "", {0, 0}},
        {EffectZoom, "", {1920, 1080}},
        {EffectZoom, "x2=value%3D50", {960, 1080}},
        {EffectZoom, "y1=value%3D75", {1920, 270}},
        {EffectZoom, "y1=value%3D100", {1920, 1080}},
    };
    for (const auto& [id, text, size] : cases) EXPECT_EQ(Parsed(id, text)->AdjustFrameSize({1920, 1080}), size) << text;
}

TEST(EffectRecords, AnglesTakeTheirPath) {
    const auto turn = Parsed(EffectRotate,
                             "x=keys%3D2%26value0%3D350%26position0%3D0%26value1%3D10%26position1%3D100"
                             "&y=keys%3D2%26value0%3D20%26position0%3D0%26value1%3D80%26position1%3D100");
    const auto &far = turn->GetField("x"), &near = turn->GetField("y");
    // Taken as plain numbers, 350 and 10 have their middle at 180. The shorter way leads over 360,
    // from 350 to 370, and its middle is 0. The plain way covers 340 degrees, so it is also the
    // longer one.
    EXPECT_EQ(far.GetAngleAtTime(50, MVEffectParamNumber::AsTheyAre), 180);
    EXPECT_EQ(far.GetAngleAtTime(50, MVEffectParamNumber::Shorter), 0);
    EXPECT_EQ(far.GetAngleAtTime(50, MVEffectParamNumber::Longer), 180);
    EXPECT_EQ(near.GetAngleAtTime(50, MVEffectParamNumber::Shorter), 50);
    // The longer way from 20 to 80 goes down by 300 degrees to -280. Half of it ends at -130,
    // which is 230 once it is brought into a full turn.
    EXPECT_EQ(near.GetAngleAtTime(50, MVEffectParamNumber::Longer), 230);
    // Past the last key its own value comes back, 80, and not the -280 that the longer way works
    // with.
    EXPECT_EQ(near.GetAngleAtTime(200, MVEffectParamNumber::Longer), 80);
}

TEST(ObjectEffects, ProjectsKeepThem) {
    std::mt19937 random(2);
    MVEffectList effects, opened;
    for (int id = 0; id <= kHighestId; ++id) {
        if (!IsKnownEffectId(id)) continue;
        const auto params = CreateEffectParams(id);
        Change(*params, random);
        effects.AppendChild(CloneEffectParams(id, params.get()));
    }
    const auto written = [](const MVEffectList& list) {
        LChunkFile file(1, 1);
        MVModelWriter writer{file};
        WriteEffectList(writer, list);
        return file.Finish();
    };
    const std::string bytes = written(effects);
    LChunkReader file;
    ASSERT_TRUE(file.Open(bytes, 1));
    MVModelReader reader;
    ReadEffectList(reader, file.Root(), opened);
    // A plain comparison, since EXPECT_EQ would print both binary strings if they differed.
    EXPECT_TRUE(written(opened) == bytes);
    for (const MVEffect& effect : opened.Effects()) {
        // An effect without children gives no set, and each of the others must have kept all it
        // needs for one.
        EXPECT_EQ(CreateEffectParameterSet(effect) != nullptr, !effect.GetChildren().empty()) << effect.effectId;
    }
}

TEST(ObjectEffects, GetWhatOlderProjectsLack) {
    MVEffectList effects, opened;
    // Made without any children, unlike the result of CloneEffectParams, as if saved before the
    // equalizer had its parameters.
    effects.AppendChild(std::make_unique<MVEffect>(EffectEqualizer));
    auto& echo = effects.AppendChild(CloneEffectParams(EffectEcho));
    static_cast<MVNumberParameter&>(*echo.GetChildren()[1]).constant = 77;
    static_cast<MVNumberParameter&>(*echo.GetChildren()[1]).allowsKeys = true;
    // This comes last because it moves the children up: the one with 77, so far at index 1, is now
    // the first and only one known by that place.
    echo.TakeChild(*echo.GetChildren()[0]);
    LChunkFile file(1, 1);
    MVModelWriter writer{file};
    WriteEffectList(writer, effects);
    LChunkReader saved;
    ASSERT_TRUE(saved.Open(file.Finish(), 1));

    // The catalogue is registered after the writing, so the file really lacks the parameters, and
    // before the reading, which is to add them.
    RegisterEffects();
    MVModelReader reader;
    ReadEffectList(reader, saved.Root(), opened);
    SetEffectCatalogue(nullptr);
    const auto chain = BuildAudioChain(opened);
    ASSERT_EQ(chain.size(), 2u);
    EXPECT_EQ(chain[0]->GetField("gain1000").constant, 0);
    // The 77 was saved as the first child but returns to the second field, so values are matched
    // by their id and not by their place. The removed one gets the value of new parameters.
    EXPECT_EQ(chain[1]->fields[1].constant, 77);
    EXPECT_EQ(chain[1]->fields[0].constant, CreateEffectParams(EffectEcho)->fields[0].constant);
    for (const auto& parameter : opened.Effects()[1].GetChildren())
        EXPECT_FALSE(static_cast<MVAnimationBase&>(*parameter).allowsKeys) << "an echo doesn't follow them";
}

TEST(ClipProperties, TextsOfOldProjects) {
    const auto empty = ReadClipProperties("");
    EXPECT_TRUE(empty.effects.empty() && empty.fadePoints.empty() && !empty.isMuted && !empty.changesPitch);
    EXPECT_EQ(empty.speed, 1);

    bool skipped = false;
    // Five entries give three effects: types 200 and 20 leave none. Type 17 becomes a zoom or a
    // crop depending on its zoom key. The empty speedchangef gives way to speedchange, whose 50
    // percent make 0.5, and voll is in thousandths, so -1500 makes -1.5. The gamma text is encoded
    // twice: %253D becomes %3D and then the equals sign.
    const auto clip = ReadClipProperties(
        "size=5&type0=17&data0=zoom%3D1&type1=17&data1=zoom%3D0&type2=200&type3=20&type4=6"
        "&data4=gamma%3Dvalue%253D2&speedchangef=&speedchange=50&voll=-1500&mute=1"
        "&fadepoints=4&pos0=500&volume0=0.25&pos1=100&volleft1=127&volright1=127&pos2=500&volume2=-1"
        "&pos3=900&volleft3=255&volright3=1&fadetype3=2",
        &skipped);
    ASSERT_EQ(clip.effects.size(), 3u);
    EXPECT_TRUE(skipped);
    EXPECT_EQ(clip.effects[0]->EffectId(), EffectZoom);
    EXPECT_EQ(clip.effects[1]->EffectId(), EffectCrop);
    EXPECT_EQ(clip.effects[2]->GetField("gamma").constant, 2);
    EXPECT_EQ(clip.speed, 0.5);
    EXPECT_EQ(clip.leftVolume, -1.5);
    EXPECT_TRUE(clip.isMuted);
    // Sorted by time, so the point at 100 moves to the front, while the two at 500 stay in the
    // order of the text. Left and right levels of 127 come out as 1, and 255 with 1 as 0.
    const std::pair<int64_t, double> points[] = {{100, 1}, {500, 0.25}, {500, -1}, {900, 0}};
    ASSERT_EQ(clip.fadePoints.size(), 4u);
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(std::pair(clip.fadePoints[i].time, clip.fadePoints[i].value), points[i]) << i;
    }
    // A filled speedchangef is the speed itself, with its sign, and not a percentage.
    EXPECT_EQ(ReadClipProperties("speedchangef=-1.5").speed, -1.5);
}

TEST(ClipProperties, VolumeOfAnObject) {
    MVClipProperties clip;
    MVKeyedValue<double> volume(-24);
    clip.BuildVolumeEnvelope(volume);
    // Without keys the volume goes into both channels as it is, and no fade points are needed.
    EXPECT_TRUE(clip.leftVolume == -24 && clip.rightVolume == -24 && clip.fadePoints.empty());

    for (const auto& [time, value] : {std::pair(0, -24), {1000, 6}, {2000, -60}, {3000, 20}}) {
        volume.SetKeyAtTime(value, time);
    }
    clip.BuildVolumeEnvelope(volume);
    // With keys the envelope carries the whole volume, so the -24 of the call before must not
    // remain in the channels.
    EXPECT_EQ(clip.leftVolume, 0);
    std::vector<double> levels;
    for (const MVClipFadePoint& point : clip.fadePoints) levels.push_back(point.value);
    // Levels run from -1 to 1 with separate scales on each side of 0: -24 is half of the way down
    // and 6 half of the way up. -60 and 20 go beyond the ends and stop at -1 and 1.
    EXPECT_EQ(levels, (std::vector<double>{-0.5, 0.5, -1, 1}));
}

TEST(ClipProperties, OldEffectsReachTheObject) {
    RegisterEffects();
    // Entry 4 stands before entry 3 in the text, but the effects come out by number, so the
    // equalizer is effects[2]. Its points are in thousandths: 1000000 and 6000 mean 1000 Hz and 6
    // dB.
    const auto effects = GetEffectCatalogue()->ReadClipEffects(
        "size=5&type0=32&data0=red%3Dvalue%253D51%2526keys%253D0%26intensity%3Dkeys%253D1%2526value0%253D7"
        "&type1=4&type2=40&data2=c%3Dvalue%253D30"
        "&type4=16&data4=value%3D30"
        "&type3=1010&data3=nPoints%3D2%26Point0X%3D1000000%26Point0Y%3D6000%26Point1X%3D3000000%26Point1Y%3D-20000");
    SetEffectCatalogue(nullptr);
    ASSERT_EQ(effects.size(), 4u) << "objects have no old film";
    const auto& tint = effects[0]->GetChildren();
    // The old colour channels go up to 255 and those of an object up to 1: 51 / 255 = 0.2.
    EXPECT_EQ(static_cast<MVColorParameter&>(*tint[0]).constant.red, 0.2);
    EXPECT_EQ(static_cast<MVNumberParameter&>(*tint[1]).GetValueAtTime(0), 7);
    EXPECT_NEAR(static_cast<MVNumberParameter&>(*effects[1]->GetChildren()[0]).constant, 2.4, 1e-9) << "30 rows";
    EXPECT_NEAR(static_cast<MVNumberParameter&>(*effects[3]->GetChildren()[0]).constant, 3.26, 0.01)
        << "10 pixels in Full HD";

    // The curve of an equalizer: 6 dB up to 1000 Hz, -20 dB from 3000 Hz on.
    const double gains[] = {6, 6, 6, -20, -20};
    for (size_t i = 0; i < std::size(gains); i++)
        EXPECT_NEAR(static_cast<MVNumberParameter&>(*effects[2]->GetChildren()[i]).constant, gains[i], 0.2) << i;
}
