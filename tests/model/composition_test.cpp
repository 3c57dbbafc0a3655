/*
 * Checks how a composition orders, selects, links, shows, copies and rescales its objects, and how
 * a project is replaced and copied. Most tests share a fixture that holds one composition: objects
 * are added by one-letter names, selected by a string of such letters, and the resulting order is
 * read back as a string, so a whole arrangement compares as one word. The first letter is the
 * object in front, and appended objects land at the back. Tests with sources create the source
 * first and let it make its object. Times are in milliseconds.
 */
#include "model/composition.h"

#include <map>
#include <random>

#include <gmock/gmock.h>

#include "corelib/settings/variants.h"
#include "model/project.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "model/time_math.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

MVObject& AddNull(MVSourceComposition& composition, std::string name) {
    return composition.AppendChild(std::make_unique<MVObjectNull>(std::move(name)));
}

// A composition with objects called a, b, c ... from front to back.
class Composition : public testing::Test {
public:
    // Goes by the first letter alone and takes the foremost match. The result of the search is
    // dereferenced unchecked, so an object of that name must exist.
    MVObject& operator[](char name) {
        const auto objects = composition.Objects();
        return *std::ranges::find_if(objects, [&](const MVObject& object) { return object.GetName()[0] == name; });
    }
    void Add(std::string_view names) {
        // The braces make a string of a single character out of the letter.
        for (const char name : names) AddNull(composition, {name});
    }
    // Replaces the earlier selection, since objects that are not named are deselected; an empty
    // string deselects all of them. Names are looked up as substrings, which amounts to membership
    // only while they are one letter long.
    void Select(std::string_view names) {
        for (MVObject& object : composition.Objects()) object.selected = names.find(object.GetName()) != names.npos;
    }
    std::string Order() const {
        std::string names;
        for (const MVObject& object : composition.Objects()) names += object.GetName();
        return names;
    }

    // The 10'000 is the duration, which ScaledSpeed relies on when it counts times from the end.
    MVSourceComposition composition{"Сцена", {16, 9}, 10'000};
};

// The cast is unchecked: Object must be the very type that this kind of item creates, such as
// MVObjectVideo for a video source. The new object goes behind those already there.
template <class Object>
Object& Show(MVSourceComposition& in, MVProjectItem& item) {
    return static_cast<Object&>(in.AppendChild(item.CreateObject()));
}

}  // namespace

TEST_F(Composition, OrderOfSelectedObjects) {
    using Move = void (MVSourceComposition::*)();
    const Move forward = &MVSourceComposition::MoveSelectedForward;
    const Move backward = &MVSourceComposition::MoveSelectedBackward;
    const Move front = &MVSourceComposition::BringSelectedToFront, back = &MVSourceComposition::SendSelectedToBack;
    // Selected objects move as a group and keep their order among themselves: "cd" forward passes
    // b once, giving acdbef, and "bd" to the front gives bdacef. A group already at the edge stays
    // put, so "ab" forward does not swap a and b.
    const struct {
        const char* selected;
        Move move;
        const char* order;
    } cases[] = {
        {"a", forward, "abcdef"},   {"cd", forward, "acdbef"},  {"ab", forward, "abcdef"},  {"f", backward, "abcdef"},
        {"cd", backward, "abecdf"}, {"ef", backward, "abcdef"}, {"bd", front, "bdacef"},    {"ad", front, "adbcef"},
        {"be", back, "acdfbe"},     {"ce", front, "ceabdf"},    {"abcdef", back, "abcdef"}, {"", front, "abcdef"},
    };
    for (const auto& c : cases) {
        // Each case needs the initial order again, as the case before has shuffled the objects.
        composition.RemoveChildren();
        Add("abcdef");
        Select(c.selected);
        (composition.*c.move)();
        EXPECT_EQ(Order(), c.order) << c.selected;
    }
}

// Forward and Backward step over siblings, that is, objects with the same parent, while Up and
// Down step over whichever object is next. Here b, d and f are children of a, and c and e have no
// parent.
TEST_F(Composition, OrderAmongSiblings) {
    Add("abcdef");
    for (const char child : {'b', 'd', 'f'}) (*this)[child].GetTransform().LinkParent(&(*this)['a'].GetTransform());
    // The next sibling ahead of f is d, so f lands right in front of it and passes the unrelated e
    // on the way.
    composition.MoveObjectForward((*this)['f']);
    EXPECT_EQ(Order(), "abcfde");
    // A single place only: f passes c, though c is no sibling.
    composition.MoveObjectUp((*this)['f']);
    EXPECT_EQ(Order(), "abfcde");
    // Already the last one, e stays. After that b goes behind its next sibling f, which turns
    // abfcde into afbcde.
    composition.MoveObjectDown((*this)['e']);
    composition.MoveObjectBackward((*this)['b']);
    EXPECT_EQ(Order(), "afbcde");

    Select("bd");
    (*this)['d'].flags = MVObject::Locked;
    // To the front means ahead of the siblings: b passes f but stays behind its parent a.
    composition.BringSelectedToFront();
    EXPECT_EQ(Order(), "abfcde") << "the locked one stays";

    MVModelNode::Children more;
    for (const char* name : {"x", "y"}) more.push_back(std::make_unique<MVObjectNull>(name));
    // With true the new objects go behind the given one, in the order of the list.
    composition.SpliceObjectList(std::move(more), &(*this)['c'], true);
    EXPECT_EQ(Order(), "abfcxyde");
    // The list was moved from, so its contents are not to be relied on until it is cleared.
    more.clear();
    more.push_back(std::make_unique<MVObjectNull>("z"));
    const MVObjectNull elsewhere("");
    // The given object does not belong to this composition, so there is no place to insert behind
    // and z goes to the very front.
    composition.SpliceObjectList(std::move(more), &elsewhere, true);
    EXPECT_EQ(Order(), "zabfcxyde");
}

// Otherwise a speech bubble would cover its own text.
TEST_F(Composition, ChildrenMoveAlongInTheOrder) {
    using Move = void (MVSourceComposition::*)();
    // The objects form the pairs ab, cd and ef, the child in front of its parent. A step therefore
    // passes a whole pair: "ef" forward gives abefcd, not abcefd. In the last case only the parent
    // f is selected, and e still comes along in front of it.
    const struct {
        const char* selected;
        Move move;
        const char* order;
    } cases[] = {
        {"ef", &MVSourceComposition::BringSelectedToFront, "efabcd"},
        {"ef", &MVSourceComposition::MoveSelectedForward, "abefcd"},
        {"ab", &MVSourceComposition::MoveSelectedBackward, "cdabef"},
        {"ab", &MVSourceComposition::SendSelectedToBack, "cdefab"},
        {"f", &MVSourceComposition::BringSelectedToFront, "efabcd"},
    };
    for (const auto& c : cases) {
        composition.RemoveChildren();
        Add("abcdef");
        for (const char* pair : {"ab", "cd", "ef"}) {  // a is the text of the bubble b
            (*this)[pair[0]].GetTransform().LinkParent(&(*this)[pair[1]].GetTransform());
        }
        Select(c.selected);
        (composition.*c.move)();
        EXPECT_EQ(Order(), c.order) << c.selected;
    }
    const std::string before = Order();
    // The target a is itself a child of the object being moved, so there is no fixed place to move
    // to and the order has to stay as it was.
    composition.MoveInOrder({&(*this)['b']}, (*this)['a'], true);
    EXPECT_EQ(Order(), before) << "a comes along with b";
}

TEST_F(Composition, DescendantsFollowTheirParents) {
    Add("abcdef");
    const auto link = [&](char child, char parent) {
        (*this)[child].GetTransform().LinkParent(&(*this)[parent].GetTransform());
    };
    link('b', 'f');
    link('d', 'f');
    link('a', 'b');
    link('e', 'b');
    std::string names;
    // The walk goes depth first, with each parent ahead of its children: b, then its children a
    // and e, and only then d. Going level by level would give bdae.
    for (const MVObject* object : composition.CollectDescendants((*this)['f'])) names += object->GetName();
    EXPECT_EQ(names, "baed");
    EXPECT_EQ(composition.FindParentObject((*this)['a']), &(*this)['b']);
    EXPECT_TRUE(composition.HasChildObjects((*this)['b']) && !composition.HasChildObjects((*this)['a']));
}

// Objects stay where they are at the current time when their parents are changed, moved or deleted.
TEST(CompositionParents, ObjectsStayWhereTheyAre) {
    // A fixed seed makes a failure repeatable; the round and step in the message tell where it
    // happened.
    std::mt19937 random(11);
    const auto between = [&](double low, double high) { return std::uniform_real_distribution(low, high)(random); };
    for (int round = 0; round < 50; ++round) {
        MVSourceComposition composition;
        composition.currentTime = 700;
        for (int i = 0; i < 12; ++i) {
            MVObject& object = AddNull(composition, "");
            // With the current time at 700, the object's own time is 400, which lies between the
            // keys at 0 and 1000. The position is thus checked in the middle of a movement, not on
            // a key.
            object.origin = 300;
            MVTransform& transform = object.GetTransform();
            for (const double time : {0.0, 1000.0, 2000.0}) {
                transform.GetPosition().SetKeyAtTime({between(-1, 1), between(-1, 1)}, time);
            }
            transform.GetPosition().SetKeyHandleMode(transform.GetPosition().Keys()[1], MVHandleMode::Automatic);
            // The same scale on both axes keeps a chain of rotated parents free of shear, and
            // staying above 0 keeps each matrix invertible.
            const double scale = between(0.2, 3);
            transform.GetScale().constant = {scale, scale};
            transform.GetRotation().constant = between(-400, 400);
        }
        const auto quadOf = [&](const MVObject& object) {
            return object.GetQuadAtTime(static_cast<double>(composition.currentTime - object.origin));
        };
        // Every fifth step deletes, which makes eight deletions in 40 steps. The size condition
        // also keeps the remainder in the random choice below from dividing by zero.
        for (int step = 0; step < 40 && composition.Objects().size() > 1; ++step) {
            // Serials are kept instead of pointers because the step may delete an object; looking
            // it up then yields null and the corner loop skips it.
            std::vector<std::pair<MVSerial, MVQuad>> before;
            for (const MVObject& object : composition.Objects()) before.emplace_back(object.Serial(), quadOf(object));
            const auto any = [&]() -> MVObject& {
                return composition.Objects()[random() % composition.Objects().size()];
            };
            MVObject& object = any();
            if (step % 5 == 4) {
                composition.DeleteObject(object);
            } else {
                const auto now = static_cast<double>(composition.currentTime - object.origin);
                // The random choice may be the object itself or one of its own descendants. Such a
                // request would close a circle, and it too must leave every object in place. The
                // time passed is the object's own, not that of the composition.
                object.GetTransform().SetParent(&any().GetTransform(), now);
            }
            // Looks at all objects and not just the changed one, since its children would be
            // carried off with it.
            for (const auto& [serial, quad] : before) {
                const MVObject* left = composition.FindObject(serial);
                for (int corner = 0; left && corner < 4; ++corner) {
                    const MVPoint moved = quadOf(*left).corners[corner] - quad.corners[corner];
                    ASSERT_LT(std::hypot(moved.x, moved.y), 1e-6) << round << " " << step;
                }
            }
        }
    }
}

TEST_F(Composition, DeletingForgetsTheSelection) {
    Add("abc");
    composition.SelectObject((*this)['b'], MVSelectionMode::Effects);
    // The mode is Effects although b has none. The edited part is worked out when asked for, so
    // adding an effect is enough to make it appear below without selecting again.
    EXPECT_EQ(composition.GetEditedPart(), nullptr) << "there are no effects";
    (*this)['b'].GetEffects().AppendChild(std::make_unique<MVEffect>(6));
    EXPECT_EQ(composition.GetEditedPart(), &(*this)['b'].GetEffects());
    (*this)['a'].selected = (*this)['c'].selected = true;
    (*this)['c'].flags = MVObject::Locked;
    // Takes a and b, which is selected since SelectObject, but spares c because it is locked. As b
    // was the edited object, the mode falls back to Object.
    composition.DeleteSelectedObjects();
    EXPECT_EQ(Order(), "c");
    EXPECT_EQ(composition.GetEditedObject(), nullptr);
    EXPECT_EQ(composition.GetSelectionMode(), MVSelectionMode::Object);
}

TEST_F(Composition, WhatIsLeftStaysInPlaceThoughSeveralParentsAreDeleted) {
    Add("abc");
    (*this)['a'].GetTransform().GetPosition().SetKeyAtTime({0, 0}, 0);
    (*this)['a'].GetTransform().GetPosition().SetKeyAtTime({1, 0}, 1000);
    (*this)['b'].duration = 500;  // c stays where it is then
    (*this)['b'].GetTransform().LinkParent(&(*this)['a'].GetTransform());
    (*this)['c'].GetTransform().LinkParent(&(*this)['b'].GetTransform());
    // At 800 b has already ended, at 500, while a goes on moving until 1000.
    composition.currentTime = 800;
    // Measured while both links exist, so it includes what c gets from a by way of b. Deleting the
    // two parents one after the other must not lose either share.
    const double place = (*this)['c'].GetTransform().GetWorldMatrix(800).tx;
    Select("ab");
    composition.DeleteSelectedObjects();
    EXPECT_NEAR((*this)['c'].GetTransform().GetWorldMatrix(800).tx, place, 1e-9);
}

TEST_F(Composition, WhatIsSelected) {
    auto& text = composition.AppendChild(std::make_unique<MVObjectText>("Титр"));
    auto& shape = composition.AppendChild(std::make_unique<MVObjectShape>("Круг"));
    composition.SelectObject(text, MVSelectionMode::Text);
    EXPECT_EQ(composition.GetEditedProperty(), &text.GetText());
    composition.SelectObject(shape, MVSelectionMode::Vertices);
    EXPECT_EQ(composition.GetEditedProperty(), &shape.GetVertexPath());
    composition.SelectObject(shape, MVSelectionMode::Fill);
    // In Fill mode the shape is being edited without counting as a selected object.
    EXPECT_TRUE(composition.GetSelectedObjects().empty() && composition.GetEditedObject() == &shape);

    MVMaskList& masks = shape.GetMasks();
    for (int i = 0; i < 2; ++i) masks.AppendChild(MVMask::CreateRectangular({0, 0, 1, 1}, ""));
    composition.ClearSelection();
    composition.SelectObject(shape, MVSelectionMode::Masks);
    // In Masks mode the edited part depends on how many masks are selected: none gives null, one
    // gives that mask, and two give the whole list.
    EXPECT_EQ(composition.GetEditedPart(), nullptr);
    masks.Masks()[1].selected = true;
    EXPECT_EQ(composition.GetEditedPart(), &masks.Masks()[1]);
    masks.Masks()[0].selected = true;
    EXPECT_EQ(composition.GetEditedPart(), &masks);

    masks.Masks()[1].GetVertexPath().SelectVertex(2);
    // Vertices of masks count as well, not only those of the shape's own path.
    EXPECT_TRUE(composition.HasSelectedVertices());
    composition.DeselectAllVertices();
    EXPECT_FALSE(composition.HasSelectedVertices());

    composition.SetEditedProperty(&masks.Masks()[0]);
    masks.RemoveChildren();
    EXPECT_EQ(composition.GetEditedPart(), nullptr) << "it is gone";
}

TEST_F(Composition, Keys) {
    Add("ab");
    MVNumberParameter& volume = (*this)['b'].GetVolume();
    volume.SetKeyAtTime(1, 9500);
    // Nothing is selected yet, so the two changing calls report false and must leave the key
    // alone. Each call runs only because the one before returned false.
    EXPECT_FALSE(composition.HasSelectedKeys() || composition.DeselectAllKeys() || composition.DeleteSelectedKeys());
    volume.SetKeyAtTime(2, 9600);
    for (MVKey& key : volume.Keys()) key.Set(MVKey::Selected);
    // The time of the second key, whose value is 2. When the last keys go, the parameter keeps its
    // value at the current time as its constant, so 2 is left and not 1.
    composition.currentTime = 9600;
    EXPECT_TRUE(composition.HasSelectedKeys() && composition.DeleteSelectedKeys());
    EXPECT_FALSE(volume.HasKeys());
    EXPECT_EQ(volume.constant, 2) << "the volume at the current time";
}

TEST_F(Composition, SoloObjectsHideAndMuteOthers) {
    // Only the second video is given sound: sample rate, channels and number of samples. The
    // objects are called a, b and c after the files.
    MVVideoSource silentVideo("a.mp4", {}, 1000), video("b.mp4", {}, 1000, 48000, 2, 48000);
    MVAudioSource music("c.wav", 48000, 2, 48000);
    auto& silent = Show<MVObjectVideo>(composition, silentVideo);
    auto& loud = Show<MVObjectVideo>(composition, video);
    auto& sound = Show<MVObjectSound>(composition, music);
    const auto check = [&](const char* visible, const char* audible) {
        std::string seen, heard;
        for (const MVObject& object : composition.Objects()) {
            if (composition.IsObjectVisible(object)) seen += object.GetName();
            if (composition.IsObjectAudible(object)) heard += object.GetName();
        }
        EXPECT_EQ(seen, visible);
        EXPECT_EQ(heard, audible);
    };
    check("ab", "bc");
    // Solo works separately on picture and sound: the solo sound mutes b but hides neither video,
    // as it has no picture itself.
    sound.flags = MVObject::Solo;
    check("ab", "c");
    // Being solo, a hides b, and being hidden it is not seen either, so nothing is visible. Having
    // no sound, it does not mute the others, which shows once the sound is no longer solo.
    silent.flags = MVObject::Solo | MVObject::Hidden;
    check("", "c");
    sound.flags = 0;
    check("", "bc");
    silent.flags = 0;
    loud.flags = MVObject::Muted;
    check("ab", "c");

    EXPECT_THAT(composition.GetVisibleObjectsAt(500), ElementsAre(&loud, &silent)) << "the last one is in front";
}

TEST_F(Composition, ObjectsEndWhereTheNextOnesBegin) {
    Add("abc");
    const struct {
        const char* name;
        int64_t origin, inPoint, duration;
    } objects[] = {{"a", 0, 0, 1000}, {"b", 900, 100, 1000}, {"c", 3000, 0, 1000}};
    // An object begins at origin plus inPoint: b at 900 + 100 = 1000, just where a ends, and it
    // lasts until 2000.
    for (const auto& [name, origin, inPoint, duration] : objects) {
        MVObject& object = (*this)[*name];
        object.origin = origin;
        object.inPoint = inPoint;
        object.duration = duration;
    }
    const auto check = [&](std::map<int64_t, std::string> expected) {
        for (const auto& [time, names] : expected) {
            std::string seen;
            for (const MVObject* object : composition.GetVisibleObjectsAt(time)) seen += object->GetName();
            EXPECT_EQ(seen, names) << time;
            for (const MVObject& object : composition.Objects()) {
                EXPECT_EQ(composition.IsObjectThere(object, time), names.find(object.GetName()) != names.npos) << time;
            }
        }
    };
    composition.duration = 5000;
    // An end is exclusive, so a gives way to b at 1000 and nothing is seen at 2000. The exception
    // is the end of the last object: at 4000 c is still there.
    check({{-1, ""}, {0, "a"}, {999, "a"}, {1000, "b"}, {1999, "b"}, {2000, ""}, {3000, "c"}, {4000, "c"}, {4001, ""}});
    composition.duration = 3000;
    // Now c would begin exactly where the composition ends, so it is not shown.
    check({{2000, ""}, {3000, ""}});
    composition.duration = 2000;
    // The composition ends together with b, which makes 2000 the last moment, and b is seen at it.
    check({{2000, "b"}});
}

TEST_F(Composition, CompositionsWithinEachOther) {
    // 40 compositions that each show the next one twice: the last one is reached in 2^40 ways.
    std::vector<std::unique_ptr<MVSourceComposition>> chain;
    for (int i = 0; i < 40; ++i) {
        chain.push_back(std::make_unique<MVSourceComposition>("", LAspectRatio{9, 16}, 3000));
        if (i > 0) {
            for (int twice = 0; twice < 2; ++twice) Show<MVObjectComposition>(*chain[i - 1], *chain[i]);
        }
    }
    auto& shown = Show<MVObjectComposition>(composition, *chain[0]);
    // Following each path separately would take far too long, so the search must not enter a
    // composition again that it has already looked through. The same goes for IsAnimated and
    // HasSound below. A composition also counts as containing itself.
    EXPECT_TRUE(composition.ContainsComposition(*chain.back()) && composition.ContainsComposition(composition));
    EXPECT_FALSE(chain[1]->ContainsComposition(*chain[0]));
    // UsesItem asks for direct use only, whereas ContainsComposition looks into nested
    // compositions.
    EXPECT_TRUE(composition.UsesItem(*chain[0]) && !composition.UsesItem(*chain[1]));
    // The height is 1 around the centre, so a 9:16 frame is 9/16 wide and reaches 9/32 to each
    // side.
    EXPECT_EQ(shown.GetBoundsAtTime(0), (MVRectangle{-9.0 / 32, -0.5, 9.0 / 32, 0.5}));
    EXPECT_FALSE(shown.IsAnimated() || shown.HasSound());
    // One key deep down in the last composition is enough to make the outermost object animated.
    AddNull(*chain.back(), "").GetTransform().GetRotation().SetKeyAtTime(0, 0);
    MVAudioSource sound;
    Show<MVObjectSound>(*chain.back(), sound);
    EXPECT_TRUE(shown.IsAnimated() && shown.HasSound());

    // Read beforehand, as the composition is gone afterwards. The object survives its source: it
    // keeps the serial, returns null for the source and has empty bounds.
    const MVSerial serial = chain[0]->Serial();
    chain[0].reset();
    EXPECT_EQ(shown.GetSource(), nullptr);
    EXPECT_EQ(shown.GetSourceSerial(), serial);
    EXPECT_EQ(shown.GetBoundsAtTime(0), MVRectangle());
}

TEST_F(Composition, Copies) {
    Add("abc");
    (*this)['a'].GetTransform().LinkParent(&(*this)['c'].GetTransform());
    MVObjectNull elsewhere("");
    (*this)['b'].GetTransform().LinkParent(&elsewhere.GetTransform());
    composition.SelectObject((*this)['a'], MVSelectionMode::Masks);
    composition.SetEditedProperty(&(*this)['a'].GetVolume());

    // An ordinary copy gets new serials and no edited object. An exact one keeps the serials and
    // the edited property, which then points into the copy.
    const auto copy = CloneNode(composition), exact = CloneNode(composition, MVCopy::Exact);
    // Links within the composition lead to the copied parent, while the link of b to an object
    // outside is dropped.
    EXPECT_EQ(copy->Objects()[0].GetTransform().GetParentTransform(), &copy->Objects()[2].GetTransform());
    EXPECT_EQ(copy->Objects()[1].GetTransform().GetParentTransform(), nullptr);
    EXPECT_EQ(copy->GetEditedObject(), nullptr);
    EXPECT_NE(copy->Objects()[0].Serial(), (*this)['a'].Serial());
    EXPECT_EQ(exact->GetEditedProperty(), &exact->Objects()[0].GetVolume());
    EXPECT_EQ(exact->FindObject((*this)['c'].Serial()), &exact->Objects()[2]);

    composition.InsertChild(0, std::make_unique<MVObjectNull>("the youngest"));
    const auto later = CloneNode(composition);
    // New serials follow the age of the originals, not their place: the object inserted last is
    // first in the order and must still get a higher serial than c.
    EXPECT_GT(later->Objects()[0].Serial(), later->Objects()[3].Serial());
}

// The second frame of the film begins at 33 ms.
TEST_F(Composition, AFrameShowsNoTwoClipsThatFollowEachOther) {
    MVVideoSource video("a.mp4", {}, 50);
    const auto& first = Show<MVObjectVideo>(composition, video);
    auto& second = Show<MVObjectVideo>(composition, video);
    const auto see = [&](int64_t start, int64_t time) {
        second.origin = start;
        return composition.GetVisibleObjectsAt(time);
    };
    // The first clip lasts from 0 to 50, so by their times alone both would be there from 33 to
    // 50. At 33 only the second is shown.
    EXPECT_THAT(see(33, 32), ElementsAre(&first));
    EXPECT_THAT(see(33, 33), ElementsAre(&second));
    EXPECT_THAT(see(66, 33), ElementsAre(&first));
    // Clips that begin together do not follow each other, so neither replaces the other.
    EXPECT_EQ(see(0, 33).size(), 2) << "both are to be seen";
    Show<MVObjectVideo>(composition, video).origin = 50;
    EXPECT_EQ(see(33, 33).size(), 2) << "the second one is in front of the others";
}

TEST_F(Composition, NoFrameIsEmptyForAMillisecond) {
    MVVideoSource video("a.mp4", {}, 1033);
    Show<MVObjectVideo>(composition, video);
    for (const int64_t start : {1033, 1034}) {  // a frame begins at 1033
        auto& next = Show<MVObjectVideo>(composition, video);
        next.origin = start;
        // A start at 1034 leaves a gap of a millisecond at the very time of the frame. The next
        // clip has to fill it already, or the frame would be empty.
        EXPECT_THAT(composition.GetVisibleObjectsAt(1033), ElementsAre(&next)) << start;
        // The second start is tried with just the first clip present.
        composition.DeleteObject(next);
    }
}

TEST(CompositionParents, DoNotMakeAFilmLonger) {
    MVSourceComposition composition;
    composition.duration = 30'000;
    composition.AppendChild(std::make_unique<MVObjectNull>("")).duration = 20'000;
    // A null object counts towards the end only while there are no others: the shape then brings
    // it down from 20'000 to 7000. The composition's 30'000 is longer than both and does not
    // matter.
    EXPECT_EQ(GetLastEnd(composition), 20'000) << "there is nothing else";
    composition.AppendChild(std::make_unique<MVObjectShape>("")).duration = 7000;
    EXPECT_EQ(GetLastEnd(composition), 7000);
}

TEST_F(Composition, APhotoThatEndsJustAfterTheNextOneBeganIsGone) {
    MVImageSource image("a.png", {});
    auto& first = Show<MVObjectImage>(composition, image);
    auto& second = Show<MVObjectImage>(composition, image);
    second.origin = 66;
    const auto see = [&](int64_t end) {
        first.duration = end;
        return composition.GetVisibleObjectsAt(66);
    };
    // An overlap of 1 ms, from 66 to 67, is dropped, but one of 14 ms is kept. Between the video
    // clips above even 17 ms were dropped, so the length of the overlap alone does not decide.
    EXPECT_THAT(see(67), ElementsAre(&second));
    EXPECT_EQ(see(80).size(), 2) << "it was meant to be there for longer";
}

// At time t the scaled composition shows what the original has at t * speed, counted from its end if the speed is
// negative.
TEST_F(Composition, ScaledSpeed) {
    MVVideoSource video("a.mp4", {}, 6000);
    auto& clip = Show<MVObjectVideo>(composition, video);
    clip.origin = 1000;
    clip.ChangeSpeed(2);
    // Set after ChangeSpeed, so these values stand whatever it does to the timing. The clip is
    // seen from 1000 + 500 = 1500 to 3500.
    clip.inPoint = 500;
    clip.duration = 2000;
    clip.GetVolume().SetKeyAtTime(1, 0);
    clip.GetVolume().SetKeyAtTime(9, 3000);
    // With a handle on one side only, the curve differs from its mirror image, so a negative speed
    // has to turn the handles around too.
    clip.GetVolume().Keys()[0].next = {1200, 0};
    for (const double speed : {2.0, 0.5, -1.0, -4.0}) {
        const auto scaled = CloneNode(composition, MVCopy::Exact);
        scaled->ScaleSpeed(speed);
        const MVObject& object = scaled->Objects()[0];
        // Starting at 20 avoids the clip's edges at 1500 and 3500, where rounding could decide.
        for (int64_t time = 20; time < 10'000; time += 100) {
            // Reverses the rule above: 2020 becomes 1010 at speed 2 and (2020 - 10'000) / -4 =
            // 1995 at speed -4. With these times and speeds the division comes out whole, so the
            // cast drops nothing.
            const auto at = static_cast<int64_t>(static_cast<double>(speed > 0 ? time : time - 10'000) / speed);
            ASSERT_EQ(scaled->GetVisibleObjectsAt(at).size(), composition.GetVisibleObjectsAt(time).size())
                << speed << time;
            ASSERT_NEAR(object.GetVolume().GetValueAtTime(static_cast<double>(at - object.origin)),
                        clip.GetVolume().GetValueAtTime(static_cast<double>(time - clip.origin)), 0.02);
        }
    }
    // Scaling the copies has not touched the original.
    EXPECT_EQ(clip.speed, 2);
}

// Damaged projects have such speeds and delays.
TEST_F(Composition, TimesStayWithinLimitsAtAnySpeed) {
    Add("ab");
    MVTransform& child = (*this)['b'].GetTransform();
    child.LinkParent(&(*this)['a'].GetTransform());
    child.parentDelay = kFarthestTime;
    // Such a speed would stretch the delay by a factor of 10^15, far beyond the limit. It has to
    // stop at kFarthestTime; the lead is the delay with its sign reversed.
    composition.ScaleSpeed(1e-15);
    EXPECT_EQ(child.GetParentLead(), -kFarthestTime);
}

// Otherwise, sounds would click and web pages flicker between parts of a recording.
TEST_F(Composition, PartsFollowEachOtherAtAnySpeed) {
    MVVideoSource video("a.mp4", {}, 6000);
    int64_t at = 0;
    for (const int64_t length : {33, 133, 42, 37, 51, 101}) {
        auto& clip = Show<MVObjectVideo>(composition, video);
        // The origins stay the same, so each part begins where the one before it ends, both in the
        // recording and in the composition.
        clip.inPoint = at;
        clip.duration = length;
        at += length;
    }
    for (const double speed : {1.5, 0.7, -0.7}) {
        const auto scaled = CloneNode(composition, MVCopy::Exact);
        // Rounding start and length separately would open gaps or overlaps. At speed 1.5 the part
        // from 208 to 245 becomes 138.67 to 163.33: a start of 139 plus a length of 25 gives 164,
        // yet the next part begins at 163.
        scaled->ScaleSpeed(speed);
        const auto clips = scaled->Objects();
        for (size_t i = 1; i < 6; ++i) {
            // A negative speed reverses the parts in time but not in the list, so the later index
            // is then on the left.
            const MVObject &left = clips[speed > 0 ? i - 1 : i], &right = clips[speed > 0 ? i : i - 1];
            EXPECT_EQ(left.GetEnd(), right.GetStart()) << speed;
        }
    }
}

TEST_F(Composition, NamesAndTexts) {
    for (const char* name : {"Текст 1", "Текст 3", "Текст 2 "}) AddNull(composition, name);
    // The lowest free number is taken, not the one after the highest. The third name ends in a
    // space and therefore does not occupy the 2.
    EXPECT_EQ(composition.MakeUniqueObjectName("Текст"), "Текст 2");

    MVAudioSource sound("/a/б.в.wav", 48'000, 2, 48'000 * 7 + 24);
    // The folder and the last extension are removed, while the earlier dot belongs to the name.
    // The 24 extra samples are half a millisecond, which the duration leaves out.
    EXPECT_EQ(sound.name, "б.в");
    EXPECT_EQ(sound.duration, 7000);
    MVImageSource image("/a/фото.png");

    SetSplitVariant("MORVANEDoubleclicktoedittexton", "MORVANEDoubleclicktoedittextoff", true);
    auto& text = composition.AppendChild(std::make_unique<MVObjectText>("Титр"));
    // A text gets a second line in its hint, about double-clicking; the null object below has only
    // one line.
    EXPECT_THAT(BuildCanvasSelectionHint(composition, text), HasSubstr("\nДважды"));
    EXPECT_THAT(BuildCanvasSelectionHint(composition, composition.Objects()[0]), Not(HasSubstr("\n")));
    text.GetMasks().AppendChild(std::make_unique<MVMask>());
    EXPECT_THAT(BuildCanvasSelectionHint(composition, text), HasSubstr("маски."));
}

TEST(Project, IsReplacedAndCopied) {
    MVProject project, read;
    const auto add = [](MVProject& to) -> MVSourceComposition& {
        return *to.compositions.emplace_back(std::make_unique<MVSourceComposition>("a"));
    };
    MVSourceComposition& old = add(project);
    MVSourceComposition &composition = add(read), &inner = add(read);
    Show<MVObjectComposition>(composition, inner);
    read.activeComposition = inner.Serial();
    bool wasThere = false;
    // The handler runs while the old composition can still be found, so listeners may use the old
    // contents one last time.
    const LConnection connection =
        project.willBeReplaced.Connect([&] { wasThere = project.FindComposition(old.Serial()) == &old; });
    project.ReplaceWith(read);
    EXPECT_TRUE(wasThere);
    // The compositions themselves change hands instead of being copied, so references taken from
    // the other project remain valid.
    EXPECT_EQ(project.GetActiveComposition(), &inner);

    const auto copy = project.MakePrivateCopy();
    // Sources are redirected to the copied compositions, so the copy does not depend on the
    // project. Serials stay the same, which lets an object be found in the copy by that of its
    // original.
    EXPECT_EQ(copy->compositions[0]->Objects()[0].GetSource(), copy->compositions[1].get());
    EXPECT_EQ(copy->FindObject(composition.Objects()[0].Serial()), &copy->compositions[0]->Objects()[0]);
}
