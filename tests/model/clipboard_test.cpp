/*
 * Checks what MVClipboard takes from the selection of a composition and where it puts it: whole
 * objects, properties, masks, effects or selected keys. The fixture is also the receiver of the
 * clipboard's edit events, so its log shows which steps a paste went through and stays empty if
 * nothing was begun. A test usually sets a selection and the current time, copies, changes the
 * selection or the composition, and pastes. The clipboard keeps its content, so one copy can be
 * pasted several times. Key times are local to their object, so the expected ones depend on its
 * origin.
 */
#include "model/clipboard.h"

#include <gmock/gmock.h>

#include "model/effect_catalogue.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "platform/loop.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Clipboard : public testing::Test, public MVEditEvents {
public:
    void BeforeEdit(const std::string& name) override { log.push_back(name); }
    // Logs the object that is about to get properties. Pasting goes on after the answer `false`,
    // as the test Keys shows.
    bool BeforePaste(MVObject& object, const MVModelNode&) override {
        log.push_back("into " + object.GetName());
        return false;
    }
    void ObjectsAdded(const MVObject& first, int count) override {
        log.push_back("added " + std::to_string(count) + " from " + first.GetName());
    }
    void EditDone() override { log.push_back("done"); }

    // Each composition is held by its own pointer, so references to earlier ones stay valid when
    // the list grows. They don't outlive a ReplaceWith, after which the tests look the
    // compositions up again.
    MVSourceComposition& AddComposition() {
        return *project.compositions.emplace_back(
            std::make_unique<MVSourceComposition>("", LAspectRatio{16, 9}, 10'000));
    }
    // Selects exactly the given objects and copies them. If some of their keys are selected,
    // KeepObjects makes the clipboard take the keys; without that call it takes the whole objects,
    // as AMovedObjectIsPastedWhole shows.
    void Copy(std::initializer_list<MVObject*> objects) {
        for (MVObject& object : composition.Objects()) object.selected = false;
        for (MVObject* object : objects) object->selected = true;
        if (composition.HasSelectedKeys()) composition.KeepObjects();  // as after a click on them
        clipboard.Copy(&composition);
    }
    // Empties the log as well, so that the next check sees just the events that came after this
    // one.
    std::vector<std::string> TakeLog() { return std::exchange(log, {}); }

    // This must be declared before the two references below, whose initializers add compositions
    // to it.
    MVProject project;
    MVSourceComposition &composition = AddComposition(), &other = AddComposition();
    MVClipboard clipboard{*this};
    std::vector<std::string> log;
};

MVObject& AddNull(MVSourceComposition& composition, const char* name, MVPoint position = {}) {
    return composition.AppendChild(std::make_unique<MVObjectNull>(name, position));
}

// A composition is a source like a film, so it can be shown as an object inside another one.
MVObject& AddShown(MVSourceComposition& in, MVSourceComposition& shown) {
    MVObject& object = in.AppendChild(shown.CreateObject());
    object.SetName("вложенная");
    return object;
}

std::vector<std::string> Names(const MVSourceComposition& composition) {
    std::vector<std::string> all;
    for (const MVObject& object : composition.Objects()) all.push_back(object.GetName());
    return all;
}

}  // namespace

TEST_F(Clipboard, ObjectsKeepTheirOrderAndParents) {
    MVObject &b = AddNull(composition, "b", {2, 0}), &a = AddNull(composition, "a", {1, 1}),
             &c = AddNull(composition, "c", {3, 3});
    // This makes a chain: `a` hangs on `b`, and `b` on `c`. Later `c` isn't copied, so `b` loses
    // its parent but `a` doesn't.
    a.GetTransform().LinkParent(&b.GetTransform());
    b.GetTransform().LinkParent(&c.GetTransform());
    // The turning `c` carries the others along, so the place of the copies depends on the time at
    // which they are freed from it.
    c.GetTransform().GetRotation().SetKeyAtTime(0, 0);
    c.GetTransform().GetRotation().SetKeyAtTime(90, 1000);
    b.origin = a.origin = 400;
    b.duration = 100;  // it is no longer there, but what is attached to it is
    composition.currentTime = 900;
    const MVPoint before = a.GetQuadAtTime(500).corners[2];

    // The arguments are in the opposite order to the composition's. The copies must follow the
    // composition, `b` before `a`.
    Copy({&a, &b});
    AddNull(other, "d").selected = true;
    // The first paste goes in front of the selected `d` and the second in front of the first,
    // which gives b, a, b, a, d.
    for (int twice = 0; twice < 2; ++twice) clipboard.Paste(&other);
    // Each paste is an edit of its own, so each can be undone alone.
    EXPECT_THAT(TakeLog(), ElementsAre("Вставить объекты", "added 2 from b", "done", "Вставить объекты",
                                       "added 2 from b", "done"));
    EXPECT_THAT(Names(other), ElementsAre("b", "a", "b", "a", "d"));
    const auto pasted = other.GetSelectedObjects();
    ASSERT_EQ(pasted.size(), 2u);
    // The link has to lead to the `b` of the same paste, not to the one that was copied or to that
    // of the other paste.
    EXPECT_EQ(pasted[1]->GetTransform().GetParentTransform(), &pasted[0]->GetTransform());
    EXPECT_EQ(pasted[0]->GetTransform().GetParentTransform(), nullptr);
    const MVPoint after = pasted[1]->GetQuadAtTime(500).corners[2];
    EXPECT_LT(std::hypot(after.x - before.x, after.y - before.y), 1e-8)
        << "it stands where it stood when it was copied";
    // Objects()[3] is the `a` from the first paste. Both come from one copy but need different
    // serial numbers.
    EXPECT_NE(pasted[1]->Serial(), other.Objects()[3].Serial());
}

TEST_F(Clipboard, WhatWasCutReturnsToItsFamily) {
    AddNull(composition, "рука", {3, 0});
    AddNull(composition, "тело", {1, 1});
    AddNull(composition, "поезд");
    // Looks the object up anew each time, because cutting and pasting replaces it and an earlier
    // reference would dangle. The name must exist, as the result of the search is used unchecked.
    const auto find = [&](const std::string& name) -> MVTransform& {
        const std::vector<MVObject*> all = composition.ListObjects();
        return (*std::ranges::find(all, name, &MVObject::GetName))->GetTransform();
    };
    // Takes each object whose name occurs in `names`, so "рука, поезд" cuts two at once.
    // CopyForCut has to run before the deletion, while the objects and their links are still
    // there.
    const auto cutAndPaste = [&](const std::string& names, MVSourceComposition& to) {
        composition.SelectObjects(
            [&](const MVObject& object) { return names.find(object.GetName()) != std::string::npos; });
        clipboard.CopyForCut(&composition);
        composition.DeleteSelectedObjects();
        clipboard.Paste(&to);
    };
    find("поезд").GetPosition().SetKeyAtTime({0, 0}, 0);
    find("поезд").GetPosition().SetKeyAtTime({9, 0}, 1000);
    find("поезд").GetScale().constant = {2, 1};  // distorts what turns in it
    find("тело").GetRotation().constant = 30;
    find("тело").LinkParent(&find("поезд"));
    find("рука").LinkParent(&find("тело"));
    composition.currentTime = 400;
    // Cuts the child, the middle one and the parent in turn, and then both ends without the middle
    // one. Links must return upwards as well as downwards.
    for (const char* name : {"рука", "тело", "поезд", "рука, поезд"}) {
        cutAndPaste(name, composition);
        EXPECT_EQ(find("рука").GetParentTransform(), &find("тело")) << name;
        EXPECT_EQ(find("тело").GetParentTransform(), &find("поезд")) << name;
        // The position is relative to the body. It must come back as 3, although the train moves
        // and distorts what it carries.
        EXPECT_NEAR(find("рука").GetPosition().constant.x, 3, 1e-9) << name;
    }
    // The clipboard still holds the arm and the train, but now the body has a train already.
    clipboard.Paste(&composition);
    EXPECT_EQ(find("тело").GetParentTransform()->GetChildTransforms().size(), 1U) << "only the first one gets it";
    // The other composition has no body to return to, so the arm arrives there without a parent.
    cutAndPaste("рука", other);
    EXPECT_FALSE(other.ListObjects()[0]->GetTransform().GetParentTransform());
}

TEST_F(Clipboard, NoCompositionShowsItself) {
    MVSourceComposition& middle = AddComposition();
    AddShown(middle, other);
    MVObject& shown = AddShown(composition, middle);  // `composition` shows `middle`, which shows `other`
    MVObject& child = AddNull(composition, "ребёнок", {1, 2});
    shown.GetTransform().GetPosition().constant = {5, 5};
    child.GetTransform().LinkParent(&shown.GetTransform());

    Copy({&shown});
    // Here `other` would show `middle`, which shows `other` again. The next paste would put
    // `middle` directly into itself.
    clipboard.Paste(&other);
    clipboard.Paste(&middle);
    EXPECT_THAT(log, IsEmpty()) << "nothing to undo";

    // Only the object that would close the circle is left out. Its child is pasted all the same.
    Copy({&shown, &child});
    clipboard.Paste(&other);
    EXPECT_THAT(Names(other), ElementsAre("ребёнок"));
    // The child was at 1 within a parent at 5, so without the parent it has to be at 6 to stay in
    // place.
    EXPECT_NEAR(other.Objects()[0].GetTransform().GetPosition().constant.x, 6, 1e-9) << "it stays without its parent";
    // Nothing shows `composition`, so here both objects can be pasted.
    clipboard.Paste(&composition);
    EXPECT_THAT(Names(composition), ElementsAre("вложенная", "ребёнок", "вложенная", "ребёнок"));
}

TEST_F(Clipboard, OutlivesWhatItShows) {
    Copy({&AddShown(composition, other)});
    EXPECT_EQ(clipboard.CountItemsUsing(other), 1);

    // Undo removes the composition and redo restores it, each time as a new object with the same serial number.
    const MVSerial serial = other.Serial();
    // Both copies are made while the two compositions exist. `undone` then loses the last one,
    // which is `other`, and `redone` keeps it.
    const std::unique_ptr<MVProject> redone = project.MakePrivateCopy(), undone = project.MakePrivateCopy();
    undone->compositions.pop_back();
    project.ReplaceWith(*undone);
    // Must follow each ReplaceWith, or the clipboard's items would still refer to compositions of
    // the replaced state.
    clipboard.RestoreCompositionLinks(project);
    MVSourceComposition& target = *project.compositions[0];
    clipboard.Paste(&target);
    // The single object is the one that was there before. It has lost its source and its bounds
    // are empty.
    ASSERT_EQ(target.Objects().size(), 1u) << "nothing was pasted that shows nothing";
    EXPECT_EQ(target.Objects()[0].GetSource(), nullptr);
    EXPECT_EQ(target.Objects()[0].GetBoundsAtTime(0), MVRectangle());

    project.ReplaceWith(*redone);
    clipboard.RestoreCompositionLinks(project);
    MVSourceComposition& back = *project.compositions[1];
    EXPECT_EQ(back.Serial(), serial);
    // The item found its composition again by the serial number, so it must have stayed in the
    // clipboard while the composition was gone.
    EXPECT_EQ(clipboard.CountItemsUsing(back), 1);
    clipboard.RemoveItemsUsing(back);
    EXPECT_TRUE(clipboard.IsEmpty());
}

TEST_F(Clipboard, Keys) {
    MVObject &from = AddNull(composition, "из"), &to = AddNull(composition, "в");
    MVNumberParameter& volume = from.GetVolume();
    // The keys have the values 1, 2 and 3. The last two are selected, so what is copied begins
    // with the value 2.
    for (const double time : {1000, 2000, 3000}) volume.SetKeyAtTime(time / 1000, time);
    for (const int selected : {1, 2}) volume.Keys()[selected].Set(MVKey::Selected);
    Copy({&from});
    EXPECT_EQ(clipboard.GetCopyNoun(&composition), "ключи анимации");

    composition.SelectObject(to);
    // The current time is 700 - 200 = 500 in the object's own time. The second key follows 1000 ms
    // later, at 1500, as in the original.
    to.origin = 200;
    composition.currentTime = 700;
    clipboard.Paste(&composition);
    EXPECT_THAT(TakeLog(), ElementsAre("Вставить свойства", "into в", "done"));
    EXPECT_THAT(to.GetVolume().CopyKeyTimes(), ElementsAre(500, 1500)) << "the first copied key is at the current time";
    EXPECT_EQ(to.GetVolume().Keys()[0].value, 2);

    // Pasting into the same property adds keys, since some are selected.
    composition.SelectObject(from);
    // The object begins at 0, so the two keys land at 4000 and 5000, behind the three that are
    // there.
    composition.currentTime = 4000;
    clipboard.Paste(&composition);
    EXPECT_THAT(volume.CopyKeyTimes(), ElementsAre(1000, 2000, 3000, 4000, 5000));
}

TEST_F(Clipboard, AKeyOfOneOfSeveralSelectedObjectsReturnsToIt) {
    MVObject &moving = AddNull(composition, "мяч"), &still = AddNull(composition, "дом");
    moving.GetTransform().GetPosition().SetKeyAtTime({1, 1}, 0).Set(MVKey::Selected);
    // Both objects are selected, but only one has a selected key. Pasting with the same selection
    // must not give the key to the other.
    Copy({&moving, &still});
    composition.currentTime = 1000;
    clipboard.Paste(&composition);
    EXPECT_THAT(moving.GetTransform().GetPosition().CopyKeyTimes(), ElementsAre(0, 1000));
    EXPECT_FALSE(still.GetTransform().GetPosition().HasKeys());

    // Now the object without the key is the only one selected, so it is clearly the target.
    composition.SelectObject(still);
    clipboard.Paste(&composition);
    EXPECT_TRUE(still.GetTransform().GetPosition().HasKeys()) << "selected for this";
}

TEST_F(Clipboard, AMovedObjectIsPastedWhole) {
    MVObject &moved = AddNull(composition, "мяч"), &there = AddNull(other, "дом");
    composition.SelectObject(moved);
    moved.GetTransform().GetPosition().SetKeyAtTime({1, 1}, 0).Set(MVKey::Selected);
    // The fixture's own Copy isn't used here, since it would call KeepObjects and so copy the key
    // instead of the object.
    clipboard.Copy(&composition);
    other.SelectObject(there);
    clipboard.Paste(&other);
    EXPECT_THAT(Names(other), ElementsAre("мяч", "дом"));
    // The selected object isn't a target for the key either, so its position is untouched.
    EXPECT_EQ(there.GetTransform().GetPosition().constant, MVPoint());

    clipboard.Paste(&composition);
    EXPECT_THAT(Names(composition), ElementsAre("мяч", "мяч")) << "its key is there already";

    composition.SelectObject(moved);
    moved.GetTransform().GetPosition().Keys()[0].Set(MVKey::Selected);
    composition.KeepObjects();  // as after a click on the key
    clipboard.Copy(&composition);
    other.SelectObject(there);
    clipboard.Paste(&other);
    EXPECT_EQ(there.GetTransform().GetPosition().GetValueAtTime(0), MVPoint(1, 1));
}

TEST_F(Clipboard, KeysFromBeforeTheStartStayThere) {
    MVObject &from = AddNull(composition, "из"), &to = AddNull(composition, "в");
    for (const double time : {0, 2000, 4000}) from.GetVolume().SetKeyAtTime(time, time);
    // The keys are now at -2000, 0 and 2000 in the composition, the first of them before its
    // start.
    from.origin = -2000;
    composition.SelectPart(from, MVSelectionMode::Object, &from.GetVolume());
    clipboard.Copy(&composition);
    composition.SelectObject(to);
    clipboard.Paste(&composition);
    // The times stay as they were in the composition. If the first key went to the current time,
    // they would be 0, 2000 and 4000.
    EXPECT_THAT(to.GetVolume().CopyKeyTimes(), ElementsAre(-2000, 0, 2000));
}

TEST_F(Clipboard, KeysReplaceThoseInTheirFrames) {
    MVNumberParameter& volume = AddNull(composition, "объект").GetVolume();
    for (const double time : {0, 33, 66, 100}) volume.SetKeyAtTime(time, time);  // frames of unequal length
    for (const int selected : {2, 3}) volume.Keys()[selected].Set(MVKey::Selected);
    // The copied keys are 34 ms apart. Pasted at 0, the second would land at 34, inside the frame
    // that begins at 33, so it replaces the key there and takes its time.
    Copy({&*composition.Objects().begin()});
    clipboard.Paste(&composition);
    EXPECT_THAT(volume.CopyKeyTimes(), ElementsAre(0, 33, 66, 100));
    // Values equal the original times, which shows where each key came from: that of 66 is now at
    // 0 and that of 100 at 33.
    EXPECT_EQ(volume.GetValueAtTime(0), 66);
    EXPECT_EQ(volume.GetValueAtTime(33), 100);

    // So does the value of a property without keys, also where a change of speed has moved a key.
    MVObject& quiet = AddNull(composition, "тихий");
    quiet.GetVolume().constant = -7;
    composition.SelectPart(quiet, MVSelectionMode::Object, &quiet.GetVolume());
    clipboard.Copy(&composition);
    // At 40 the key is still in the frame from 33 to 66. So the value pasted at 33 must replace it
    // and not leave two keys in one frame.
    volume.RetimeKey(volume.Keys()[1], 40);
    composition.currentTime = 33;
    composition.SelectObject(*composition.FindObject(volume.Parent()->Serial()));
    clipboard.Paste(&composition);
    EXPECT_THAT(volume.CopyKeyTimes(), ElementsAre(0, 33, 66, 100));
    EXPECT_EQ(volume.GetValueAtTime(33), -7);
}

TEST_F(Clipboard, PastedKeysLeaveWhatIsSeenBeforeThem) {
    // The look fades in until 1000, rests, and changes at once to 0.5 between 1999 and 2000.
    MVNumberParameter& look = AddNull(composition, "объект").GetTransform().GetOpacity();
    for (const auto [time, value] : {std::pair(0, 0.0), {1000, 1}, {1999, 1}, {2000, 0.5}})
        look.SetKeyAtTime(value, time);
    for (const int selected : {0, 1}) look.Keys()[selected].Set(MVKey::Selected);
    Copy({&*composition.Objects().begin()});
    composition.currentTime = 2000;
    clipboard.Paste(&composition);
    // The key at 1999 belongs to the frame before and must stay. Without it, the look would fade
    // from 1000 on towards the pasted 0.
    EXPECT_THAT(look.CopyKeyTimes(), ElementsAre(0, 1000, 1999, 2000, 3000));
    EXPECT_EQ(look.GetValueAtTime(2000), 0);

    // Another change at once, with the key that holds the look before it
    for (const auto [time, value] : {std::pair(3999, 0.7), {4000, 0.2}}) look.SetKeyAtTime(value, time);
    composition.DeselectAllKeys();
    // These are the keys at 1999 and 2000, with the values 1 and 0. The first just holds the look
    // until the change.
    for (const int selected : {2, 3}) look.Keys()[selected].Set(MVKey::Selected);
    Copy({&*composition.Objects().begin()});
    composition.currentTime = 4000;
    clipboard.Paste(&composition);
    // The change itself goes to the current time, and the old key just before it keeps its value.
    // So the 1 that was copied with the change doesn't show up here.
    EXPECT_EQ(look.GetValueAtTime(3999), 0.7);
    EXPECT_EQ(look.GetValueAtTime(4000), 0);
}

// As after a change of speed: a word is hidden until it appears on a beat.
TEST_F(Clipboard, KeysOfOneFrameStayApart) {
    MVObject &from = AddNull(composition, "из"), &to = AddNull(composition, "в");
    // Both keys lie in the frame that begins at 1000.
    for (const double time : {1000, 1010}) from.GetVolume().SetKeyAtTime(time, time).Set(MVKey::Selected);
    Copy({&from});
    composition.SelectObject(to);
    clipboard.Paste(&composition);
    // The second key takes the start of the frame, and the first is put 1 ms before it. If both
    // went to 0, one would be lost and the change wouldn't be sudden.
    EXPECT_THAT(to.GetVolume().CopyKeyTimes(), ElementsAre(-1, 0));
}

TEST_F(Clipboard, KeysOfOneMaskAreForTheChosenOne) {
    MVObject& object = AddNull(composition, "объект");
    for (const char* name : {"первая", "вторая"})
        object.GetMasks().AppendChild(MVMask::CreateRectangular({0, 0, 1, 1}, name));
    MVNumberParameter &first = object.GetMasks().Masks()[0].GetFeather(),
                      &second = object.GetMasks().Masks()[1].GetFeather();
    // The last argument is the chosen property, which decides into which of the two masks the keys
    // are pasted.
    composition.SelectPart(object, MVSelectionMode::Masks, &first);
    first.SetKeyAtTime(5, 0).Set(MVKey::Selected);
    clipboard.Copy(&composition);
    composition.currentTime = 1000;
    clipboard.Paste(&composition);
    EXPECT_THAT(first.CopyKeyTimes(), ElementsAre(0, 1000));
    // Both masks have the same properties. Having chosen the second one after copying shows that
    // the key is meant for it.
    composition.SelectPart(object, MVSelectionMode::Masks, &second);
    clipboard.Paste(&composition);
    EXPECT_THAT(second.CopyKeyTimes(), ElementsAre(1000));

    // If it was chosen before that, the copied keys return to their own mask.
    composition.DeselectAllKeys();
    // The second mask is still the chosen one, but the selected key is in the first.
    first.Keys()[0].Set(MVKey::Selected);
    clipboard.Copy(&composition);
    composition.currentTime = 3000;
    clipboard.Paste(&composition);
    EXPECT_THAT(first.CopyKeyTimes(), ElementsAre(0, 1000, 3000));
    EXPECT_THAT(second.CopyKeyTimes(), ElementsAre(1000));

    first.constant = 9;
    first.RemoveKeys();
    second.RemoveKeys();
    // Neither mask has keys now, so the constant is what gets copied and pasted.
    composition.SelectPart(object, MVSelectionMode::Masks, &first);
    clipboard.Copy(&composition);
    composition.SelectPart(object, MVSelectionMode::Masks, &second);
    clipboard.Paste(&composition);
    EXPECT_EQ(second.constant, 9);
    // No paste above has taken the whole object for what was meant.
    EXPECT_EQ(composition.ListObjects().size(), 1u);
}

TEST_F(Clipboard, ObjectsFromBehindTheEndAreSeen) {
    MVObject &first = AddNull(composition, "a"), &second = AddNull(composition, "b");
    first.origin = 7000;
    second.origin = 8000;
    Copy({&first, &second});
    // Both objects begin behind the end of this shorter composition. The first moves to the
    // current time, 1000, and the second stays 1000 ms after it.
    other.duration = 5000;
    other.currentTime = 1000;
    clipboard.Paste(&other);
    EXPECT_EQ(other.ListObjects()[0]->GetStart(), 1000);
    EXPECT_EQ(other.ListObjects()[1]->GetStart(), 2000);
}

TEST_F(Clipboard, ASoloObjectHidesNothingElsewhere) {
    MVObject &solo = AddNull(composition, "соло"), &there = AddNull(other, "там");
    solo.flags = MVObject::Solo | MVObject::Muted;
    Copy({&solo});
    clipboard.Paste(&other);
    // Solo is dropped here, since it would hide what is already there, while Muted is kept.
    EXPECT_TRUE(other.IsObjectVisible(there) && other.Objects()[0].Has(MVObject::Muted));

    there.flags = MVObject::Solo;
    // Both compositions have a solo object now, so the pasted one has to be solo, too. Whether it
    // is gets decided at each paste, not when copying.
    for (MVSourceComposition* to : {&composition, &other}) {
        clipboard.Paste(to);
        EXPECT_TRUE(to->IsObjectVisible(to->Objects()[0])) << "otherwise it would be hidden itself";
    }
    // With no solo object left, the same clipboard must again paste one without the flag.
    for (MVObject& object : composition.Objects()) object.flags = 0;
    clipboard.Paste(&composition);
    EXPECT_TRUE(composition.IsObjectVisible(solo)) << "solo has ended since then";
}

TEST_F(Clipboard, WholeProperties) {
    auto& from = composition.AppendChild(std::make_unique<MVObjectShape>("из"));
    MVObject& to = AddNull(composition, "в");
    // Copies one property, effect, mask or list from `from` as a whole and pastes it into `to`,
    // which is another kind of object.
    const auto copyAndPaste = [&](MVModelNode* property) {
        composition.SelectPart(from, MVSelectionMode::Object, property);
        EXPECT_EQ(clipboard.GetCopyNoun(&composition), "свойство");
        clipboard.Copy(&composition);
        composition.SelectObject(to);
        clipboard.Paste(&composition);
    };
    from.GetTransform().GetScale().SetKeyAtTime({2, 2}, 0);
    from.GetTransform().GetScale().SetKeyAtTime({3, 3}, 100);
    copyAndPaste(&from.GetTransform().GetScale());
    EXPECT_EQ(to.GetTransform().GetScale().Keys().size(), 2u) << "all keys, though none is selected";
    from.GetTransform().GetRotation().constant = 30;
    copyAndPaste(&from.GetTransform().GetRotation());
    EXPECT_EQ(to.GetTransform().GetRotation().constant, 30);

    auto& effect = from.GetEffects().AppendChild(std::make_unique<MVEffect>(6));
    effect.selected = true;
    copyAndPaste(&effect);
    // The list is added to what is there and doesn't replace it: one effect came alone and the
    // same one again with its list. The masks below are counted in the same way.
    copyAndPaste(&from.GetEffects());
    EXPECT_EQ(to.GetEffects().Effects().size(), 2u);
    EXPECT_TRUE(to.GetEffects().Effects()[0].selected) << "like one that was added";
    copyAndPaste(&from.GetMasks().AppendChild(std::make_unique<MVMask>()));
    copyAndPaste(&from.GetMasks());
    EXPECT_EQ(to.GetMasks().Masks().size(), 2u);
    // Throws away the events of the pastes above, so that the next check sees one paste alone.
    TakeLog();
    copyAndPaste(&from.GetFillColor());
    // The edit begins and ends, but no "into" is logged, because no object could take the colour.
    EXPECT_THAT(TakeLog(), ElementsAre("Вставить свойства", "done")) << "it has no fill";

    // What was copied last is a property of this very object. Pasting it there would change
    // nothing, so a third object appears.
    composition.SelectObject(from);
    clipboard.Paste(&composition);
    EXPECT_EQ(composition.Objects().size(), 3u) << "pasted back, the object is copied";

    // An edited property isn't a chosen one.
    composition.SelectObject(from);
    composition.SetEditedProperty(&from.GetTransform().GetScale());
    EXPECT_EQ(clipboard.GetCopyNoun(&composition), "объект");
}

TEST_F(Clipboard, APastedFillIsSeen) {
    auto& from = composition.AppendChild(std::make_unique<MVObjectShape>("из"));
    auto& to = composition.AppendChild(std::make_unique<MVObjectShape>("в"));
    // Returns the target's kind of fill after the paste, which has to switch to the fill that was
    // pasted.
    const auto copyAndPaste = [&](MVModelNode& fill) {
        composition.SelectPart(from, MVSelectionMode::Object, &fill);
        clipboard.Copy(&composition);
        composition.SelectObject(to);
        clipboard.Paste(&composition);
        return to.fillKind;
    };
    EXPECT_EQ(copyAndPaste(from.GetGradient()), MVObjectShape::Gradient);
    EXPECT_EQ(copyAndPaste(from.GetFillColor()), MVObjectShape::Solid);

    from.fillKind = MVObjectShape::None;  // it may have keys of a colour all the same
    // The target was solid before this. It takes over the source's kind, so a colour that isn't
    // seen in the source isn't seen here either.
    EXPECT_EQ(copyAndPaste(from.GetFillColor()), MVObjectShape::None);
    composition.SelectObject(from);
    // Pasting a colour back into its own object mustn't switch its fill on.
    clipboard.Paste(&composition);
    EXPECT_EQ(from.fillKind, MVObjectShape::None);

    from.fillKind = MVObjectShape::Solid;
    EXPECT_EQ(copyAndPaste(from.GetFillColor()), MVObjectShape::Solid);
    // The kind changes in both objects after the copy, but the clipboard must use the one it
    // remembered.
    from.fillKind = to.fillKind = MVObjectShape::None;
    clipboard.Paste(&composition);
    EXPECT_EQ(to.fillKind, MVObjectShape::Solid) << "as it was when it was copied";
}

TEST_F(Clipboard, TextsAreNamedAfterAPastedText) {
    auto& from = composition.AppendChild(std::make_unique<MVObjectText>("+2°"));
    auto& to = composition.AppendChild(std::make_unique<MVObjectText>("+4°"));
    from.GetText().constant.SetText("+2°");
    // A size unlike the default shows that the font goes along with the text.
    from.font.size = 40;
    composition.SelectPart(from, MVSelectionMode::Object, &from.GetText());
    clipboard.Copy(&composition);
    composition.SelectObject(to);
    clipboard.Paste(&composition);
    EXPECT_EQ(to.GetName(), "+2°");
    EXPECT_EQ(to.font.size, 40) << "the letters lie elsewhere";

    // A name given to the object itself must survive the next text that is pasted into it.
    to.SetName("Север");
    clipboard.Paste(&composition);
    EXPECT_EQ(to.GetName(), "Север") << "the user's names stay";
}

TEST_F(Clipboard, PastedNamesAreCenteredWhereTheTextIs) {
    const platform::App fonts("model_tests");
    auto& from = composition.AppendChild(std::make_unique<MVObjectText>("из"));
    auto& to = composition.AppendChild(std::make_unique<MVObjectText>("в"));
    const auto say = [](const char* name) {
        MVString text;
        text.SetText(name);
        return text;
    };
    from.GetText().SetKeyAtTime(say("Анна"), 0);
    // The second name is much longer, so its box is wider. If the box grew to one side only, its
    // middle would move.
    from.GetText().SetKeyAtTime(say("Анна Константиновна"), 2000);
    to.GetText().constant = say("Анна");
    to.alignment = MVTextAlign::Centre;
    const auto getMiddle = [&](double time) {
        const MVRectangle box = to.GetBoundsAtTime(time);
        return (box.left + box.right) / 2;
    };
    // Has to be measured before the paste, as the place that the pasted names must keep.
    const double middle = getMiddle(0);
    composition.SelectPart(from, MVSelectionMode::Object, &from.GetText());
    clipboard.Copy(&composition);
    composition.SelectObject(to);
    clipboard.Paste(&composition);
    for (const double time : {0, 2000}) EXPECT_NEAR(getMiddle(time), middle, 0.01);
}

TEST_F(Clipboard, PartsReturnToTheirPlace) {
    // This `other` is an object and hides the composition of the same name from the fixture.
    MVObject &object = AddNull(composition, "кукла"), &other = AddNull(composition, "другая");
    for (const char* name : {"первая", "вторая", "третья"})
        object.GetMasks().AppendChild(MVMask::CreateRectangular({0, 0, 1, 1}, name));
    // This is a view of the object's list, not a copy, so its size below follows deletions and
    // pastes.
    const auto masks = object.GetMasks().Masks();
    masks[1].GetOpacity().SetKeyAtTime(40, 0).Set(MVKey::Selected);
    other.GetVolume().SetKeyAtTime(1, 500).Set(MVKey::Selected);
    // The key at 500 is at 700 in the composition. When the mask's key goes to 3000, this one goes
    // to 3700, which is 3500 in the object's own time.
    other.origin = 200;  // its key is 700 ms after that of the mask
    object.selected = other.selected = true;
    clipboard.Copy(&composition);
    composition.currentTime = 3000;
    clipboard.Paste(&composition);
    EXPECT_THAT(masks[1].GetOpacity().CopyKeyTimes(), ElementsAre(0, 3000)) << "not in the first mask";
    EXPECT_THAT(other.GetVolume().CopyKeyTimes(), ElementsAre(500, 3500)) << "each object gets its own keys";

    masks[1].selected = true;
    composition.SelectObject(object, MVSelectionMode::Masks);
    // From here on masks are cut and not keys, as a mask is selected in the mode for masks.
    clipboard.CopyForCut(&composition);
    object.GetMasks().DeleteSelectedMasks();
    // With nothing selected there is no object to take the mask, and the paste must not make one.
    composition.ClearSelection();
    clipboard.Paste(&composition);
    EXPECT_THAT(Names(composition), ElementsAre("кукла", "другая")) << "no object was cut";
    composition.SelectObject(object);
    clipboard.Paste(&composition);
    // The mask returns to the object and to its old index between the two others, with its keys at
    // their old times.
    ASSERT_EQ(masks.size(), 3u) << "not a second object";
    EXPECT_EQ(composition.GetEditedPart(), &masks[1]) << "otherwise Delete would take the object";
    EXPECT_THAT(masks[1].GetOpacity().CopyKeyTimes(), ElementsAre(0, 3000));

    // This time the mask is copied and not cut. The original is still there, so the paste adds a
    // fourth one.
    composition.SelectPart(object, MVSelectionMode::Masks);
    clipboard.Copy(&composition);
    clipboard.Paste(&composition);
    EXPECT_EQ(masks.size(), 4u) << "a copied mask is there twice";

    // All four are taken for the other object. As more than one mask arrives, the whole list
    // becomes the edited part and not a single mask.
    for (MVMask& mask : masks) mask.selected = true;
    composition.SelectObject(object, MVSelectionMode::Masks);
    clipboard.CopyForCut(&composition);
    composition.SelectObject(other);
    clipboard.Paste(&composition);
    EXPECT_EQ(composition.GetEditedPart(), &other.GetMasks()) << "all of them are selected";

    const size_t count = other.GetMasks().Masks().size();
    // The first mask stays and the others are cut, which shows that several return together.
    other.GetMasks().Masks()[0].selected = false;
    clipboard.CopyForCut(&composition);
    other.GetMasks().DeleteSelectedMasks();
    EXPECT_EQ(other.GetMasks().Masks().size(), 1U);
    clipboard.Paste(&composition);
    EXPECT_EQ(other.GetMasks().Masks().size(), count) << "all that were cut";
}

TEST_F(Clipboard, AnimatedMasksBeginWithTheClip) {
    MVObject &start = AddNull(composition, "начало"), &middle = AddNull(composition, "середина");
    // In its own time the clip begins at 60'000, which is 5000 in the composition.
    middle.inPoint = 60'000;
    middle.origin = -55'000;
    MVMask& mask = start.GetMasks().AppendChild(MVMask::CreateRectangular({0, 0, 1, 1}, "маска"));
    mask.GetOpacity().SetKeyAtTime(0, 0);
    mask.GetOpacity().SetKeyAtTime(1, 2000);
    mask.selected = true;
    composition.SelectPart(start, MVSelectionMode::Masks);
    clipboard.Copy(&composition);
    composition.SelectObject(middle);
    clipboard.Paste(&composition);
    ASSERT_EQ(middle.GetMasks().Masks().size(), 1U);
    // The keys were 0 and 2000 ms after the start of the first clip, and are now just as far from
    // the in-point of this one, wherever the current time is.
    EXPECT_THAT(middle.GetMasks().Masks()[0].GetOpacity().CopyKeyTimes(), ElementsAre(60'000, 62'000));
}

TEST_F(Clipboard, WhatLayBehindTheEndOfAShorterCompositionBeginsWithAFrameThere) {
    MVObject& late = AddNull(composition, "поздно");
    // This lies behind the end of the compositions below, which are 10 s long, so the object has
    // to be moved when it is pasted.
    late.origin = 20'000;
    composition.duration = 30'000;
    composition.SelectObject(late);
    clipboard.Copy(&composition);
    // Frames last 40 ms here. 4010 is in the frame from 4000 and 9990 in the last one, from 9960.
    // At 10'000 there is no frame any more, so the object begins at 0.
    const struct {
        int64_t time, start;
    } pastes[] = {{4010, 4000}, {9990, 9960}, {10'000, 0}};  // also with the last frame
    for (const auto& [time, start] : pastes) {
        // Each case gets a composition of its own, which hides the fixture's `other`.
        MVSourceComposition other("", {16, 9}, 10'000);
        other.format.frameRate = 25;
        other.currentTime = time;
        clipboard.Paste(&other);
        EXPECT_EQ(other.ListObjects().at(0)->GetStart(), start) << time;
    }
}

// Frames aren't equally long in milliseconds. A key just behind the start of its frame would be seen a frame late.
TEST_F(Clipboard, AFadeForSeveralClipsBeginsWithEachOfThem) {
    composition.duration = 15'000;
    MVObject* clips[3];
    // The clips follow each other without a gap, at 0, 5000 and 10'000.
    for (int i = 0; i < 3; ++i) {
        MVObject& clip = AddNull(composition, "клип");
        clip.origin = 5000 * i;
        clip.duration = 5000;
        clips[i] = &clip;
    }
    MVNumberParameter& fade = clips[0]->GetTransform().GetOpacity();
    for (const double time : {0, 1000}) fade.SetKeyAtTime(time / 1000, time);
    composition.SelectPart(*clips[0], MVSelectionMode::Object, &fade);
    clipboard.Copy(&composition);
    composition.SelectObjects([&](const MVObject& object) { return &object != clips[0]; });
    // This is the start of the third clip. The second has ended by then, so the current time can't
    // be right for both.
    composition.currentTime = 10'000;
    clipboard.Paste(&composition);
    // The fade was copied as a whole property, so it keeps its distance from the start of each
    // clip instead of going to the current time.
    for (const int i : {1, 2}) EXPECT_THAT(clips[i]->GetTransform().GetOpacity().CopyKeyTimes(), ElementsAre(0, 1000));
}

TEST_F(Clipboard, KeysOfClipsThatFollowEachOtherMoveTogether) {
    MVObject &first = AddNull(composition, "клип"), &second = AddNull(composition, "клип");
    second.origin = 5000;
    // Both keys have the local time 1000, which is 1000 and 6000 in the composition.
    for (MVObject* clip : {&first, &second}) clip->GetVolume().SetKeyAtTime(0, 1000).Set(MVKey::Selected);
    Copy({&first, &second});
    // The earliest key moves from 1000 to 2000, and the other by the same 1000 ms, from 6000 to
    // 7000. Unlike the fade above, these are selected keys from several objects.
    composition.currentTime = 2000;
    clipboard.Paste(&composition);
    for (const MVObject* clip : {&first, &second})
        EXPECT_THAT(clip->GetVolume().CopyKeyTimes(), ElementsAre(1000, 2000));
}

TEST_F(Clipboard, WhatIsPastedElsewhereChangesOnFrames) {
    MVObject &from = AddNull(composition, "из"), &to = AddNull(composition, "в");
    from.origin = 9033;
    to.origin = 100;
    MVMask& mask = from.GetMasks().AppendChild(MVMask::CreateRectangular({0, 0, 1, 1}, "маска"));
    // The second key is at the start of a frame, and the first is 1 ms before it. From the
    // object's start they are 66 and 67 ms away.
    for (const double time : {9099, 9100}) mask.GetOpacity().SetKeyAtTime(time, time - 9033);  // a change at once
    Copy({&from});
    other.duration = 5000;
    other.currentTime = 100;
    clipboard.Paste(&other);
    mask.selected = true;
    composition.SelectPart(from, MVSelectionMode::Masks);
    clipboard.Copy(&composition);
    composition.SelectObject(to);
    clipboard.Paste(&composition);
    // The same change is checked in a pasted object and in a pasted mask. From 100, the old
    // distances would give 166 and 167, but the frame begins at 166. So both keys move back by 1
    // ms, to 65 and 66 from the start.
    for (const MVObject* object : {&to, other.ListObjects()[0]}) {
        ASSERT_EQ(object->GetStart(), 100);
        EXPECT_THAT(object->GetMasks().Masks()[0].GetOpacity().CopyKeyTimes(), ElementsAre(65, 66)) << "frame 5";
    }
}

TEST_F(Clipboard, AnOutlineRestsBetweenTheKeysIntoWhichItIsPasted) {
    auto &square = composition.AppendChild(std::make_unique<MVObjectShape>("")),
         &triangle = composition.AppendChild(std::make_unique<MVObjectShape>(""));
    MVVertexPath &copied = square.GetVertexPath(), &path = triangle.GetVertexPath();
    // Four corners are pasted over three, so the keys can't simply be mixed corner by corner.
    for (const MVPoint p : {MVPoint{9, -5}, {5, 9}, {-9, 5}, {-5, -9}}) copied.AddVertex(p);
    for (const MVPoint p : {MVPoint{0, 0}, {6, 0}, {0, 1}}) path.AddVertex(p);
    copied.SetKeyAtTime(copied.constant, 0).Set(MVKey::Selected);
    for (const double time : {0, 2000}) path.SetKeyAtTime(path.constant, time);
    Copy({&square});
    composition.SelectObject(triangle);
    // Replaces the triangle's two keys one after the other. In between, the path has one key of
    // each shape.
    for (const int64_t time : {0, 2000}) {
        composition.currentTime = time;
        clipboard.Paste(&composition);
    }
    // Both keys must list the same corners in the same order. If one began with another corner,
    // the outline would move between two equal shapes.
    EXPECT_EQ(path.GetValueAtTime(0), path.GetValueAtTime(2000));
    EXPECT_EQ(path.GetVertexCount(), 4u);
}

TEST_F(Clipboard, AMaskForAllObjectsIsntDoubled) {
    MVObject &from = AddNull(composition, "из"), &to = AddNull(composition, "в");
    from.GetMasks().AppendChild(MVMask::CreateRectangular({0, 0, 1, 1}, "маска")).selected = true;
    composition.SelectPart(from, MVSelectionMode::Masks);
    clipboard.Copy(&composition);
    // The source is selected as well. It has the mask already, so only the other object gets it.
    composition.SelectObjects([](const MVObject&) { return true; });
    clipboard.Paste(&composition);
    EXPECT_EQ(from.GetMasks().Masks().size(), 1U);
    EXPECT_EQ(to.GetMasks().Masks().size(), 1U);
    from.GetMasks().RemoveChildren();  // then it is meant for this one, too
    // The mask is missing from the source now and is added there, while the other object, which
    // has it, must not get a second one.
    clipboard.Paste(&composition);
    EXPECT_EQ(from.GetMasks().Masks().size(), 1U);
}

TEST_F(Clipboard, ChildrenDontGetTheMovementOfTheirParent) {
    MVObject &from = AddNull(composition, "из"), &bar = AddNull(composition, "полоса"),
             &name = AddNull(composition, "имя", {5, 5});
    // The name follows the bar, so a movement of its own would be added to the bar's.
    name.GetTransform().SetParent(&bar.GetTransform(), 0);
    for (const double time : {0, 1000}) {
        from.GetTransform().GetPosition().SetKeyAtTime({time, 0}, time);
        from.GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    }
    // Selects the keys of all properties at once, so position and opacity are copied together.
    for (MVAnimationBase* parameter : CollectParameters(from)) {
        for (MVKey& key : parameter->KeyList()) key.Set(MVKey::Selected);
    }
    Copy({&from});
    composition.SelectObjects([&](const MVObject& object) { return &object != &from; });
    clipboard.Paste(&composition);
    EXPECT_EQ(bar.GetTransform().GetPosition().Keys().size(), 2U);
    // The movement reaches the name through its parent. If it were pasted here too, the name would
    // move twice as far.
    EXPECT_FALSE(name.GetTransform().GetPosition().HasKeys());
    EXPECT_EQ(name.GetTransform().GetOpacity().Keys().size(), 2U) << "a parent doesn't hand it on";
}

TEST_F(Clipboard, AddsTheEffectOfAParameter) {
    class Catalogue : public MVEffectCatalogue {
    public:
        // Knows two effects, each with a single number parameter, and returns null for other ids.
        std::unique_ptr<MVEffect> CreateEffect(int32_t id) const override {
            if (id != 7 && id != 1001) return nullptr;
            auto effect = std::make_unique<MVEffect>(id);
            effect->AppendChild(std::make_unique<MVNumberParameter>(MVPropertyId{id == 7 ? 28 : 57}));
            return effect;
        }
        std::vector<std::unique_ptr<MVEffect>> ReadClipEffects(std::string_view) const override { return {}; }
    } catalogue;
    // The catalogue is a local object that is registered globally, so it has to be taken out again
    // before the test ends.
    SetEffectCatalogue(&catalogue);
    MVObject &from = AddNull(composition, "из"), &to = AddNull(composition, "в");
    for (const int id : {7, 1001}) {
        MVEffect& effect = from.GetEffects().AppendChild(catalogue.CreateEffect(id));
        auto& parameter = static_cast<MVNumberParameter&>(*effect.GetChildren()[0]);
        // The constant differs from the key's value, so the 60 below can only come from the pasted
        // key.
        parameter.constant = 50;
        parameter.SetKeyAtTime(60, 0).Set(MVKey::Selected);
    }
    Copy({&from});
    composition.SelectObject(to);
    clipboard.Paste(&composition);
    SetEffectCatalogue(nullptr);
    // The target had no effects, so a paste of keys has to create the one they belong to. Of the
    // two that were copied from, only the one with the id 7 is added.
    ASSERT_EQ(to.GetEffects().Effects().size(), 1u) << "that of the video";
    EXPECT_EQ(static_cast<MVNumberParameter&>(*to.FindById(MVPropertyId{28})).GetValueAtTime(0), 60);
}

TEST_F(Clipboard, Nouns) {
    EXPECT_EQ(clipboard.GetCopyNoun(nullptr), "");
    // Without a composition, copying and pasting must do nothing and not crash.
    clipboard.Copy(nullptr);
    clipboard.Paste(nullptr);
    EXPECT_EQ(clipboard.GetCopyNoun(&composition), "элементы");
    MVObject &a = AddNull(composition, "a"), &b = AddNull(composition, "b");
    composition.SelectObject(a);
    EXPECT_EQ(clipboard.GetCopyNoun(&composition), "объект");
    b.selected = true;
    EXPECT_EQ(clipboard.GetCopyNoun(&composition), "объектов");
    // Selected keys come before selected objects when the noun is chosen, just as they do when
    // copying.
    a.GetVolume().SetKeyAtTime(0, 0).Set(MVKey::Selected);
    EXPECT_EQ(clipboard.GetCopyNoun(&composition), "ключи анимации");
    // Selecting another object also ends the selection of the key, so the noun is that of one
    // object again.
    composition.SelectObject(b);
    EXPECT_EQ(clipboard.GetCopyNoun(&composition), "объект") << "the keys aren't selected any more";
}
