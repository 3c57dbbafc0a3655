#include "editor/commands/slides.h"

#include <functional>
#include <random>
#include <set>

#include "corelib/text/format.h"
#include "editor/command_ids.h"
#include "editor/commands/composition_commands.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/object_commands.h"
#include "editor/commands/slide_clipboard.h"
#include "editor/commands/slide_objects.h"
#include "editor/commands/time_commands.h"
#include "editor/messages.h"
#include "editor/write_value.h"
#include "effects/records/effect_types.h"
#include "effects/records/object_effects.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "model/time_math.h"
#include "project/project_items.h"
#include "tests/editor/editor_test.h"

namespace {

using testing::ElementsAre;

const LImageFormat kPhoto(PixelBGRA32, 1280, 720);

class SlidesTest : public EditorSessionTest {
protected:
    SlidesTest() { Composition().duration = 3000; }

    MVPointParameter& position(size_t index) { return Object(index).GetTransform().GetPosition(); }
    std::vector<double> starts() {
        std::vector<double> times;
        for (const MVSlide& slide : ListSlides(Composition())) times.push_back(slide.start);
        return times;
    }
    std::string times() {
        std::string text;
        for (const MVObject& each : Composition().Objects()) {
            text += FormatString("%s %d-%d ", each.GetName(), each.GetStart(), each.GetEnd());
        }
        return text;
    }
    MVObject* find(const std::string& name) {
        const std::vector<MVObject*> objects = Composition().ListObjects();
        const auto found = std::ranges::find(objects, name, &MVObject::GetName);
        return found == objects.end() ? nullptr : *found;
    }
    void Select(const std::string& names) {  // such as "a, b"
        Composition().SelectObjects(
            [&](const MVObject& object) { return names.find(object.GetName()) != std::string::npos; });
    }
    // At the end of the show
    MVObject& AddPhoto() {
        std::unique_ptr<MVObject> photo[] = {MVImageSource("/photo.png", kPhoto).CreateObject()};
        const size_t place = PlaceOnSlides(session.GetProject(), Composition(), photo);
        return Composition().InsertChild(place, std::move(photo[0]));
    }
    size_t SlideOf(const char* photo) {
        return FindSlideAtTime(ListSlides(Composition()), static_cast<double>(find(photo)->GetStart()));
    }
    LPlainTaskContext task;
};

TEST_F(SlidesTest, BeginWhereTheLookOfAnObjectHasKeys) {
    position(0).SetKeyAtTime({}, 500);
    position(1).SetKeyAtTime({}, 500);
    Object(1).GetTransform().GetOpacity().SetKeyAtTime(1, 1200);
    position(1).SetKeyAtTime({}, 3000);
    position(1).SetKeyAtTime({}, 6000);
    EXPECT_THAT(ListSlides(Composition()), ElementsAre(MVSlide{500, 1200}, MVSlide{1200, 3000}));
}

TEST_F(SlidesTest, TheFirstOneLastsASecondAndTheNextOnesAreCopies) {
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(Composition().duration, 1000);
    EXPECT_EQ(Object(0).duration, 1000);
    EXPECT_TRUE(Object(1).GetTransform().GetOpacity().HasKeys());
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 1000));
    EXPECT_EQ(Composition().duration, 2000);
    EXPECT_THAT(UndoAll(), ElementsAre("Добавить ключ анимации", "Добавить ключ анимации"));
    EXPECT_EQ(Composition().duration, 3000);
    EXPECT_TRUE(starts().empty());
}

TEST_F(SlidesTest, OfALessonKeepTheirTexts) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    const auto addText = [&](const char* name, int64_t time) {
        auto& text = Composition().AppendChild(std::make_unique<MVObjectText>(name));
        text.SetName(name);
        text.duration = Composition().duration;
        session.SetCurrentTime(time);
        if (time > 0) SetObjectDuration(session, text.Serial(), 1000);
    };
    addText("a", 0);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    find("a")->duration = 1000;
    addText("b", 1000);
    addText("c", 2000);

    EXPECT_EQ(SetSlideLength(task, session, 1, 3000), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, 2, 0), LResult::Done);
    EXPECT_EQ(times(), "a 1000-2000 b 2000-5000 c 0-1000 ");
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 5000));
    DeleteObjects(session, {find("a")->Serial()}, "");
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 5000));
}

TEST_F(SlidesTest, CopiesGetATextOfTheirOwn) {
    session.showsStoryboard = true;
    auto& text = Composition().AppendChild(std::make_unique<MVObjectText>());
    MVString shown;
    shown.SetText("a");
    text.GetText().constant = shown;
    text.duration = Composition().duration;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(1500);
    {
        MVEdit edit(session, "");
        edit.KeepOnSlide(text);
        shown.SetText("b");
        WriteValue(edit, Composition(), text, text.GetText(), shown);
    }
    session.SetCurrentTime(0);
    for (MVObject& each : Composition().Objects()) {
        if (each.GetEnd() > 1000) continue;
        MVPointParameter& place = each.GetTransform().GetPosition();
        MVEdit edit(session, "");
        WriteValue(edit, Composition(), each, place, MVPoint{0.3, 0});
        EXPECT_EQ(place.GetValueAtTime(999), MVPoint(0.3, 0)) << "it doesn't glide back";
    }
    EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
    const auto read = [&](int64_t time) {
        std::string all;
        for (MVObject& object : Composition().Objects()) {
            auto* const seen = As<MVObjectText>(&object);
            if (seen && Composition().IsObjectThere(object, time)) all += seen->GetText().GetValueAtTime(0).GetText();
        }
        return all;
    };
    for (const auto& [time, letter] : {std::pair(0, "b"), {999, "b"}, {1000, "a"}, {2999, "a"}})
        EXPECT_EQ(read(time), letter) << time;
    DeleteObjects(session, {text.Serial()}, "");
    for (const auto& [time, letter] : {std::pair(0, ""), {1000, "a"}, {2000, "a"}})
        EXPECT_EQ(read(time), letter) << time;
}

TEST_F(SlidesTest, StayWhenWhatIsOnThemIsEmptied) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    auto& text = Composition().AppendChild(std::make_unique<MVObjectText>());
    text.GetText().constant.SetText("a");
    text.duration = Composition().duration;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(1000);
    Composition().SelectObject(text, MVSelectionMode::Text);
    {
        MVEdit edit(session, "");
        edit.KeepOnSlide(text);
        WriteValue(edit, Composition(), text, text.GetText(), MVString());
    }
    EndEditMode(session);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000));
    EXPECT_TRUE(Composition().GetVisibleObjectsAt(1000).empty());

    auto shape = std::make_unique<MVObjectShape>("форма");
    shape->GetVertexPath().SetRectangle(0, 0, 1, 1);
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::move(shape));
    }
    EXPECT_EQ(DuplicateSlide(task, session, 1), LResult::Done);
    Composition().SelectObject(*find("форма"), MVSelectionMode::Vertices);
    Composition().GetEditedShape()->GetVertexPath().SelectAllVertices(true);
    RemoveSelected(session);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000));
    EXPECT_EQ(Composition().GetVisibleObjectsAt(1000).size() + Composition().GetVisibleObjectsAt(2000).size(), 1U);

    // Beside photos, too
    AddPhoto();
    session.SetCurrentTime(0);
    auto& title = static_cast<MVObjectText&>(*Composition().GetVisibleObjectsAt(0).at(0));
    Composition().SelectObject(title, MVSelectionMode::Text);
    title.GetText().constant = MVString();
    const int64_t duration = Composition().duration;
    EndEditMode(session);
    EXPECT_TRUE(Composition().GetVisibleObjectsAt(0).empty());
    EXPECT_EQ(Composition().duration, duration);
}

TEST_F(SlidesTest, CopiesGetMasksAndPastedEffectsOfTheirOwn) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Object(0).GetMasks().AppendChild(MVMask::CreateRectangular({-1, -1, 1, 1}, ""));
    Object(1).GetEffects().AppendChild(CloneEffectParams(EffectBlurSharpen));
    Composition().SelectPart(Object(1), MVSelectionMode::Effects);
    session.commands.Run(session, kCmdCopy);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    const auto getMasked = [&](int64_t time) -> MVObject& {
        const std::vector<MVObject*> seen = Composition().GetVisibleObjectsAt(time);
        return **std::ranges::find_if(seen, [](const MVObject* each) { return each->GetName().starts_with("левый"); });
    };
    const auto look = [&](int64_t time) {
        const auto masks = getMasked(time).GetMasks().Masks();
        return FormatString("%d effects, masked at %g",
                            static_cast<int>(getMasked(time).GetEffects().GetChildren().size()),
                            masks.empty() ? 0 : masks[0].GetVertexPath().GetBoxAtTime(0).left);
    };
    const std::string before = look(0);
    using Change = void (*)(MVEditorSession & session, MVObject & object, MVMask & mask);
    const Change changes[] = {
        [](MVEditorSession& in, MVObject& object, MVMask&) {
            in.GetComposition()->SelectObject(object);
            in.commands.Run(in, kCmdPaste);
        },
        [](MVEditorSession& in, MVObject& object, MVMask& mask) {
            MVEdit edit(in, "");
            StartWriting(edit, *in.GetComposition(), object, mask.GetVertexPath());
            mask.GetVertexPath().SetRectangle(0, 0, 1, 1);
        },
        [](MVEditorSession& in, MVObject& object, MVMask& mask) {
            in.GetComposition()->SelectObject(object, MVSelectionMode::Masks);
            mask.selected = true;
            RemoveSelected(in);
        },
        [](MVEditorSession& in, MVObject& object, MVMask& mask) {
            in.GetComposition()->SelectObject(object, MVSelectionMode::Masks);
            mask.selected = true;
            mask.GetVertexPath().SelectVertex(0);
            RemoveSelected(in);
        },
    };
    for (const Change& change : changes) {
        session.SetCurrentTime(1000);
        change(session, getMasked(1000), getMasked(1000).GetMasks().Masks()[0]);
        EXPECT_EQ(getMasked(1000).GetStart(), 1000) << &change - changes;
        for (const int64_t time : {0, 2000}) EXPECT_EQ(look(time), before) << &change - changes;
        session.Undo();
        EXPECT_EQ(Composition().ListObjects().size(), 2U) << "it was a single step";
    }
}

TEST_F(SlidesTest, CopiesGetAnOrderOfTheirOwn) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    const auto isRightInFront = [&](int64_t time) {
        return Composition().GetVisibleObjectsAt(time).back()->GetName().starts_with("правый");
    };
    for (const auto& [command, selected] :
         {std::pair(kCmdMoveForward, 1), {kCmdBringToFront, 1}, {kCmdMoveBackward, 0}, {kCmdSendToBack, 0}}) {
        session.SetCurrentTime(1000);
        Composition().SelectObject(Object(static_cast<size_t>(selected)));
        session.commands.Run(session, command);
        for (const int64_t time : {0, 1000, 2000})
            EXPECT_EQ(isRightInFront(time), time == 1000) << command << " at " << time;
        session.Undo();
    }
}

// A drag selects a key, and a click on a slide or in a row keeps the object selected.
TEST_F(SlidesTest, CopiesOfWhatWasChangedComeToTheCurrentOneAlone) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    const std::function<void(MVObject & object)> changes[] = {
        [&](MVObject& object) {
            Composition().SelectObject(object);
            MVEdit edit(session, "");
            WriteValue(edit, Composition(), object, object.GetTransform().GetPosition(), MVPoint{0.3, 0});
        },
        [&](MVObject& object) {
            Composition().SelectObject(object);
            Composition().KeepObjects();
        },
        [&](MVObject& object) {
            Composition().SelectPart(object, MVSelectionMode::Object, &object.GetTransform().GetOpacity());
        },
    };
    for (const auto& change : changes) {
        session.SetCurrentTime(1000);
        change(Object(0));
        for (const int command : {kCmdCopy, kCmdPaste}) session.commands.Run(session, command);
        EXPECT_EQ(times(), "левый 1000-2000 левый 0-3000 правый 0-3000 ") << &change - changes;
        session.Undo();
    }
}

TEST_F(SlidesTest, CopiesStayAsTheyAreThoughSomethingElsewhereIsChangedToo) {
    session.showsStoryboard = true;
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    Object(0).duration = 1000;
    MVEdit(session, "").KeepOnSlide(Composition().ListObjects());
    EXPECT_EQ(times(), "левый 0-1000 правый 1 0-1000 правый 1000-2000 ");
}

// Pasted into a part of it, the sound would change from slide to slide.
TEST_F(SlidesTest, ShareAPastedSoundEffect) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Object(1).GetEffects().AppendChild(CloneEffectParams(EffectAmplify));
    Composition().SelectPart(Object(1), MVSelectionMode::Effects);
    session.commands.Run(session, kCmdCopy);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    Composition().SelectObject(Object(0));
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(times(), "левый 0-2000 правый 0-2000 ");
    EXPECT_EQ(Object(0).GetEffects().GetChildren().size(), 1U);
}

TEST_F(SlidesTest, CopiesGetATextOfTheirOwnBesidePhotos) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    auto& text = Composition().AppendChild(std::make_unique<MVObjectText>("a"));
    text.duration = Composition().duration;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (int i = 0; i < 2; ++i) AddPhoto();
    session.SetCurrentTime(0);
    MVEdit edit(session, "");
    edit.KeepOnSlide(text);
    EXPECT_EQ(GetTimeSpan(text), (MVTimeSpan{0, 1000}));

    // They stay on their slides when the next one gets another text.
    session.SetCurrentTime(1000);
    AddObject(session, edit, std::make_unique<MVObjectText>("b"));
    EXPECT_EQ(SetSlideLength(task, session, 1, 2000), LResult::Done);
    EXPECT_EQ(GetTimeSpan(text), (MVTimeSpan{0, 1000}));
    EXPECT_EQ(GetTimeSpan(*find("a 1")), (MVTimeSpan{1000, 4000}));
}

TEST_F(SlidesTest, TheFirstOneHoldsAWholeFilm) {
    Composition().RemoveChildren();
    for (const int64_t start : {0, 2000}) {
        MVVideoSource video("/a.mp4", LMediaVideoFormat(kPhoto), 60'000);
        MVObject& scene = Composition().AppendChild(video.CreateObject());
        SetTimeSpan(scene, start, start + 1000);
    }
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(times(), "a 0-1000 a 2000-3000 ");
    EXPECT_EQ(Composition().duration, 3000);
    EXPECT_THAT(starts(), ElementsAre(0, 2000));
    EXPECT_THAT(position(1).CopyKeyTimes(), ElementsAre(Object(1).inPoint));

    session.Undo();
    AddPhoto();
    EXPECT_THAT(starts(), ElementsAre(0, 2000, 3000));
}

// Otherwise they would float to their new places when they are moved later.
TEST_F(SlidesTest, GiveNoKeysToTheScenesOfAFilm) {
    SetTimeSpan(Object(0), 0, 1000);
    SetTimeSpan(Object(1), 2000, 3000);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0));
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 3000));
    EXPECT_EQ(times(), "левый 1 3000-4000 левый 0-1000 правый 1 5000-6000 правый 2000-3000 ");
    for (MVObject& scene : Composition().Objects()) EXPECT_FALSE(scene.GetTransform().GetPosition().HasKeys());
}

TEST_F(SlidesTest, KeepScenesInTimeWithTheirSoundIfTheFilmGetsLonger) {
    session.showsStoryboard = true;
    SetTimeSpan(Object(0), 0, 1000);
    SetTimeSpan(Object(1), 2000, 3000);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    ChangeCompositionDuration(session, Composition().Serial(), 4000);
    EXPECT_EQ(times(), "левый 0-1000 правый 2000-3000 ");
    EXPECT_EQ(Composition().duration, 4000);
}

// At the boundary of 1000 ms only one object has a key. The other one is moving from 0 to 3.
TEST_F(SlidesTest, KeepWhatObjectsLookLikeAtTheirBoundaries) {
    position(0).SetKeyAtTime({0, 0}, 0);
    position(0).SetKeyAtTime({3, 0}, 2999);
    position(1).SetKeyAtTime({}, 1000);
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3999));
    EXPECT_EQ(Composition().duration, 4000);
    EXPECT_DOUBLE_EQ(position(0).GetValueAtTime(1000).x, 0);
    EXPECT_NEAR(position(0).GetValueAtTime(2000).x, 1, 1e-3);
    EXPECT_DOUBLE_EQ(position(0).GetValueAtTime(3999).x, 3);
}

// Keys on short slides aren't taken for the fade of a title that lasts for all of them.
TEST_F(SlidesTest, KeepTheirPosesIfTheyAreMovedAwayAndBack) {
    Composition().duration = 1300;
    for (MVObject& object : Composition().Objects()) SetTimeSpan(object, 0, 1300);
    position(0).SetKeyAtTime({1, 0}, 0);
    position(0).SetKeyAtTime({2, 0}, 300);
    EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 300));
    EXPECT_DOUBLE_EQ(position(0).GetValueAtTime(Object(0).GetLocalTime(0)).x, 1);
    EXPECT_DOUBLE_EQ(position(0).GetValueAtTime(Object(0).GetLocalTime(300)).x, 2);
}

// Only the captions of photos may end somewhat later than what they belong to.
TEST_F(SlidesTest, RepeatWhatEndsInTheirMiddle) {
    SetTimeSpan(Object(0), 0, 3000);
    SetTimeSpan(Object(1), 0, 2300);
    for (const double start : {0, 1000, 2000}) position(0).SetKeyAtTime({start, 0}, Object(0).GetLocalTime(start));
    EXPECT_EQ(DuplicateSlide(task, session, 2), LResult::Done);
    EXPECT_EQ(times(), "левый 0-4000 правый 1 3000-3300 правый 0-2300 ");
}

TEST_F(SlidesTest, KeepTheirLengthsBetweenMilliseconds) {
    session.showsStoryboard = true;
    for (const double time : {0.0, 1700 / 3.0, 5000 / 3.0}) position(0).SetKeyAtTime({}, time);
    ChangeCompositionDuration(session, Composition().Serial(), 4000);
    EXPECT_EQ(Composition().duration, 4000);
}

TEST_F(SlidesTest, StayAsTheyWereIfTheUserCancels) {
    struct : LPlainTaskContext {
        bool ShouldStop() override { return true; }
    } cancelled;
    position(0).SetKeyAtTime({}, 0);
    position(1).SetKeyAtTime({}, 1000);
    const std::string before = times();
    EXPECT_EQ(SetSlideLength(cancelled, session, 0, 500), LResult::Cancelled);
    EXPECT_EQ(times(), before);
    EXPECT_THAT(starts(), ElementsAre(0, 1000));
    EXPECT_EQ(Composition().duration, 3000);
}

TEST_F(SlidesTest, TakeTheirPicturesAlong) {
    Composition().RemoveChildren();
    const auto add = [&](const std::vector<const char*>& names) {
        std::vector<std::unique_ptr<MVObject>> objects;
        for (const char* name : names) {
            auto& picture = objects.emplace_back(std::make_unique<MVObjectShape>(name));
            static_cast<MVObjectShape&>(*picture).GetVertexPath().SetEllipse({0, 0}, 0.1, 0.1);
        }
        objects.push_back(MVAudioSource("/песня.wav", 1000, 1, 17'000).CreateObject());
        MVEdit edit(session, "Добавить файл в проект");
        PlaceOnSlides(edit.ChangeProject(), Composition(), objects);
        for (auto& object : objects) Composition().AppendChild(std::move(object));
    };
    add({"a", "b"});
    EXPECT_EQ(times(), "a 0-5000 b 5000-10000 песня 0-10000 ");
    EXPECT_EQ(Object(1).GetTransform().GetScale().constant.x, 5) << "as high as the frame";
    add({"c", "d"});
    const std::string before = times();
    EXPECT_EQ(before, "a 0-5000 b 5000-10000 песня 0-17000 c 10000-15000 d 15000-20000 песня 0-17000 ");

    const struct {
        std::function<LResult()> change;
        const char* times;
    } changes[] = {
        {[&] { return MoveSlide(task, session, 2, 0); },
         "a 5000-10000 b 10000-15000 песня 0-17000 c 0-5000 d 15000-20000 песня 0-17000 "},
        {[&] { return MoveSlide(task, session, 3, 2); },
         "a 0-5000 b 5000-10000 песня 0-17000 c 15000-20000 d 10000-15000 песня 0-17000 "},
        {[&] { return SetSlideLength(task, session, 0, 1000); },
         "a 0-1000 b 1000-6000 песня 0-16000 c 6000-11000 d 11000-16000 песня 0-16000 "},
        {[&] { return DuplicateSlide(task, session, 1); },
         "a 0-5000 b 5000-15000 песня 0-17000 c 15000-20000 d 20000-25000 песня 0-17000 "},
        {[&] { return DeleteSlide(task, session, 1); },
         "a 0-5000 песня 0-15000 c 5000-10000 d 10000-15000 песня 0-15000 "},
    };
    for (const auto& each : changes) {
        EXPECT_EQ(each.change(), LResult::Done);
        EXPECT_EQ(times(), each.times);
        EXPECT_EQ(static_cast<int64_t>(ListSlides(Composition()).back().end), Composition().duration);
        session.Undo();
        EXPECT_EQ(times(), before);
    }
}

// The right object has been dragged to the second slide, but begins a frame early.
TEST_F(SlidesTest, DoNotShareAnObjectForAFrame) {
    Composition().format.frameRate = 30;
    for (const double start : {0, 1000, 2000}) position(0).SetKeyAtTime({}, start);
    Object(0).duration = 3000;
    Object(1).origin = 966;
    Object(1).duration = 1000;
    EXPECT_EQ(MoveSlide(task, session, 1, 2), LResult::Done);
    EXPECT_EQ(Object(1).GetStart(), 2000);
    session.Undo();
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    EXPECT_EQ(Names(), "левый");
}

TEST_F(SlidesTest, LeaveWhatLiesBeforeTheFirstOne) {
    for (const double start : {1000, 2000}) position(0).SetKeyAtTime({}, start);
    Object(0).duration = 3000;
    SetTimeSpan(Object(1), 0, 1500);
    Composition().AppendChild(MVAudioSource("/слова.wav", 1000, 1, 700).CreateObject());
    EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
    EXPECT_EQ(times(), "левый 0-3000 правый 1 2000-2500 правый 0-1000 слова 0-700 ");
    session.Undo();
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(times(), "левый 0-2000 правый 0-1000 слова 0-700 ");
}

TEST_F(SlidesTest, GetTheChangesThatAreMadeInTheirMiddle) {
    for (const double start : {0, 1000, 2000}) position(0).SetKeyAtTime({}, start);
    session.showsStoryboard = true;
    session.SetCurrentTime(1400);
    {
        MVEdit edit(session, "Переместить объект");
        WriteValue(edit, Composition(), Object(0), position(0), MVPoint{1, 2});
    }
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000));
    EXPECT_EQ(position(0).GetValueAtTime(1000), (MVPoint{1, 2}));
}

// A show of four photos. The second one fades in, so that it fills two slides; it has a caption. The third one has
// words that last somewhat longer. A title and music last for the whole show.
class SlideShow : public SlidesTest {
protected:
    SlideShow() {
        Composition().RemoveChildren();
        Composition().duration = 16'000;
        Add<MVObjectShape>("титул", 0, 16'000);
        Add<MVObjectShape>("подпись", 4500, 7500);
        for (int i = 0; i < 4; ++i) {
            photo_.name = std::string(1, static_cast<char>('a' + i));
            MVObject& photo = Composition().AppendChild(photo_.CreateObject());
            photo.origin = 4000 * i;
            photo.duration = 4000;
            photo.GetTransform().GetPosition().AddKeyAtTime(0);
        }
        opacity().SetKeyAtTime(0, 0);
        opacity().SetKeyAtTime(1, 1000);
        Composition().AppendChild(MVAudioSource("/слова.wav", 1000, 1, 4600).CreateObject()).origin = 8000;
        Composition().AppendChild(MVAudioSource("/песня.wav", 1000, 1, 17'000).CreateObject()).duration = 16'000;
    }
    template <class T>
    void Add(const char* name, int64_t start, int64_t end) {
        T& object = Composition().AppendChild(std::make_unique<T>(name));
        object.origin = start;
        object.duration = end - start;
    }
    size_t PlaceNewPhoto(std::optional<size_t> nextSlide = {}) {
        added_.clear();
        added_.push_back(photo_.CreateObject());
        return PlaceOnSlides(session.GetProject(), Composition(), added_, nextSlide);
    }
    // A tale: a fox that stands elsewhere on each slide, unless `step` is 0, and a photo at the end
    MVPointParameter& TellTale(int scenes, double step = 0.1) {
        Composition().RemoveChildren();
        Composition().duration = 5000;
        Add<MVObjectShape>("лиса", 0, 5000);
        MVPointParameter& place = find("лиса")->GetTransform().GetPosition();
        for (int i = 0; i < scenes; ++i) {
            EXPECT_EQ(AddSlide(task, session), LResult::Done);
            place.SetKeyAtTime({step * i, 0}, 1000 * i);
        }
        PlaceNewPhoto();
        Composition().InsertChild(0, std::move(added_[0]));
        return place;
    }
    MVNumberParameter& opacity() { return find("b")->GetTransform().GetOpacity(); }
    MVImageSource photo_{"/a.png", kPhoto};
    std::vector<std::unique_ptr<MVObject>> added_;
};

TEST_F(SlideShow, KeepsFadesCaptionsAndWords) {
    const std::string before = times();
    ASSERT_EQ(before,
              "титул 0-16000 подпись 4500-7500 a 0-4000 b 4000-8000 c 8000-12000 d 12000-16000 "
              "слова 8000-12600 песня 0-16000 ");
    ASSERT_THAT(starts(), ElementsAre(0, 4000, 5000, 8000, 12'000));
    const struct {
        std::function<LResult()> change;
        const char* times;
    } changes[] = {
        {[&] { return MoveSlide(task, session, 2, 0); },
         "титул 0-16000 подпись 500-3500 a 4000-8000 b 0-4000 c 8000-12000 d 12000-16000 слова 8000-12600 "
         "песня 0-16000 "},
        {[&] { return MoveSlide(task, session, 0, 1); },
         "титул 0-16000 подпись 500-3500 a 4000-8000 b 0-4000 c 8000-12000 d 12000-16000 слова 8000-12600 "
         "песня 0-16000 "},
        {[&] { return MoveSlide(task, session, 1, 2); }, before.c_str()},
        {[&] { return MoveSlide(task, session, 3, 0); },
         "титул 0-16000 подпись 8500-11500 a 4000-8000 b 8000-12000 c 0-4000 d 12000-16000 слова 0-4600 "
         "песня 0-16000 "},
        {[&] { return MoveSlide(task, session, 3, 4); },
         "титул 0-16000 подпись 4500-7500 a 0-4000 b 4000-8000 c 12000-16000 d 8000-12000 слова 12000-16600 "
         "песня 0-16000 "},
        {[&] { return DeleteSlide(task, session, 0); },
         "титул 0-12000 подпись 500-3500 b 0-4000 c 4000-8000 d 8000-12000 слова 4000-8600 песня 0-12000 "},
        {[&] { return DeleteSlide(task, session, 3); },
         "титул 0-12000 подпись 4500-7500 a 0-4000 b 4000-8000 d 8000-12000 песня 0-12000 "},
        {[&] { return DuplicateSlide(task, session, 0); },
         "титул 0-20000 подпись 8500-11500 a 1 4000-8000 a 0-4000 b 8000-12000 c 12000-16000 d 16000-20000 "
         "слова 12000-16600 песня 0-17000 "},
        {[&] { return SetSlideLength(task, session, 3, 2000); },
         "титул 0-14000 подпись 4500-7500 a 0-4000 b 4000-8000 c 8000-10000 d 10000-14000 слова 8000-12600 "
         "песня 0-14000 "},
    };
    for (size_t i = 0; i < std::size(changes); ++i) {
        EXPECT_EQ(changes[i].change(), LResult::Done);
        EXPECT_EQ(times(), changes[i].times) << i;
        EXPECT_EQ(opacity().GetValueAtTime(500), 0.5) << i;
        EXPECT_EQ(opacity().GetValueAtTime(3000), 1) << i;
        if (times() != before) session.Undo();
        ASSERT_EQ(times(), before);
    }
}

// A figure walks through all photos but the first, and wears a hat on the last one.
TEST_F(SlideShow, WhatIsAttachedFollowsThePartOnItsSlide) {
    MVObject &figure = *find("титул"), &hat = *find("подпись");
    figure.inPoint = 4000;
    figure.duration = 12'000;
    for (const int slide : {1, 2, 3}) figure.GetTransform().GetPosition().SetKeyAtTime({slide * 1.0, 0}, slide * 4000);
    hat.origin = Composition().currentTime = 12'000;
    hat.GetTransform().SetParent(&figure.GetTransform(), 0);
    EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);  // divides the figure
    const MVObject& worn = *find("подпись");
    EXPECT_EQ(worn.GetStart(), 12'000);
    EXPECT_DOUBLE_EQ(worn.LocalToWorld({}, worn.GetLocalTime(12'000)).x, 0);
}

TEST_F(SlideShow, AFrameOverAllPhotosStaysOneThing) {
    session.showsStoryboard = true;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("b")), LResult::Done);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    MVEdit(session, "").KeepOnSlide(*find("титул"));  // before a new colour, for example
    EXPECT_EQ(GetTimeSpan(*find("титул")), (MVTimeSpan{0, 20'000}));
}

TEST_F(SlideShow, ATitleStaysInPlaceWithoutWhatMovedIt) {
    SetTimeSpan(*find("подпись"), 300, 4000);  // somewhat later than its slide
    for (const char* name : {"a", "подпись"}) {
        MVObject& title = *find("титул");
        MVTransform& parent = find(name)->GetTransform();
        for (const int x : {0, 1}) parent.GetPosition().SetKeyAtTime({1.0 * x, 0}, x * 3000);
        title.GetTransform().SetParent(&parent, 0);
        EXPECT_EQ(title.LocalToWorld({}, 5000).x, 1);
        EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
        EXPECT_EQ(title.LocalToWorld({}, 1000).x, 1) << name;
        session.Undo();
    }
}

// Otherwise the user would click the photo before it, and the new one would move while it fades in.
TEST_F(SlideShow, ACopyThatFadesInIsSeenAndMovedAsAWhole) {
    session.showsStoryboard = true;
    EXPECT_EQ(DuplicateSlide(task, session, SlideOf("b")), LResult::Done);
    MVObject& copy = *find("b 1");
    EXPECT_EQ(Composition().currentTime, copy.GetStart() + 1000);
    Composition().SelectObject(copy);
    MVPointParameter& place = copy.GetTransform().GetPosition();
    {
        MVEdit edit(session, "Переместить объект");
        WriteValue(edit, Composition(), copy, place, MVPoint{1, 2});
    }
    EXPECT_THAT(place.CopyKeyTimes(), ElementsAre(0));
    EXPECT_EQ(place.GetValueAtTime(0), (MVPoint{1, 2}));
}

TEST_F(SlideShow, APhotoIsMovedWhileAnotherSlideIsShown) {
    session.showsStoryboard = true;
    for (const int64_t time : {0, 3000, 12'000}) {
        for (const char* const name : {"b", "c"}) {  // one fades in
            session.SetCurrentTime(time);
            MVObject& photo = *find(name);
            Composition().SelectObject(photo);
            MVPointParameter& place = photo.GetTransform().GetPosition();
            {
                MVEdit edit(session, "Изменить параметр объекта");
                WriteValue(edit, Composition(), photo, place, MVPoint{1, 2});
            }
            EXPECT_THAT(place.CopyKeyTimes(), ElementsAre(0)) << name << time;
            EXPECT_EQ(place.GetValueAtTime(0), (MVPoint{1, 2})) << name << time;
            session.Undo();
        }
    }
}

TEST_F(SlideShow, APhotoThatComesInWhileItFadesInGoesOnDoingSo) {
    session.showsStoryboard = true;
    MVObject& photo = *find("b");
    MVPointParameter& place = photo.GetTransform().GetPosition();
    for (const double time : {0, 1000}) place.SetKeyAtTime({time - 1000, 0}, time);
    Composition().SelectObject(photo);
    session.SetCurrentTime(photo.GetStart());
    MVEdit(session, "Изменить режим смешивания").Change(photo).blendMode = 1;
    EXPECT_THAT(place.CopyKeyTimes(), ElementsAre(0, 1000));
}

// It doesn't move the photo, but begins a movement.
TEST_F(SlideShow, AKeyThatIsAddedWhereAFadeEndsStays) {
    session.showsStoryboard = true;
    MVObject& photo = *find("b");
    MVPointParameter& place = photo.GetTransform().GetPosition();
    Composition().SelectObject(photo);
    session.SetCurrentTime(photo.GetStart() + 1000);
    MVEdit(session, "Добавить ключ анимации").Change(photo).GetTransform().GetPosition().AddKeyAtTime(1000);
    EXPECT_THAT(place.CopyKeyTimes(), ElementsAre(0, 1000));
}

// Otherwise the slide before it would go on without an image.
TEST_F(SlideShow, APhotoIsDeletedWithItsSlide) {
    session.showsStoryboard = true;
    const struct {
        const char *photo, *times;
        std::vector<double> starts;
    } deleted[] = {
        {"a",
         "титул 0-12000 подпись 500-3500 b 0-4000 c 4000-8000 d 8000-12000 слова 4000-8600 песня 0-12000 ",
         {0, 1000, 4000, 8000}},
        // The caption and the words stay in place.
        {"b",
         "титул 0-16000 подпись 4500-7500 a 0-4000 c 8000-12000 d 12000-16000 слова 8000-12600 песня 0-16000 ",
         {0, 4000, 8000, 12'000}},
        {"c",
         "титул 0-16000 подпись 4500-7500 a 0-4000 b 4000-8000 d 12000-16000 слова 8000-12600 песня 0-16000 ",
         {0, 4000, 5000, 8000, 12'000}},
    };
    for (const auto& [photo, left, slides] : deleted) {
        DeleteObjects(session, {find(photo)->Serial()}, "");
        EXPECT_EQ(times(), left) << photo;
        EXPECT_EQ(starts(), slides) << photo;
        session.Undo();
    }
    find("a")->duration = 3500;  // before a gap that was left in the timeline
    DeleteObjects(session, {find("a")->Serial()}, "");
    EXPECT_EQ(times(), deleted[0].times);
}

// Otherwise it would be deleted together with the slide before it.
TEST_F(SlideShow, ATitleKeepsTheSlideWhoseCaptionIsDeletedAfterThePhoto) {
    for (const bool isOpen : {true, false}) {
        session.showsStoryboard = true;
        DeleteObjects(session, {find("b")->Serial()}, "Удалить объект");
        Add<MVObjectText>("Конец первой части", 4000, 8000);
        session.showsStoryboard = isOpen;
        DeleteObjects(session, {find("подпись")->Serial()}, "Удалить объект");
        EXPECT_THAT(starts(), ElementsAre(0, 4000, 8000, 12'000));
        EXPECT_EQ(DeleteSlide(task, session, SlideOf("a")), LResult::Done);
        EXPECT_TRUE(find("Конец первой части"));
        UndoAll();
    }
}

// It has no keys, as it was added in the timeline. It would be deleted, or moved, with the last photo.
TEST_F(SlideShow, TheTitleAfterTheLastPhotoHasASlide) {
    Composition().duration = 20'000;
    for (const int64_t start : {16'000, 15'500}) {  // the photo may also fade out over it
        Add<MVObjectText>("Конец", start, 20'000);
        Add<MVObjectText>("автор", 18'000, 20'000);
        ASSERT_THAT(starts(), ElementsAre(0, 4000, 5000, 8000, 12'000, start));
        EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("c")), LResult::Done);
        EXPECT_EQ(find("Конец")->GetStart(), start);
        EXPECT_EQ(DeleteSlide(task, session, SlideOf("d")), LResult::Done);
        ASSERT_TRUE(find("Конец"));
        EXPECT_EQ(find("автор")->GetEnd(), Composition().duration);
        EXPECT_FALSE(find("Конец")->GetTransform().GetPosition().HasKeys()) << "it would float when it is moved later";
        UndoAll();
        for (const char* name : {"Конец", "автор"}) Composition().DeleteObject(*find(name));
    }
}

TEST_F(SlideShow, TheTitleBehindASlideThatHasLostItsPhotoKeepsItsOwn) {
    session.showsStoryboard = true;
    Composition().duration = 20'000;
    Add<MVObjectText>("автор", 12'500, 15'500);
    Add<MVObjectText>("Конец", 16'000, 20'000);
    find("Конец")->GetTransform().GetOpacity().SetKeyAtTime(0, 0);
    find("Конец")->GetTransform().GetOpacity().SetKeyAtTime(1, 500);
    DeleteObjects(session, {find("d")->Serial()}, "Удалить объект");
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("автор")), LResult::Done);
    EXPECT_FALSE(find("автор"));
    ASSERT_TRUE(find("Конец"));
    EXPECT_EQ(find("Конец")->GetStart(), 12'000);
}

TEST_F(SlideShow, AlsoSmallPhotosFromTheTimelineHaveSlides) {
    Composition().AppendChild(photo_.CreateObject());
    SetTimeSpan(Object(Composition().GetChildren().size() - 1), 16'000, 20'000);
    Composition().duration = 20'000;
    for (MVObject& object : Composition().Objects()) {
        if (IsPicture(object)) object.GetTransform().GetScale().constant = {0.3, 0.3};
    }
    EXPECT_THAT(starts(), ElementsAre(0, 4000, 5000, 8000, 12'000, 16'000));
}

TEST_F(SlideShow, ATitleHasNoSlideAnymoreWhenItIsMovedOntoAPhoto) {
    Composition().duration = 20'000;
    Add<MVObjectText>("Конец", 16'000, 20'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("c")), LResult::Done);
    SetTimeSpan(*find("Конец"), 13'000, 15'500);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 4000, 8000, 12'000));
}

// Such as the second photo of a collage. The time after it was left when that was moved there in the timeline.
TEST_F(SlideShow, WhatIsOnTheLastPhotoFillsItsSlideWithIt) {
    session.showsStoryboard = true;
    Add<MVObjectText>("Конец", 12'500, 16'000);
    Composition().duration = 20'000;
    ChangeCompositionDuration(session, Composition().Serial(), 16'000);
    EXPECT_EQ(find("d")->GetEnd(), 16'000);
    EXPECT_EQ(find("Конец")->GetStart(), 12'500);
    EXPECT_EQ(find("Конец")->GetEnd(), 16'000);
}

// Shows that got shorter cut off most of it.
TEST_F(SlideShow, ACaptionThatEndsAfterTheShowHasNoSlide) {
    const std::vector<double> before = starts();
    Add<MVObjectText>("Конец", 15'000, 25'000);
    EXPECT_EQ(starts(), before);
}

TEST_F(SlideShow, ATitleThatGetsShorterStaysOnItsSlide) {
    session.showsStoryboard = true;
    session.SetCurrentTime(9000);
    SetObjectDuration(session, find("титул")->Serial(), 4000);
    EXPECT_EQ(find("титул")->GetStart(), 8000);
    session.Undo();
    SetObjectDuration(session, find("титул")->Serial(), 12'000);
    EXPECT_EQ(find("титул")->GetStart(), 0);
    EXPECT_EQ(find("титул")->GetEnd(), 12'000);
}

// It ended with the show, until that got a title at the end.
TEST_F(SlideShow, TheShortStartOfASecondSongStaysBehindTheFirstOne) {
    find("песня")->duration = 12'000;
    Composition().AppendChild(MVAudioSource("/вторая.wav", 1000, 1, 60'000).CreateObject());
    SetTimeSpan(*find("вторая"), 12'000, 16'000);
    Composition().duration = 20'000;
    Add<MVObjectText>("Конец", 16'000, 20'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("a")), LResult::Done);
    EXPECT_EQ(find("вторая")->GetStart(), 12'000);
}

TEST_F(SlideShow, TheCopyOfATitleSlideIsACaption) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().duration = 20'000;
    Add<MVObjectText>("Конец", 16'000, 20'000);
    const std::vector<double> before = starts();
    Composition().SelectObject(*find("Конец"));
    session.commands.Run(session, kCmdCopy);
    session.SetCurrentTime(9000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(starts(), before);
    EXPECT_EQ(Composition().GetSelectedObjects().at(0)->GetStart(), 8000);
}

TEST_F(SlideShow, MusicThatFollowsAnOpeningBeginsWithTheFirstPhoto) {
    for (MVObject& object : Composition().Objects()) object.origin += 3000;
    Composition().duration = 19'000;
    Add<MVObjectText>("Начало", 0, 3000);
    const int64_t length = find("песня")->duration;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(find("песня")->GetStart(), 3000);
    EXPECT_EQ(find("песня")->duration, length);
    EXPECT_EQ(SetSlideLength(task, session, 0, 5000), LResult::Done);
    EXPECT_EQ(find("песня")->GetStart(), 5000);
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(find("песня")->GetStart(), 0);
}

TEST_F(SlideShow, TheCaptionOfTheOnlyPhotoAfterAnOpeningStaysOnIt) {
    for (const char* const name : {"b", "c", "d", "титул"}) Composition().DeleteObject(*find(name));
    SetTimeSpan(*find("a"), 3000, 8000);
    Composition().duration = 8000;
    Add<MVObjectText>("Начало", 0, 3000);
    PlaceNewPhoto();
    EXPECT_EQ(find("подпись")->GetEnd(), 7500);
}

TEST_F(SlideShow, APhotoCanBeDroppedBetweenTheSlides) {
    PlaceNewPhoto(2);  // in the middle of b, which has two slides
    EXPECT_EQ(times(),
              "титул 0-21000 подпись 4500-7500 a 0-4000 b 4000-8000 c 13000-17000 d 17000-21000 "
              "слова 13000-17600 песня 0-17000 ");
    EXPECT_EQ(added_[0]->GetStart(), 8000);
    Composition().InsertChild(0, std::move(added_[0]));
    PlaceNewPhoto(0);
    EXPECT_EQ(added_[0]->GetStart(), 0);
    EXPECT_EQ(find("a")->GetStart(), 5000);
}

TEST_F(SlideShow, SongsStayTogetherIfWordsBeginWhereOneEnds) {
    find("песня")->duration = 8000;
    Composition().AppendChild(MVAudioSource("/вторая.wav", 1000, 1, 60'000).CreateObject());
    SetTimeSpan(*find("вторая"), 7500, 16'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("a")), LResult::Done);
    EXPECT_EQ(find("вторая")->GetStart(), 7500);
}

TEST_F(SlideShow, BookmarksGoWithTheirSlides) {
    const auto bookmarks = [&] {
        std::vector<int64_t> times;
        for (const LTimeLineBookmark& bookmark : Composition().bookmarks) times.push_back(bookmark.time);
        return times;
    };
    Composition().bookmarks = {{"b", 4000, {}}, {"c", 9000, {}}, {"конец", 16'000, {}}};
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("a")), LResult::Done);
    EXPECT_THAT(bookmarks(), ElementsAre(8000, 1000, 16'000));
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("b")), LResult::Done);
    EXPECT_THAT(bookmarks(), ElementsAre(8000, 1000, 12'000));
}

// It has no keys. Nobody would see it on the slide before, with which it was deleted.
TEST_F(SlideShow, APhotoThatWasAddedInTheTimelineHasASlide) {
    session.showsStoryboard = true;
    photo_.name = "e";
    SetTimeSpan(Composition().AppendChild(photo_.CreateObject()), 16'000, 20'000);
    Composition().duration = 20'000;
    for (const double scale : {0.3, 1.0}) {
        find("e")->GetTransform().GetScale().constant = {scale, scale};
        EXPECT_EQ(DeleteSlide(task, session, SlideOf("d")), LResult::Done);
        ASSERT_TRUE(find("e")) << scale;
        EXPECT_EQ(find("e")->GetStart(), 12'000) << scale;
        if (scale < 1) session.Undo();
    }
    DeleteObjects(session, {find("a")->Serial(), find("b")->Serial(), find("c")->Serial()}, "");
    EXPECT_THAT(starts(), testing::Contains(find("e")->GetStart()));
    session.Undo();

    const std::vector<double> before = starts();
    Composition().SelectObject(*find("e"));
    session.commands.Add(ListEditCommands());
    session.commands.Run(session, kCmdCut);
    EXPECT_EQ(Composition().duration, 12'000);
    session.SetCurrentTime(Composition().duration);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(starts(), before);
}

TEST_F(SlideShow, PosesInFrontOfAPhotoAreSlidesOfTheirOwn) {
    MVTransform& figure = find("подпись")->GetTransform();
    figure.GetPosition().SetKeyAtTime({}, 1500);
    figure.GetScale().AddKeyAtTime(1500);
    figure.GetRotation().AddKeyAtTime(1500);
    ASSERT_THAT(starts(), ElementsAre(0, 4000, 5000, 6000, 8000, 12'000));
    EXPECT_EQ(DeleteSlide(task, session, 3), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 4000, 5000, 6000, 10'000));
    EXPECT_EQ(find("b")->GetEnd(), 6000);
}

void AddTwoPoses(MVObject& figure, int64_t start) {
    SetTimeSpan(figure, start, start + 4000);
    for (const double time : {0, 2000}) {
        figure.GetTransform().GetPosition().AddKeyAtTime(time);
        figure.GetTransform().GetScale().AddKeyAtTime(time);
        figure.GetTransform().GetRotation().AddKeyAtTime(time);
    }
}

TEST_F(SlideShow, ANewSlideHasNoWordsYetButACopyHas) {
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("d")), LResult::Done);
    for (const bool isNew : {false, true}) {
        EXPECT_EQ(isNew ? AddSlide(task, session) : DuplicateSlide(task, session, SlideOf("c")), LResult::Done);
        const auto isHeard = [](const MVObject& each) { return each.GetName().starts_with("слова"); };
        EXPECT_EQ(std::ranges::count_if(Composition().Objects(), isHeard), isNew ? 1 : 2);
        session.Undo();
    }
}

TEST_F(SlideShow, WordsOnSeveralPosesAreNoSong) {
    AddTwoPoses(*find("подпись"), 8000);
    EXPECT_EQ(DuplicateSlide(task, session, SlideOf("c")), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("c 8000-14000 d 14000-18000 слова 8000-12600 песня"));
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("c")), LResult::Done);
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("c")), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("c 8000-10000 d 10000-14000 слова 8000-12600 песня"));
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), 0), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("слова 0-4600 песня"));
}

TEST_F(SlideShow, PosesShareTheirPhoto) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().DeleteObject(*find("слова"));
    AddTwoPoses(*find("подпись"), 4000);
    find("b")->duration = 5000;  // while the next one fades in
    MVNumberParameter& fade = find("c")->GetTransform().GetOpacity();
    fade.SetKeyAtTime(0, 0);
    fade.SetKeyAtTime(1, 1000);
    const std::string before = times();
    EXPECT_EQ(DeleteSlide(task, session, FindSlideAtTime(ListSlides(Composition()), 6000)), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("подпись 4000-6000 a 0-4000 c 6000-10000 b 4000-7000 "));
    session.Undo();
    // Without the first pose, the photo still fades in, and is where it was with the second one.
    find("b")->GetTransform().GetPosition().SetKeyAtTime({1, 0}, 3000);
    const MVPoint place = find("b")->GetTransform().GetPosition().GetValueAtTime(2000);
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("b")), LResult::Done);
    const double start = find("b")->GetLocalTime(4000);
    EXPECT_EQ(find("b")->GetTransform().GetPosition().GetValueAtTime(start), place);
    EXPECT_EQ(opacity().GetValueAtTime(start + 500), 0.5);
    session.Undo();
    for (const std::string names : {"b", "b, подпись"}) {
        Select(names);
        session.SetCurrentTime(7000);
        session.commands.Run(session, kCmdCut);
        EXPECT_EQ(Composition().duration, names == "b" ? 16'000 : 12'000);
        session.commands.Run(session, kCmdPaste);
        for (const char* name : {"подпись", "b"}) EXPECT_EQ(find(name)->GetStart(), 4000) << name;
        EXPECT_EQ(find("b")->GetEnd(), 9000);
        EXPECT_EQ(Composition().duration, 16'000);
        UndoAll();
        EXPECT_EQ(times(), before);
    }
}

TEST_F(SlideShow, ACaptionIsPastedOntoTheCurrentSlide) {
    session.showsStoryboard = true;
    Composition().SelectObject(*find("подпись"));
    session.GetClipboard().Copy(&Composition());
    const struct {
        int64_t time, start, end;
    } places[] = {{12'000, 12'500, 15'500}, {9000, 8500, 11'500}, {5000, 4500, 7500}};
    for (const auto& [time, start, end] : places) {
        session.SetCurrentTime(time);
        session.GetClipboard().Paste(&Composition());
        EXPECT_EQ(Object(0).GetStart(), start);
        EXPECT_EQ(Object(0).GetEnd(), end);
    }
}

// A new parent lasts for the whole show.
TEST_F(SlideShow, ACaptionIsPastedWithItsParentOntoTheCurrentSlide) {
    session.showsStoryboard = true;
    MVObject& parent = Composition().AppendChild(std::make_unique<MVObjectNull>("Родитель"));
    parent.duration = Composition().duration;
    find("подпись")->GetTransform().LinkParent(&parent.GetTransform());
    Composition().SelectObjects([&](const MVObject& each) { return &each == &parent || &each == find("подпись"); });
    session.GetClipboard().Copy(&Composition());
    session.SetCurrentTime(12'000);
    session.GetClipboard().Paste(&Composition());
    EXPECT_GE(Composition().GetSelectedObjects().at(0)->GetStart(), 12'000);
}

TEST_F(SlideShow, ACaptionAlsoFadesOutOnAnotherSlide) {
    session.showsStoryboard = true;
    SetObjectDuration(session, find("c")->Serial(), 8000);
    MVObject& caption = *find("подпись");
    SetTimeSpan(caption, 8000, 16'000);
    MVNumberParameter& fade = caption.GetTransform().GetOpacity();
    for (const int time : {0, 1000, 7000, 8000}) fade.SetKeyAtTime(time % 8000 ? 1 : 0, time);
    Composition().SelectObject(caption);
    session.GetClipboard().Copy(&Composition());
    session.SetCurrentTime(17'000);
    session.GetClipboard().Paste(&Composition());
    EXPECT_EQ(Object(0).GetStart(), 16'000);
    EXPECT_EQ(Object(0).duration, 4000);
    EXPECT_THAT(Object(0).GetTransform().GetOpacity().CopyKeyTimes(), ElementsAre(0, 1000, 3000, 4000));

    session.GetClipboard().Copy(&Composition());
    session.SetCurrentTime(9000);
    session.GetClipboard().Paste(&Composition());
    EXPECT_EQ(Object(0).GetEnd(), 16'000);
    EXPECT_THAT(Object(0).GetTransform().GetOpacity().CopyKeyTimes(), ElementsAre(0, 1000, 7000, 8000));
}

TEST_F(SlideShow, ACaptionFollowsItsPhotoOnlyOnTheSameSlide) {
    session.showsStoryboard = true;
    find("подпись")->GetTransform().SetParent(&find("b")->GetTransform(), 0);
    Composition().SelectObject(*find("подпись"));
    session.GetClipboard().CopyForCut(&Composition());
    Composition().DeleteSelectedObjects();
    for (const int64_t time : {5000, 9000}) {
        session.SetCurrentTime(time);
        session.GetClipboard().Paste(&Composition());
        EXPECT_EQ(Composition().FindParentObject(Object(0)), time == 5000 ? find("b") : nullptr);
    }
}

// Each photo appears in front of the end of the one before it.
TEST_F(SlidesTest, PhotosGoOnFadingIntoEachOther) {
    Composition().RemoveChildren();
    session.showsStoryboard = true;
    for (const char* name : {"a", "b", "c", "d"}) {
        MVObject& photo = Composition().InsertChild(0, MVImageSource(name, kPhoto).CreateObject());
        photo.origin = 4000 * static_cast<int64_t>(Composition().GetChildren().size() - 1);
        photo.GetTransform().GetPosition().AddKeyAtTime(0);
        if (photo.origin == 0) continue;
        photo.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
        photo.GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    }
    Composition().duration = 17'000;
    const std::string before = times();
    ASSERT_EQ(before, "d 12000-17000 c 8000-13000 b 4000-9000 a 0-5000 ");
    const struct {
        std::function<void()> change;
        const char* times;
    } changes[] = {
        {[&] { (void)MoveSlide(task, session, 3, 1); }, "d 12000-17000 b 8000-13000 c 4000-9000 a 0-5000 "},
        {[&] { (void)MoveSlide(task, session, 0, 1); }, "d 12000-17000 c 8000-13000 b 0-4000 a 4000-9000 "},
        {[&] { (void)MoveSlide(task, session, 5, 3); }, "c 13000-17000 d 8000-14000 b 4000-9000 a 0-5000 "},
        {[&] { (void)DeleteSlide(task, session, 1); }, "d 8000-13000 c 4000-9000 a 0-5000 "},
        {[&] { (void)SetSlideLength(task, session, 3, 2000); }, "d 13000-18000 c 8000-14000 b 4000-10000 a 0-5000 "},
        {[&] { SetObjectDuration(session, find("b")->Serial(), 8000); },
         "d 15000-20000 c 11000-16000 b 4000-12000 a 0-5000 "},
    };
    for (const auto& [change, expected] : changes) {
        change();
        EXPECT_EQ(times(), expected);
        session.Undo();
        EXPECT_EQ(times(), before);
    }
    Composition().SelectObjects([](const MVObject&) { return true; });
    session.GetClipboard().Copy(&Composition());
    session.SetCurrentTime(17'000);
    session.GetClipboard().Paste(&Composition());
    EXPECT_EQ(times(), "d 29000-34000 c 25000-30000 b 21000-26000 a 17000-22000 " + before);
    session.Undo();
    // Cut and pasted into the same place, a photo is there as before.
    session.commands.Add(ListEditCommands());
    const auto cutAndPaste = [&](const char* photo) {
        Composition().SelectObject(*find(photo));
        Composition().currentTime = find(photo)->GetStart();
        session.commands.Run(session, kCmdCut);
        session.commands.Run(session, kCmdPaste);
        const std::string pasted = times();
        session.Undo();
        session.Undo();
        return pasted;
    };
    for (const char* photo : {"a", "b", "c"}) EXPECT_EQ(cutAndPaste(photo), before);
    // So it is if its caption has kept the slide, on which the photo before it is still fading.
    MVObject& caption = Composition().InsertChild(0, std::make_unique<MVObjectShape>("подпись"));
    SetTimeSpan(caption, 5500, 7500);
    EXPECT_EQ(cutAndPaste("b"), "подпись 5500-7500 " + before);
    // An arrow that flies in beside the caption begins no slide of its own then.
    MVObject& arrow = Composition().InsertChild(0, std::make_unique<MVObjectShape>("стрелка"));
    SetTimeSpan(arrow, 5000, 7000);
    arrow.GetTransform().GetPosition().SetKeyAtTime({1, 0}, 0);
    arrow.GetTransform().GetPosition().SetKeyAtTime({0, 0}, 600);
    EXPECT_EQ(cutAndPaste("b"), "стрелка 5000-7000 подпись 5500-7500 " + before);
    for (const char* name : {"стрелка", "подпись"}) Composition().DeleteObject(*find(name));
    // Who sets the keys of a fade by eye may be some frames early.
    for (const char* name : {"b", "c", "d"}) find(name)->GetTransform().GetOpacity().SetKeyAtTime(0, -100);
    (void)MoveSlide(task, session, SlideOf("c"), SlideOf("b"));
    EXPECT_EQ(times(), changes[0].times);
    session.Undo();
    find("b")->GetTransform().GetPosition().SetKeyAtTime({1, 0}, 3900);
    EXPECT_EQ(cutAndPaste("b"), before) << "also while it moves";
    find("c")->GetTransform().GetAnchor().AddKeyAtTime(-3000);
    EXPECT_EQ(cutAndPaste("c"), before) << "also with keys from before its start";
    // The words for the next photo are still heard, and not behind the music.
    Composition().AppendChild(MVAudioSource("/песня.wav", 1000, 1, 60'000).CreateObject()).duration = 17'000;
    MVObject& words = Composition().AppendChild(MVAudioSource("/слова.wav", 1000, 1, 3000).CreateObject());
    words.origin = 8000;
    Composition().SelectObjects([&](const MVObject& object) { return &object == &words || &object == find("b"); });
    session.commands.Run(session, kCmdCut);
    session.commands.Run(session, kCmdPaste);
    EXPECT_LT(find("слова")->GetStart(), Composition().duration);
}

// Each photo fades out while the next one fades in. The second one lasts for 2 s, with these fades for 3 s.
class FadingShow : public SlidesTest {
protected:
    FadingShow() {
        Composition().RemoveChildren();
        session.showsStoryboard = true;
        constexpr int64_t kStarts[] = {0, 4000, 6000, 10'000};
        for (int i = 0; i < 3; ++i) {
            MVObject& photo = Composition().InsertChild(0, MVImageSource("/a.png", kPhoto).CreateObject());
            photo.SetName(std::string(1, static_cast<char>('a' + i)));
            SetTimeSpan(photo, kStarts[i], kStarts[i + 1] + (i < 2 ? 1000 : 0));
            photo.GetTransform().GetPosition().AddKeyAtTime(0);
            MVNumberParameter& opacity = photo.GetTransform().GetOpacity();
            const auto end = static_cast<double>(photo.duration);
            if (i > 0) opacity.SetKeyAtTime(0, 0), opacity.SetKeyAtTime(1, 1000);
            if (i < 2) opacity.SetKeyAtTime(1, end - 1000), opacity.SetKeyAtTime(0, end);
        }
        Composition().duration = 10'000;
    }
};

TEST_F(SlideShow, WhatLiesOnAPhotoStaysWhileAnotherOneFadesInOverIt) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    for (const int start : {0, 5000, 10'000}) {
        MVObject& photo = Composition().InsertChild(0, photo_.CreateObject());
        SetTimeSpan(photo, start, start + (start == 5000 ? 6000 : 5000));
        photo.GetTransform().GetPosition().AddKeyAtTime(0);
        if (start < 10'000) continue;
        photo.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
        photo.GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    }
    Composition().duration = 15'000;
    MVObject& drawing = Composition().InsertChild(0, std::make_unique<MVObjectShape>("путь"));
    drawing.duration = 5000;
    EXPECT_EQ(MoveSlide(task, session, 1, 3), LResult::Done);
    EXPECT_EQ(GetTimeSpan(drawing), (MVTimeSpan{0, 6000}));
    EXPECT_EQ(MoveSlide(task, session, 3, 1), LResult::Done);
    EXPECT_EQ(GetTimeSpan(drawing), (MVTimeSpan{0, 5000}));
}

TEST_F(FadingShow, KeepsItsFadesTogether) {
    const auto getOpacity = [&](const char* name, int64_t time) {
        return find(name)->GetTransform().GetOpacity().GetValueAtTime(find(name)->GetLocalTime(time));
    };
    // A photo returns to a caption that is there mostly during the fade.
    session.commands.Add(ListEditCommands());
    SetTimeSpan(Composition().InsertChild(0, std::make_unique<MVObjectShape>("подпись")), 4100, 5100);
    const std::string withCaption = times();
    Composition().SelectObject(*find("b"));
    session.SetCurrentTime(5900);
    session.commands.Run(session, kCmdCut);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(times(), withCaption);
    Composition().DeleteObject(*find("подпись"));

    // Only the part in which it is seen alone gets longer.
    SetObjectDuration(session, find("b")->Serial(), 5000);
    EXPECT_EQ(times(), "c 8000-12000 b 4000-9000 a 0-5000 ");
    EXPECT_EQ(getOpacity("b", 5000), 1);

    EXPECT_EQ(SetSlideLength(task, session, SlideOf("c"), 3000), LResult::Done);
    for (const int64_t time : {8000, 9500, 11'000}) {
        EXPECT_NEAR(getOpacity("b", time) + getOpacity("c", time), 1, 1e-6) << time;
    }

    SetObjectDuration(session, find("b")->Serial(), 2000);
    EXPECT_EQ(find("c")->GetStart(), 5000) << "not at once, though the fade lasts longer";

    // The photo before it ends earlier than a short one.
    SetObjectDuration(session, find("c")->Serial(), 1000);
    const std::string before = times();
    for (int i = 0; i < 2; ++i) EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    EXPECT_EQ(times(), before);
}

TEST_F(FadingShow, FadesLongerThanTheFirstPoseOfAFigure) {
    MVObject& figure = Composition().InsertChild(0, std::make_unique<MVObjectShape>("фигура"));
    SetTimeSpan(figure, 4000, 6000);
    for (const double time : {0, 600, 1300}) {
        figure.GetTransform().GetPosition().AddKeyAtTime(time);
        figure.GetTransform().GetScale().AddKeyAtTime(time);
        figure.GetTransform().GetRotation().AddKeyAtTime(time);
    }
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("a"), 5000), LResult::Done);
    EXPECT_EQ(find("a")->GetEnd(), 6000);
}

TEST_F(FadingShow, ANestedCompositionReturnsLikeAPhoto) {
    session.commands.Add(ListEditCommands());
    auto& compositions = session.GetProject().compositions;
    auto& inner = *compositions.emplace_back(std::make_unique<MVSourceComposition>("", LAspectRatio(), 3000, 30));
    MVObject& photo = *find("b");
    MVObject& nested = Composition().InsertChild(1, std::make_unique<MVObjectComposition>(&inner));
    SetTimeSpan(nested, photo.GetStart(), photo.GetEnd());
    nested.GetTransform().GetPosition().AddKeyAtTime(0);
    for (const auto& key : photo.GetTransform().GetOpacity().Keys())
        nested.GetTransform().GetOpacity().SetKeyAtTime(key.value, key.time);
    Composition().DeleteObject(photo);
    nested.SetName("b");
    SetTimeSpan(Composition().InsertChild(0, std::make_unique<MVObjectShape>("подпись")), 1000, 3000);
    const std::string before = times();
    for (const char* name : {"b", "a"}) {
        session.SetCurrentTime(find(name)->GetStart() + 500);
        Composition().SelectObject(*find(name));
        session.commands.Run(session, kCmdCut);
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(times(), before) << name;
    }
}

TEST_F(SlideShow, ATitleStaysWholeIfAPhotoFadesOutInFrontOfIt) {
    Composition().DeleteObject(*find("d"));
    MVObject& title = *find("подпись");
    SetTimeSpan(title, 12'000, 16'000);
    title.GetTransform().GetPosition().AddKeyAtTime(0);
    MVObject& photo = *find("c");
    photo.duration = 5000;
    photo.GetTransform().GetOpacity().SetKeyAtTime(1, 4000);
    Composition().InsertChild(0, MVImageSource("/logo.png", kPhoto).CreateObject()).duration = 16'000;
    for (const int end : {5001, 4900}) {  // set by eye
        find("c")->GetTransform().GetOpacity().SetKeyAtTime(0, end);
        EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
        EXPECT_THAT(times(), testing::HasSubstr("подпись 12000-16000 a 0-4000 b 8000-12000 c 4000-9000 "));
        session.Undo();
    }
}

// Their keys, and so their slides, still begin where they did.
TEST_F(SlideShow, PhotosWithDraggedEndsStayWhole) {
    for (const auto& [start, end] :
         std::vector<std::pair<int64_t, int64_t>>{{7500, 12'000}, {8500, 11'000}, {8000, 12'700}}) {
        MVObject& photo = *find("c");
        photo.inPoint = start - photo.origin;
        photo.duration = end - start;
        EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("a")), LResult::Done);
        EXPECT_EQ(find("c")->GetStart(), start + 4000);
        EXPECT_EQ(find("c")->GetEnd(), std::min<int64_t>(end + 4000, 16'000));
        EXPECT_EQ(Composition().GetChildren().size(), 8U);
        session.Undo();
    }
}

TEST_F(SlideShow, PhotosFillTheirSlidesWhenTheseGetAnotherLength) {
    SetTimeSpan(*find("c"), 8000, 11'000);
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("c"), 5000), LResult::Done);
    EXPECT_EQ(find("c")->duration, 5000);
    session.Undo();
    session.showsStoryboard = true;
    SetObjectDuration(session, find("c")->Serial(), 3500);
    EXPECT_EQ(find("c")->duration, 3500);
    EXPECT_EQ(find("d")->GetStart(), 11'500);
}

// For example, a video in slow motion
TEST_F(SlideShow, APhotoKeepsItsSlideThoughTheOneBeforeItLastsLonger) {
    find("c")->duration = 8000;
    Composition().InsertChild(0, Composition().TakeChild(*find("d")));
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("c")), LResult::Done);
    EXPECT_FALSE(find("c"));
    EXPECT_TRUE(find("d"));
}

// Of the inserts, one follows the other at once, and one lies over the cut between the videos.
TEST_F(SlideShow, AFilmStaysWholeBehindItsInserts) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    const auto add = [&](const char* name, int64_t start, int64_t end) {
        MVVideoSource video("/a.mp4", LMediaVideoFormat(kPhoto), 60'000);
        SetTimeSpan(Composition().InsertChild(0, video.CreateObject()), start, end);
        Object(0).SetName(name);
        Object(0).GetTransform().GetPosition().AddKeyAtTime(0);
    };
    add("a", 0, 12'000);
    add("b", 12'000, 16'000);
    add("c", 1000, 5000);
    add("d", 5000, 6000);
    EXPECT_EQ(SetSlideLength(task, session, 1, 5000), LResult::Done);
    EXPECT_EQ(find("a")->GetEnd(), 13'000);
    session.Undo();
    add("e", 10'000, 14'000);
    DeleteObjects(session, {find("e")->Serial()}, "");
    EXPECT_EQ(times(), "d 5000-6000 c 1000-5000 b 12000-16000 a 0-12000 ");
}

TEST_F(SlideShow, AnEmptiedHeadingGoesFromAllSlides) {
    session.showsStoryboard = true;
    const std::string before = times();
    auto& heading = Composition().AppendChild(std::make_unique<MVObjectText>());
    heading.duration = Composition().duration;
    heading.GetText().constant = MVString();
    heading.GetTransform().GetPosition().AddKeyAtTime(0);
    session.SetCurrentTime(5000);
    Composition().SelectObject(heading, MVSelectionMode::Text);
    EndEditMode(session);
    EXPECT_EQ(times(), before);
}

TEST_F(SlideShow, InsertsInAVideoHaveNoSlidesOfTheirOwn) {
    session.showsStoryboard = true;
    for (const char* name : {"подпись", "b", "c", "d", "слова"}) Composition().DeleteObject(*find(name));
    find("a")->duration = 16'000;
    const std::vector<int64_t> inserts{10'000, 5000};
    for (const int64_t start : inserts) {
        MVObject& insert = Composition().InsertChild(0, photo_.CreateObject());
        insert.SetName("вставка");
        SetTimeSpan(insert, start, start + 3000);
        for (const double time : {0, 3000}) insert.GetTransform().GetScale().SetKeyAtTime({1 + time, 1}, time);
    }
    for (size_t i = 0; i < inserts.size(); ++i) DeleteObjects(session, {Object(0).Serial()}, "");
    EXPECT_EQ(times(), "титул 0-16000 a 0-16000 песня 0-16000 ");
}

TEST_F(SlideShow, APhotoThatZoomsUntilItsLastFrameStaysWhole) {
    Composition().format.frameRate = 30;
    MVPointParameter& zoom = find("c")->GetTransform().GetScale();
    zoom.SetKeyAtTime({1, 1}, 0);
    zoom.SetKeyAtTime({2, 2}, 3967);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("a")), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("a 4000-8000 b 8000-12000 c 0-4000 d 12000-16000 "));
    EXPECT_THAT(zoom.CopyKeyTimes(), ElementsAre(0, 3967));
}

// The photo fades in for a second.
TEST_F(SlideShow, AShortPhotoKeepsItsFadeIfItWasLongForAWhile) {
    session.showsStoryboard = true;
    for (const int64_t duration : {2000, 6000, 2000}) SetObjectDuration(session, find("b")->Serial(), duration);
    EXPECT_THAT(opacity().CopyKeyTimes(), ElementsAre(0, 1000));
}

TEST_F(SlideShow, APhotoThatWasCutTakesNothingOfTheOneBeforeIt) {
    MVObject& photo = *find("c");
    photo.GetTransform().GetPosition().SetKeyAtTime({1, 0}, 3500);
    photo.inPoint = 2000;
    photo.origin = 6000;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("b 8000-12000 c 4000-8000 "));
}

// Only the title makes slides, and it is there on all of them.
TEST_F(SlideShow, AnOpeningIsCopiedWithoutTheSlidesOfPhotosThatFollowIt) {
    Composition().RemoveChildren();
    Add<MVObjectText>("Анна и Иван", 0, 16'000);
    for (int i = 0; i < 3; ++i) added_.push_back(photo_.CreateObject());
    PlaceOnSlides(session.GetProject(), Composition(), added_);
    for (auto& photo : added_) Composition().AppendChild(std::move(photo));
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 16'000, 32'000, 37'000, 42'000));
}

TEST_F(SlideShow, TheLastTitleOfAFilmStaysBeforeNewPhotos) {
    Composition().DeleteObject(*find("d"));
    opacity().DropKeys(0);
    for (const char* name : {"a", "b", "c"}) find(name)->GetTransform().GetPosition().DropKeys(0);
    MVObject& title = *find("подпись");
    SetTimeSpan(title, 12'000, 16'000);
    for (const double time : {0, 500, 3500}) title.GetTransform().GetOpacity().AddKeyAtTime(time);
    PlaceNewPhoto();
    EXPECT_EQ(Composition().duration, 21'000);
    EXPECT_EQ(find("подпись")->GetEnd(), 16'000);
}

// All slides share one text, which says something else on each.
TEST_F(SlideShow, APhotoTakesNoneOfTheTextsBehindIt) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const bool hasWords : {false, true}) {
        Composition().RemoveChildren();
        Composition().duration = 5000;
        Add<MVObjectText>("Вопрос", 0, 5000);
        for (int i = 0; i < 4; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
        MVObject& photo = Composition().InsertChild(0, photo_.CreateObject());
        SetTimeSpan(photo, 1000, 2000);
        photo.GetTransform().GetPosition().AddKeyAtTime(0);
        if (hasWords) Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 1000).CreateObject()).origin = 1000;
        Composition().SelectObject(photo);
        session.commands.Run(session, kCmdCut);
        EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000));
        session.SetCurrentTime(3000);
        session.commands.Run(session, kCmdPaste);
        EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000, 4000));
        EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
        EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000));
    }
}

// They can't be seen on the slide that the text leaves, and users delete that.
TEST_F(SlideShow, WordsFollowATextThatWasAloneOnItsSlide) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const bool hasPhoto : {true, false}) {
        Composition().RemoveChildren();
        Composition().duration = 16'000;
        for (const auto& [name, start] : {std::pair("x", 0), {"y", 4000}, {"z", 8000}}) {
            Add<MVObjectText>(name, start, start + 4000);
            find(name)->GetTransform().GetAnchor().AddKeyAtTime(0);
        }
        Composition().AppendChild(MVAudioSource("/слова.wav", 1000, 1, 3000).CreateObject()).origin = 4000;
        if (hasPhoto) {
            MVObject& photo = Composition().AppendChild(photo_.CreateObject());
            photo.origin = 12'000;
            photo.duration = 4000;
            photo.GetTransform().GetPosition().AddKeyAtTime(0);
        }
        Composition().SelectObject(*find("y"));
        session.commands.Run(session, kCmdCut);
        session.SetCurrentTime(8000);
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(times(), hasPhoto ? "y 4000-8000 слова 4000-7000 x 0-4000 z 4000-8000 d 8000-12000 "
                                    : "y 8000-16000 слова 8000-11000 x 0-4000 z 8000-12000 ");
    }
}

// The words of the first one are also heard on the next slide, and the second one has no keys.
TEST_F(SlideShow, TitlesWithoutAPhotoArePastedElsewhereAfterAnotherEdit) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const char* name : {"b", "c", "титул", "подпись", "песня", "слова"}) Composition().DeleteObject(*find(name));
    Composition().duration = 20'000;
    Add<MVObjectText>("Начало", 4000, 12'000);
    Add<MVObjectText>("Конец", 16'000, 20'000);
    Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 9000).CreateObject()).origin = 4000;
    for (const char* name : {"Начало", "Конец"}) {
        Composition().SelectObject(*find(name));
        session.commands.Run(session, kCmdCut);
        MVEdit(session, "").ChangeComposition();
        session.SetCurrentTime(find("d")->GetStart());
        session.commands.Run(session, kCmdPaste);
    }
    EXPECT_EQ(times(), "Начало 8000-12000 w 8000-12000 Конец 4000-8000 a 0-4000 d 8000-12000 ");
}

TEST_F(SlideShow, ASlideWithAMovedFigureStaysWithoutItsCaption) {
    session.showsStoryboard = true;
    TellTale(4);
    Add<MVObjectText>("Привет", 2000, 3000);
    DeleteObjects(session, {find("Привет")->Serial()}, "");
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000, 4000));

    session.commands.Add(ListEditCommands());
    Add<MVObjectText>("Привет", 2000, 3000);
    Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 1000).CreateObject()).origin = 2000;
    Composition().SelectObject(*find("Привет"));
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("Привет")->GetStart(), 0);
    EXPECT_EQ(find("w")->GetStart(), 2000) << "the figure speaks";
}

// Also if a sketch was drawn there, or a text was typed and deleted before.
TEST_F(SlideShow, ADrawnSlideStaysWithoutWhatWasAddedLater) {
    session.showsStoryboard = true;
    TellTale(3, 0);
    for (const bool isSketch : {false, false, true}) {
        session.SetCurrentTime(1000);
        MVObject* added = nullptr;
        {
            MVEdit edit(session, "");
            added = &AddObject(session, edit, isSketch ? photo_.CreateObject() : std::make_unique<MVObjectText>("Ой"));
            added->isSketch = isSketch;
        }
        DeleteObjects(session, {added->Serial()}, "");
        EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000)) << isSketch;
    }
}

TEST_F(SlideShow, CopiesGetASketchOfTheirOwn) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 5000;
    Composition().AppendChild(photo_.CreateObject()).isSketch = true;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(Composition().GetChildren().size(), 3U);
    DeleteObjects(session, {Object(1).Serial()}, "");
    EXPECT_EQ(Composition().GetChildren().size(), 2U);
    EXPECT_EQ(Composition().duration, 2000);

    Composition().RemoveChildren();
    Composition().duration = 5000;
    Add<MVObjectText>("Дом", 0, 5000);  // over it
    Composition().AppendChild(photo_.CreateObject()).isSketch = true;
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(Composition().GetChildren().size(), 4U);
}

TEST_F(SlideShow, ASketchIsNoPhoto) {
    session.showsStoryboard = true;
    for (const char* name : {"a", "b", "c"}) find(name)->duration = 5000;  // they fade into each other
    const std::string before = times();
    session.SetCurrentTime(5000);
    MVSerial sketch = 0;
    {
        MVEdit edit(session, "");
        MVObject& added = AddObject(session, edit, photo_.CreateObject());
        added.isSketch = true;
        sketch = added.Serial();
    }
    DeleteObjects(session, {sketch}, "");
    EXPECT_EQ(times(), before);
}

TEST_F(SlideShow, ASketchIsPastedLikeACaption) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    const MVPointParameter& place = TellTale(3);
    session.SetCurrentTime(0);
    {
        MVEdit edit(session, "");
        AddObject(session, edit, photo_.CreateObject()).isSketch = true;
    }
    session.commands.Run(session, kCmdCut);
    MVEdit(session, "").ChangeComposition();  // so that it is pasted, and not only returned
    session.SetCurrentTime(1000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(session.GetSelectedObjects().at(0)->GetStart(), 1000);
    EXPECT_EQ(place.GetValueAtTime(0), MVPoint(0, 0)) << "the scene that it has left stays";
}

TEST_F(SlideShow, APhotoReturnsToACaptionWithKeys) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    SetTimeSpan(*find("подпись"), 4000, 8000);
    MVTransform& caption = find("подпись")->GetTransform();
    caption.GetPosition().AddKeyAtTime(0);
    caption.GetScale().AddKeyAtTime(0);
    caption.GetRotation().AddKeyAtTime(0);
    const std::vector<double> before = starts();
    Composition().SelectObject(*find("b"));
    session.SetCurrentTime(5000);
    session.commands.Run(session, kCmdCut);
    MVEdit(session, "").ChangeComposition();
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(starts(), before);
}

TEST_F(SlideShow, APhotoThatZoomsInFromSmallHasASlide) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    MVPointParameter& scale = find("c")->GetTransform().GetScale();
    const MVPoint full = scale.constant;
    scale.SetKeyAtTime(full * 0.2, 0);
    scale.SetKeyAtTime(full, 1000);
    Composition().SelectObject(*find("c"));
    session.SetCurrentTime(9000);
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("c")->GetEnd(), find("a")->GetStart());
}

TEST_F(SlideShow, OnlyThePhotoOfASlideSetsItsLength) {
    session.showsStoryboard = true;
    AddTwoPoses(*find("подпись"), 8000);  // on which "c" fills two slides
    MVObject& sketch = Composition().InsertChild(0, photo_.CreateObject());
    sketch.isSketch = true;
    sketch.SetName("рисунок");
    SetTimeSpan(sketch, 12'000, 16'000);
    const std::string before = times();
    SetObjectDuration(session, sketch.Serial(), 1500);
    EXPECT_EQ(find("d")->duration, 4000);
    for (const int64_t length : {7000, 2000}) {
        session.Undo();
        ASSERT_EQ(times(), before);
        SetObjectDuration(session, find("c")->Serial(), length);
        EXPECT_EQ(find("c")->duration, length);
        EXPECT_EQ(find("d")->GetStart(), 8000 + length);
    }

    for (const char* name : {"a", "b", "c"}) Composition().DeleteObject(*find(name));  // the only photo
    SetObjectDuration(session, find("рисунок")->Serial(), 1500);
    EXPECT_EQ(find("d")->duration, 4000);
}

TEST_F(SlideShow, AParentKeepsNoSlide) {
    session.showsStoryboard = true;
    Add<MVObjectNull>("Родитель", 0, 4000);
    DeleteObjects(session, {find("a")->Serial()}, "");
    EXPECT_EQ(find("b")->GetStart(), 0);
    EXPECT_TRUE(find("Родитель"));
}

TEST_F(SlideShow, ALogoBeyondTheEndIsNoPhoto) {
    MVObject& logo = Composition().InsertChild(0, photo_.CreateObject());
    logo.SetName("логотип");
    SetTimeSpan(logo, 13'000, 17'000);
    logo.GetTransform().GetScale().constant = {0.1, 0.1};
    SetShowDuration(session.GetProject(), Composition(), 20'000);
    EXPECT_EQ(find("d")->GetEnd(), 20'000);
}

TEST_F(SlideShow, ACaptionEndsWithAnotherPhotoThatIsPastedBehindIt) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    SetTimeSpan(*find("подпись"), 4000, 8000);
    DeleteObjects(session, {find("b")->Serial(), find("слова")->Serial()}, "");
    SetObjectDuration(session, find("c")->Serial(), 2000);
    Select("c, d");
    session.commands.Run(session, kCmdCut);
    MVEdit(session, "").ChangeComposition();
    session.SetCurrentTime(5000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(GetTimeSpan(*find("подпись")), GetTimeSpan(*find("c")));
}

TEST_F(SlideShow, AtTheEndObjectsArePastedOntoTheLastSlide) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().SelectObject(*find("подпись"));
    session.commands.Run(session, kCmdCopy);
    session.SetCurrentTime(Composition().duration);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(session.GetSelectedObjects().at(0)->GetStart(), 12'500);
}

TEST_F(SlideShow, WordsThatComeAlongWithTheirTextAreNotSelected) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    DeleteObjects(session, {find("c")->Serial()}, "");
    Add<MVObjectText>("Глава", 8000, 12'000);
    Composition().SelectObject(*find("Глава"));
    session.SetCurrentTime(9000);
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("слова")->GetStart(), 0);
    EXPECT_THAT(session.GetSelectedObjects(), ElementsAre(find("Глава")));
}

TEST_F(SlideShow, PhotosBehindATaleKeepToTheirSlides) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const bool hasSketch : {false, true}) {
        TellTale(4, 0);
        EXPECT_EQ(find("лиса")->GetEnd(), 4000) << "not behind the photo, where it would look out";
        MVSerial sketch = 0, words = 0;
        if (hasSketch) {
            session.SetCurrentTime(2000);
            MVEdit edit(session, "");
            MVObject& added = AddObject(session, edit, photo_.CreateObject());
            added.isSketch = true;
            added.SetName("рисунок");
            sketch = added.Serial();
        }
        MVObject& recording = Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 900).CreateObject());
        recording.origin = 1000;
        words = recording.Serial();
        ASSERT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000, 4000));

        DeleteObjects(session, {words}, "");
        EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000, 4000)) << "the fox is still there";
        Composition().SelectObject(*find("d"));
        session.SetCurrentTime(4000);
        session.commands.Run(session, kCmdCut);
        EXPECT_EQ(Composition().duration, 4000);
        session.SetCurrentTime(3000);
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(find("d")->GetStart(), 3000);
        if (hasSketch) DeleteObjects(session, {sketch}, "");
        std::vector<MVSerial> foxes;
        for (const MVObject& each : Composition().Objects()) {
            if (!IsPicture(each)) foxes.push_back(each.Serial());
        }
        DeleteObjects(session, foxes, "");
        EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000, 8000));
    }
}

TEST_F(SlideShow, APuppetMovesWithItsSlide) {
    Add<MVObjectNull>("Родитель", 4000, 8000);
    MVPointParameter& way = find("Родитель")->GetTransform().GetPosition();
    way.SetKeyAtTime({0, 0}, 0);
    way.SetKeyAtTime({1, 0}, 2000);
    find("подпись")->GetTransform().LinkParent(&find("Родитель")->GetTransform());
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    ASSERT_EQ(find("b")->GetStart(), 0);
    const MVObject& parent = *find("Родитель");
    EXPECT_EQ(way.GetValueAtTime(static_cast<double>(3999 - parent.origin)), MVPoint(1, 0));
}

TEST_F(SlideShow, ADrawingIsDeletedAndCopiedOnTheCurrentSlideAlone) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    const auto count = [&] {
        std::string seen;
        for (const int64_t time : {0, 1000, 2000, 3000})
            seen += std::to_string(Composition().GetVisibleObjectsAt(time).size());
        return seen;
    };
    const struct {
        int command;
        const char *after, *pasted;
    } cases[] = {{kCmdDelete, "1011", nullptr}, {kCmdCut, "1011", "1012"}, {kCmdCopy, "1111", "1112"}};
    for (const auto& [command, after, pasted] : cases) {
        TellTale(4);
        DeleteObjects(session, {find("d")->Serial()}, "");
        Composition().SelectObject(*find("лиса"));
        session.SetCurrentTime(1000);
        session.commands.Run(session, command);
        EXPECT_EQ(count(), after);
        EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000));
        if (!pasted) continue;
        session.SetCurrentTime(3000);
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(count(), pasted);
    }
}

TEST_F(SlideShow, AnEmptySlideStaysBesideWhatIsMoved) {
    session.showsStoryboard = true;
    TellTale(2);
    DeleteObjects(session, {find("d")->Serial()}, "");
    session.SetCurrentTime(0);
    DeleteObjects(session, {find("лиса")->Serial()}, "");
    ASSERT_THAT(starts(), ElementsAre(0, 1000));
    PlaceNewPhoto();  // behind the fox, which marks the empty slide
    Composition().InsertChild(0, std::move(added_[0]));
    EXPECT_EQ(DuplicateSlide(task, session, 1), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000));
    EXPECT_EQ(SetSlideLength(task, session, 1, 3000), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 4000, 5000));
}

TEST_F(SlideShow, ADrawnSlideStaysWithoutItsBackground) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 5000;
    Composition().AppendChild(photo_.CreateObject());
    Add<MVObjectShape>("лиса", 0, 5000);
    find("лиса")->GetTransform().GetScale().AddKeyAtTime(0);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (int i = 0; i < 4; ++i) find("лиса")->GetTransform().GetPosition().SetKeyAtTime({0.1 * i, 0}, 5000 * i);
    const std::vector<double> before = starts();
    ASSERT_EQ(before.size(), 4U);
    const auto deleteBackground = [&](size_t slide) {
        session.SetCurrentTime(static_cast<int64_t>(before[slide]));
        DeleteObjects(session, {Composition().GetVisibleObjectsAt(Composition().currentTime).front()->Serial()}, "");
    };
    for (const size_t slide : {1, 2}) {
        deleteBackground(slide);
        EXPECT_EQ(starts(), before);
    }
    for (int i = 0; i < 2; ++i) session.Undo();
    PlaceNewPhoto();  // then the background is a photo of several slides
    Composition().InsertChild(0, std::move(added_[0]));
    deleteBackground(1);
    EXPECT_EQ(Composition().GetVisibleObjectsAt(0).size(), 2U);
}

TEST_F(SlideShow, WhatBeganLateIsStillThereWithAShorterClip) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    SetTimeSpan(*find("подпись"), 7000, 8000);
    DeleteObjects(session, {find("b")->Serial()}, "");
    MVVideoSource video("/a.mp4", LMediaVideoFormat(kPhoto), 2000);
    MVObject& clip = Composition().AppendChild(video.CreateObject());
    SetTimeSpan(clip, 16'000, 18'000);
    clip.GetTransform().GetPosition().AddKeyAtTime(0);
    Composition().duration = 18'000;
    Composition().SelectObject(clip);
    session.commands.Run(session, kCmdCopy);
    session.SetCurrentTime(5000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(GetTimeSpan(*find("подпись")), (MVTimeSpan{5000, 6000}));
}

TEST_F(SlideShow, AnOpeningInANewCompositionLastsAsLongAsAPhoto) {
    for (const auto& [duration, length] : {std::pair(30'000, 5000), {20'000, 20'000}}) {
        Composition().RemoveChildren();
        Composition().duration = duration;
        Add<MVObjectText>("Начало", 0, duration);
        PlaceNewPhoto();
        EXPECT_EQ(find("Начало")->GetEnd(), length);
        EXPECT_EQ(added_[0]->GetStart(), length);
    }
    Composition().RemoveChildren();
    Composition().duration = 30'000;
    Add<MVObjectText>("Начало", 0, 30'000);
    Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 12'000).CreateObject());
    PlaceNewPhoto();
    EXPECT_EQ(find("Начало")->GetEnd(), 12'000) << "as long as its words";
    for (const auto& [sound, length] : {std::pair(70'000, 5000), {6000, 6000}}) {
        Composition().RemoveChildren();
        Composition().duration = 30'000;
        Add<MVObjectText>("Начало", 0, 30'000);
        added_[0] = MVAudioSource("/a.wav", 1000, 1, sound).CreateObject();
        PlaceOnSlides(session.GetProject(), Composition(), added_);
        Composition().AppendChild(std::move(added_[0]));
        EXPECT_EQ(Composition().duration, length) << "also with music or words alone";
        PlaceNewPhoto();
        EXPECT_EQ(find("Начало")->GetEnd(), length);
    }
    Composition().RemoveChildren();
    Composition().duration = 30'000;
    Add<MVObjectText>("Отсчет", 0, 30'000);
    for (int i = 0; i < 10; ++i) static_cast<MVObjectText&>(Object(0)).GetText().AddKeyAtTime(1000 * i);
    Composition().AppendChild(MVAudioSource("/song.wav", 1000, 1, 25'000).CreateObject());
    PlaceNewPhoto();
    EXPECT_EQ(find("Отсчет")->GetEnd(), 10'000) << "as long as it changes";
}

TEST_F(SlideShow, AColorIsForTheCurrentSlideAlone) {
    session.showsStoryboard = true;
    TellTale(3);
    session.SetCurrentTime(1000);
    auto& fox = static_cast<MVObjectShape&>(*find("лиса"));
    const MVColor before = fox.GetFillColor().GetValueAtTime(0), green{0, 1, 0};
    {
        MVEdit edit(session, "");
        WriteValue(edit, Composition(), fox, fox.GetFillColor(), green);
    }
    for (const int64_t time : {0, 999, 1000, 1999, 2000}) {
        const auto& seen = static_cast<MVObjectShape&>(*Composition().GetVisibleObjectsAt(time).front());
        const MVColor color = seen.GetFillColor().GetValueAtTime(seen.GetLocalTime(time));
        EXPECT_EQ(color, time >= 1000 && time < 2000 ? green : before) << time;
    }
}

TEST_F(SlideShow, ACaptionStaysWholeWhenItsClipWasTrimmed) {
    SetTimeSpan(*find("подпись"), 12'000, 16'000);
    find("d")->inPoint += 800;  // in the timeline, its start
    find("d")->duration -= 800;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), 0), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("подпись")), (MVTimeSpan{0, 3200}));
    EXPECT_EQ(GetTimeSpan(*find("d")), (MVTimeSpan{0, 3200}));
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("подпись 1")), (MVTimeSpan{3200, 6400}));
}

TEST_F(SlideShow, TheTimeBehindAFadedPhotoIsDeletedAlone) {
    for (const double end : {3900, 4000, 4001}) {  // the last one is rounded
        SetTimeSpan(*find("d"), 12'000, 16'000);
        Composition().duration = 20'000;
        MVNumberParameter& fade = find("d")->GetTransform().GetOpacity();
        fade.RemoveKeys();
        fade.SetKeyAtTime(1, 2000);
        fade.SetKeyAtTime(0, end);
        ASSERT_EQ(starts().back(), std::min(12'000 + end, 16'000.0));
        SetShowDuration(session.GetProject(), Composition(), 16'000);
        EXPECT_EQ(find("d")->GetEnd(), 16'000);
        EXPECT_EQ(fade.Keys()[0].time, 2000);
        Composition().duration = 20'000;
        EXPECT_EQ(SetSlideLength(task, session, starts().size() - 1, 1000), LResult::Done);
        EXPECT_NEAR(find("титул")->GetEnd(), 16'000, 100) << "it still ends with the photo";
        EXPECT_EQ(DeleteSlide(task, session, starts().size() - 1), LResult::Done);
        EXPECT_EQ(find("d")->GetStart(), 12'000);
        EXPECT_EQ(Composition().duration, std::min(12'000 + end, 16'000.0));
        EXPECT_GE(find("титул")->GetEnd(), Composition().duration);
        SetTimeSpan(*find("титул"), 0, 16'000);
        EXPECT_EQ(fade.Keys().size(), 2U);
    }
}

TEST_F(SlideShow, ShortDrawingsInALongCompositionAreOneSlide) {
    Composition().RemoveChildren();
    Composition().duration = 30'000;
    Add<MVObjectShape>("стена", 0, 4000);  // pasted from a slide
    Add<MVObjectShape>("дверь", 0, 4000);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(times(), "стена 0-2000 дверь 0-2000 ");
    EXPECT_EQ(Composition().duration, 2000);
}

TEST_F(SlideShow, EffectsMasksAndBlendingAreForTheCurrentSlideAlone) {
    session.showsStoryboard = true;
    session.commands.Add(ListObjectCommands());
    const LConnection taken = session.requests.Take<editor::ShowPartValues>([](const auto&) {});
    TellTale(3);
    session.SetCurrentTime(1000);
    Composition().SelectObject(*find("лиса"));
    for (const int command : {int{kCmdFirstVideoEffect}, int{kCmdNewMask}, kCmdFirstBlending + 1})
        session.commands.Run(session, command);
    for (const int64_t time : {0, 999, 1000, 1999, 2000}) {
        MVObject& seen = *Composition().GetVisibleObjectsAt(time).front();
        const bool isChanged = time >= 1000 && time < 2000;
        EXPECT_EQ(seen.GetEffects().GetChildren().size(), isChanged ? 1 : 0) << time;
        EXPECT_EQ(seen.GetMasks().GetChildren().size(), isChanged ? 1 : 0) << time;
        EXPECT_EQ(seen.blendMode, isChanged ? 1 : 0) << time;
    }
}

TEST_F(SlideShow, WhoChoosesAllMeansAllSlides) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    TellTale(3);
    DeleteObjects(session, {find("d")->Serial()}, "");
    Add<MVObjectShape>("дом", 0, 3000);
    session.SetCurrentTime(1000);
    session.commands.Run(session, kCmdSelectAll);
    session.commands.Run(session, kCmdCopy);
    session.showsStoryboard = false;
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(Object(0).duration, 3000);
    session.showsStoryboard = true;
    session.commands.Run(session, kCmdSelectAll);
    session.commands.Run(session, kCmdDelete);
    EXPECT_TRUE(Composition().GetChildren().empty());

    TellTale(3);
    DeleteObjects(session, {find("d")->Serial()}, "");
    Composition().SelectObject(Object(0));
    session.commands.Run(session, kCmdSelectAll);
    session.commands.Run(session, kCmdDelete);
    EXPECT_TRUE(Composition().GetChildren().empty()) << "also if the only object was selected already";
}

TEST_F(SlideShow, APhotoWithANewLengthUncoversTheNextOne) {
    find("c")->duration = 7000;  // pulled out in the timeline
    Composition().MoveInOrder({find("c")}, Object(0), false);
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("c"), 7000), LResult::Done);
    EXPECT_EQ(find("c")->duration, 7000);
    EXPECT_EQ(find("d")->GetStart(), 15'000);
    session.Undo();
    session.showsStoryboard = true;
    SetObjectDuration(session, find("c")->Serial(), 6000);
    EXPECT_EQ(find("c")->duration, 6000);
    EXPECT_EQ(find("d")->GetStart(), 14'000);
}

TEST_F(SlideShow, ANewCompositionLastsAsLongAsWhatIsPastedIntoIt) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    TellTale(3);
    DeleteObjects(session, {find("d")->Serial()}, "");
    session.commands.Run(session, kCmdSelectAll);
    session.commands.Run(session, kCmdCopy);
    AddComposition(session, MakeComposition(session.GetProject()));
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(Composition().duration, 3000);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000));
}

TEST_F(SlideShow, ADrawingDoesNotGlideToADeletedOne) {
    session.showsStoryboard = true;
    TellTale(4);
    session.SetCurrentTime(2000);
    DeleteObjects(session, {find("лиса")->Serial()}, "");
    const MVObject& before = *Composition().GetVisibleObjectsAt(1000).front();
    const MVPointParameter& place = before.GetTransform().GetPosition();
    EXPECT_EQ(place.GetValueAtTime(before.GetLocalTime(1999)), place.GetValueAtTime(before.GetLocalTime(1000)));
    EXPECT_NE(place.GetValueAtTime(before.GetLocalTime(0)), place.GetValueAtTime(before.GetLocalTime(1000)));

    TellTale(3);
    DeleteObjects(session, {find("d")->Serial()}, "");
    EXPECT_EQ(DeleteSlide(task, session, 2), LResult::Done);
    const MVPointParameter& rest = find("лиса")->GetTransform().GetPosition();
    EXPECT_EQ(rest.GetValueAtTime(1999), rest.GetValueAtTime(1000)) << "its next slide is gone";
}

TEST_F(SlideShow, SlidesBehindTheLastObjectAreEmpty) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().RemoveChildren();
    Composition().duration = 3000;
    Add<MVObjectShape>("лиса", 0, 3000);
    for (int i = 0; i < 4; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(0);
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectText>("Жила-была лиса"));
    }
    for (const int64_t time : {3000, 2000, 1000, 0}) {
        session.SetCurrentTime(time);
        DeleteObjects(session, {Composition().GetVisibleObjectsAt(time).front()->Serial()}, "");
    }
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000));
    for (const int64_t time : {1000, 2000, 3000}) {
        GoToTime(session, time);
        EXPECT_EQ(Composition().currentTime, time);
        EXPECT_THAT(Composition().GetVisibleObjectsAt(time), ElementsAre()) << time;
    }
}

// A photo that is pasted there gets a slide of its own.
TEST_F(SlideShow, ASceneWhoseTextWasMovedIsNoEmptySlide) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    TellTale(4);
    session.SetCurrentTime(1000);
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectText>("Ночь"));
    }
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    Composition().SelectObject(*find("d"));
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(1000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 6000, 7000, 8000));
}

TEST_F(SlideShow, ATextFillsTheSlideOntoWhichItIsPasted) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().RemoveChildren();
    Composition().duration = 5000;
    Add<MVObjectShape>("рамка", 0, 5000);
    for (int i = 0; i < 4; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    Add<MVObjectText>("Привет", 2000, 3000);
    Composition().SelectObject(*find("Привет"));
    session.commands.Run(session, kCmdCopy);
    for (const size_t slide : {0, 3}) {  // at the time at which the text was copied, or behind it
        EXPECT_EQ(SetSlideLength(task, session, slide, 4000), LResult::Done);
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(GetTimeSpan(*Composition().GetSelectedObjects()[0]), ListSlides(Composition())[slide]);
    }
}

TEST_F(SlideShow, ALogoThatWasMadeSmallerIsPastedOntoAPhoto) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    SetObjectDuration(session, find("c")->Serial(), 2000);
    find("d")->GetTransform().GetScale().constant = {0.1, 0.1};
    Composition().SelectObject(*find("d"));
    for (const unsigned command : {kCmdCopy, kCmdCut}) {
        session.SetCurrentTime(10'000);
        session.commands.Run(session, command);
        session.SetCurrentTime(8000);  // which is shown anyway after the cut
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(Composition().GetSelectedObjects()[0]->GetStart(), 8000);
        EXPECT_EQ(Composition().GetSelectedObjects()[0]->GetEnd(), 10'000);
        EXPECT_EQ(find("c")->GetStart(), 8000);
        Composition().SelectObject(*find("d"));
    }
}

TEST_F(SlideShow, TheFirstPhotoIsCopiedWithItsCaptions) {
    Composition().RemoveChildren();
    Composition().duration = 5000;
    PlaceNewPhoto();
    auto& photo = static_cast<MVObject&>(Composition().AppendChild(std::move(added_[0])));
    photo.GetTransform().GetScale().AddKeyAtTime(0);  // as after "add the first slide"
    Add<MVObjectText>("цена", 500, 5000);
    Add<MVObjectShape>("ценник", 0, 5000);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(times(), "d 1 5000-10000 d 0-5000 цена 1 5500-10000 цена 500-5000 ценник 1 5000-10000 ценник 0-5000 ");
}

TEST_F(SlideShow, WordsFollowAPhotoThatIsCutAndPasted) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const auto& [time, times_] :
         {std::pair(0, "a 4000-8000 b 8000-12000 c 0-4000 d 12000-16000 слова 0-4600 "),
          {16'000, "a 0-4000 b 4000-8000 c 12000-16000 d 8000-12000 слова 12000-16600 "}}) {
        Composition().SelectObject(*find("c"));
        session.commands.Run(session, kCmdCut);
        session.SetCurrentTime(time);
        session.commands.Run(session, kCmdPaste);
        EXPECT_THAT(times(), testing::HasSubstr(times_));
        session.Undo();
        session.Undo();
    }
}

TEST_F(SlideShow, WordsFollowAPhotoThatIsPastedAgainAfterUndo) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().SelectObject(*find("c"));
    session.commands.Run(session, kCmdCut);
    for (const auto& [time, times_] :
         {std::pair(4000, "a 0-4000 b 8000-12000 c 4000-8000 d 12000-16000 слова 4000-8600 "),
          {0, "a 4000-8000 b 8000-12000 c 0-4000 d 12000-16000 слова 0-4600 "}}) {
        session.SetCurrentTime(time);
        session.commands.Run(session, kCmdPaste);
        EXPECT_THAT(times(), testing::HasSubstr(times_));
        session.Undo();
    }
    EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
    session.commands.Run(session, kCmdPaste);
    EXPECT_THAT(times(), testing::HasSubstr("c 4000-8000 слова 4000-8600 a 8000-12000 b 0-4000 d 12000-16000 "));
}

TEST_F(SlideShow, APhotoWhosePastingWasUndoneComesToTheCompositionThatIsShown) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    const MVSerial first = Composition().Serial();
    AddComposition(session, MakeComposition(session.GetProject()));
    const MVSerial second = Composition().Serial();
    ChangeActiveComposition(session, first);
    Composition().SelectObject(*find("c"));
    session.commands.Run(session, kCmdCut);
    session.commands.Run(session, kCmdPaste);
    session.Undo();
    ChangeActiveComposition(session, second);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(Composition().Serial(), second);
    EXPECT_FALSE(Composition().GetChildren().empty());
}

TEST_F(SlideShow, WordsFollowTheirPhotoFromASlideThatACaptionKeeps) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const bool isDeleted : {false, true}) {
        find("подпись")->origin = 8500;  // stays on the slide
        Composition().SelectObject(*find("c"));
        session.commands.Run(session, kCmdCut);
        if (isDeleted) EXPECT_EQ(DeleteSlide(task, session, 3), LResult::Done);
        EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
        session.SetCurrentTime(0);
        session.commands.Run(session, kCmdPaste);
        EXPECT_THAT(times(), testing::HasSubstr("c 0-4000 слова 0-4600 a 8000-12000 b 4000-8000 d "));
        EXPECT_EQ(find("d")->GetStart(), isDeleted ? 12'000 : 16'000);
        while (!find("c") || find("c")->GetStart() != 8000) session.Undo();
    }
}

TEST_F(SlideShow, NewWordsKeepASlideWithoutAPhoto) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    find("подпись")->origin = 4000;
    const auto remove = [&](const char* name) {
        Composition().SelectObject(*find(name));
        session.commands.Run(session, kCmdDelete);
    };
    remove("b");
    Composition().AppendChild(MVAudioSource("/голос.wav", 1000, 1, 2000).CreateObject()).origin = 4000;
    remove("подпись");
    EXPECT_THAT(starts(), ElementsAre(0, 4000, 8000, 12'000));
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    EXPECT_EQ(times(), "титул 0-12000 a 0-4000 c 4000-8000 d 8000-12000 слова 4000-8600 песня 0-12000 ");
}

// Users add one sound, like applause, to several photos.
TEST_F(SlideShow, ASoundReturnsWithItsPhotoThoughAnotherOneHasTheSameSound) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().InsertChild(0, MVAudioSource("/слова.wav", 1000, 1, 4600).CreateObject());
    for (const bool isDeleted : {false, true}) {
        Composition().SelectObject(*find("c"));
        session.commands.Run(session, kCmdCut);
        if (isDeleted) EXPECT_EQ(DeleteSlide(task, session, 3), LResult::Done);
        session.SetCurrentTime(4000);
        session.commands.Run(session, kCmdPaste);
        EXPECT_THAT(times(), testing::StartsWith("слова 0-4600 "));
        EXPECT_THAT(times(), testing::HasSubstr("c 4000-8000 "));
        EXPECT_THAT(times(), testing::HasSubstr("слова 4000-8600 "));
        session.Undo();
        session.showsStoryboard = false;
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(std::ranges::count(Composition().ListObjects(), "слова", &MVObject::GetName), 2);
        session.showsStoryboard = true;
        session.Undo();
        while (!find("c")) session.Undo();
    }
}

TEST_F(SlideShow, WordsOfTheOnlyPhotoAreNotDoubled) {
    session.commands.Add(ListEditCommands());
    for (const char* name : {"a", "b", "d"}) Composition().DeleteObject(*find(name));
    for (const bool showsStoryboard : {false, true}) {
        session.showsStoryboard = true;
        Composition().SelectObject(*find("c"));
        session.commands.Run(session, kCmdCut);
        session.showsStoryboard = showsStoryboard;
        ++Composition().currentTime;
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(std::ranges::count(Composition().ListObjects(), "слова", &MVObject::GetName), 1);
    }
}

TEST_F(SlideShow, TitleSlidesWithoutAPhotoAreCopiedWithTheShow) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    const auto copyAll = [&] {
        Composition().SelectObjects([](const MVObject&) { return true; });
        session.commands.Run(session, kCmdCopy);
        Composition().RemoveChildren();
        session.commands.Run(session, kCmdPaste);
    };
    DeleteObjects(session, {find("b")->Serial()}, "");
    copyAll();
    EXPECT_THAT(times(), testing::HasSubstr("подпись 4500-7500 a 0-4000 c 8000-12000 d 12000-16000 "));
    DeleteObjects(session, {find("a")->Serial()}, "");
    EXPECT_THAT(times(), testing::HasSubstr("подпись 500-3500 c 4000-8000 d 8000-12000 "));
    copyAll();
    EXPECT_THAT(times(), testing::HasSubstr("подпись 500-3500 c 4000-8000 d 8000-12000 "));
    find("подпись")->GetTransform().GetAnchor().DropKeys(0);  // as before the first slide of a film
    copyAll();
    EXPECT_THAT(times(), testing::HasSubstr("подпись 0-3000 c 3500-7500 d 7500-11500 "));
}

// Before the first photo, there is an opening, perhaps with a title.
TEST_F(SlideShow, ATitleOverAllPhotosHasNoGapAtAPastedOne) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (MVObject& object : Composition().Objects()) object.origin += 5000;
    Composition().duration += 5000;
    for (const bool hasTitle : {false, true}) {
        if (hasTitle) Add<MVObjectText>("Начало", 0, 5000);
        Composition().SelectObject(*find("b"));
        session.commands.Run(session, kCmdCopy);
        session.SetCurrentTime(find("d")->GetStart());
        session.commands.Run(session, kCmdPaste);
        EXPECT_THAT(times(), testing::HasSubstr("титул 5000-25000 ")) << hasTitle;
        session.Undo();
    }
    PlaceNewPhoto();
    EXPECT_THAT(times(), testing::HasSubstr("титул 5000-26000 "));
}

TEST_F(SlideShow, ATitleThatFollowsAPhotoIsCutAndPastedWithIt) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().DeleteObject(*find("b"));
    SetTimeSpan(*find("подпись"), 4000, 8000);
    Select("a, подпись");
    session.commands.Run(session, kCmdCut);
    EXPECT_THAT(times(), testing::HasSubstr("c 0-4000 d 4000-8000 "));
    session.commands.Run(session, kCmdPaste);
    EXPECT_THAT(times(), testing::HasSubstr("подпись 4000-8000 a 0-4000 c 8000-12000 d 12000-16000 "));
}

TEST_F(SlideShow, WhatIsPastedAtOnceReturnsAsItWas) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    const std::string before = times();
    for (const std::string cut : {"b", "cd", "a, c, песня", "титул, d"}) {
        session.SetCurrentTime(find(std::string(1, cut.back() == 'd' ? 'd' : cut[0]))->GetStart());
        Select(cut);
        session.commands.Run(session, kCmdCut);
        const std::string between = times();
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(times(), before) << cut;
        session.commands.Run(session, kCmdPaste);
        EXPECT_NE(times(), before) << "once more";
        session.Undo();
        session.Undo();
        EXPECT_EQ(times(), between) << cut;
        session.Undo();
    }
    Composition().SelectObject(*find("b"));
    session.SetCurrentTime(find("b")->GetStart());
    session.commands.Run(session, kCmdCut);
    MVEdit(session, "").ChangeSelection().SelectObject(*find("c"));
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(times(), before) << "after a click on something";
    session.Undo();
    session.Undo();
    MVEdit(session, "").Change(*find("титул")).SetName("титул");
    session.commands.Run(session, kCmdPaste);
    EXPECT_NE(times(), before) << "after a change";
    session.Undo();
    Composition().SelectObject(*find("титул"));
    session.commands.Run(session, kCmdCopy);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("b"), nullptr) << "something else was copied since then";
}

TEST_F(SlideShow, WhatIsOnAllSlidesReturnsBehindThePhotos) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    MVObject& background = Composition().AppendChild(std::make_unique<MVObjectShape>("фон"));
    SetTimeSpan(background, 0, 16'000);
    const std::string before = times();
    Composition().SelectObject(background);
    Composition().selectionDetails |= MVSourceComposition::AllChosen;
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(9000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(times(), before);
    EXPECT_EQ(Composition().currentTime, 9000);
}

// Where it was, the next photo is now.
TEST_F(SlideShow, WhatWasCutReturnsToItsPlaceInTheTimeline) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    const std::string before = times();
    Composition().SelectObject(*find("c"));
    session.commands.Run(session, kCmdCut);
    session.showsStoryboard = false;
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(times(), before);
}

TEST_F(SlideShow, WhatWasCutCanBePastedIntoAnotherComposition) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().SelectObject(*find("a"));
    session.commands.Run(session, kCmdCut);
    AddComposition(session, std::make_unique<MVSourceComposition>("", LAspectRatio{16, 9}, 30'000));
    session.commands.Run(session, kCmdPaste);
    ASSERT_EQ(session.GetComposition()->GetChildren().size(), 1U);
    EXPECT_EQ(session.GetComposition()->ListObjects()[0]->GetName(), "a");
}

// Otherwise a photo would leave its time empty, and cover another one.
TEST_F(SlideShow, PhotosAreCutAndPastedWithTheirSlides) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    const struct {
        const char *photo, *at, *cut, *pasted;
    } moves[] = {
        {"a", "b", "титул 0-12000 подпись 500-3500 b 0-4000 c 4000-8000 d 8000-12000 слова 4000-8600 песня 0-12000 ",
         "титул 0-16000 подпись 4500-7500 a 0-4000 b 4000-8000 c 8000-12000 d 12000-16000 слова 8000-12600 "
         "песня 0-16000 "},
        {"a", "d", "титул 0-12000 подпись 500-3500 b 0-4000 c 4000-8000 d 8000-12000 слова 4000-8600 песня 0-12000 ",
         "титул 0-16000 подпись 500-3500 a 8000-12000 b 0-4000 c 4000-8000 d 12000-16000 слова 4000-8600 "
         "песня 0-16000 "},
        {"c", nullptr,  // its words stay there
         "титул 0-16000 подпись 4500-7500 a 0-4000 b 4000-8000 d 12000-16000 слова 8000-12600 песня 0-16000 ",
         "титул 0-16000 подпись 4500-7500 a 0-4000 b 4000-8000 c 8000-12000 d 12000-16000 слова 8000-12600 "
         "песня 0-16000 "},
        {"d", nullptr,
         "титул 0-12000 подпись 4500-7500 a 0-4000 b 4000-8000 c 8000-12000 слова 8000-12600 песня 0-12000 ",
         "титул 0-16000 подпись 4500-7500 a 0-4000 b 4000-8000 c 8000-12000 d 12000-16000 слова 8000-12600 "
         "песня 0-16000 "},
    };
    for (const auto& [photo, at, cut, pasted] : moves) {
        Composition().currentTime = find(photo)->GetStart();
        Composition().SelectObject(*find(photo));
        session.commands.Run(session, kCmdCut);
        EXPECT_EQ(times(), cut);
        session.SetCurrentTime(at ? find(at)->GetStart() : Composition().currentTime + 1);
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(times(), pasted);
        EXPECT_EQ(Composition().currentTime, find(photo)->GetStart());
        EXPECT_THAT(UndoAll(), ElementsAre("Вставить объекты", "Удалить объекты"));
    }
}

// What was left has become shorter in between.
TEST_F(SlideShow, WhatIsPastedElsewhereShortensNothing) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Add<MVObjectShape>("дата", 0, 8000);
    const struct {
        std::string cut;
        int64_t pastedAt;
        const char* then[3];
    } moves[] = {
        {"b, подпись", 0, {"дата 0-8000", "b 0-4000", "a 4000-8000"}},
        {"a", 9000, {"дата 0-4000", "a 8000-12000", "дата 1 8000-12000"}},
        {"abcd", 5000, {"дата 0-8000", "подпись 4500-7500", "d 12000-16000"}},
        {"b", 6000, {"дата 0-8000", "подпись 4500-7500", "b 4000-8000"}},
        {"b", 9000, {"дата 0-8000", "подпись 4500-7500", "b 4000-8000"}},
    };
    for (const auto& [cut, pastedAt, then] : moves) {
        session.SetCurrentTime(pastedAt + 2000);
        Select(cut);
        session.commands.Run(session, kCmdCut);
        session.SetCurrentTime(pastedAt);
        session.commands.Run(session, kCmdPaste);
        for (const char* each : then) EXPECT_THAT(times(), testing::HasSubstr(each)) << cut;
        EXPECT_THAT(UndoAll(), ElementsAre("Вставить объекты", "Удалить объекты"));
    }
}

TEST_F(SlideShow, ThePlaceOfACutPhotoIsShown) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    const struct {
        const char* photo;
        int64_t time, timeAfterCut;  // the next photo may have to fade in first
    } cuts[] = {{"a", 3500, 1000}, {"a", 6500, 2500}, {"c", 9000, 8000}, {"d", 15'000, 12'000}, {"d", 3000, 3000}};
    Composition().DeleteObject(*find("слова"));
    for (const auto& [photo, time, timeAfterCut] : cuts) {
        const int64_t start = find(photo)->GetStart();
        session.SetCurrentTime(time);
        Composition().SelectObject(*find(photo));
        session.commands.Run(session, kCmdCut);
        EXPECT_EQ(Composition().currentTime, timeAfterCut);
        session.commands.Run(session, kCmdPaste);
        if (time >= start && time < start + 4000) EXPECT_EQ(find(photo)->GetStart(), start) << photo;
        UndoAll();
    }
}

TEST_F(SlideShow, OnlySomeOfThePhotosHaveLeftACaption) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    const std::string before = times();
    for (const std::string photos : {"ab", "bc", "cd", "abcd"}) {
        for (const char photo : photos) {
            session.SetCurrentTime(find(std::string(1, photo))->GetStart() + 2000);
            Select(photos);
            session.commands.Run(session, kCmdCut);
            session.commands.Run(session, kCmdPaste);
            std::string found;
            for (const char* name : {"a", "b", "c", "d", "подпись", "слова"})
                found += FormatString("%d ", find(name)->GetStart());
            EXPECT_EQ(found, "0 4000 8000 12000 4500 8000 ") << photos << ", " << photo;
            UndoAll();
            ASSERT_EQ(times(), before);
        }
    }
}

TEST_F(SlideShow, ACopyTakesNoEmptySlideBesideIt) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    DeleteObjects(session, {find("b")->Serial()}, "");  // its caption remains
    Composition().SelectObject(*find("c"));             // without its words
    session.SetCurrentTime(9000);
    session.commands.Run(session, kCmdCopy);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("подпись")->GetStart(), 4500);
    EXPECT_EQ(find("d")->GetStart(), 16'000);
}

TEST_F(SlideShow, APhotoThatIsMovedToAnEmptySlideFillsIt) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const bool leavesCaption : {false, true}) {
        if (leavesCaption) Add<MVObjectText>("дата", 12'500, 14'000);
        for (const int64_t length : {2500, 6000}) {
            DeleteObjects(session, {find("b")->Serial()}, "Удалить объект");  // its caption remains
            SetObjectDuration(session, find("d")->Serial(), length);
            Composition().SelectObject(*find("d"));
            session.SetCurrentTime(13'000);
            session.commands.Run(session, kCmdCut);
            session.SetCurrentTime(4000);
            session.commands.Run(session, kCmdPaste);
            EXPECT_THAT(times(), testing::HasSubstr("подпись 4500-7500 d 4000-8000 "));
            EXPECT_EQ(find("c")->GetStart(), 8000) << "the slide keeps its length";
            EXPECT_EQ(Composition().duration, 12'000 + (leavesCaption ? length : 0));
            UndoAll();
        }
    }
}

TEST_F(SlideShow, APhotoFillsTheEmptySlideBehindItsOwn) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Add<MVObjectText>("дата", 8000, 12'000);
    DeleteObjects(session, {find("c")->Serial()}, "");
    Composition().SelectObject(*find("b"));
    session.SetCurrentTime(5000);
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(8000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("b")->GetStart(), 8000);
    EXPECT_EQ(find("подпись")->GetStart(), 4500);
}

TEST_F(SlideShow, TheSlidesBeforeThePhotosStayWithoutTheirText) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 5000;
    Add<MVObjectText>("Начало", 0, 5000);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (int i = 0; i < 2; ++i) {
        PlaceNewPhoto();
        Composition().AppendChild(std::move(added_[0]));
    }
    DeleteObjects(session, {find("Начало")->Serial()}, "");
    EXPECT_EQ(Composition().GetChildren().size(), 3U) << "each slide has its own";
    session.SetCurrentTime(0);
    DeleteObjects(session, {Object(0).Serial()}, "");
    EXPECT_EQ(Composition().GetChildren().size(), 2U);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 7000));
}

TEST_F(SlideShow, ACaptionEndsWithTheClipThatReplacesItsPhoto) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    SetTimeSpan(*find("подпись"), 4000, 8000);
    DeleteObjects(session, {find("b")->Serial()}, "");
    added_.push_back(MVVideoSource("/clip.mp4", LMediaVideoFormat(kPhoto), 3000).CreateObject());
    PlaceOnSlides(session.GetProject(), Composition(), added_);
    MVObject& clip = Composition().InsertChild(2, std::move(added_[0]));
    Composition().SelectObject(clip);
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(4000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_THAT(times(), testing::HasSubstr("подпись 4000-7000 clip 4000-7000 "));
    EXPECT_EQ(find("c")->GetStart(), 7000);
}

TEST_F(SlideShow, ATitleOverSeveralPhotosStaysIfOneIsReplaced) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Add<MVObjectShape>("дата", 1000, 11'000);
    DeleteObjects(session, {find("b")->Serial()}, "");  // its caption remains
    Composition().SelectObject(*find("d"));
    session.commands.Run(session, kCmdCopy);
    session.SetCurrentTime(4000);
    session.commands.Run(session, kCmdPaste);
    int64_t seen = 0;
    for (const MVObject& object : Composition().Objects())
        seen += object.GetName().starts_with("дата") ? object.duration : 0;
    EXPECT_EQ(seen, 10'000);
}

TEST_F(SlideShow, OnlyThePhotoThatReturnsFillsItsSlide) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    SetObjectDuration(session, find("a")->Serial(), 7000);
    Select("a, b");
    session.commands.Run(session, kCmdCut);
    MVEdit(session, "").ChangeComposition();
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    for (const char* object : {"a 0-7000", "b 7000-11000"}) EXPECT_THAT(times(), testing::HasSubstr(object));
}

TEST_F(SlideShow, SeveralPhotosReturnToTheirCaptions) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Add<MVObjectShape>("дата", 8000, 12'000);
    const auto cutAndPaste = [&](const std::string& names) {
        Composition().currentTime = 4000;
        Select(names);
        session.commands.Run(session, kCmdCut);
        ++Composition().currentTime;
        session.commands.Run(session, kCmdPaste);
    };
    const auto getStarts = [&] {
        std::string text;
        for (const char* name : {"a", "b", "c", "d", "дата"}) text += FormatString("%d ", find(name)->GetStart());
        return text;
    };
    cutAndPaste("bc");
    EXPECT_EQ(getStarts(), "0 4000 8000 12000 8000 ") << "not both on one slide";
    UndoAll();
    cutAndPaste("a, дата");
    EXPECT_LT(find("дата")->GetStart(), Composition().duration);
    UndoAll();
    cutAndPaste("ab, слова");
    EXPECT_LT(find("слова")->GetStart(), Composition().duration);
    UndoAll();
    cutAndPaste("c, песня");
    EXPECT_THAT(times(), testing::HasSubstr("песня 0-17000"));
}

TEST_F(SlideShow, ATitleStaysIfAllPhotosBehindItAreCut) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    const struct {
        const char* cut;
        int64_t start;
        const char* title;
    } cases[] = {{"c, d, слова", 9000, "дата 9000-15000"},
                 {"b, c", 5000, "дата 5000-11000"}};  // a caption and words stay on their slides, too
    for (const auto& [cut, start, title] : cases) {
        Add<MVObjectShape>("дата", start, start + 6000);
        session.SetCurrentTime(start);
        Select(cut);
        session.commands.Run(session, kCmdCut);
        EXPECT_THAT(times(), testing::HasSubstr(title));
        session.commands.Run(session, kCmdPaste);
        for (const char* each : {title, "b 4000-8000", "c 8000-12000", "d 12000-16000"})
            EXPECT_THAT(times(), testing::HasSubstr(each));
        EXPECT_FALSE(find("дата")->GetTransform().GetAnchor().HasKeys()) << "its slides have photos again";
        UndoAll();
        Composition().DeleteObject(*find("дата"));
    }
}

TEST_F(SlideShow, ATitleStaysWholeIfThePhotosBehindItReturnLater) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const char* name : {"подпись", "слова"}) Composition().DeleteObject(*find(name));
    Add<MVObjectShape>("дата", 4000, 12'000);
    Select("b, c");
    session.SetCurrentTime(5000);
    session.commands.Run(session, kCmdCut);
    MVEdit(session, "").ChangeComposition();
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("дата")->duration, 8000);
}

TEST_F(SlideShow, CopiesOnASlideForgetWhereTheyWere) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Add<MVObjectShape>("дата", 12'500, 14'000);
    for (const std::string name : {"дата", "d"}) {
        Select("дата, " + name);
        session.commands.Run(session, kCmdCopy);
        session.commands.Run(session, kCmdPaste);
        for (const MVObject& object : Composition().Objects())
            EXPECT_EQ(object.flags & ~kHasPoses, 0U) << object.GetName();
    }
}

TEST_F(SlideShow, TitleAndMusicGoOnIfAllOfItIsPasted) {
    session.showsStoryboard = true;
    SetTimeSpan(*find("песня"), 0, 13'000);
    MVObject& last = Composition().AppendChild(MVAudioSource("/вторая.wav", 1000, 1, 60'000).CreateObject());
    SetTimeSpan(last, 13'000, 16'000);
    Composition().SelectObjects([](const MVObject&) { return true; });
    session.GetClipboard().Copy(&Composition());
    session.GetClipboard().Paste(&Composition());
    EXPECT_EQ(std::ranges::count(Composition().ListObjects(), "вторая", &MVObject::GetName), 1);
    session.Undo();
    Composition().DeleteObject(*find("вторая"));
    SetTimeSpan(*find("песня"), 0, 16'000);

    Composition().SelectObjects([](const MVObject&) { return true; });
    session.GetClipboard().Copy(&Composition());
    session.GetClipboard().Paste(&Composition());
    const std::vector<MVObject*> objects = Composition().ListObjects();
    EXPECT_EQ(std::ranges::count(objects, "слова", &MVObject::GetName), 2);
    for (const char* name : {"титул", "песня"}) EXPECT_EQ(std::ranges::count(objects, name, &MVObject::GetName), 1);
    EXPECT_EQ(find("титул")->GetEnd(), 32'000);
    EXPECT_EQ(find("песня")->GetEnd(), 17'000);

    session.Undo();
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    session.GetClipboard().Paste(&Composition());
    for (const char* name : {"титул", "песня"}) {
        EXPECT_EQ(std::ranges::count(Composition().ListObjects(), name, &MVObject::GetName), 1) << "in a shorter show";
    }

    UndoAll();
    Composition().DeleteObject(*find("песня"));
    Composition().AppendChild(MVAudioSource("/песня.wav", 1000, 1, 17'000).CreateObject());
    session.GetClipboard().Paste(&Composition());
    EXPECT_EQ(std::ranges::count(Composition().ListObjects(), "песня", &MVObject::GetName), 2) << "it is another one";
}

TEST_F(SlideShow, TitleAndMusicAreNotDoubledIfAllOfItIsPastedTwice) {
    session.showsStoryboard = true;
    Composition().SelectObjects([](const MVObject&) { return true; });
    session.GetClipboard().Copy(&Composition());
    Composition().RemoveChildren();
    for (int i = 0; i < 2; ++i) session.GetClipboard().Paste(&Composition());
    for (const char* name : {"титул", "песня"}) {
        EXPECT_EQ(std::ranges::count(Composition().ListObjects(), name, &MVObject::GetName), 1);
    }
}

TEST_F(SlideShow, NestedCompositionsComeOntoTheCurrentOne) {
    session.showsStoryboard = true;
    session.commands.Add(ListObjectCommands());
    const MVSerial show = Composition().Serial();
    for (const int64_t duration : {30'000, 2000}) {
        AddActiveComposition(session.GetProject(), std::make_unique<MVSourceComposition>("", LAspectRatio(), duration));
    }
    session.GetProject().activeComposition = show;
    session.SetCurrentTime(9000);
    session.commands.Run(session, kCmdFirstComposition + 1);
    EXPECT_EQ(Object(0).GetStart(), 8000);
    EXPECT_EQ(Object(0).GetEnd(), 12'000);
    session.commands.Run(session, kCmdFirstComposition + 2);
    EXPECT_EQ(Object(0).GetEnd(), 10'000);
}

TEST_F(SlideShow, WhatIsTypedOrDrawnComesOntoTheCurrentOne) {
    for (const bool showsStoryboard : {false, true}) {
        session.showsStoryboard = showsStoryboard;
        session.SetCurrentTime(9000);
        MVEdit edit(session, "");
        const MVObject& text = AddObject(session, edit, std::make_unique<MVObjectText>("Лето"));
        EXPECT_EQ(text.GetStart(), showsStoryboard ? 8000 : 0);
        EXPECT_EQ(text.GetEnd(), showsStoryboard ? 12'000 : 16'000);
        EXPECT_EQ(AddObject(session, edit, std::make_unique<MVObjectNull>("Лиса")).GetEnd(), 16'000);
    }
}

TEST_F(SlideShow, NewPhotosComeBehindTheTitle) {
    Composition().InsertChild(0, Composition().TakeChild(*find("подпись")));
    EXPECT_EQ(PlaceNewPhoto(), 2U);
    EXPECT_EQ(added_[0]->GetStart(), 16'000);
    EXPECT_EQ(times(),
              "подпись 4500-7500 титул 0-21000 a 0-4000 b 4000-8000 c 8000-12000 d 12000-16000 "
              "слова 8000-12600 песня 0-17000 ");
}

TEST_F(SlideShow, PhotosArePastedIntoAnotherShow) {
    session.showsStoryboard = true;
    Composition().SelectObject(*find("c"));
    session.GetClipboard().Copy(&Composition());
    AddActiveComposition(session.GetProject(), std::make_unique<MVSourceComposition>("", LAspectRatio{16, 9}, 30'000));
    session.SetCurrentTime(9000);
    for (int i = 0; i < 2; ++i) session.GetClipboard().Paste(&Composition());
    EXPECT_EQ(times(), "c 0-4000 c 4000-8000 ");
    EXPECT_EQ(Composition().duration, 8000);
}

TEST_F(SlideShow, CopiesOfACopyAreNumberedLikeIt) {
    for (const char* photo : {"b", "b 1"}) EXPECT_EQ(DuplicateSlide(task, session, SlideOf(photo)), LResult::Done);
    EXPECT_TRUE(find("b 2"));
}

// With the title that lies over all photos, and without their music
TEST_F(SlideShow, AWholeSlideIsPastedIntoAnotherComposition) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    const MVSerial first = Composition().Serial();
    for (const bool isCut : {false, true}) {
        isCut ? void(CutWholeSlide(task, session, SlideOf("c"))) : CopyWholeSlide(session, SlideOf("c"));
        AddComposition(session, MakeComposition(session.GetProject()));
        for (int i = 0; i < 2; ++i) session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(times(), "титул 4600-8600 титул 0-4600 c 0-4600 слова 0-4600 c 4600-8600 слова 4600-9200 ");
        EXPECT_EQ(Composition().duration, 8600);
        ChangeActiveComposition(session, first, "");
    }
}

TEST_F(SlideShow, APoseOnTheFirstPhotoReturnsToItsPlace) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    AddTwoPoses(*find("подпись"), 0);
    const std::string before = times();
    for (const int64_t time : {0, 2000}) {
        EXPECT_EQ(CutWholeSlide(task, session, 0), LResult::Done);
        session.SetCurrentTime(time);
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(times(), before);
        EXPECT_EQ(Composition().currentTime, time);
        session.Undo();
        session.Undo();
    }
}

TEST_F(SlideShow, AnotherSlideIsPastedThoughUndoHasCutTheFirstOneAgain) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    EXPECT_EQ(CutWholeSlide(task, session, SlideOf("a")), LResult::Done);
    session.commands.Run(session, kCmdPaste);
    CopyWholeSlide(session, SlideOf("d"));
    session.Undo();
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("d")->GetStart(), 0);
    EXPECT_EQ(Composition().duration, 16'000);
}

// For example, to be rid of the path that is shown when something was dragged
TEST_F(SlidesTest, StayApartIfAKeyIsDeleted) {
    session.showsStoryboard = true;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    position(0).RemoveKey(position(0).Keys()[1]);
    session.SetCurrentTime(1000);
    DeleteObjects(session, {Object(0).Serial()}, "");
    EXPECT_EQ(times(), "левый 1 0-1000 левый 2 2000-3000 правый 0-3000 ");

    session.Undo();
    AddPhoto();
    session.SetCurrentTime(1000);
    DeleteObjects(session, {find("левый")->Serial()}, "");
    EXPECT_THAT(times(), testing::HasSubstr("левый 1 0-1000 левый 2 2000-3000 правый 0-3000 "));
}

// Poses behind the end come back when the show gets longer again, but not on other slides.
TEST_F(SlidesTest, GetNoKeysFromBehindTheEnd) {
    session.showsStoryboard = true;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    position(0).SetKeyAtTime({1, 0}, 2000);
    SetShowDuration(session.GetProject(), Composition(), 1750);
    session.SetCurrentTime(0);
    DeleteObjects(session, {Object(0).Serial()}, "");
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 1750));
}

TEST_F(SlidesTest, OfADrawnShowArePastedIntoAnotherOne) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    const auto addSlides = [&](std::initializer_list<const char*> letters) {
        for (const char* letter : letters) {
            EXPECT_EQ(AddSlide(task, session), LResult::Done);
            MVEdit edit(session, "");
            AddObject(session, edit, std::make_unique<MVObjectText>(letter)).SetName(letter);
        }
    };
    const auto read = [&] {
        std::string text;
        for (const double start : starts()) {
            for (const MVObject* each : Composition().GetVisibleObjectsAt(std::llround(start))) {
                if (As<MVObjectText>(each)) text += each->GetName()[0];
            }
            text += ' ';
        }
        return text;
    };
    addSlides({"a", "b", "c"});
    for (const int command : {kCmdSelectAll, kCmdCopy}) session.commands.Run(session, command);
    AddActiveComposition(session.GetProject(), std::make_unique<MVSourceComposition>("", LAspectRatio{16, 9}, 30'000));
    Composition().AppendChild(std::make_unique<MVObjectShape>("лиса"));
    addSlides({"d", "e"});
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(read(), "d a ab abc de ");
    EXPECT_EQ(Composition().duration, 5000);

    Composition().RemoveChildren();
    Composition().duration = 1000;
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(read(), "a ab abc ");
    EXPECT_EQ(Composition().duration, 3000);
}

TEST_F(SlidesTest, ADrawingIsPastedWithItsBackgroundInFrontOfTheCurrentOne) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().DeleteObject(Object(1));
    Composition().AppendChild(MVImageSource("/a.png", kPhoto).CreateObject()).duration = 3000;
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(AddSlide(task, session), LResult::Done);
        position(0).SetKeyAtTime({0.1 * i, 0}, 1000 * i);
    }
    Composition().SelectObjects([](const MVObject&) { return true; });
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(1000);
    session.commands.Run(session, kCmdPaste);
    std::string places;
    for (int64_t time = 0; time < Composition().duration; time += 1000) {
        for (MVObject* const object : Composition().GetVisibleObjectsAt(time))
            places += FormatString("%.1f ", object->LocalToWorld({0, 0}, object->GetLocalTime(time)).x);
        places += "| ";
    }
    EXPECT_EQ(places, "0.0 0.0 | 0.0 0.2 | 0.0 0.1 | | ");
}

// What lies over all of them comes along as a whole.
TEST_F(SlidesTest, ADrawingIsPastedOntoTheCurrentOneTogetherWithALogo) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    Composition().InsertChild(0, std::make_unique<MVObjectShape>("лого")).duration = 3000;
    session.SetCurrentTime(1000);
    Composition().SelectObjects([](const MVObject& object) { return object.GetName() != "правый"; });
    session.commands.Run(session, kCmdCopy);
    session.SetCurrentTime(2000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(times(), "лого 0-3000 левый 2000-3000 лого 0-3000 левый 0-3000 правый 0-3000 ");
}

TEST_F(SlidesTest, TheDurationOfADrawingIsForTheCurrentOne) {
    session.showsStoryboard = true;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(1000);
    EXPECT_EQ(GetObjectDuration(session, Object(0)), 1000);
    SetObjectDuration(session, Object(0).Serial(), 400);
    EXPECT_EQ(times(), "левый 1 0-1000 левый 2 2000-3000 левый 1000-1400 правый 0-3000 ");
}

// A drawing that was recoloured on one of them still glides to the next one, but not to one that isn't there.
TEST_F(SlidesTest, RestWhereAnotherOneFollows) {
    session.showsStoryboard = true;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (const int slide : {1, 2}) {
        session.SetCurrentTime(1000 * slide);
        MVEdit edit(session, "");
        WriteValue(edit, Composition(), Object(0), position(0), MVPoint{1.0 * slide, 0});
    }
    session.SetCurrentTime(1000);
    MVEdit(session, "").KeepOnSlide(Object(0));
    const auto getX = [&](int64_t time) {
        for (MVObject* const each : Composition().GetVisibleObjectsAt(time)) {
            if (each->GetName().starts_with("левый"))
                return each->GetTransform().GetPosition().GetValueAtTime(each->GetLocalTime(time)).x;
        }
        return -1.0;
    };
    EXPECT_NEAR(getX(1500), 1.5, 0.1);
    EXPECT_EQ(DuplicateSlide(task, session, 1), LResult::Done);
    EXPECT_NEAR(getX(1500), 1, 0.1);
    EXPECT_NEAR(getX(2500), 1.5, 0.1);
}

// A figure would fall apart if only some of its shapes moved on to the next slide.
TEST_F(SlidesTest, ShareWhatWasAddedLater) {
    session.showsStoryboard = true;
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(1000);
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectShape>("шляпа"));
    }
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(times(), "шляпа 1000-3000 левый 0-3000 правый 0-3000 ");
    const auto getX = [&](MVObject& object) {
        MVPointParameter& place = object.GetTransform().GetPosition();
        MVEdit edit(session, "");
        WriteValue(edit, Composition(), object, place, MVPoint{1, 0});
        return place.GetValueAtTime(object.GetLocalTime(1500)).x;
    };
    EXPECT_GT(getX(*find("шляпа")), 0.3);
    EXPECT_GT(getX(*find("правый")), 0.3);
}

// The same if some of it was recoloured on a slide
TEST_F(SlidesTest, AFigureStaysTogether) {
    session.showsStoryboard = true;
    for (int i = 0; i < 4; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(1000);
    MVEdit(session, "").KeepOnSlide(*find("левый"));
    const auto move = [&](int64_t time, double x) {
        session.SetCurrentTime(time);
        MVEdit edit(session, "");
        for (MVObject* const each : Composition().GetVisibleObjectsAt(time))
            WriteValue(edit, Composition(), *each, each->GetTransform().GetPosition(), MVPoint{x, 0});
    };
    const auto areTogether = [&](int64_t time, double about) {
        std::vector<double> places;
        for (MVObject* const each : Composition().GetVisibleObjectsAt(time))
            places.push_back(each->GetTransform().GetPosition().GetValueAtTime(each->GetLocalTime(time)).x);
        return places.size() == 2 && IsSame(places[0], places[1]) && std::abs(places[0] - about) < 0.1;
    };
    for (const int slide : {0, 1, 2, 3}) move(1000 * slide, slide);
    for (const int slide : {0, 1, 2}) EXPECT_TRUE(areTogether(1000 * slide + 500, slide + 0.5)) << slide;
    move(3000, 5);
    EXPECT_TRUE(areTogether(2500, 3.5));
    EXPECT_EQ(DeleteSlide(task, session, 3), LResult::Done);
    EXPECT_TRUE(areTogether(2500, 2));
}

TEST_F(SlidesTest, TheSpeedOfADrawingIsForTheCurrentOne) {
    session.showsStoryboard = true;
    for (int i = 0; i < 4; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(2000);
    SetObjectSpeed(session, find("левый")->Serial(), 0.5);
    EXPECT_EQ(GetTimeSpan(*find("левый")).start, 2000);
    EXPECT_THAT(starts(), testing::IsSupersetOf({0.0, 1000.0, 2000.0}));
    for (const int64_t time : {0, 1000, 2000}) EXPECT_EQ(Composition().GetVisibleObjectsAt(time).size(), 2U) << time;
}

TEST_F(SlideShow, ASlowCaptionEndsWithItsPhoto) {
    session.showsStoryboard = true;
    session.SetCurrentTime(5000);
    SetObjectSpeed(session, find("подпись")->Serial(), 0.5);
    EXPECT_EQ(GetTimeSpan(*find("подпись")), (MVTimeSpan{4500, 8000}));
}

// Though it was made for the whole show
TEST_F(SlideShow, ASpeechOverSeveralPhotosStaysUntilTheLastOfThemIsDeleted) {
    Composition().RemoveChildren();
    for (int i = 0; i < 8; ++i) {
        PlaceNewPhoto();
        Composition().InsertChild(0, std::move(added_[0]));
    }
    MVObject& speech = Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 14'000).CreateObject());
    speech.flags |= kIsWords;
    SetTimeSpan(speech, 15'000, 29'000);
    const MVSerial serial = speech.Serial();
    for (int i = 0; i < 3; ++i) {
        const MVObject* const left = Composition().FindObject(serial);
        ASSERT_TRUE(left) << i;
        EXPECT_EQ(GetTimeSpan(*left), (MVTimeSpan{15'000, 29'000}));
        EXPECT_EQ(DeleteSlide(task, session, 3), LResult::Done);
    }
}

TEST_F(SlideShow, ASmallClipOnAPhotoIsPlayedAtItsPaceForAsLongAsThereIsTime) {
    session.showsStoryboard = true;
    const LMediaVideoFormat format(LImageFormat(PixelBGRA32, 1280, 720));
    MVObject& clip = Composition().InsertChild(0, MVVideoSource("/a.mp4", format, 4000).CreateObject());
    clip.GetTransform().GetScale().constant = {0.2, 0.2};
    const int64_t start = find("c")->GetStart();
    SetTimeSpan(clip, start, start + 4000);
    const size_t slide = SlideOf("c");
    std::string lengths;
    for (const int length : {3000, 9000, 2000, 5000}) {
        EXPECT_EQ(SetSlideLength(task, session, slide, length), LResult::Done);
        lengths += FormatString("%d ", clip.duration);
    }
    for (const double speed : {0.5, 1.0}) {
        SetObjectSpeed(session, clip.Serial(), speed);
        lengths += FormatString("%d ", clip.duration);
    }
    EXPECT_EQ(lengths, "3000 4000 2000 4000 5000 4000 ");
}

TEST_F(SlideShow, ATitleIsDeletedOnTheCurrentSlideAlone) {
    session.showsStoryboard = true;
    session.SetCurrentTime(9000);
    DeleteObjects(session, {find("титул")->Serial(), find("подпись")->Serial()}, "");
    std::string seen;
    for (const int64_t time : {0, 5000, 9000, 13'000})
        seen += FormatString("%d ", Composition().GetVisibleObjectsAt(time).size());
    EXPECT_EQ(seen, "2 2 1 2 ");
}

TEST_F(SlidesTest, EachBeginANestedCompositionAnew) {
    session.showsStoryboard = true;
    auto& compositions = session.GetProject().compositions;
    MVSourceComposition& bird =
        *compositions.emplace_back(std::make_unique<MVSourceComposition>("", LAspectRatio(), 2000, 30));
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectComposition>(&bird)).SetName("птица");
    }
    for (int i = 0; i < 4; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    std::set<int64_t> seen;
    for (const MVObject& each : Composition().Objects()) {
        if (!each.GetName().starts_with("птица")) continue;
        seen.insert(each.GetStart());
        EXPECT_EQ(each.inPoint, 0);
    }
    EXPECT_THAT(seen, ElementsAre(0, 1000, 2000, 3000, 4000));
}

TEST_F(SlidesTest, WhatWasCopiedBeforeTheFirstOneIsPastedOntoTheCurrentOne) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    Composition().SelectObject(Object(0));
    session.commands.Run(session, kCmdCopy);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(1000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(GetTimeSpan(*Composition().GetSelectedObjects().at(0)), (MVTimeSpan{1000, 2000}));
}

TEST_F(SlidesTest, EachBeginASmallVideoAnew) {
    session.showsStoryboard = true;
    const LMediaVideoFormat format(LImageFormat(PixelBGRA32, 1280, 720));
    MVObject& video = Composition().AppendChild(MVVideoSource("/a.mp4", format, 4000).CreateObject());
    video.GetTransform().GetScale().constant = {0.2, 0.2};
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(SetSlideLength(task, session, 0, 1500), LResult::Done);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    std::map<int64_t, int64_t> inPoints;
    for (const MVObject& each : Composition().Objects()) {
        if (IsPicture(each)) inPoints[each.GetStart()] = each.inPoint;
    }
    EXPECT_THAT(inPoints, ElementsAre(testing::Pair(0, 0), testing::Pair(1500, 0), testing::Pair(3000, 0)));
}

// It has a slide of its own, but is seen only at its start.
TEST_F(SlidesTest, KeepWhatTheyShareBesideAShortVideo) {
    session.showsStoryboard = true;
    Composition().duration = Object(0).duration = Object(1).duration = 30'000;
    const LMediaVideoFormat format(LImageFormat(PixelBGRA32, 1280, 720));
    MVObject& video = Composition().AppendChild(MVVideoSource("/a.mp4", format, 3000).CreateObject());
    video.GetTransform().GetScale().constant = {0.2, 0.2};
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    AddPhoto();
    const MVSlide second = ListSlides(Composition())[1];
    session.SetCurrentTime(std::llround(second.start));
    MVObject& drawing = *find("левый");
    MVEdit(session, "").KeepOnSlide(drawing);
    EXPECT_EQ(GetTimeSpan(drawing), second);
}

TEST_F(SlidesTest, AreEmptiedOneByOneWithTheirBackground) {
    session.showsStoryboard = true;
    Composition().AppendChild(MVImageSource("/a.png", kPhoto).CreateObject()).duration = Composition().duration;
    for (int i = 0; i < 5; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    std::string seen;
    for (const int64_t time : {0, 2000}) {
        session.SetCurrentTime(time);
        std::vector<MVSerial> all;
        for (const MVObject* const each : Composition().GetVisibleObjectsAt(time)) all.push_back(each->Serial());
        DeleteObjects(session, all, "");
        for (const double start : starts())
            seen += FormatString("%d ", Composition().GetVisibleObjectsAt(std::llround(start)).size());
        seen += "| ";
    }
    EXPECT_EQ(seen, "0 3 3 3 3 | 0 3 0 3 3 | ") << "the other ones keep all";
}

TEST_F(SlidesTest, StayApartOnABackgroundWhenAPhotoIsAdded) {
    session.showsStoryboard = true;
    Composition().AppendChild(MVImageSource("/a.png", kPhoto).CreateObject()).SetName("луг");
    find("луг")->duration = Composition().duration;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(2000);
    for (MVObject* const drawing : {&Object(0), &Object(1)}) {
        MVObject& own = *drawing;
        DeleteObjects(session, {own.Serial()}, "");
    }
    AddPhoto();
    const auto look = [&] {
        std::string seen;
        for (const double start : starts())
            seen += FormatString("%d ", Composition().GetVisibleObjectsAt(std::llround(start)).size());
        return seen;
    };
    EXPECT_EQ(look(), "3 3 1 1 ");
    EXPECT_EQ(DeleteSlide(task, session, 2), LResult::Done);
    EXPECT_EQ(look(), "3 3 1 ");
    session.Undo();
    session.SetCurrentTime(0);
    DeleteObjects(session, {find("луг")->Serial()}, "");
    EXPECT_EQ(look(), "2 3 1 1 ");
}

// It was there before the first slide: nothing has marked it yet.
TEST_F(SlidesTest, OfADrawingInTheTimelineStayOnTheirBackground) {
    MVObject& meadow = Composition().AppendChild(MVImageSource("/a.png", kPhoto).CreateObject());
    meadow.duration = Composition().duration;
    for (const int time : {0, 1000, 2000}) position(0).SetKeyAtTime({0.001 * time, 0}, time);
    session.showsStoryboard = true;
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 1000));
    session.Undo();
    for (const int time : {0, 2000}) {  // slides without their background are no photos that close
        session.SetCurrentTime(time);
        std::vector<MVSerial> all;
        for (const MVObject* const each : Composition().GetVisibleObjectsAt(time)) all.push_back(each->Serial());
        DeleteObjects(session, all, "");
    }
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000));
}

TEST_F(SlidesTest, KeepTheirBackgroundWhatsoeverLiesOnIt) {
    session.showsStoryboard = true;
    for (const char* name : {"луг", "рамка"}) {
        MVObject& picture = Composition().AppendChild(MVImageSource("/a.png", kPhoto).CreateObject());
        picture.SetName(name);
        picture.duration = Composition().duration;
    }
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (const int64_t time : {0, 1000}) {
        session.SetCurrentTime(time);
        for (MVObject* const seen : Composition().GetVisibleObjectsAt(time)) {
            if (seen->GetName().starts_with("рамка")) DeleteObjects(session, {seen->Serial()}, "");
        }
    }
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000));
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    std::string seen;
    for (const int64_t time : {0, 1000, 2000, 3000})
        seen += FormatString("%d ", Composition().GetVisibleObjectsAt(time).size());
    EXPECT_EQ(seen, "3 3 4 4 ");

    session.SetCurrentTime(1000);
    MVObject& text = *find("левый");
    MVEdit(session, "").KeepOnSlide({&text});
    std::unique_ptr<MVObject> words[] = {MVAudioSource("/a.wav", 1000, 1, 4200).CreateObject()};
    PlaceOnSlides(session.GetProject(), Composition(), words);
    EXPECT_EQ(GetTimeSpan(text), (MVTimeSpan{1000, 5200}));
}

// Who clicks a figure in the object list chooses it with all its parts.
TEST_F(SlidesTest, AFigureIsDeletedOnTheCurrentOneThoughItsPartsDiffer) {
    session.showsStoryboard = true;
    MVObject& figure = Composition().InsertChild(0, std::make_unique<MVObjectNull>("Лиса"));
    figure.duration = Composition().duration;
    for (size_t i : {1, 2}) Object(i).GetTransform().LinkParent(&figure.GetTransform());
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(1000);
    MVEdit(session, "").KeepOnSlide(Object(1));
    const std::vector<MVObject*> chosen = ListWithAttached(session, figure);
    Composition().SelectObjects([&](const MVObject& each) { return std::ranges::count(chosen, &each) > 0; });
    DeleteSelectedObjects(session, "");
    std::vector<size_t> seen;
    for (const int64_t time : {0, 1000, 2000}) seen.push_back(Composition().GetVisibleObjectsAt(time).size());
    EXPECT_THAT(seen, ElementsAre(3, 0, 3));
}

// A drawing with keys would float from one slide to the next.
TEST_F(SlidesTest, ANewLengthAddsNoKeysToADrawingOnTheOnlyPhoto) {
    MVObject& photo = Composition().AppendChild(MVImageSource("/a.png", kPhoto).CreateObject());
    photo.duration = Composition().duration;
    photo.GetTransform().GetPosition().AddKeyAtTime(0);
    EXPECT_EQ(SetSlideLength(task, session, 0, 2000), LResult::Done);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(Composition().GetChildren().size(), 6U) << "copies of all";
}

// Otherwise it would be visible beside the new one.
TEST_F(SlideShow, ASinglePhotoIsNoBackground) {
    Composition().RemoveChildren();
    Composition().duration = 5000;
    Add<MVObjectShape>("подпись", 0, 5000);
    Composition()
        .AppendChild(MVImageSource("/sticker.png", LImageFormat(PixelBGRA32, 99, 99)).CreateObject())
        .duration = 2000;
    Composition().AppendChild(photo_.CreateObject());
    PlaceNewPhoto();
    EXPECT_EQ(times(), "подпись 0-5000 sticker 0-2000 d 0-5000 ");
}

TEST_F(SlideShow, ACaptionStaysAwayFromTheStartOfAPhoto) {
    find("подпись")->origin = 9000;  // until the end of the next photo
    find("подпись")->duration = 7000;
    EXPECT_EQ(MoveSlide(task, session, 4, 3), LResult::Done);
    EXPECT_EQ(times(),
              "титул 0-16000 подпись 1 13000-16000 подпись 8000-12000 a 0-4000 b 4000-8000 c 12000-16000 d 8000-12000 "
              "слова 12000-16600 песня 0-16000 ");
}

TEST_F(SlideShow, SubtitlesStayWithTheirPhotos) {
    auto& subtitles = Composition().InsertChild(0, std::make_unique<MVObjectText>("субтитры"));
    subtitles.duration = 16'000;
    const auto show = [&](const char* letters, double time) {
        MVString text;
        text.SetText(letters);
        subtitles.GetText().SetKeyAtTime(text, time);
    };
    show("a", 0);
    show("b", 4000);
    show("late b", 6000);
    show("c, d", 8000);
    const std::function<LResult()> changes[] = {
        [&] { return DeleteSlide(task, session, 0); },    [&] { return MoveSlide(task, session, 0, 3); },
        [&] { return MoveSlide(task, session, 4, 0); },   [&] { return SetSlideLength(task, session, 0, 9000); },
        [&] { return DuplicateSlide(task, session, 1); },
    };
    for (size_t i = 0; i < std::size(changes); ++i) {
        EXPECT_EQ(changes[i](), LResult::Done);
        const auto read = [&](const char* photo, int64_t time) {
            const auto& text = *As<MVObjectText>(&Object(0));
            return text.GetText().GetValueAtTime(text.GetLocalTime(find(photo)->GetStart() + time)).GetText();
        };
        if (find("a")) EXPECT_EQ(read("a", 3999), "a") << i;
        EXPECT_EQ(read("b", 0), "b") << i;
        EXPECT_EQ(read("b", 3999), "late b") << i;
        EXPECT_EQ(read("c", 0), "c, d") << i;
        EXPECT_EQ(read("d", 0), "c, d") << i;
        session.Undo();
    }
}

TEST_F(SlideShow, APhotoThatWasCutByTheEndCoversNoOther) {
    SetShowDuration(session.GetProject(), Composition(), 9000);
    ASSERT_EQ(find("c")->GetEnd(), 12'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("a")), LResult::Done);
    EXPECT_EQ(find("c")->duration, find("a")->GetStart());
}

TEST_F(SlideShow, TitlesFadeWhereTheyBeginAndEnd) {
    const auto move = [&](const char* from, const char* to) {
        EXPECT_EQ(MoveSlide(task, session, SlideOf(from), SlideOf(to)), LResult::Done);
    };
    const struct {
        int64_t start, end;
        std::function<void()> change;
        const char* times;
    } titles[] = {
        {500, 15'500, [&] { move("a", "c"); }, "500-15500 "},
        {500, 15'500, [&] { (void)DuplicateSlide(task, session, SlideOf("a")); }, "500-19500 "},
        {500, 15'500, [&] { (void)DeleteSlide(task, session, SlideOf("a")); }, "500-11500 "},
        {500, 15'500, [&] { MVEdit(session, "").ChangeProject(), PlaceNewPhoto(); }, "500-20500 "},
        {4000, 12'000, [&] { move("b", "c"); }, "4000-12000 "},
        {4000, 12'000, [&] { move("a", "b"); }, "8000-12000 0-4000 "},
    };
    for (const auto& [start, end, change, expected] : titles) {
        MVObject& title = *find("титул");
        title.origin = start;
        title.duration = end - start;
        const auto length = static_cast<double>(title.duration);
        title.GetTransform().GetOpacity().RemoveKeys();
        for (const double time : {0.0, length}) title.GetTransform().GetOpacity().SetKeyAtTime(0, time);
        for (const double time : {1000.0, length - 1000}) title.GetTransform().GetOpacity().SetKeyAtTime(1, time);
        change();
        std::string found;
        for (MVObject& part : Composition().Objects()) {
            if (!part.GetName().starts_with("титул")) continue;
            found += FormatString("%d-%d ", part.GetStart(), part.GetEnd());
            for (int64_t time = part.GetStart(); time <= part.GetEnd(); time += 500) {
                const auto toEdge = static_cast<double>(std::min(time - part.GetStart(), part.GetEnd() - time));
                EXPECT_EQ(part.GetTransform().GetOpacity().GetValueAtTime(part.GetLocalTime(time)),
                          std::min(toEdge / 1000, 1.0))
                    << expected << time;
            }
        }
        EXPECT_EQ(found, expected);
        session.Undo();
    }
}

TEST_F(SlideShow, ACaptionOfTwoPhotosDoesNotGoOn) {
    Composition().RemoveChildren();
    PlaceNewPhoto();
    Composition().AppendChild(std::move(added_[0]));
    PlaceNewPhoto();
    Composition().AppendChild(std::move(added_[0]));
    Add<MVObjectShape>("подпись", 3000, 7000);
    PlaceNewPhoto();
    EXPECT_EQ(find("подпись")->GetEnd(), 7000);
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(find("подпись")->GetEnd(), 5000);
    EXPECT_EQ(find("подпись 1")->GetStart(), 8000);
    EXPECT_EQ(find("подпись 1")->GetEnd(), 12'000);
}

TEST_F(SlideShow, ATitleCanStillBeMovedOnAllOfThem) {
    auto& title = Composition().InsertChild(0, std::make_unique<MVObjectText>("Лето"));
    title.duration = 16'000;
    EXPECT_EQ(DuplicateSlide(task, session, SlideOf("d")), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(title.GetEnd(), 20'000);
    EXPECT_FALSE(title.GetTransform().GetPosition().HasKeys());
}

TEST_F(SlideShow, TitlesThatEndSomewhatEarlierLastAsLongAgainAsTheLastPhoto) {
    auto& title = Composition().InsertChild(0, std::make_unique<MVObjectText>("Лето"));
    title.duration = 14'700;
    for (const int length : {1000, 4000}) EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), length), LResult::Done);
    EXPECT_GT(title.GetEnd(), 14'000);
}

// It would divide the first one, which was cut off there.
TEST_F(SlideShow, TitlesThatFlyInOverTwoPhotosBeginNoSlide) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    Add<MVObjectText>("Лето", 1000, 8000);
    find("Лето")->GetTransform().GetPosition().SetKeyAtTime({1, 0}, 0);
    find("Лето")->GetTransform().GetPosition().SetKeyAtTime({0, 0}, 700);
    session.SetCurrentTime(6000);
    Composition().SelectObject(*find("b"));
    session.commands.Run(session, kCmdCut);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("a")->GetEnd(), 4000);
    EXPECT_EQ(find("b")->GetStart(), 4000);
}

TEST_F(SlideShow, ClipsInFrontOfSeveralPhotosKeepTheirLengths) {
    MVVideoSource snow("/snow.mp4", LMediaVideoFormat(LImageFormat(PixelBGRA32, 16, 9)), 16'000);
    MVObject& clip = Composition().InsertChild(0, snow.CreateObject());
    EXPECT_EQ(MoveSlide(task, session, 4, 0), LResult::Done);
    EXPECT_EQ(clip.GetStart(), 0);
    EXPECT_EQ(clip.duration, 16'000);
}

// Otherwise it would cover the new slides.
TEST_F(SlideShow, WhatLiesBeyondTheEndStaysThere) {
    ChangeCompositionDuration(session, Composition().Serial(), 11'000);
    const auto getDistance = [&](const char* name) { return find(name)->GetStart() - Composition().duration; };
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(Composition().duration, 15'000);
    EXPECT_EQ(getDistance("d"), 1000);

    PlaceNewPhoto();
    EXPECT_EQ(Composition().duration, 20'000);
    EXPECT_EQ(getDistance("d"), 0);  // the photo before it no longer goes on beyond the end
    EXPECT_EQ(find("d")->duration, 4000);
}

// The user makes the show shorter, deletes a slide, and makes the show longer again.
TEST_F(SlideShow, WhatWasBeyondTheEndReturnsWithoutAGap) {
    session.showsStoryboard = true;
    find("песня")->duration = 9600;
    MVObject& song = Composition().AppendChild(MVAudioSource("/вторая.wav", 1000, 1, 60'000).CreateObject());
    song.origin = 9600;
    song.duration = 6400;
    Composition().AppendChild(MVAudioSource("/конец.wav", 1000, 1, 2000).CreateObject()).origin = 13'000;
    Add<MVObjectShape>("имя", 8000, 12'000);
    using Spans = std::map<std::string, std::pair<int64_t, int64_t>>;
    const std::pair<int, Spans> deletions[] = {
        {0, {{"c", {4000, 8000}}, {"имя", {4000, 8000}}, {"d", {8000, 12'000}}, {"конец", {9000, 11'000}}}},
        {3, {{"b", {4000, 8000}}, {"d", {8000, 12'000}}, {"конец", {9000, 11'000}}}},  // of the photo that is cut
    };
    for (const auto& [slide, expected] : deletions) {
        for (const int64_t duration : {11'000, 9500}) {
            ChangeCompositionDuration(session, Composition().Serial(), duration);
        }
        EXPECT_EQ(DeleteSlide(task, session, slide), LResult::Done);
        ChangeCompositionDuration(session, Composition().Serial(), 12'000);
        for (const auto& [name, span] : expected) {
            const MVObject& object = *find(name);
            EXPECT_EQ(std::pair(object.GetStart(), object.GetEnd()), span) << slide << name;
        }
        EXPECT_EQ(find("вторая")->GetEnd(), 12'000) << slide;
        UndoAll();
    }
}

TEST_F(SlideShow, LongSoundsStayWithTheSlideAtWhichTheyBegin) {
    const struct {
        const char* name;
        int64_t start, length;
        std::function<LResult()> change;
        int64_t newStart, newEnd;
    } sounds[] = {
        {"words for two photos", 4000, 8000, [&] { return MoveSlide(task, session, 1, 0); }, 0, 8000},
        {"long words for the first photo", 0, 7000, [&] { return MoveSlide(task, session, 0, 1); }, 4000, 11'000},
        {"from the start", 0, 9000, [&] { return MoveSlide(task, session, 0, 4); }, 0, 9000},
        {"until the end", 8000, 8000, [&] { return MoveSlide(task, session, 0, 4); }, 4000, 16'000},
        {"its photo becomes the last one", 4000, 12'000, [&] { return MoveSlide(task, session, 1, 4); }, 12'000,
         16'000},
        {"its photo is deleted", 8000, 8000, [&] { return DeleteSlide(task, session, 3); }, 8000, 12'000},
        {"so is the one before it", 8000, 8000,
         [&] {
             std::vector<MVSerial> deleted;
             for (const char* name : {"b", "подпись", "c", "слова"}) deleted.push_back(find(name)->Serial());
             DeleteObjects(session, deleted, "");
             return LResult::Done;
         },
         4000, 8000},
    };
    const auto music = [&]() -> MVObject& { return Object(7); };
    session.showsStoryboard = true;
    for (const auto& [name, start, length, change, newStart, newEnd] : sounds) {
        music().origin = start;
        music().duration = length;
        EXPECT_EQ(change(), LResult::Done);
        EXPECT_EQ(find("песня")->GetStart(), newStart) << name;
        EXPECT_EQ(find("песня")->GetEnd(), newEnd) << name;
        session.Undo();
    }
}

TEST_F(SlideShow, NewWordsBeginWithTheCurrentSlide) {
    const struct {
        int64_t now, length, start;
    } sounds[] = {{9000, 3000, 8000}, {9000, 21'000, 0}, {13'000, 60'000, 0}, {5000, 11'000, 4000}, {9000, 9000, 8000}};
    for (const auto& [now, length, start] : sounds) {
        Composition().currentTime = now;
        added_.clear();
        added_.push_back(MVAudioSource("/new.wav", 1000, 1, length).CreateObject());
        PlaceOnSlides(session.GetProject(), Composition(), added_);
        EXPECT_EQ(added_[0]->GetStart(), start);
        EXPECT_EQ(added_[0]->duration, std::min<int64_t>(length, 16'000));
    }
}

TEST_F(SlideShow, NewWordsStayWithTheirPhotoThoughTheyAreLongerThanTheOnlyOtherOne) {
    for (const char* name : {"подпись", "c", "d", "слова", "песня"}) Composition().DeleteObject(*find(name));
    Composition().duration = 8000;
    session.SetCurrentTime(0);
    EXPECT_EQ(SetSlideLength(task, session, 0, 1000), LResult::Done);
    added_.push_back(MVAudioSource("/new.wav", 1000, 1, 1900).CreateObject());
    PlaceOnSlides(session.GetProject(), Composition(), added_);
    MVObject& words = Composition().AppendChild(std::move(added_[0]));
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("b")), LResult::Done);
    EXPECT_EQ(words.GetStart(), find("a")->GetStart());
}

TEST_F(SlideShow, SentencesFollowEachOther) {
    DeleteObjects(session, {find("слова")->Serial(), find("подпись")->Serial()}, "");
    const auto say = [&](const char* photo, const char* name, int64_t length) {
        session.SetCurrentTime(find(photo)->GetStart() + 1000);
        MVEdit edit(session, "Добавить файлы");
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/a.wav", 1000, 1, length).CreateObject()};
        words[0]->SetName(name);
        PlaceOnSlides(edit.ChangeProject(), Composition(), words);
        Composition().AppendChild(std::move(words[0]));
    };
    const auto expectStarts = [&](std::initializer_list<int64_t> photos, const std::string& words) {
        std::vector<int64_t> found;
        for (const char* const photo : {"a", "b", "c", "d"}) found.push_back(find(photo)->GetStart());
        EXPECT_THAT(found, testing::ElementsAreArray(photos)) << times();
        EXPECT_THAT(times(), testing::HasSubstr(words));
    };
    say("a", "раз", 5500);
    expectStarts({0, 4000, 8000, 12'000}, "раз 0-5500");  // goes on under b, where nobody speaks
    say("c", "три", 2000);
    say("b", "два", 4500);
    expectStarts({0, 5500, 10'000, 14'000}, "раз 0-5500 три 10000-12000 два 5500-10000");
    EXPECT_TRUE(Composition().IsObjectThere(*find("b"), Composition().currentTime));
    session.Undo();
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    expectStarts({0, 9500, 5500, 13'500}, "раз 0-5500 три 5500-7500");
    session.Undo();
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("d")), LResult::Done);
    expectStarts({12'000, 0, 4000, 8000}, "раз 12000-17500");
    EXPECT_EQ(Composition().duration, 17'500) << "nothing is cut off";
    session.Undo();

    say("a", "и раз", 1500);  // on the same slide, which lasts for both
    expectStarts({0, 7000, 11'000, 15'000}, "раз 0-5500 три 11000-13000 и раз 5500-7000");
    for (const double length : {12'000, 3000, 6000}) {  // nothing changes the distance between them
        EXPECT_EQ(SetSlideLength(task, session, 0, length), LResult::Done);
        EXPECT_THAT(times(), testing::HasSubstr("раз 0-5500"));
        EXPECT_THAT(times(), testing::HasSubstr("и раз 5500-7000"));
    }
    // A length that was typed stays, whatever follows.
    say("b", "два", 1000);
    EXPECT_EQ(SetSlideLength(task, session, 0, 3000), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    expectStarts({0, 7000, 3000, 11'000}, "раз 0-5500");
    for (int i = 0; i < 3; ++i) session.Undo();
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    EXPECT_FALSE(find("раз") || find("и раз"));

    say("d", "раз", 5500);
    say("d", "и раз", 1500);
    for (const double length : {6000, 1000}) {  // one of them can't be heard on such a short slide
        EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), length), LResult::Done);
        EXPECT_EQ(find("d")->duration, length == 6000 ? 6000 : 7000);
    }
}

TEST_F(SlideShow, AClipIsCutWithWordsThatBeginBehindItsEnd) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    const auto add = [&](std::unique_ptr<MVObject> object, const char* name) {
        MVEdit edit(session, "");
        std::unique_ptr<MVObject> added[] = {std::move(object)};
        added[0]->SetName(name);
        const size_t place = PlaceOnSlides(edit.ChangeProject(), Composition(), added);
        Composition().InsertChild(place, std::move(added[0]));
    };
    const LMediaVideoFormat format(LImageFormat(PixelBGRA32, 1280, 720));
    add(MVVideoSource("/e.mp4", format, 4000).CreateObject(), "e");
    session.SetCurrentTime(find("e")->GetStart());
    add(MVAudioSource("/a.wav", 1000, 1, 4500).CreateObject(), "раз");
    add(MVAudioSource("/b.wav", 1000, 1, 3000).CreateObject(), "и раз");
    EXPECT_EQ(CutWholeSlide(task, session, SlideOf("e")), LResult::Done);
    EXPECT_FALSE(find("и раз"));
    AddComposition(session, MakeComposition(session.GetProject()));
    session.commands.Run(session, kCmdPaste);
    for (const char* const name : {"e", "раз", "и раз"}) EXPECT_TRUE(find(name)) << times();
}

// New slides last a second. A recorded question was taken for a song.
TEST_F(SlideShow, ASlideOfTextsLastsAsLongAsItsNewWords) {
    Composition().RemoveChildren();
    Composition().duration = 5000;
    Add<MVObjectText>("Вопрос", 0, 5000);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (const auto& [now, length, start] : {std::tuple(1000, 3400, 1000), {4400, 2600, 4400}, {4400, 60'000, 0}}) {
        Composition().currentTime = now;
        added_.clear();
        added_.push_back(MVAudioSource("/new.wav", 1000, 1, length).CreateObject());
        PlaceOnSlides(session.GetProject(), Composition(), added_);
        EXPECT_EQ(added_[0]->GetStart(), start);
    }
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 4400));
    EXPECT_EQ(Composition().duration, 7000);

    MVObject& logo = Composition().InsertChild(0, photo_.CreateObject());  // no photo
    logo.duration = Composition().duration;
    logo.GetTransform().GetScale().constant = {0.1, 0.1};
    Composition().currentTime = 1000;
    added_[0] = MVAudioSource("/new.wav", 1000, 1, 6000).CreateObject();
    PlaceOnSlides(session.GetProject(), Composition(), added_);
    EXPECT_EQ(added_[0]->GetStart(), 1000);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 7000));
}

TEST_F(SlideShow, NewSongsBeginAfterTheLastOne) {
    const struct { int64_t lastEnd, start; } songs[] = {{9000, 9000}, {15'500, 0}};
    for (const auto& [lastEnd, start] : songs) {
        find("песня")->duration = lastEnd;
        added_.clear();
        for (int i = 0; i < 2; ++i) added_.push_back(MVAudioSource("/new.wav", 1000, 1, 60'000).CreateObject());
        PlaceOnSlides(session.GetProject(), Composition(), added_);
        EXPECT_EQ(added_[0]->GetStart(), start);
        EXPECT_EQ(added_[1]->GetStart(), start + 60'000);
        EXPECT_EQ(find("песня")->GetEnd(), lastEnd);
    }
}

TEST_F(SlideShow, ANewSongTakesThePlaceOfADeletedOne) {
    Composition().RemoveChildren();
    const auto add = [&](std::initializer_list<int64_t> songs) {
        added_.clear();
        for (const int64_t length : songs) added_.push_back(MVAudioSource("/a.wav", 1000, 1, length).CreateObject());
        PlaceOnSlides(session.GetProject(), Composition(), added_);
        for (auto& song : added_) Composition().InsertChild(0, std::move(song));
    };
    for (int i = 0; i < 30; ++i) {
        PlaceNewPhoto();
        Composition().AppendChild(std::move(added_[0]));
    }
    add({70'000, 65'000, 60'000});
    Composition().DeleteObject(Object(1));
    add({68'000, 40'000});
    EXPECT_EQ(GetTimeSpan(Object(1)), (MVTimeSpan{70'000, 135'000}));
    EXPECT_EQ(Object(0).GetStart(), Object(2).GetEnd()) << "behind the last one";
}

TEST_F(SlideShow, ASongStaysWithoutTheFirstPhoto) {
    for (const char* const name : {"песня", "слова"}) Composition().DeleteObject(*find(name));
    for (const int64_t length : {21'000, 60'000})
        added_.push_back(MVAudioSource("/new.wav", 1000, 1, length).CreateObject());
    PlaceOnSlides(session.GetProject(), Composition(), added_);
    for (auto& song : added_) Composition().AppendChild(std::move(song));
    // Now it ends before the second photo does, as words may.
    EXPECT_EQ(SetSlideLength(task, session, 0, 20'000), LResult::Done);
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("new 0-21000 new 21000-"));
}

TEST_F(SlideShow, ANewSongGoesOnWithMusicThatEndsEarly) {
    Composition().duration = 200'000;
    Composition().currentTime = 5000;
    find("d")->duration = 188'000;
    find("песня")->duration = 160'000;
    const struct {
        int64_t length, start;
    } sounds[] = {{70'000, 160'000}, {30'000, 4000}};  // the second one is a speech
    for (const auto& [length, start] : sounds) {
        added_.clear();
        added_.push_back(MVAudioSource("/new.wav", 1000, 1, length).CreateObject());
        PlaceOnSlides(session.GetProject(), Composition(), added_);
        EXPECT_EQ(added_[0]->GetStart(), start);
    }
}

TEST_F(SlideShow, AFadeOverThePhotoBeforeIsSeenElsewhere) {
    MVObject& photo = *find("c");  // in the timeline, its bar got a start before its slide
    photo.origin = 7000;
    photo.duration = 5000;
    MVTransform& transform = photo.GetTransform();
    transform.GetPosition().RemoveKeys();
    transform.GetPosition().AddKeyAtTime(1000);
    transform.GetOpacity().SetKeyAtTime(0, 0);
    transform.GetOpacity().SetKeyAtTime(1, 1000);
    (void)MoveSlide(task, session, 4, 1);
    EXPECT_EQ(find("c")->GetStart(), 3000);
    EXPECT_LT(Composition().IndexOfChild(*find("c")), Composition().IndexOfChild(*find("a")));
}

TEST_F(SlideShow, SongsWaitUntilTheShowIsLongEnough) {
    Composition().DeleteObject(*find("песня"));
    for (const int64_t length : {14'000, 60'000}) {  // the second song begins on the last slide, or after it
        added_.clear();
        for (int i = 0; i < 3; ++i) added_.push_back(MVAudioSource("/new.wav", 1000, 1, length).CreateObject());
        {
            MVEdit edit(session, "Добавить файлы");
            PlaceOnSlides(edit.ChangeProject(), Composition(), added_);
            for (auto& song : added_) Composition().AppendChild(std::move(song));
        }
        const auto expectOrder = [&](int step) {
            const auto songs = Composition().ListObjects() | std::views::drop(Composition().GetChildren().size() - 3);
            for (int i = 0; i < 3; ++i) EXPECT_EQ(songs[i]->GetStart(), i * length) << length << ' ' << step;
        };
        expectOrder(0);
        PlaceNewPhoto();
        expectOrder(1);
        (void)MoveSlide(task, session, 3, 0);
        expectOrder(2);
        (void)DeleteSlide(task, session, 1);
        expectOrder(3);
        session.showsStoryboard = true;
        for (const int64_t duration : {8000, 200'000}) {
            ChangeCompositionDuration(session, Composition().Serial(), duration);
        }
        for (const MVObject& object : Composition().Objects()) {
            if (object.GetName() == "new") EXPECT_EQ(object.duration, length);
        }
        UndoAll();
    }
}

TEST_F(SlideShow, LastsUntilTheEndOfNewWords) {
    Composition().currentTime = 13'000;
    added_.push_back(MVAudioSource("/new.wav", 1000, 1, 4500).CreateObject());
    PlaceOnSlides(session.GetProject(), Composition(), added_);
    EXPECT_EQ(added_[0]->GetStart(), 12'000);
    for (const char* name : {"d", "титул", "песня"}) EXPECT_EQ(find(name)->GetEnd(), 16'500) << name;
    EXPECT_EQ(Composition().duration, 16'500);
}

TEST_F(SlideShow, LastsAsLongAsTheUserSays) {
    session.showsStoryboard = true;
    const struct {
        int64_t duration, lastPhoto;
    } changes[] = {{20'000, 20'000}, {14'000, 14'000}, {11'000, 14'000}, {14'000, 14'000}, {17'000, 17'000}};
    for (const auto& [duration, lastPhoto] : changes) {
        ChangeCompositionDuration(session, Composition().Serial(), duration);
        EXPECT_EQ(Composition().duration, duration);
        EXPECT_EQ(find("c")->GetEnd(), 12'000);
        EXPECT_EQ(find("d")->GetEnd(), lastPhoto);
        EXPECT_EQ(find("титул")->GetEnd(), duration);
        EXPECT_EQ(find("песня")->GetEnd(), std::min<int64_t>(duration, 17'000));
    }
}

TEST_F(SlideShow, SlowWordsAreHeardToTheirEnd) {
    session.showsStoryboard = true;
    MVObject& words = Composition().AppendChild(MVAudioSource("/b.wav", 1000, 1, 4000).CreateObject());
    words.origin = 4000;
    SetObjectSpeed(session, words.Serial(), 0.5);
    EXPECT_EQ(words.duration, 8000);
    EXPECT_EQ(Composition().duration, 16'000);
}

TEST_F(SlideShow, SongsFollowEachOther) {
    constexpr int64_t kFirstEnd = 9500;
    for (const bool isCut : {true, false}) {
        const int64_t secondStart = isCut ? kFirstEnd : kFirstEnd - 500;  // while the first one fades out
        Object(7).duration = kFirstEnd;
        MVAudioSource song(isCut ? "/песня.wav" : "/вторая.wav", 1000, 1, 60'000);
        MVObject& second = Composition().AppendChild(song.CreateObject());
        second.inPoint = isCut ? kFirstEnd : 0;
        second.origin = secondStart - second.inPoint;
        second.duration = 16'000 - secondStart;
        const auto add = [&] { MVEdit(session, "Добавить файл").ChangeProject(), PlaceNewPhoto(); };
        const std::function<void()> changes[] = {
            [&] { (void)MoveSlide(task, session, 3, 0); },
            [&] { (void)DeleteSlide(task, session, 3); },
            [&] { (void)DuplicateSlide(task, session, 0); },
            add,
            [&] {
                for (int i = 0; i < 3; ++i) (void)DeleteSlide(task, session, 0);
                add();  // the show is still shorter than the first song
                (void)DuplicateSlide(task, session, 0);
            },
        };
        for (size_t i = 0; i < std::size(changes); ++i) {
            changes[i]();
            const auto sounds = Composition().ListObjects() | std::views::drop(Composition().GetChildren().size() - 2);
            EXPECT_EQ(sounds[0]->GetEnd(), kFirstEnd) << i;
            EXPECT_EQ(sounds[1]->GetStart(), secondStart) << i;
            EXPECT_EQ(sounds[1]->GetEnd(), Composition().duration) << i;
            UndoAll();
        }
        Composition().DeleteObject(Object(8));
    }
}

// Alone, it would be taken for words of the last photo.
TEST_F(SlideShow, ASongIsNotDeletedWithTheOneBeforeItAndTheLastPhoto) {
    session.showsStoryboard = true;
    Object(7).duration = 13'000;
    MVObject& second = Composition().AppendChild(MVAudioSource("/вторая.wav", 1000, 1, 60'000).CreateObject());
    SetTimeSpan(second, 12'500, 17'000);
    DeleteObjects(session, {find("песня")->Serial(), find("d")->Serial()}, "");
    EXPECT_NE(find("вторая"), nullptr);
}

TEST_F(SlideShow, APhotoOfASingleFrameReturns) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 33), LResult::Done);
    Composition().SelectObject(*find("d"));
    session.commands.Run(session, kCmdCut);
    EXPECT_FALSE(find("d"));
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("d")->GetStart(), 12'000) << times();
    EXPECT_EQ(find("d")->duration, 33);
}

// Who drags its ends by eye may go somewhat beyond the photo.
TEST_F(SlideShow, ACaptionStaysWithThePhotoThatItMostlyCovers) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    SetTimeSpan(*find("подпись"), 3700, 8400);
    for (const bool withCaption : {false, true}) {
        session.SetCurrentTime(4000);
        Select(withCaption ? "b, подпись" : "b");
        session.commands.Run(session, kCmdCut);
        session.commands.Run(session, kCmdPaste);
        for (const char* name : {"b 4000-8000", "подпись 3700-8400"}) EXPECT_THAT(times(), testing::HasSubstr(name));
        UndoAll();
    }
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("b")), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("подпись 7700-12400 "));
    EXPECT_EQ(find("подпись 1"), nullptr);
}

TEST_F(SlideShow, ACaptionIsPastedWithThePhotoThatBeginsSoon) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    SetTimeSpan(*find("подпись"), 7700, 11'000);
    Select("ac, подпись");
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdCut);
    ++Composition().currentTime;
    session.commands.Run(session, kCmdPaste);
    for (const char* object : {"a 0-4000", "c 4000-8000", "подпись 3700-7000"})
        EXPECT_THAT(times(), testing::HasSubstr(object));
}

// Otherwise it would lie on the slide before, or be cut off at the start of the show.
TEST_F(SlideShow, ACaptionOfAnotherPhotoIsPastedWithTheOneThatWasCut) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    SetTimeSpan(*find("подпись"), 500, 4500);
    Select("подпись, b");
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    for (const char* object : {"b 0-4000", "подпись 4500-8"}) EXPECT_THAT(times(), testing::HasSubstr(object));
    session.Undo();
    MVEdit(session, "").ChangeComposition();  // then it can't return to its own photo
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    for (const char* object : {"b 0-4000", "подпись 0-4000"}) EXPECT_THAT(times(), testing::HasSubstr(object));
    UndoAll();
    for (const char* name : {"титул", "подпись", "c", "d", "слова"}) Composition().DeleteObject(*find(name));
    Composition().duration = find("песня")->duration = 8000;
    Composition().SelectObjects([](const MVObject& object) { return object.GetName() != "a"; });
    session.commands.Run(session, kCmdCut);
    MVEdit(session, "").ChangeComposition();
    session.commands.Run(session, kCmdPaste);
    EXPECT_THAT(times(), testing::HasSubstr("песня 0-8000")) << "music for both";
}

// They are as long as music, and began after the end of what the cut has left.
TEST_F(SlideShow, LongWordsArePastedWhereTheyAreHeard) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    static_cast<MVAudioSource*>(find("слова")->GetSource())->duration = find("слова")->duration = 9000;
    Select("a, b, слова, подпись");
    session.commands.Run(session, kCmdCut);
    MVEdit(session, "").ChangeComposition();
    session.commands.Run(session, kCmdPaste);
    EXPECT_LT(find("слова")->GetStart(), 8000);
}

TEST_F(SlideShow, WhatBeginsBesideItsSlideReturns) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    MVObject& photo = *find("c");  // was dragged over the one before it
    photo.inPoint = -600;
    photo.duration = 4600;
    find("слова")->origin = 7900;
    Composition().SelectObject(photo);
    session.SetCurrentTime(9000);
    session.commands.Run(session, kCmdCut);
    session.commands.Run(session, kCmdPaste);
    for (const char* object : {"c 7400-12000", "d 12000-16000", "слова 7900-12500"})
        EXPECT_THAT(times(), testing::HasSubstr(object));

    session.showsStoryboard = false;
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(Object(0).flags, 0U) << "a copy in the timeline has no slide to remember";
}

// It was chosen in the list of objects, while another slide was shown.
TEST_F(SlideShow, APhotoThatReturnsToItsSlideIsShown) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    session.SetCurrentTime(0);
    Composition().SelectObject(*find("b"));
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(5000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_TRUE(Composition().IsObjectThere(*find("b"), Composition().currentTime));
}

TEST_F(SlideShow, ASongIsPastedToTheStartOfTheSlide) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    find("песня")->duration = 9500;
    MVObject& song = Composition().AppendChild(MVAudioSource("/вторая.wav", 1000, 1, 60'000).CreateObject());
    SetTimeSpan(song, 9500, 16'000);
    Composition().SelectObject(song);
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("вторая")->GetStart(), 0);
}

TEST_F(SlideShow, SongsFollowEachOtherBelowALongSpeech) {
    SetTimeSpan(*find("песня"), 0, 9000);
    Composition().AppendChild(MVAudioSource("/речь.wav", 1000, 1, 9500).CreateObject()).origin = 7000;
    Composition().AppendChild(MVAudioSource("/вторая.wav", 1000, 1, 9000).CreateObject()).origin = 9000;
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("b")), LResult::Done);
    EXPECT_EQ(find("вторая")->GetStart(), 9000);
}

TEST_F(SlideShow, WordsOnAShortLastSlideAreNoSong) {
    session.showsStoryboard = true;
    MVObject& words = Composition().AppendChild(MVAudioSource("/конец.wav", 1000, 1, 3500).CreateObject());
    words.origin = 12'000;
    SetObjectDuration(session, find("d")->Serial(), 1000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("a")), LResult::Done);
    EXPECT_EQ(words.duration, 3500);
    SetObjectDuration(session, find("d")->Serial(), 4000);
    EXPECT_EQ(find("песня")->GetEnd(), 16'000);
}

// With the pasted photo, there are three for a moment, which would make words of the song.
TEST_F(SlideShow, ASongStaysIfOneOfTwoPhotosReturns) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    for (const char* name : {"c", "d", "титул", "слова"}) Composition().DeleteObject(*find(name));
    SetTimeSpan(*find("подпись"), 500, 3500);
    SetTimeSpan(*find("песня"), 0, 6500);
    Composition().duration = 8000;
    Composition().SelectObject(*find("a"));
    const std::string before = times();
    session.commands.Run(session, kCmdCut);
    session.commands.Run(session, kCmdPaste);
    EXPECT_TRUE(find("песня")) << before << times();
}

TEST_F(SlideShow, WhatHadASlideWithoutAPhotoGetsItAgain) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    for (const char* name : {"c", "слова"}) Composition().DeleteObject(*find(name));
    auto& compositions = session.GetProject().compositions;
    auto& nested = *compositions.emplace_back(std::make_unique<MVSourceComposition>("", LAspectRatio(), 4000, 30));
    std::unique_ptr<MVObject> scenes[] = {std::make_unique<MVObjectComposition>(&nested),
                                          std::make_unique<MVObjectText>("")};
    for (auto& added : scenes) {
        MVObject& scene = Composition().InsertChild(0, std::move(added));
        scene.MVObject::SetName("сцена");
        SetTimeSpan(scene, 8000, 12'000);
        scene.GetTransform().GetPosition().AddKeyAtTime(0);
        for (const std::string names : {"сцена", "сцена, d"}) {
            Select(names);
            session.SetCurrentTime(9000);
            session.commands.Run(session, kCmdCut);
            EXPECT_EQ(Composition().duration, names == "сцена" ? 12'000 : 8000);
            session.commands.Run(session, kCmdPaste);
            EXPECT_EQ(find("сцена")->GetStart(), 8000) << names;
            EXPECT_EQ(find("d")->GetStart(), 12'000) << names;
        }
        Composition().DeleteObject(*find("сцена"));
    }
}

// Otherwise the other composition would only show its start.
TEST_F(SlideShow, IsSeenUntilItsEndWhereItIsNested) {
    auto& compositions = session.GetProject().compositions;
    auto& film = *compositions.emplace_back(std::make_unique<MVSourceComposition>("", LAspectRatio(), 60'000, 30));
    for (const double speed : {1.0, -2.0}) {
        MVObject& shown = film.AppendChild(std::make_unique<MVObjectComposition>(&Composition()));
        shown.speed = speed;
        SetTimeSpan(shown, 5000, 5000 + shown.GetFullDuration());
        for (const double length : {1000, 4000}) {
            EXPECT_EQ(SetSlideLength(task, session, SlideOf("a"), length), LResult::Done);
        }
        EXPECT_EQ(shown.GetStart(), 5000) << speed;
        EXPECT_EQ(shown.duration, shown.GetFullDuration()) << speed;
        EXPECT_EQ(shown.inPoint, 0) << speed;
    }
}

// Titles last until the end of the composition, and others appear when the photos are gone.
TEST_F(SlideShow, KeepsWhatFollowsThePhotosIfAllIsCutAndPasted) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().duration = 30'000;
    find("титул")->duration = 30'000;
    Add<MVObjectShape>("конец", 20'000, 25'000);
    const std::string before = times();
    for (const bool hasOwnSlide : {false, true}) {  // the title, after the photos
        if (hasOwnSlide) find("титул")->GetTransform().GetPosition().AddKeyAtTime(16'000);
        for (const int command : {kCmdSelectAll, kCmdCut, kCmdPaste}) session.commands.Run(session, command);
        EXPECT_EQ(times(), before);
        EXPECT_EQ(Composition().duration, 30'000);
        UndoAll();
    }
}

TEST_F(SlideShow, SongsFollowEachOtherBeyondTheEnd) {
    Object(7).duration = 13'000;  // until the last slide
    Composition().AppendChild(MVAudioSource("/вторая.wav", 1000, 1, 60'000).CreateObject());
    for (const int64_t start : {13'000, 12'500}) {
        Object(8).origin = start;
        EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
        EXPECT_EQ(find("песня")->GetEnd(), 13'000);
        EXPECT_EQ(find("вторая")->GetStart(), start);
        session.Undo();
    }
}

TEST_F(SlidesTest, WhatIsAttachedFollowsAParentThatDiffersOnOneOfThem) {
    session.showsStoryboard = true;
    Object(1).GetTransform().SetParent(&Object(0).GetTransform(), 0);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (int i = 0; i < 3; ++i) position(0).SetKeyAtTime({0.1 * i, 0}, 1000 * i);
    const auto look = [&] {
        std::string places;
        for (const int64_t time : {0, 500, 1000, 2000}) {
            for (const MVObject* each : Composition().GetVisibleObjectsAt(time))
                places += FormatString(" %.2f", each->LocalToWorld({0, 0}, each->GetLocalTime(time)).x);
        }
        return places;
    };
    const std::string before = look();
    session.SetCurrentTime(1000);
    {
        MVEdit edit(session, "");
        edit.KeepOnSlide(Object(0));
    }
    EXPECT_EQ(Composition().ListObjects().size(), 6U);
    EXPECT_EQ(look(), before);
}

TEST_F(SlidesTest, AParentIsOnAllSlidesOfWhatFollowsIt) {
    session.showsStoryboard = true;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    MVObject& parent = Composition().InsertChild(0, std::make_unique<MVObjectNull>("Родитель"));
    parent.duration = Composition().duration;
    Object(1).GetTransform().LinkParent(&parent.GetTransform());
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(times(), "Родитель 0-3000 левый 0-3000 правый 0-3000 ");
}

TEST_F(SlidesTest, ANewParentIsMovedOnTheCurrentOneAlone) {
    session.commands.Add(ListObjectCommands());
    session.showsStoryboard = true;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.commands.Run(session, kCmdParentObject);
    session.SetCurrentTime(1000);
    MVPointParameter& place = Object(0).GetTransform().GetPosition();
    MVEdit edit(session, "");
    WriteValue(edit, Composition(), Object(0), place, MVPoint{0.3, 0});
    for (const double time : {0, 1000, 2000}) EXPECT_EQ(place.GetValueAtTime(time).x, time == 1000 ? 0.3 : 0) << time;
}

TEST_F(SlidesTest, AllLettersOfAnAnimatedTextAppearOnEach) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 30'000;
    auto& text = Composition().AppendChild(std::make_unique<MVObjectText>());
    text.duration = 30'000;
    text.animationMode = MVTextAnimation::Typewriter;
    MVNumberParameter& progress = text.GetTextAnimParam(MVPropertyId::TextAnimation);
    progress.SetKeyAtTime(0, 0);
    progress.SetKeyAtTime(1, 3000);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(Composition().duration, 4000) << "the text is typed as it was, and then read";
    EXPECT_EQ(SetSlideLength(task, session, 0, 1000), LResult::Done);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    const auto getProgress = [&](int64_t time) {
        auto& seen = static_cast<MVObjectText&>(*Composition().GetVisibleObjectsAt(time).at(0));
        return seen.GetTextAnimParam(MVPropertyId::TextAnimation).GetValueAtTime(seen.GetLocalTime(time));
    };
    for (const bool isDivided : {false, true}) {
        session.SetCurrentTime(1000);
        MVEdit edit(session, "");
        if (isDivided) edit.KeepOnSlide(*Composition().GetVisibleObjectsAt(1000).at(0));
        for (int i = 0; i < 3; ++i) {
            EXPECT_NEAR(getProgress(1000 * i), 0, 0.01) << i;
            EXPECT_NEAR(getProgress(1000 * i + 500), 0.5, 0.02) << i;
            EXPECT_NEAR(getProgress(1000 * i + 990), 1, 0.02) << i;
        }
        if (isDivided) continue;
        EXPECT_EQ(DeleteSlide(task, session, 2), LResult::Done);
        for (const int64_t time : {500, 1500}) EXPECT_NEAR(getProgress(time), 0.5, 0.02) << time;
        session.Undo();
        EXPECT_EQ(SetSlideLength(task, session, 1, 3000), LResult::Done);
        for (const int64_t time : {2000, 3000, 3990}) EXPECT_NEAR(getProgress(time), 1, 0.02) << time;
        EXPECT_NEAR(getProgress(4000), 0, 0.01);
        session.Undo();
    }
}

// Who drags a bar out to the left in the timeline hides its beginning.
TEST_F(SlideShow, WhatBeginsBeforeItHasASlide) {
    for (const bool isPhoto : {false, true}) {
        Composition().RemoveChildren();
        Composition().duration = 4000;
        MVObject& first = isPhoto ? Composition().AppendChild(photo_.CreateObject())
                                  : Composition().AppendChild(std::make_unique<MVObjectText>());
        SetTimeSpan(first, -500, 4000);
        if (isPhoto) first.GetTransform().GetPosition().AddKeyAtTime(0);
        PlaceNewPhoto();
        EXPECT_THAT(starts(), ElementsAre(0));
        EXPECT_EQ(first.GetEnd(), 4000);
        EXPECT_EQ(added_[0]->GetStart(), 4000);
    }
}

TEST_F(SlideShow, MusicFadesOutAtTheEndOfTheShow) {
    for (const auto& [time, volume] :
         std::map<int, double>{{0, -20}, {1000, 0}, {11'500, -5}, {14'000, 0}, {16'000, -48}})
        Object(7).GetVolume().SetKeyAtTime(volume, time);
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    EXPECT_THAT(find("песня")->GetVolume().CopyKeyTimes(), ElementsAre(0, 1000, 10'000, 12'000));
    session.Undo();
    PlaceNewPhoto();
    EXPECT_THAT(find("песня")->GetVolume().CopyKeyTimes(), ElementsAre(0, 1000, 11'500, 15'000, 17'000));
}

// Another song follows it when the show is longer.
TEST_F(SlideShow, TheFirstSongFadesOutAtTheEndOfAShortShow) {
    session.showsStoryboard = true;
    MVNumberParameter& volume = find("песня")->GetVolume();
    volume.SetKeyAtTime(0, 14'000);
    volume.SetKeyAtTime(-48, 16'000);
    find("песня")->duration = 17'000;
    Composition().AppendChild(MVAudioSource("/вторая.wav", 1000, 1, 60'000).CreateObject()).origin = 17'000;
    for (const int64_t duration : {16'500, 11'000, 15'000, 30'000}) {
        ChangeCompositionDuration(session, Composition().Serial(), duration);
        const auto end = static_cast<double>(std::min<int64_t>(duration, 17'000));
        EXPECT_THAT(volume.CopyKeyTimes(), ElementsAre(end - 2000, end));
    }
}

TEST_F(SlidesTest, ATitleStaysSeenAfterItHasFadedIn) {
    Composition().RemoveChildren();
    std::vector<std::unique_ptr<MVObject>> photos;
    for (int i = 0; i < 3; ++i) photos.push_back(MVImageSource("/a.png", kPhoto).CreateObject());
    PlaceOnSlides(session.GetProject(), Composition(), photos);
    for (auto& photo : photos) Composition().AppendChild(std::move(photo));
    MVObject& title = Composition().InsertChild(0, std::make_unique<MVObjectShape>("название"));
    SetTimeSpan(title, 0, Composition().duration);
    MVNumberParameter& opacity = title.GetTransform().GetOpacity();
    opacity.SetKeyAtTime(0, 0);
    opacity.SetKeyAtTime(1, 500);
    const size_t last = ListSlides(Composition()).size() - 1;
    EXPECT_EQ(SetSlideLength(task, session, last - 1, 4000), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, last, 0), LResult::Done);
    const auto expectSeen = [&] {
        for (int64_t time = 600; time < Composition().duration; time += 100) {
            EXPECT_EQ(opacity.GetValueAtTime(title.GetLocalTime(time)), 1) << time;
        }
    };
    expectSeen();
    // Also if the fade lasts longer than the first slide.
    opacity.RemoveKeys();
    EXPECT_EQ(SetSlideLength(task, session, 0, 400), LResult::Done);
    opacity.SetKeyAtTime(0, static_cast<double>(title.inPoint));
    opacity.SetKeyAtTime(1, static_cast<double>(title.inPoint) + 500);
    EXPECT_EQ(MoveSlide(task, session, 0, ListSlides(Composition()).size() - 1), LResult::Done);
    expectSeen();
}

// Each photo has a caption and words, and every second one a fade. Whatever is done to the slides, all of that stays
// with its photo, and the photos follow each other without a gap.
TEST_F(SlidesTest, KeepEverythingThatBelongsToAPhoto) {
    Composition().RemoveChildren();
    session.showsStoryboard = true;
    std::mt19937 random(7);
    const auto any = [&](size_t count) { return random() % count; };
    int last = 0;
    const auto addPhoto = [&] {
        const std::string name = std::to_string(++last);
        std::vector<std::unique_ptr<MVObject>> added;
        added.push_back(MVImageSource(name + ".png", kPhoto).CreateObject());
        MVObject& photo = *added[0];
        MVEdit edit(session, "Добавить файл в проект");
        const size_t place = PlaceOnSlides(edit.ChangeProject(), Composition(), added);
        if (last % 2 == 0) {
            photo.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
            photo.GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
        }
        const int64_t start = photo.GetStart();
        Composition().InsertChild(place, std::move(added[0]));
        MVObject& caption = Composition().InsertChild(place, std::make_unique<MVObjectShape>("подпись " + name));
        caption.origin = start + 500;
        caption.duration = 4000;
        MVObject& words =
            Composition().AppendChild(MVAudioSource("слова " + name + ".wav", 1000, 1, 4600).CreateObject());
        words.origin = start;
    };
    for (int i = 0; i < 12; ++i) addPhoto();
    Composition().AppendChild(MVAudioSource("песня.wav", 1000, 1, 600'000).CreateObject()).duration =
        Composition().duration;
    Composition().InsertChild(0, std::make_unique<MVObjectShape>("титул")).duration = Composition().duration;

    const auto isPhoto = [](const MVObject& object) { return object.Type() == MVNodeType::ImageObject; };
    const auto photosInOrder = [&] {
        std::vector<MVObject*> photos;
        for (MVObject& object : Composition().Objects()) {
            if (isPhoto(object)) photos.push_back(&object);
        }
        std::ranges::sort(photos, {}, &MVObject::GetStart);
        return photos;
    };
    for (int step = 0; step < 150; ++step) {
        const std::vector<MVSlide> slides = ListSlides(Composition());
        const size_t slide = any(slides.size());
        const size_t what = any(10);
        if (what < 5) {
            (void)MoveSlide(task, session, slide, any(slides.size()));
        } else if (what == 5 && last < 60) {
            addPhoto();
        } else if (what == 6 && photosInOrder().size() > 4) {
            (void)DeleteSlide(task, session, slide);
        } else if (what == 7) {
            (void)SetSlideLength(task, session, slide, 4000.0 + static_cast<double>(any(6000)));
        } else if (what == 8) {
            SetObjectDuration(session, photosInOrder()[any(photosInOrder().size())]->Serial(),
                              4000 + static_cast<int64_t>(any(6000)));
        } else {
            session.Undo();
            if (any(2)) session.Redo();
        }
        int64_t time = 0;
        for (MVObject* const photo : photosInOrder()) {
            const std::string& name = photo->GetName();
            const MVObject* const caption = find("подпись " + name);
            const MVObject* const words = find("слова " + name);
            ASSERT_TRUE(caption && words) << step << " " << name;
            ASSERT_EQ(photo->GetStart(), time) << step << " " << name;
            time = photo->GetEnd();
            ASSERT_GE(caption->GetStart(), photo->GetStart()) << step << " " << name;
            ASSERT_LE(caption->GetEnd(), photo->GetEnd()) << step << " " << name;
            ASSERT_GE(caption->duration, photo->duration / 3) << step << " " << name;
            ASSERT_EQ(words->GetStart(), photo->GetStart()) << step << " " << name;
            ASSERT_EQ(words->duration, 4600) << step << " " << name;
            MVNumberParameter& opacity = photo->GetTransform().GetOpacity();
            const double first = static_cast<double>(photo->inPoint),
                         end = first + static_cast<double>(photo->duration);
            ASSERT_EQ(opacity.GetValueAtTime(first), std::stoi(name) % 2) << step << " " << name;
            ASSERT_EQ(opacity.GetValueAtTime(end - 1), 1) << step << " " << name;
        }
        ASSERT_EQ(Composition().duration, time) << step;
        ASSERT_EQ(find("титул")->GetEnd(), time) << step;
        ASSERT_EQ(find("песня")->GetEnd(), time) << step;
        ASSERT_EQ(Composition().GetChildren().size(), photosInOrder().size() * 3 + 2) << step;
    }
}

TEST_F(SlidesTest, AVideoWithPosesKeepsItsEnd) {
    Composition().RemoveChildren();
    MVObject& video =
        Composition().AppendChild(MVVideoSource("/a.mp4", LMediaVideoFormat(kPhoto), 4000).CreateObject());
    Composition().duration = 4000;
    for (const double time : {0, 1500}) {
        video.GetTransform().GetPosition().AddKeyAtTime(time);
        video.GetTransform().GetScale().AddKeyAtTime(time);
        video.GetTransform().GetRotation().AddKeyAtTime(time);
    }
    EXPECT_EQ(SetSlideLength(task, session, 0, 2500), LResult::Done);
    EXPECT_EQ(SetSlideLength(task, session, 0, 1500), LResult::Done);
    EXPECT_EQ(times(), "a 0-4000 ");
}

TEST_F(SlidesTest, LastAsLongAsTheirVideos) {
    Composition().RemoveChildren();
    session.showsStoryboard = true;
    std::vector<std::unique_ptr<MVObject>> videos;
    for (const char* path : {"/a.mp4", "/b.mp4"}) {
        videos.push_back(MVVideoSource(path, LMediaVideoFormat(LImageFormat(PixelBGRA32, 16, 9)), 4000).CreateObject());
    }
    PlaceOnSlides(session.GetProject(), Composition(), videos);
    for (auto& video : videos) Composition().AppendChild(std::move(video));
    const auto all = [&] {
        std::string text;
        for (const MVSlide& slide : ListSlides(Composition())) text += FormatString("%g-%g ", slide.start, slide.end);
        return text + times();
    };
    const std::string before = all();
    EXPECT_EQ(before, "0-4000 4000-8000 a 0-4000 b 4000-8000 ");
    const struct {
        size_t video;
        double speed;
        const char* times;
    } changes[] = {
        {0, 2, "0-2000 2000-6000 a 0-2000 b 2000-6000 "},
        {0, -0.5, "0-8000 8000-12000 a 0-8000 b 8000-12000 "},
        {1, 4, "0-4000 4000-5000 a 0-4000 b 4000-5000 "},
    };
    for (const auto& [video, speed, expected] : changes) {
        SetObjectSpeed(session, Object(video).Serial(), speed);
        EXPECT_EQ(all(), expected);
        EXPECT_THAT(session.GetUndoSteps().GetUndoCaption(), testing::EndsWith("Изменить скорость объекта"));
        session.Undo();
        EXPECT_EQ(all(), before);
    }
    SetObjectDuration(session, Object(0).Serial(), 1500);
    EXPECT_EQ(all(), "0-1500 1500-5500 a 0-1500 b 1500-5500 ");
    EXPECT_EQ(SetSlideLength(task, session, 0, 9000), LResult::Done);
    EXPECT_EQ(all(), before) << "there is no more of the video";
    session.Undo();
    session.Undo();

    // A fade keeps its length, too.
    MVNumberParameter& opacity = Object(0).GetTransform().GetOpacity();
    opacity.SetKeyAtTime(0, 0);
    opacity.SetKeyAtTime(1, 1000);
    opacity.SetEaseHandles(opacity.Keys()[0]);
    const double eased = opacity.GetValueAtTime(300);
    for (const double speed : {0.1, -0.5, 0.5}) {
        SetObjectSpeed(session, Object(0).Serial(), speed);
        EXPECT_NEAR(Object(0).GetTransform().GetOpacity().GetValueAtTime(300), eased, 1e-6) << speed;
        if (speed == 0.5) EXPECT_EQ(all(), "0-1000 1000-8000 8000-12000 a 0-8000 b 8000-12000 ");
        session.Undo();
    }

    // The background of several slides doesn't change them.
    MVVideoSource background("/c.mp4", LMediaVideoFormat(LImageFormat(PixelBGRA32, 16, 9)), 8000);
    Composition().AppendChild(background.CreateObject());
    SetObjectSpeed(session, Object(2).Serial(), 2);
    EXPECT_EQ(all(), "0-1000 1000-4000 4000-8000 a 0-4000 b 4000-8000 c 0-4000 ");
}

TEST_F(SlidesTest, OnlyWhatIsSeenOfAClipTurnsAround) {
    MVVideoSource video("/a.mp4", LMediaVideoFormat(kPhoto), 60'000);
    MVObject& clip = Composition().AppendChild(video.CreateObject());
    clip.inPoint = 20'000;
    clip.duration = 10'000;
    clip.origin = -22'000;  // from its 22nd second to its 25th, the composition shows it
    SetObjectSpeed(session, clip.Serial(), -1);
    EXPECT_EQ(clip.GetStart(), 0);
    EXPECT_EQ(clip.inPoint, 60'000 - 25'000);
    EXPECT_EQ(clip.duration, 3000);
}

// Until then it shows its last frame.
TEST_F(SlidesTest, LastAsLongAsBeforeIfAFileIsReplacedByAShorterVideo) {
    Composition().RemoveChildren();
    MVVideoSource video("/a.mp4", LMediaVideoFormat(kPhoto), 3000);
    for (const int64_t start : {0, 5000}) {
        MVObject& photo = Composition().AppendChild(MVImageSource("/a.png", kPhoto).CreateObject());
        photo.origin = start;
        photo.GetTransform().GetPosition().AddKeyAtTime(0);
    }
    Composition().duration = 10'000;
    ReplaceSourceKeepingProperties(Composition(), Object(0), video);
    EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
    EXPECT_EQ(times(), "a 5000-10000 a 0-5000 ");
}

// A show may last longer than the clip at its end, for example as long as its music.
TEST_F(SlidesTest, LeaveNoGapBehindAClip) {
    Composition().RemoveChildren();
    const auto addAtEnd = [&](auto source) {
        std::unique_ptr<MVObject> added[] = {source.CreateObject()};
        added[0]->duration = 4000;
        PlaceOnSlides(session.GetProject(), Composition(), added);
        Composition().AppendChild(std::move(added[0]));
    };
    addAtEnd(MVImageSource("/a.png", kPhoto));
    addAtEnd(MVVideoSource("/b.mp4", LMediaVideoFormat(kPhoto), 4000));
    ChangeCompositionDuration(session, Composition().Serial(), 15'000);
    ASSERT_EQ(times(), "a 0-4000 b 4000-8000 ");
    const struct {
        std::function<LResult()> change;
        const char* times;
        int64_t duration;
    } changes[] = {
        {[&] { return MoveSlide(task, session, 1, 0); }, "a 4000-15000 b 0-4000 ", 15'000},
        {[&] { return MoveSlide(task, session, 0, 1); }, "a 4000-15000 b 0-4000 ", 15'000},
        {[&] { return DuplicateSlide(task, session, 1); }, "a 0-4000 b 1 8000-12000 b 4000-8000 ", 19'000},
        {[&] { return SetSlideLength(task, session, 1, 4000); }, "a 0-4000 b 4000-8000 ", 8000},
        {[&] { return SetSlideLength(task, session, 1, 3000); }, "a 0-4000 b 4000-7000 ", 7000},
    };
    for (const auto& each : changes) {
        EXPECT_EQ(each.change(), LResult::Done);
        EXPECT_EQ(times(), each.times);
        EXPECT_EQ(Composition().duration, each.duration);
        session.Undo();
    }
    addAtEnd(MVImageSource("/c.png", kPhoto));
    EXPECT_EQ(times(), "a 0-4000 b 4000-8000 c 8000-12000 ");
}

TEST_F(SlidesTest, ShowAVideoTwiceIfItIsDuplicated) {
    Composition().RemoveChildren();
    std::vector<std::unique_ptr<MVObject>> video;
    video.push_back(MVVideoSource("/a.mp4", LMediaVideoFormat(LImageFormat(PixelBGRA32, 16, 9)), 4000).CreateObject());
    PlaceOnSlides(session.GetProject(), Composition(), video);
    Composition().AppendChild(std::move(video[0]));
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(times(), "a 1 4000-8000 a 0-4000 ");
}

TEST_F(SlidesTest, KeepLimbsOnTheirBody) {
    position(0).SetKeyAtTime({0, 0}, 0);
    position(0).SetKeyAtTime({1, 0}, 1000);
    position(0).SetKeyAtTime({0, 1}, 2000);
    for (MVObject& object : Composition().Objects()) object.duration = 3000;
    Object(1).GetTransform().SetParent(&Object(0).GetTransform(), 0);
    Object(1).inPoint = 1000;  // it begins with the second slide
    Object(1).duration = 2000;
    const auto getWay = [&](int64_t time) {
        const auto place = [&](size_t i) { return Object(i).LocalToWorld({}, Object(i).GetLocalTime(time)); };
        return place(1) - place(0);
    };
    const MVPoint before = getWay(1500);
    EXPECT_EQ(SetSlideLength(task, session, 0, 1700), LResult::Done);
    EXPECT_EQ(Object(1).GetStart(), 1700);
    for (const int64_t time : {1800, 2200, 3600}) {
        EXPECT_NEAR(getWay(time).x, before.x, 1e-9) << time;
        EXPECT_NEAR(getWay(time).y, before.y, 1e-9) << time;
    }
}

// Otherwise, masks would leave what they follow in a video.
TEST_F(SlidesTest, WithoutThemAnimationsShowTheSameFramesBackwards) {
    constexpr int kFrames = 90;
    for (const int64_t duration : {3000, 2990}) {  // it may end between two frames
        Composition().RemoveChildren();
        MVObjectText& text = Composition().AppendChild(std::make_unique<MVObjectText>("", MVPoint()));
        MVNumberParameter& rotation = text.GetTransform().GetRotation();
        text.duration = duration;
        for (int i = 0; i < kFrames; ++i) {
            const auto time = static_cast<double>(TimeOfFrame(i, 30));
            rotation.SetKeyAtTime(i, time);
            text.GetText().AddKeyAtTime(time).value.SetText(std::to_string(i));
        }
        for (const double speed : {-1, 1}) {
            SetObjectSpeed(session, text.Serial(), speed);
            for (int i = 0; i < kFrames; ++i) {
                const auto time = static_cast<double>(TimeOfFrame(i, 30));
                const int shown = speed < 0 ? kFrames - 1 - i : i;
                EXPECT_NEAR(rotation.GetValueAtTime(time), shown, 0.05) << duration;
                EXPECT_EQ(text.GetText().GetValueAtTime(time).GetText(), std::to_string(shown)) << duration;
            }
        }
    }
}

TEST_F(SlidesTest, ClipsEndOnAFrameAtAnySpeed) {
    const auto make = [&](int64_t length) -> MVObject& {
        MVVideoSource source("/a.mp4", LMediaVideoFormat(LImageFormat(PixelBGRA32, 16, 9)), length);
        return Composition().AppendChild(source.CreateObject());
    };
    MVObject &part = make(60'000), &whole = make(1010);
    part.duration = 2000;
    for (const MVObject* clip : {&part, &whole}) SetObjectSpeed(session, clip->Serial(), 0.37);
    EXPECT_EQ(part.duration, 5400) << "162.16 frames of 30 a second";
    EXPECT_EQ(whole.duration, 2730) << "81.9 frames, and then there is no more of it";

    auto& compositions = session.GetProject().compositions;
    auto& step = *compositions.emplace_back(std::make_unique<MVSourceComposition>("", LAspectRatio(), 3000, 30));
    MVObject& dancer = Composition().AppendChild(std::make_unique<MVObjectComposition>(&step));
    dancer.duration = 3000;
    SetObjectSpeed(session, dancer.Serial(), 1.1);
    EXPECT_EQ(dancer.duration, 2700) << "81.8 frames: the last one would be seen through the next step";
    SetObjectSpeed(session, dancer.Serial(), 1);
    EXPECT_EQ(dancer.duration, 3000);

    for (MVObject* object : {&whole, &dancer}) {
        object->speed = 1;
        object->duration = 6000;  // the source has become shorter
        SetObjectSpeed(session, object->Serial(), 1.1);
        EXPECT_EQ(object->duration, 5455);
    }
}

// After any operations on random slides, each slide still looks the same.
TEST_F(SlidesTest, AreRearrangedWithoutLosingAnything) {
    std::mt19937 random(5);
    for (int round = 0; round < 60; ++round) {
        for (size_t i = 0; i < 2; ++i) {
            Object(i).duration = 3000;
            position(i).RemoveKeys();
            for (int key = 0; key < 4; ++key) {
                position(i).SetKeyAtTime({random() % 100 / 10.0, 0}, static_cast<double>(random() % 2900));
            }
        }
        Composition().duration = 3000;
        std::vector<std::array<double, 3>> expected;  // x of both objects, and the length of the slide
        const auto read = [&] {
            std::vector<std::array<double, 3>> slides;
            for (const MVSlide& slide : ListSlides(Composition())) {
                slides.push_back({position(0).GetValueAtTime(slide.start).x, position(1).GetValueAtTime(slide.start).x,
                                  slide.GetLength()});
            }
            return slides;
        };
        expected = read();
        const size_t count = expected.size(), from = random() % count, to = random() % count;
        const auto at = expected.begin() + static_cast<ptrdiff_t>(from);
        const auto slide = *at;
        switch (round % 4) {
            case 0:
                expected.insert(at, slide);
                EXPECT_EQ(DuplicateSlide(task, session, from), LResult::Done);
                break;
            case 1:
                expected.erase(at);
                EXPECT_EQ(DeleteSlide(task, session, from), LResult::Done);
                break;
            case 2:
                expected.erase(at);
                expected.insert(expected.begin() + static_cast<ptrdiff_t>(to), slide);
                EXPECT_EQ(MoveSlide(task, session, from, to) == LResult::Done, from != to);
                break;
            default: (*at)[2] = 777; EXPECT_EQ(SetSlideLength(task, session, from, 777), LResult::Done);
        }
        const auto found = read();
        ASSERT_EQ(found.size(), expected.size()) << round;
        for (size_t i = 0; i < found.size(); ++i) {
            for (size_t j = 0; j < 3; ++j) EXPECT_NEAR(found[i][j], expected[i][j], 1e-9) << round << " " << i;
        }
    }
}

}  // namespace
