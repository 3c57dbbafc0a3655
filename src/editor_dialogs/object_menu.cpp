/*
 * Builds the context menus of objects from one table, `kRows`, and shows them. ShowObjectMenu
 * first brings the selection in line with the click, then BuildObjectMenu picks the rows that suit
 * the object's type, the place of the click and further conditions. With several objects selected,
 * BuildSelectionMenu offers a short menu for all of them instead. The actions get a target that
 * holds a serial, not a pointer, and look the object up when an item is chosen.
 */
#include "editor_dialogs/object_menu.h"

#include <algorithm>

#include "corelib/settings/variants.h"
#include "editor/commands/edit_commands.h"
#include "editor/edit.h"
#include "editor/messages.h"
#include "editor/slides/slide_objects.h"
#include "editor_dialogs/menu_parts.h"
#include "editor_dialogs/object_menu_actions.h"
#include "gui/paint/paint_control.h"

namespace {

using Target = MVMenuTarget;

// The command is a template argument, so that each instance is a plain function that fits into
// `Row::run`.
template <int command>
void Run(const Target& target) {
    target.session.commands.Run(target.session, command);
}
// Takes the object itself, although its keys, effects or masks may be selected.
template <int command>
void RunOnObject(const Target& target) {
    // Must come before the look-up: the end of editing may remove the object, and a pointer from
    // before would dangle.
    EndEditMode(target.session);
    MVObject* const object = target.Find();
    if (!object) return;  // a drawing without an area
    target.session.GetComposition()->SelectObject(*object);
    // Set for the object list only. Attached objects join the selection, so that cut and copy take
    // them along, except for locked ones.
    if (target.withChildren) {
        for (MVObject* const each : ListWithAttached(target.session, *object))
            each->selected |= !each->Has(MVObject::Locked);
    }
    // The selection was changed here without an MVEdit, so this announces it before the command
    // runs.
    target.session.Notify({MVChange::Selection, target.serial});
    Run<command>(target);
}
template <bool up>
void MoveInTimeline(const Target& target) {
    MoveObjectInStack(target.session, target.serial, up, false);
}
template <bool unfold, bool all = false>
void Unfold(const Target& target) {
    // Serial 0 stands for all objects.
    target.session.requests.Send(editor::UnfoldObjectRows{all ? 0 : target.serial, unfold});
}

// The objects for which an item is shown: a bit for each type of object, and conditions.

constexpr unsigned TypeBit(MVNodeType type) {
    // Counts from CompositionObject, which gets bit 0; the type three places after it gets 1 << 3,
    // which is 8. Types before it would give a negative shift and must not be passed.
    return 1U << (static_cast<int>(type) - static_cast<int>(MVNodeType::CompositionObject));
}
constexpr unsigned kShape = TypeBit(MVNodeType::ShapeObject), kText = TypeBit(MVNodeType::TextObject);
constexpr unsigned kSound = TypeBit(MVNodeType::SoundObject);
constexpr unsigned kMedia = kSound | TypeBit(MVNodeType::ImageObject) | TypeBit(MVNodeType::VideoObject);
// Bits 0 to 6, for seven types. A type numbered beyond these would match no row until the mask is
// widened.
constexpr unsigned kAll = 0x7F, kVisible = kAll & ~kSound;

using Menu = MVObjectMenu;
constexpr unsigned kEverywhere = Menu::List | Menu::Canvas | Menu::Timeline, kNotTimeline = Menu::List | Menu::Canvas;

bool HasEnabledMask(const MVObject& object) { return std::ranges::any_of(object.GetMasks().Masks(), &MVMask::enabled); }
// This and IsNotLast need an object that is in the children of its parent, so the list can't be
// empty.
bool IsNotFirst(const MVObject& object) { return object.Parent()->GetChildren().front().get() != &object; }
bool IsNotLast(const MVObject& object) { return object.Parent()->GetChildren().back().get() != &object; }
// Ignores the object, but takes it to fit `Row::isOffered`. BuildSelectionMenu also compares with
// this function to recognise the rows for the order of the stack.
bool HasStackCommands(const MVObject&) { return IsVariantOn("Sortingtools"); }

// NoSubmenu has to stay 0, since a row's submenu is tested as a condition.
enum Submenu { NoSubmenu, Blending, Parents, Sound, Masks };

// Rows without a title are separators.
struct Row {
    const char* title = nullptr;
    void (*run)(const Target& target) = nullptr;
    uint32_t key = 0;
    // Both masks must match. A row that names neither is offered for all types in all places.
    unsigned types = kAll, places = kEverywhere;
    // Null means that there is no further condition.
    bool (*isOffered)(const MVObject& object) = nullptr;
    Submenu submenu = NoSubmenu;
};
// The order here is that of the menu. Some rows are also recognised by their function, such as
// DeleteMenuObject or Unfold<true>, so a change of `run` may change how the menus treat the row.
constexpr Row kRows[] = {
    {"Вырезать", RunOnObject<kCmdCut>, LKey::Command | 'X', kAll, kNotTimeline},
    {"Копировать", RunOnObject<kCmdCopy>, LKey::Command | 'C', kAll, kNotTimeline},
    {"Удалить", DeleteMenuObject, LKey::Delete},
    {},
    {"Редактировать фигуру", EditShape, 0, kShape},
    {"Редактировать текст", EditText, 0, kText},
    {"Изменить заливку", AskForFill, 0, kShape | kText},
    {"Источник файла...", AskForSource, 0, kMedia},
    {"Добавить ключ анимации позиции", AddPositionKey, 0, kShape | (kMedia & ~kSound)},
    {"Центрировать точку привязки", CentreAnchor, 0, kVisible},
    {},
    {"Переименовать...", AskForName, LKey::F2},
    {"Развернуть все панели", Unfold<true, true>, 0, kAll, Menu::Timeline},
    {"Свернуть все панели", Unfold<false, true>, 0, kAll, Menu::Timeline},
    {"Поднять выше", MoveInTimeline<true>, 0, kAll, Menu::Timeline, IsNotFirst},
    {"Опустить ниже", MoveInTimeline<false>, 0, kAll, Menu::Timeline, IsNotLast},
    {"Показать свойства объекта", Unfold<true>, 0, kAll, kNotTimeline},
    {"Скрыть свойства объектов", Unfold<false>, 0, kAll, kNotTimeline},
    {"Переместить вперед", Run<kCmdMoveForward>, LKey::PageUp, kAll, Menu::Canvas, HasStackCommands},
    {"Переместить назад", Run<kCmdMoveBackward>, LKey::PageDown, kAll, Menu::Canvas, HasStackCommands},
    {"На передний план", Run<kCmdBringToFront>, LKey::Shift | LKey::PageUp, kAll, Menu::Canvas, HasStackCommands},
    {"На задний план", Run<kCmdSendToBack>, LKey::Shift | LKey::PageDown, kAll, Menu::Canvas, HasStackCommands},
    {},
    {"Установить длительность...", AskForDuration},
    {"Отрегулировать скорость...", AskForSpeed},
    {},
    {"Режим смешивания", nullptr, 0, kVisible, kEverywhere, nullptr, Blending},
    {"Назначить родителя", nullptr, 0, kVisible, kEverywhere, nullptr, Parents},
    {"Маски", EditMasks, 0, kAll, kEverywhere, HasEnabledMask},
    {"Звук", nullptr, 0, kAll, Menu::Timeline, [](const MVObject& object) { return object.HasSound(); }, Sound},
    {"Маска", nullptr, 0, kVisible, Menu::Timeline, nullptr, Masks},
};

// Runs `run` if the object still exists when the item is chosen.
platform::MenuItem& AddAction(LMenu& menu, const char* title, const Target& target, void (*run)(const Target&),
                              LKey key = {}) {
    // Copies the target, as the item may be chosen after the caller's variable is gone. The
    // session in it is still a reference.
    const auto runIfAlive = [=] {
        if (target.Find()) run(target);
    };
    return menu.Add(title, runIfAlive, key);
}

// Submenus

LMenu BuildParentMenu(const Target& target) {
    LMenu menu;
    // The builders of submenus expect that the object exists; their callers have checked it.
    const MVObject& object = *target.Find();
    const MVTransform& own = object.GetTransform();
    const auto add = [&](const std::string& title, MVSerial parent) -> platform::MenuItem& {
        return menu.Add(title, [=] {
            if (target.Find()) AssignParent(target, parent);
        });
    };
    // Serial 0 means no parent, and is ticked if the object has none.
    add("Нет", 0).on = !own.GetParentTransform();
    for (const MVObject& other : target.session.GetComposition()->Objects()) {
        const MVTransform& parent = other.GetTransform();
        platform::MenuItem& item = add(other.GetName(), other.Serial());
        item.on = own.GetParentTransform() == &parent;
        // An object can't be its own parent, nor can one below it, or the chain of parents would
        // form a circle. If B hangs on A, the menu of A shows B disabled.
        item.enabled = &other != &object && !parent.IsBelow(own);
    }
    return menu;
}

LMenu BuildBlendingMenu(const Target& target) {
    LMenu menu;
    for (const MenuTableRow& row : BlendingMenuTable) {
        // The reverse of BlendingCommand: the first command plus the number of the object's mode
        // is the ticked row.
        AddCommand(menu, target.session, row).on = row.command == kCmdFirstBlending + target.Find()->blendMode;
    }
    return menu;
}

LMenu BuildSoundMenu(const Target& target) {
    LMenu menu, effects;
    for (const MenuTableRow& row : ListSoundEffects()) {
        // Leaves out the separator that ends the list, as nothing follows it in this submenu.
        if (row.title) AddCommand(effects, target.session, row);
    }
    menu.AddSubmenu(effects, "Новый эффект");
    // When there is nothing to remove, the item is left out rather than disabled.
    if (target.session.commands.IsEnabled(target.session, kCmdRemoveSoundEffects)) {
        AddCommand(menu, target.session, {kCmdRemoveSoundEffects, "Удалить звуковые эффекты"});
    }
    return menu;
}

LMenu BuildMaskMenu(const Target& target) {
    LMenu menu;
    AddCommand(menu, target.session, {kCmdNewMask, "Новая маска"});
    if (!target.Find()->GetMasks().GetChildren().empty()) {
        AddCommand(menu, target.session, {kCmdRemoveMasks, "Удалить все маски"});
    }
    return menu;
}

LMenu BuildSubmenu(const Target& target, Submenu submenu) {
    switch (submenu) {
        case Blending: return BuildBlendingMenu(target);
        case Parents: return BuildParentMenu(target);
        case Sound: return BuildSoundMenu(target);
        // Stands for Masks; BuildObjectMenu doesn't call this for NoSubmenu.
        default: return BuildMaskMenu(target);
    }
}

LMenu BuildSelectionMenu(MVEditorSession& session, Menu::Place place) {
    LMenu menu;
    // At least one object must be selected, or there is no front. It only serves as the argument
    // of HasStackCommands.
    const MVObject& first = *session.GetSelectedObjects().front();
    for (const Row& row : kRows) {
        // Delete gets an action of its own here, because DeleteMenuObject works on a single
        // target.
        if (row.run == DeleteMenuObject) {
            menu.Add(
                row.title, [&session] { DeleteSelectedObjects(session, "Удалить выбранные объекты"); }, row.key);
        } else if (row.isOffered == HasStackCommands && place == Menu::Canvas && HasStackCommands(first)) {
            menu.Add(
                row.title,
                [&session, &row] {
                    // No window and no object are needed, since these rows hold Run<...>, which
                    // reads only the session. Another kind of function in such a row would get a
                    // null window and serial 0. The row may be captured by reference because the
                    // table is static.
                    row.run({session, nullptr, 0});
                },
                row.key);
        }
    }
    return menu;
}

}  // namespace

LMenu BuildObjectMenu(MVEditorSession& session, LWindow* window, const MVObjectMenu& options) {
    const MVObject* const object = session.FindObject(options.object);
    // Also the way to the menu for several objects, for which ShowObjectMenu passes serial 0.
    if (!object) return BuildSelectionMenu(session, options.place);
    const Target target{session, window, options.object, options.place == Menu::List};
    bool isUnfolded = false;
    if (options.place != Menu::Timeline) {
        // The answer arrives through the pointer and is read below, so the receiver has to give it
        // before Send returns. Without an answer, the object counts as folded.
        session.requests.Send(editor::AskWhetherUnfolded{options.object, &isUnfolded});
    }
    LMenu menu;
    bool lineIsDue = false;
    for (const Row& row : kRows) {
        // A separator is only noted here and added before the next row that is offered.
        // Neighbouring separators thus become one, and none ends the menu. Delete is offered
        // everywhere and stands before the first separator, so none begins it either.
        if (!row.title) lineIsDue = true;
        const bool isOffered = row.title && row.types & TypeBit(object->Type()) && row.places & options.place &&
                               (!row.isOffered || row.isOffered(*object)) &&
                               (row.run != Unfold<true, true> || options.canUnfoldAll) &&
                               (row.run != Unfold<false, true> || options.canFoldAll);
        if (!isOffered) continue;
        if (std::exchange(lineIsDue, false)) menu.AddSeparator();
        // These rows have no function to run, so they must not reach AddAction.
        if (row.submenu) {
            menu.AddSubmenu(BuildSubmenu(target, row.submenu), row.title);
            continue;
        }
        platform::MenuItem& item = AddAction(menu, row.title, target, row.run, row.key);
        // Showing and hiding the properties are both listed, but only the one that would change
        // something is enabled.
        if (row.run == Unfold<true>) item.enabled = !isUnfolded;
        if (row.run == Unfold<false>) item.enabled = isUnfolded;
    }
    return menu;
}

void ShowParentMenu(MVEditorSession& session, LPaintControl& control, MVSerial serial) {
    const MVObject* const object = session.FindObject(serial);
    // BuildParentMenu uses the object without a check, so a missing one has to stop here.
    if (!object || object->Has(MVObject::Locked)) return;
    BuildParentMenu({session, control.GetWindow(), serial}).ShowPopupMenuAtMouse(control);
}

void ShowObjectMenu(MVEditorSession& session, LPaintControl& control, const MVObjectMenu& options) {
    MVSourceComposition* const composition = session.GetComposition();
    MVObject* const object = session.FindObject(options.object);
    if (!object || object->Has(MVObject::Locked)) return;
    // In the timeline, the menu is always that of one object.
    const bool keepsOthers = options.place != Menu::Timeline && object->selected;
    // An object that is the only one selected needs no new selection, even in the timeline.
    const bool isAlone = object->selected && composition->GetSelectedObjects().size() == 1;
    // Delete is then for the whole object. But on the canvas, the editing of a text or path goes on.
    const bool isEdited = options.place == Menu::Canvas && composition->GetSelectionMode() > MVSelectionMode::Effects;
    if (isEdited) composition->KeepObjects();
    const bool hasParts = !isEdited && composition->HasSelectedParts();
    // With A and B selected, a click on A on the canvas keeps both, and one on C selects C alone.
    // In the timeline, a click on A leaves only A. If keys or other parts are selected, the
    // objects are selected anew even when the set stays the same.
    if (hasParts || (!keepsOthers && !isAlone)) {
        MVEdit(session, "Выбрать объект").ChangeSelection().SelectObjects([=](const MVObject& other) {
            return &other == object || (keepsOthers && other.selected);
        });
    }
    MVObjectMenu menu = options;
    // Counted after the selection may have changed. Serial 0 makes BuildObjectMenu choose the menu
    // for the whole selection.
    if (composition->GetSelectedObjects().size() > 1) menu.object = 0;
    BuildObjectMenu(session, control.GetWindow(), menu).ShowPopupMenuAtMouse(control);
}
