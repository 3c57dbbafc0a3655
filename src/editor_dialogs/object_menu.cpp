#include "editor_dialogs/object_menu.h"

#include <algorithm>

#include "corelib/settings/variants.h"
#include "editor/commands/edit_commands.h"
#include "editor/edit.h"
#include "editor/messages.h"
#include "editor_dialogs/menu_parts.h"
#include "editor_dialogs/object_menu_actions.h"
#include "gui/paint/paint_control.h"

namespace {

using Target = MVMenuTarget;

template <int command>
void Run(const Target& target) {
    target.session.commands.Run(target.session, command);
}
template <uint32_t key>
void Restack(const Target& target) {
    ChangeStackingOrder(target.session, key, false);
}
template <bool up>
void MoveInTimeline(const Target& target) {
    MoveObjectInStack(target.session, target.serial, up, false);
}
template <bool unfold, bool all = false>
void Unfold(const Target& target) {
    target.session.requests.Send(editor::UnfoldObjectRows{all ? 0 : target.serial, unfold});
}

// The objects for which an item is shown: a bit for each type of object, and conditions.

constexpr unsigned TypeBit(MVNodeType type) {
    return 1U << (static_cast<int>(type) - static_cast<int>(MVNodeType::CompositionObject));
}
constexpr unsigned kShape = TypeBit(MVNodeType::ShapeObject), kText = TypeBit(MVNodeType::TextObject);
constexpr unsigned kSound = TypeBit(MVNodeType::SoundObject);
constexpr unsigned kMedia = kSound | TypeBit(MVNodeType::ImageObject) | TypeBit(MVNodeType::VideoObject);
constexpr unsigned kAll = 0x7F, kVisible = kAll & ~kSound;

using Menu = MVObjectMenu;
constexpr unsigned kEverywhere = Menu::List | Menu::Canvas | Menu::Timeline, kNotTimeline = Menu::List | Menu::Canvas;

bool HasEnabledMask(const MVObject& object) { return std::ranges::any_of(object.GetMasks().Masks(), &MVMask::enabled); }
bool IsNotFirst(const MVObject& object) { return object.Parent()->GetChildren().front().get() != &object; }
bool IsNotLast(const MVObject& object) { return object.Parent()->GetChildren().back().get() != &object; }
bool CanRestack(const MVObject&) { return IsVariantOn("Sortingtools"); }

enum Submenu { NoSubmenu, Blending, Parents, Sound, Masks };

// The command of a row is its index plus 1. Rows without a title are separators.
struct Row {
    const char* title = nullptr;
    void (*run)(const Target& target) = nullptr;
    uint32_t key = 0;
    unsigned types = kAll, places = kEverywhere;
    bool (*isOffered)(const MVObject& object) = nullptr;
    Submenu submenu = NoSubmenu;
};
constexpr Row kRows[] = {
    {"Вырезать", Run<kCmdCut>, LKey::Command | 'X', kAll, kNotTimeline},
    {"Копировать", Run<kCmdCopy>, LKey::Command | 'C', kAll, kNotTimeline},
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
    {"Переместить вперед", Restack<LKey::PageUp>, LKey::PageUp, kAll, Menu::Canvas, CanRestack},
    {"Переместить назад", Restack<LKey::PageDown>, LKey::PageDown, kAll, Menu::Canvas, CanRestack},
    {"На передний план", Restack<LKey::Shift | LKey::PageUp>, LKey::Shift | LKey::PageUp, kAll, Menu::Canvas,
     CanRestack},
    {"На задний план", Restack<LKey::Shift | LKey::PageDown>, LKey::Shift | LKey::PageDown, kAll, Menu::Canvas,
     CanRestack},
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
// "Нет", followed by the objects of the composition; higher than all commands of the editor.
constexpr int kFirstParent = 10'000;

int GetCommand(const Row& row) { return static_cast<int>(&row - kRows) + 1; }
int FindCommand(void (*run)(const Target&)) { return GetCommand(*std::ranges::find(kRows, run, &Row::run)); }

// Submenus. Except for parents, their items send the commands of the editor's command table.

LMenu BuildParentMenu(const MVSourceComposition& composition, const MVObject& object) {
    LMenu menu;
    const MVTransform& own = object.GetTransform();
    const auto add = [&](int command, const std::string& title, const MVTransform* parent, bool isPossible) {
        menu.AddItem(command, title);
        platform::MenuItem& item = *menu.Native()->items.back();  // avoids a search for each item
        item.on = own.GetParentTransform() == parent;
        item.enabled = isPossible;
    };
    int command = kFirstParent;
    add(command, "Нет", nullptr, true);
    for (const MVObject& other : composition.Objects()) {
        const MVTransform& parent = other.GetTransform();
        add(++command, other.GetName(), &parent, &other != &object && !parent.IsBelow(own));
    }
    return menu;
}

LMenu BuildBlendingMenu(const MVObject& object) {
    LMenu menu;
    menu.FillFromTable(BlendingMenuTable);
    menu.CheckItem(kCmdFirstBlending + object.blendMode, true);
    return menu;
}

LMenu BuildSoundMenu(const MVEditorSession& session) {
    LMenu menu, effects;
    std::vector<MenuTableRow> rows = ListSoundEffects();
    rows.pop_back();  // removes the separator
    effects.FillFromTable(rows);
    menu.AddSubmenu(effects, "Новый эффект");
    if (session.commands.IsEnabled(session, kCmdRemoveSoundEffects)) {
        menu.AddItem(kCmdRemoveSoundEffects, "Удалить звуковые эффекты");
    }
    return menu;
}

LMenu BuildMaskMenu(const MVObject& object) {
    LMenu menu;
    menu.AddItem(kCmdNewMask, "Новая маска");
    if (!object.GetMasks().GetChildren().empty()) menu.AddItem(kCmdRemoveMasks, "Удалить все маски");
    return menu;
}

LMenu BuildSubmenu(const MVEditorSession& session, const MVObject& object, Submenu submenu) {
    switch (submenu) {
        case Blending: return BuildBlendingMenu(object);
        case Parents: return BuildParentMenu(*session.GetComposition(), object);
        case Sound: return BuildSoundMenu(session);
        default: return BuildMaskMenu(object);
    }
}

LMenu BuildSelectionMenu(const MVEditorSession& session, Menu::Place place) {
    LMenu menu;
    for (const Row& row : kRows) {
        const bool isOffered = row.run == DeleteMenuObject || (row.isOffered == CanRestack && place == Menu::Canvas &&
                                                               CanRestack(*session.GetSelectedObjects().front()));
        if (isOffered) menu.AddItemWithShortcut(GetCommand(row), row.title, row.key);
    }
    return menu;
}

void DeleteSelected(MVEditorSession& session) {
    MVEdit edit(session, "Удалить выбранные объекты");
    edit.ChangeComposition().DeleteSelectedObjects();
}

}  // namespace

LMenu BuildObjectMenu(const MVEditorSession& session, const MVObjectMenu& options) {
    LMenu menu;
    const MVObject* const object = session.FindObject(options.object);
    if (!object) return BuildSelectionMenu(session, options.place);
    bool lineIsDue = false;
    for (const Row& row : kRows) {
        if (!row.title) lineIsDue = true;
        const bool isOffered = row.title && row.types & TypeBit(object->Type()) && row.places & options.place &&
                               (!row.isOffered || row.isOffered(*object));
        if (!isOffered) continue;
        if (std::exchange(lineIsDue, false)) menu.AddSeparator();
        if (row.submenu) {
            menu.AddSubmenu(BuildSubmenu(session, *object, row.submenu), row.title);
        } else {
            menu.AddItemWithShortcut(GetCommand(row), row.title, row.key);
        }
    }
    if (!options.canUnfoldAll) menu.RemoveItem(FindCommand(Unfold<true, true>));
    if (!options.canFoldAll) menu.RemoveItem(FindCommand(Unfold<false, true>));
    if (options.place != Menu::Timeline) {
        bool isUnfolded = false;
        session.requests.Send(editor::AskWhetherUnfolded{options.object, &isUnfolded});
        menu.EnableItem(FindCommand(Unfold<true>), !isUnfolded);
        menu.EnableItem(FindCommand(Unfold<false>), isUnfolded);
    }
    return menu;
}

void HandleObjectMenuCommand(MVEditorSession& session, LWindow* window, MVSerial object, int command) {
    const Target target{session, window, object};
    if (command <= 0 || !session.GetComposition() || (object && !target.Find())) return;
    if (command >= kFirstParent) {
        const auto index = static_cast<size_t>(command - kFirstParent);
        const auto& objects = session.GetComposition()->GetChildren();
        if (object && index <= objects.size()) AssignParent(target, index ? objects[index - 1]->Serial() : 0);
    } else if (command > std::ssize(kRows)) {
        session.commands.Run(session, command);
    } else if (!object && command == FindCommand(DeleteMenuObject)) {
        DeleteSelected(session);
    } else if (kRows[command - 1].run) {
        kRows[command - 1].run(target);
    }
}

void ShowParentMenu(MVEditorSession& session, LPaintControl& control, MVSerial serial) {
    const MVSourceComposition* const composition = session.GetComposition();
    const MVObject* const object = session.FindObject(serial);
    if (!object || object->Has(MVObject::Locked)) return;
    const int command = BuildParentMenu(*composition, *object).ChooseAtMouse(control);
    HandleObjectMenuCommand(session, control.GetWindow(), serial, command);
}

void ShowObjectMenu(MVEditorSession& session, LPaintControl& control, const MVObjectMenu& options) {
    MVSourceComposition* const composition = session.GetComposition();
    MVObject* const object = session.FindObject(options.object);
    if (!object || object->Has(MVObject::Locked)) return;
    if (!object->selected) {
        MVEdit edit(session, "Выбрать объект");
        edit.ChangeComposition(MVChange::Selection).DeselectAllKeys();
        composition->SelectObject(*object);
    }
    MVObjectMenu menu = options;
    if (composition->GetSelectedObjects().size() > 1) menu.object = 0;
    const int command = BuildObjectMenu(session, menu).ChooseAtMouse(control);
    HandleObjectMenuCommand(session, control.GetWindow(), menu.object, command);
}
