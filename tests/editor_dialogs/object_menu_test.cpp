/*
 * Builds the context menu of an object, reads its titles or chooses an item, and checks the effect
 * on the composition and on the undo list. A menu is built for a serial and a place, and serial 0
 * stands for the selection as a whole. Choose selects the object and builds a new menu each time,
 * so the items match the state at that moment. Some items send requests that the fixture answers,
 * and others run commands that a test must first add to the session. The session starts with two
 * objects, "левый" at index 0 and "правый" at index 1.
 */
#include "editor_dialogs/object_menu.h"

#include "corelib/settings/variants.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/object_commands.h"
#include "editor/messages.h"
#include "editor/slides/slides.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "tests/editor/editor_test.h"
#include "tests/support/choose_item.h"

using testing::ElementsAre;

// Stands in for the editor's windows: it answers the questions and takes the hints that menu items
// send. The connections are kept as a member so that the handlers stay in place for the whole
// test.
class ObjectMenuTest : public EditorSessionTest {
protected:
    ObjectMenuTest() {
        SetSplitVariant("MORVANESortingtoolson", "MORVANESortingtoolsoff", false);
        // The answer goes back through a pointer in the question, so it must be written before the
        // handler returns.
        connections_.push_back(session.requests.Take<editor::AskWhetherUnfolded>(
            [](const editor::AskWhetherUnfolded& question) { *question.answer = false; }));
        connections_.push_back(session.requests.Take<editor::ShowAnimationHint>([](const auto&) {}));
        // Notes which object was to be unfolded, so a test can see that an item asked for it. It
        // is 0 as long as nothing has been asked.
        connections_.push_back(session.requests.Take<editor::UnfoldObjectRows>(
            [this](const editor::UnfoldObjectRows& request) { unfolded = request.object; }));
    }

    LMenu Build(MVSerial object, MVObjectMenu::Place place = MVObjectMenu::List) {
        return BuildObjectMenu(session, nullptr, {object, place});
    }
    // Goes through the top level only: a submenu counts as a single title, and a separator becomes
    // a line with "-".
    static std::string Titles(const LMenu& menu) {
        std::string titles;
        for (const auto& item : menu.Native()->items) titles += item->isSeparator() ? "-\n" : item->title + "\n";
        return titles;
    }
    void Choose(MVObject& object, const std::string& title, MVObjectMenu::Place place = MVObjectMenu::List) {
        Composition().SelectObject(object);
        ChooseItem(Build(object.Serial(), place), title);
    }

    MVSerial unfolded = 0;
    std::vector<LConnection> connections_;
};

TEST_F(ObjectMenuTest, OffersWhatTheObjectCan) {
    const MVSerial sound = Composition().AppendChild(std::make_unique<MVObjectSound>(MVAudioSource())).Serial();
    const MVSerial text = Composition().AppendChild(std::make_unique<MVObjectText>("текст")).Serial();
    // A sound has nothing to see, so its menu has no fill, anchor, blending or parent.
    EXPECT_EQ(Titles(Build(sound)),
              "Вырезать\nКопировать\nУдалить\n-\nИсточник файла...\n-\n"
              "Переименовать...\nПоказать свойства объекта\nСкрыть свойства объектов\n-\n"
              "Установить длительность...\nОтрегулировать скорость...\n");
    EXPECT_EQ(
        Titles(Build(text, MVObjectMenu::Canvas)),
        "Вырезать\nКопировать\nУдалить\n-\nРедактировать текст\nИзменить заливку\nЦентрировать точку привязки\n-\n"
        "Переименовать...\nПоказать свойства объекта\nСкрыть свойства объектов\n-\n"
        "Установить длительность...\nОтрегулировать скорость...\n-\nРежим смешивания\nНазначить родителя\n");
    // On the timeline there is no cutting or copying. Position keys, unfolding, order and masks
    // take their place.
    EXPECT_EQ(Titles(Build(Object(0).Serial(), MVObjectMenu::Timeline)),
              "Удалить\n-\nРедактировать фигуру\nИзменить заливку\nДобавить ключ анимации позиции\n"
              "Центрировать точку привязки\n-\nПереименовать...\nРазвернуть все панели\nСвернуть все панели\n"
              "Опустить ниже\n-\nУстановить длительность...\nОтрегулировать скорость...\n-\nРежим смешивания\n"
              "Назначить родителя\nМаска\n");
    Composition().SelectObject(Object(0));
    // An object is selected but none was clicked, so deleting is all that is left.
    EXPECT_EQ(Titles(Build(0)), "Удалить\n");
}

TEST_F(ObjectMenuTest, OffersNoParentBelowTheObject) {
    Object(1).GetTransform().LinkParent(&Object(0).GetTransform());
    const auto parents = [&](MVObject& of) {
        std::string text;
        // The menu built here is a temporary that goes at the end of this line. The reference
        // keeps its submenu alive for the loop.
        const platform::Ref<platform::Menu> menu = Build(of.Serial()).FindSubmenu("Назначить родителя");
        for (const auto& item : menu->items) {
            text += item->title + (item->on ? " on" : "") + (item->enabled ? "" : " off") + "; ";
        }
        return text;
    };
    // An object can't be its own parent, nor can one that hangs below it, as that would close a
    // circle. Both of "левый"'s candidates are therefore off, while its child may still choose no
    // parent.
    EXPECT_EQ(parents(Object(0)), "Нет on; левый off; правый off; ");
    EXPECT_EQ(parents(Object(1)), "Нет; левый on; правый off; ");
}

TEST_F(ObjectMenuTest, AddsAPositionKeyInTheMiddleOfASlide) {
    MVPointParameter& position = Object(0).GetTransform().GetPosition();
    for (const double time : {0, 2000}) position.AddKeyAtTime(time);
    session.showsStoryboard = true;
    session.SetCurrentTime(1000);
    // With slides shown, the time could be taken back to the start of a slide. The new key must be
    // put at 1000, between the two that exist, and the time must stay there too.
    Choose(Object(0), "Добавить ключ анимации позиции");
    EXPECT_THAT(position.CopyKeyTimes(), ElementsAre(0, 1000, 2000));
    EXPECT_EQ(Composition().currentTime, 1000);
}

TEST_F(ObjectMenuTest, DoesWhatItSays) {
    MVObject& left = Object(0);
    Choose(left, "Добавить ключ анимации позиции");
    Composition().currentTime += 3;
    Choose(left, "Добавить ключ анимации позиции");  // this frame has a key already, so this makes no step
    EXPECT_EQ(left.GetTransform().GetPosition().Keys().size(), 1U);
    EXPECT_EQ(unfolded, left.Serial());
    // The items chosen below need these commands. Adding a position key worked without them.
    session.commands.Add(ListObjectCommands());
    Choose(left, "Экран");
    EXPECT_EQ(left.blendMode, static_cast<int>(LBlendMode::Screen));
    Choose(left, "правый");
    EXPECT_EQ(Composition().FindParentObject(left), &Object(1));
    // Choosing the parent that is already set changes nothing, and so the list of steps below has
    // the parent only once.
    Choose(left, "правый");
    Choose(left, "Редактировать фигуру");
    EXPECT_EQ(Composition().GetSelectionMode(), MVSelectionMode::Vertices);
    // The order changes here, so Object(0) would now be the other object. The reference left still
    // means the same one, until it is deleted.
    Choose(left, "Опустить ниже", MVObjectMenu::Timeline);
    EXPECT_EQ(Names(), "правый, левый");
    Choose(left, "Удалить");
    EXPECT_EQ(Names(), "правый");
    // The steps come newest first. Eight choices make six of them, because the second key and the
    // second choice of the parent had no effect.
    EXPECT_THAT(UndoAll(),
                ElementsAre("Удалить объект", "Переместить объект вниз", "Редактировать фигуру",
                            "Назначить родительский объект", "Изменить режим смешивания", "Добавить ключ анимации"));
}

// At its start, the text is still outside the canvas.
TEST_F(ObjectMenuTest, AnchorsAndMasksGoByWhereATextComesToRest) {
    auto& text = Composition().AppendChild(std::make_unique<MVObjectText>("титр"));
    text.GetText().constant.SetText("Титр");
    text.animationMode = MVTextAnimation::Motion;
    MVNumberParameter& progress = text.GetTextAnimParam(MVPropertyId::TextAnimation);
    // The progress runs from 1 down to 0 within the first second, so the text has arrived at 1000
    // and its bounds there are the ones that count.
    progress.SetKeyAtTime(1, 0);
    progress.SetKeyAtTime(0, 1000);
    text.GetTextAnimParam(MVPropertyId::TextMotionEnd).constant = 100;
    const MVRectangle atRest = text.GetBoundsAtTime(1000);
    // Makes sure the start is a real trap: at 0 the text lies wholly to the right of where it
    // ends, so an anchor or mask made from those bounds would be clearly wrong.
    ASSERT_GT(text.GetBoundsAtTime(0).left, atRest.right);
    session.commands.Add(ListObjectCommands());
    connections_.push_back(session.requests.Take<editor::ShowPartValues>([](const auto&) {}));
    Choose(text, "Центрировать точку привязки");
    EXPECT_NEAR(text.GetTransform().GetAnchor().constant.x, atRest.middle().x, 1e-9);
    Choose(text, "Новая маска", MVObjectMenu::Timeline);
    // If the mask had been made where the text starts, it would cut away the text at rest, and the
    // clipped width would be smaller.
    const MVRectangle seen = text.ClipBoundsToMasks(atRest, 1000);
    EXPECT_NEAR(seen.width(), atRest.width(), 1e-9);
    EXPECT_GT(text.GetBoundsAtTime(0).left, atRest.right) << "it still comes in";
}

TEST_F(ObjectMenuTest, ACentredAnchorMakesNoSlides) {
    session.showsStoryboard = true;
    LPlainTaskContext task;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (MVObject* const object : Composition().ListObjects()) {
        // The anchor is moved off the centre and the object is turned by 120. Centring the anchor
        // then has to make up for the shift by a different amount as the angle changes.
        object->GetTransform().GetAnchor().MapValues([](MVPoint) { return MVPoint(0.1, 0); },
                                                     [](MVPoint) { return MVPoint(); });
        object->GetTransform().GetRotation().SetKeyAtTime(120, 1000);
        session.SetCurrentTime(0);
        if (object->GetName() == "правый") MVEdit(session, "").KeepOnSlide(*object);  // and turn on to its next part
        // Follows the object's origin at three times. Rounding to millionths keeps tiny
        // floating-point differences from counting as a move.
        const auto getPlaces = [&] {
            std::vector<double> places;
            for (const double time : {0, 1000, 2000})
                places.push_back(std::round(1e6 * object->LocalToWorld({}, time).x));
            return places;
        };
        const std::vector<double> before = getPlaces();
        Choose(*object, "Центрировать точку привязки");
        // Whatever is written to hold the object in place must not be taken for new slides, so the
        // count stays at the three added above.
        EXPECT_EQ(ListSlides(Composition()).size(), 3U) << object->GetName();
        EXPECT_EQ(getPlaces(), before) << object->GetName();
    }
}

TEST_F(ObjectMenuTest, RemovesAllMasks) {
    const auto add = [&] { Object(0).GetMasks().AppendChild(MVMask::CreateRectangular({0, 0, 1, 1}, "м")); };
    add();
    add();
    session.commands.Add(ListObjectCommands());
    Choose(Object(0), "Удалить все маски", MVObjectMenu::Timeline);
    EXPECT_TRUE(Object(0).GetMasks().GetChildren().empty());
    // The masks go and their object stays.
    EXPECT_EQ(Names(), "левый, правый");
}

TEST_F(ObjectMenuTest, CutsTheObjectInsteadOfItsSelectedKey) {
    session.commands.Add(ListEditCommands());
    Composition().SelectObject(Object(0));
    // A selected key could be what a cut takes first. The key is marked after the object is
    // selected, and the menu is built directly because Choose would select the object again.
    Object(0).GetTransform().GetPosition().SetKeyAtTime({}, 0).Set(MVKey::Selected);
    ChooseItem(Build(Object(0).Serial()), "Вырезать");
    EXPECT_EQ(Names(), "правый");
}

// The parent of a figure can't be seen itself.
TEST_F(ObjectMenuTest, CopiesAParentWithItsChildren) {
    session.commands.Add(ListEditCommands());
    // "правый" becomes the child of "левый". Copying the parent alone must bring both, so pasting
    // turns two objects into four.
    Object(1).GetTransform().LinkParent(&Object(0).GetTransform());
    Choose(Object(0), "Копировать");
    session.GetClipboard().Paste(&Composition());
    EXPECT_EQ(Names(), "левый, правый, левый, правый");
}

TEST_F(ObjectMenuTest, DeletesAllSelectedObjects) {
    // The flags are set directly to have both objects selected at once. The menu for serial 0 then
    // acts on the whole selection, and in one step of undo.
    for (MVObject& each : Composition().Objects()) each.selected = true;
    ChooseItem(Build(0), "Удалить");
    EXPECT_EQ(Names(), "");
    EXPECT_THAT(UndoAll(), ElementsAre("Удалить выбранные объекты"));
}

TEST_F(ObjectMenuTest, DoesNothingToAnObjectThatHasGone) {
    // The menu keeps the serial from when it was built, and the object is deleted while the menu
    // is still there. Its items must look the object up again and do nothing when it isn't found.
    const LMenu menu = Build(Object(0).Serial());
    Composition().DeleteObject(Object(0));
    for (const char* const title : {"Удалить", "Редактировать фигуру", "правый", "Переименовать..."}) {
        ChooseItem(menu, title);
    }
    EXPECT_EQ(Names(), "правый");
    // The direct deletion above makes no step, so any step found here would have come from one of
    // the items.
    EXPECT_FALSE(session.GetUndoSteps().CanUndo());
}
