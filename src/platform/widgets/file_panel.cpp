/*
 * Lets the user choose files or a folder in a window of our own when the desktop has no suitable
 * panel. FilePanel::run looks for a folder that still exists, tries the desktop's panel, and then
 * builds a FileWindow with a FileView in it. The view works on its own copy of the request, which
 * run() copies back if the window ends with 1. FileRows holds the files, FileList shows them, and
 * FileView reacts to both; when the rows change, showRows() must reload the list. In the opening
 * modes, a visible name field means that the typed path counts, not the selection.
 */
#include <QLineEdit>
#include <QListWidget>
#include <algorithm>

#include "corelib/files/path.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "corelib/threads/detached_work.h"
#include "platform/look.h"
#include "platform/panels.h"
#include "platform/raster/image_impl.h"
#include "platform/widgets/file_list.h"
#include "platform/widgets/file_names.h"
#include "platform/widgets/panel_parts.h"
#include "platform/windows/input.h"
#include "platform/windows/qt_types.h"

namespace platform {

namespace {

using look::kGap;
using look::kMargin;
using panel::kButtonHeight;
using panel::Native;

constexpr Size kSize{760, 480}, kSmallest{560, 320};
constexpr double kPlacesWidth = 184, kFieldHeight = 24, kLabelWidth = 72;
constexpr double kSizeColumn = 70, kChangedColumn = 140;

enum Tag { Accept = 1, Cancel, List, FileName, Filter, Location, NewFolder, Places };

struct PanelTexts {
    const char *title, *prompt;
};
constexpr PanelTexts kTexts[] = {
    // In the order of FilePanel::Mode
    {"Открыть файл", "Открыть"},
    {"Открыть файлы", "Открыть"},
    {"Сохранить файл", "Сохранить"},
    {"Выбрать папку", "Выбрать"},
};

class FileWindow;

// Refers to rows that it doesn't own, so they must outlive it. Except for pathBegun, the callbacks
// are called without a check, so the owner has to set them before the list gets events.
class FileList : public OutlineView {
public:
    FileList(FileRows& rows, bool many) : OutlineView(rows), rows_(rows) {
        setColumns({{.title = "Имя", .stretches = true},
                    {.title = "Размер", .align = TextBox::Right, .width = kSizeColumn},
                    {.title = "Изменён", .width = kChangedColumn}});
        setRules(many, true);
        setSortable(true);
        // The view and the rows are told the first order separately; sortChanged() passes later
        // changes on to the rows.
        setSort(FileRows::Name, true);
        rows.sort(FileRows::Name, true);
        impl().text = [this] {
            std::string names;
            for (int i = 0; i < rowCount(); ++i) names += (i ? ", " : "") + rows_.cell(rowAt(i), FileRows::Name).text;
            return names;
        };
    }

    std::function<void()> selected, opened;
    std::function<void(Row, const std::string&)> named;
    std::function<void(const std::string& start)> pathBegun;  // null if there already is a field for names

protected:
    // The typed character would be lost when the field opens, so it is handed over as the start of
    // the path. "~" becomes "~/", the only form that typedPath() replaces with the home folder.
    bool key(const KeyEvent& event) override {
        const bool beginsPath = event.text == "/" || event.text == "~";
        if (event.kind != KeyEvent::Down || !beginsPath || !pathBegun) return OutlineView::key(event);
        pathBegun(event.text == "~" ? "~/" : "/");
        return true;
    }
    // The base class gets the event first, since opened() works on the selection and not on the
    // row under the pointer. A double click below the last row has a negative index and opens
    // nothing.
    bool mouse(const MouseEvent& event) override {
        const bool taken = OutlineView::mouse(event);
        const bool isDouble = event.kind == MouseEvent::Down && event.button == 0 && event.clicks == 2;
        if (isDouble && indexAt(fromWindow(event.window)) >= 0) opened();
        return taken;
    }
    void selectionChanged() override { selected(); }
    void sortChanged(int column, bool ascending) override {
        rows_.sort(column, ascending);
        reload();
    }
    void editEnded(Row row, int, const std::string& text) override { named(row, text); }

private:
    FileRows& rows_;
};

// The content of the window.
class FileView : public View {
public:
    FileView(FileWindow& window, const FilePanel& request);

    void enter(const QString& folder);  // shows the content of the folder
    void accept();
    View* start() const { return saving() ? static_cast<View*>(name_.get()) : list_.get(); }  // gets the focus first

    FilePanel result;

protected:
    void frameChanged() override;
    void draw(Painter& painter, Rect dirty) override;
    bool key(const KeyEvent& event) override;

private:
    bool saving() const { return result.mode == FilePanel::Save; }
    // There is no separate flag for this state: when opening, the name field is hidden until
    // askForPath() shows it, and forgetPath() hides it again.
    bool typing() const { return !saving() && !name_->hidden(); }
    void makePlaces();
    void makeFilter();
    void chooseFilter(int index);
    void askForPath(const std::string& start);
    void forgetPath();
    void makeFolder();
    void rename(Row row, const std::string& name);
    void showRows();
    void selectionChanged();
    void updateButton();

    std::vector<std::string> selected() const;
    std::string typedPath() const;
    std::string chosenPathToSave();
    std::vector<std::string> pathsToOpen();
    std::vector<std::string> typedPathToOpen();

    FileWindow& window_;
    // Must be declared before list_, which is constructed with a reference to it.
    FileRows rows_{[this] { showRows(); }};
    QString toSelect_;  // the path of a file that is selected as soon as the list contains it
    const Ref<Native<QListWidget>> places_ = makeRef<Native<QListWidget>>(new QListWidget);
    const Ref<panel::Choice> location_ = makeRef<panel::Choice>();  // the folder and its parent folders
    const Ref<FileList> list_;
    const Ref<Native<QLineEdit>> name_ = makeRef<Native<QLineEdit>>(new QLineEdit);
    const Ref<panel::Choice> filter_ = makeRef<panel::Choice>();
    Ref<Button> newFolder_, accept_, cancel_;
    double nameLabel_ = 0, filterLabel_ = 0;  // the tops of their labels; 0 if they aren't shown
};

class FileWindow : public panel::Dialog {
public:
    explicit FileWindow(const std::string& title) : Dialog(kSize, Titled | Closable | Resizable, title) {
        setMinSize(kSmallest);
    }
    // The Cancel button comes here, too. FilePanel::run takes any result other than 1 as a
    // refusal.
    void escape() override { end(2); }
};

// The order matters: the callbacks of the list are set before enter() touches its selection, and
// the filter is set before the first folder is shown. The proposed name is filled in last, so the
// initial filter can't change its extension.
FileView::FileView(FileWindow& window, const FilePanel& request)
    : result(request), window_(window), list_(makeRef<FileList>(rows_, request.mode == FilePanel::OpenMany)) {
    const bool folders = request.mode == FilePanel::Folder;
    rows_.showFilesToo(!folders);
    list_->selected = [this] { selectionChanged(); };
    // A single selected folder is entered even in the mode that chooses folders; there, the button
    // or Return chooses it instead.
    list_->opened = [this] {
        const std::vector<std::string> paths = selected();
        if (paths.size() == 1 && IsFolder(paths[0])) return enter(toQt(paths[0]));
        accept();
    };
    list_->named = [this](Row row, const std::string& name) { rename(row, name); };
    if (!saving()) list_->pathBegun = [this](const std::string& start) { askForPath(start); };

    makePlaces();
    // The index is the number of steps up, since enter() lists the folder first and then its
    // parents. In /home/a/b, index 2 leads to /home, and index 0 shows the same folder again.
    location_->chose = [this](int index) {
        QDir above(rows_.folder());
        while (index-- > 0) above.cdUp();
        enter(above.path());
    };

    newFolder_ = panel::button("Новая папка", Button::NoKey, [this] { makeFolder(); });
    newFolder_->setHidden(!(request.mayCreateFolder && (saving() || folders)));
    const std::string prompt = request.prompt.empty() ? kTexts[request.mode].prompt : request.prompt;
    accept_ = panel::button(prompt, Button::Return, [this] { accept(); });
    cancel_ = panel::button("Отмена", Button::NoKey, [this] { window_.escape(); });

    name_->setHidden(!saving());
    name_->impl().text = [this] { return fromQt(name_->widget->text()); };
    // textChanged also comes when the program sets the text, textEdited only when the user types.
    // Thus selectionChanged() can copy the name of a file into the field without losing the
    // selection.
    QObject::connect(name_->widget, &QLineEdit::textChanged, [this] { updateButton(); });
    // Otherwise, Return would enter a folder that was selected before the typing.
    QObject::connect(name_->widget, &QLineEdit::textEdited, [this] { list_->select({}, false); });
    makeFilter();

    const std::pair<View*, Tag> order[] = {
        {places_.get(), Places}, {location_.get(), Location},   {list_.get(), List},     {name_.get(), FileName},
        {filter_.get(), Filter}, {newFolder_.get(), NewFolder}, {cancel_.get(), Cancel}, {accept_.get(), Accept}};
    for (const auto& [view, tag] : order) {
        view->tag = tag;
        insert(view);
    }

    // run() leaves the folder empty if it found none in time.
    enter(request.folder.empty() ? QDir::homePath() : toQt(request.folder));
    if (saving()) {
        name_->widget->setText(toQt(request.name));
        // Selects only the title, so that typing replaces it and keeps the extension. The length
        // is taken from Qt's string, because Qt counts its own characters, not the bytes of a
        // std::string.
        name_->widget->setSelection(0, static_cast<int>(toQt(FileTitle(request.name)).size()));
    }
    updateButton();
}

// The places at the side

void FileView::makePlaces() {
    QListWidget& places = *places_->widget;
    places.setFrameShape(QFrame::NoFrame);
    QPalette quiet = places.palette();
    quiet.setColor(QPalette::Base, toQt(look::kWindow));
    places.setPalette(quiet);
    for (const Place& place : platform::places()) {
        auto* const item = new QListWidgetItem(iconOf(placeIcon(place.kind)), place.name, &places);
        // enter() compares this path with the cleaned path of the folder to mark the current
        // place.
        item->setData(Qt::UserRole, place.path);
    }
    places_->impl().text = [&places] {
        QStringList names;
        for (int i = 0; i < places.count(); ++i) names << places.item(i)->text();
        return fromQt(names.join(", "));
    };
    // Listens to clicks and not to changes of the selection, since enter() changes the selection
    // of this list itself.
    QObject::connect(&places, &QListWidget::itemClicked,
                     [this](QListWidgetItem* item) { enter(item->data(Qt::UserRole).toString()); });
}

// The types of files

void FileView::makeFilter() {
    filter_->setHidden(result.filters.empty());
    // Has to come before the clamp below, whose upper limit would be -1 without filters.
    if (result.filters.empty()) return;
    std::vector<panel::Choice::Item> items;
    for (const FileFilter& filter : result.filters) items.push_back({filter.name});
    // The caller's index may be out of range: with three filters, 5 becomes 2, and -1 becomes 0.
    result.filter = std::clamp(result.filter, 0, static_cast<int>(items.size()) - 1);
    filter_->set(items, result.filter);
    filter_->chose = [this](int index) { chooseFilter(index); };
    chooseFilter(result.filter);
}

void FileView::chooseFilter(int index) {
    const FileFilter& filter = result.filters[static_cast<size_t>(index)];
    QStringList patterns;
    for (const std::string& extension : filter.extensions) patterns << "*." + toQt(extension);
    rows_.setFilter(patterns);

    const std::string name = fromQt(name_->widget->text());
    // Changes the extension only if it belongs to another of the filters. With filters for mp4 and
    // webm, choosing the second turns "clip.mp4" into "clip.webm", but "clip.v2" stays, as its end
    // may be a part of the title.
    if (!filter.extensions.empty() && filterOf(result.filters, index, name) >= 0 && !has(filter, PathExtension(name)))
        name_->widget->setText(toQt(ChangeFileExtension(name, "." + filter.extensions[0])));
    result.filter = index;
}

// Changing the folder

void FileView::enter(const QString& path) {
    const QString folder = QDir::cleanPath(path);
    // The selection consists of indexes, which would stand for other files after the rows have
    // changed.
    list_->select({}, false);
    rows_.enter(folder);
    showRows();

    std::vector<panel::Choice::Item> way;
    QDir above(folder);
    // Goes from the folder up to the root: /home/a gives "a", "home" and "Компьютер". The root
    // needs a name of its own, since its dirName() is empty.
    do {
        const bool root = above.isRoot();
        way.push_back(
            {root ? "Компьютер" : fromQt(above.dirName()), placeIcon(root ? PlaceKind::Disk : PlaceKind::Folder)});
    } while (above.cdUp());
    location_->set(way, 0);

    for (int i = 0; i < places_->widget->count(); ++i) {
        QListWidgetItem* const place = places_->widget->item(i);
        place->setSelected(place->data(Qt::UserRole).toString() == folder);
    }
    updateButton();
}

// Lets users type a path, also when they open files.
void FileView::askForPath(const std::string& start) {
    list_->select({}, false);  // so that the user can return to the selected file by selecting it again
    name_->setHidden(false);
    // Hidden fields take no room, so the layout is computed anew; the repaint then shows the label
    // beside the field.
    frameChanged();
    update();
    window_.setFocus(name_.get());
    // Comes after the focus, because setText() removes any selection and puts the cursor at the
    // end. The next key then continues the path instead of replacing its start.
    name_->widget->setText(toQt(start));
    updateButton();
}

void FileView::forgetPath() {
    name_->widget->clear();
    name_->setHidden(true);
    frameChanged();
    update();
}

void FileView::makeFolder() {
    const QDir here(rows_.folder());
    QString name = QStringLiteral("Новая папка");
    // Tries "Новая папка", then "Новая папка 2", "Новая папка 3" and so on until a name is free.
    for (int i = 2; here.exists(name); ++i) name = QStringLiteral("Новая папка %1").arg(i);
    toSelect_ = rows_.makeFolder(name);
    if (toSelect_.isEmpty()) {
        refuse(&window_, "Не удалось создать папку", "В этой папке нельзя ничего сохранить.");
        return;
    }
    // Found before showRows(), which clears toSelect_ as soon as it has selected the folder. The
    // index for editing is asked for afterwards, when the list has been reloaded.
    const Row made = rows_.find(toSelect_);
    showRows();
    list_->edit(list_->indexOf(made), FileRows::Name);
}

void FileView::rename(Row row, const std::string& name) {
    const QFileInfo before(rows_.pathOf(row)), after(before.dir(), toQt(name));
    // Without this, an unchanged name would be refused below, since the file itself already
    // exists.
    if (after == before) return;
    const std::string problem = CheckFileNameMessage(name);
    if (!problem.empty()) {
        refuse(&window_, problem);
    } else if (after.exists()) {
        refuse(&window_, FormatString("«%s» здесь уже есть", name));
    } else if (rows_.rename(row, toQt(name))) {
        // The file has a new path now; by this path, showRows() selects it again.
        toSelect_ = after.filePath();
        showRows();
    }
}

void FileView::showRows() {
    list_->reload();
    // If the file isn't among the rows yet, toSelect_ stays set and the next call tries again.
    // Once found, it is cleared, so that later reloads don't take the selection away from the
    // user.
    const int index = toSelect_.isEmpty() ? -1 : list_->indexOf(rows_.find(toSelect_));
    if (index < 0) return;
    toSelect_.clear();
    list_->select({index}, false);
    list_->scrollToRow(index);
}

void FileView::selectionChanged() {
    const std::vector<std::string> paths = selected();
    if (saving() && paths.size() == 1 && !IsFolder(paths[0])) name_->widget->setText(toQt(GetFileName(paths[0])));
    // Choosing a row ends the typing of a path. An empty selection must not do so, because each
    // edit in the field clears the selection. The button is updated afterwards, as its rule
    // depends on typing().
    if (typing() && !paths.empty()) forgetPath();
    updateButton();
}

void FileView::updateButton() {
    // Choosing a folder is possible even with nothing selected, since pathsToOpen() then returns
    // the folder that is shown.
    const bool ready = saving() || typing() ? !TrimWhitespace(fromQt(name_->widget->text())).empty()
                                            : result.mode == FilePanel::Folder || !selected().empty();
    accept_->setEnabled(ready);
}

// The result

std::vector<std::string> FileView::selected() const {
    std::vector<std::string> paths;
    for (const int index : list_->selection()) paths.push_back(fromQt(rows_.pathOf(list_->rowAt(index))));
    return paths;
}

// Returns the typed path. Users may type a name in this folder, or a whole path. If they replace only the title of the
// proposed name, but type an extension, too, the name has it twice.
std::string FileView::typedPath() const {
    std::string text(TrimWhitespace(fromQt(name_->widget->text())));
    const std::string extension = PathExtension(text);
    // "film.mp4.mp4" becomes "film.mp4". When opening, the name is left alone, because a file may
    // really be called that.
    if (saving() && !extension.empty() && text.ends_with(extension + extension))
        text.resize(text.size() - extension.size());
    const std::string home = fromQt(QDir::homePath());
    // "~/a.txt" keeps its slash and gets the home folder in front. Otherwise, a whole path stays
    // as it is and a name is added to the shown folder: in /home/a, "../b.txt" gives /home/b.txt.
    return text.starts_with("~/") ? home + text.substr(1)
                                  : fromQt(QDir::cleanPath(QDir(rows_.folder()).absoluteFilePath(toQt(text))));
}

// "" if the panel stays open.
std::string FileView::chosenPathToSave() {
    const std::vector<std::string> chosen = selected();
    // A single selected folder goes before the name in the field. It is entered, as is a folder
    // whose path was typed, and the panel stays open.
    const std::string path = chosen.size() == 1 && IsFolder(chosen[0]) ? chosen[0] : typedPath();
    if (!IsFolder(path)) return pathToSave(path, result, &window_);
    enter(toQt(path));
    return {};
}

std::vector<std::string> FileView::typedPathToOpen() {
    const std::string path = typedPath();
    // A typed folder is entered even if foldersToo is set, unlike a selected one, which
    // pathsToOpen() then returns.
    if (IsFolder(path) && result.mode != FilePanel::Folder) {
        enter(toQt(path));
        forgetPath();
        window_.setFocus(list_.get());
        return {};
    }
    const bool exists = result.mode == FilePanel::Folder ? IsFolder(path) : FileExists(path);
    if (exists) return {path};
    refuse(&window_, "Файл не найден", FormatString("Файла «%s» нет.", path));
    return {};
}

// Empty if the panel stays open, since a folder was entered or nothing is selected.
std::vector<std::string> FileView::pathsToOpen() {
    std::vector<std::string> paths = selected();
    if (result.mode == FilePanel::Folder && paths.empty()) paths = {fromQt(rows_.folder())};
    if (result.mode == FilePanel::Folder || result.foldersToo) return paths;
    // After a single folder has been entered, the next step removes it from the paths, so the
    // result is empty and the panel stays open. From a folder and a file selected together, only
    // the file remains.
    if (paths.size() == 1 && IsFolder(paths[0])) enter(toQt(paths[0]));
    std::erase_if(paths, [](const std::string& path) { return IsFolder(path); });
    return paths;
}

void FileView::accept() {
    std::vector<std::string> paths = saving()   ? std::vector{chosenPathToSave()}
                                     : typing() ? typedPathToOpen()
                                                : pathsToOpen();
    // The second check is for saving, where the vector has one element even if there is no path.
    if (paths.empty() || paths[0].empty()) return;
    result.folder = result.mode == FilePanel::Folder ? paths[0] : GetParentFolder(paths[0]);
    result.paths = std::move(paths);
    window_.end(1);
}

// Keys that the control with the focus hasn't handled

bool FileView::key(const KeyEvent& event) {
    // Backspace leads to the parent folder only from the list, so it never leaves the folder while
    // the user is editing a name in the field.
    if (event.kind != KeyEvent::Down || event.code != input::Backspace || window_.focus() != list_.get()) return false;
    const QString from = rows_.folder();
    QDir above(from);
    if (above.cdUp()) {
        // Set before enter(), which shows the rows: the folder that the user comes from is then
        // selected in its parent.
        toSelect_ = from;
        enter(above.path());
    }
    return true;
}

// Layout and drawing

void FileView::frameChanged() {
    // Places the controls from the bottom upwards: the buttons from right to left, then the
    // filter, then the name above it. The list gets the height that is left, so a hidden field
    // makes it taller.
    const Size size{bounds().w, bounds().h};
    const double left = kPlacesWidth + kMargin, right = size.w - kMargin, width = right - left;
    places_->setFrame({kGap, kMargin, kPlacesWidth - 2 * kGap, size.h - 2 * kMargin});

    double y = size.h - kMargin - kButtonHeight, x = right;
    for (const auto& button : {accept_, cancel_}) {
        const double own = panel::widthOf(*button);
        x -= own;
        button->setFrame({x, y, own, kButtonHeight});
        x -= kGap;
    }
    newFolder_->setFrame({left, y, panel::widthOf(*newFolder_), kButtonHeight});

    const double labels = kLabelWidth + kGap;
    y -= 2 * kGap;
    const auto line = [&](View& field, double& label) {
        label = 0;
        if (field.hidden()) return;
        y -= kFieldHeight;
        label = y;
        field.setFrame({left + labels, y, width - labels, kFieldHeight});
        y -= kGap;
    };
    line(*filter_, filterLabel_);
    line(*name_, nameLabel_);
    if (filterLabel_ || nameLabel_) y -= kGap / 2;

    location_->setFrame({left, kMargin, width, kFieldHeight});
    const double top = kMargin + kFieldHeight + kGap;
    list_->setFrame({left, top, width, y - top});
}

// Relies on the tops that frameChanged() has stored, so the labels follow their fields.
void FileView::draw(Painter& painter, Rect) {
    painter.fill({kPlacesWidth, 0, 1, bounds().h}, Brush::solid(look::kLine));
    const auto label = [&](double y, const char* text) {
        if (y)
            look::drawText(painter, text, {kPlacesWidth + kMargin, y, kLabelWidth, kFieldHeight}, Font::system(13),
                           look::kText);
    };
    label(nameLabel_, "Имя:");
    label(filterLabel_, saving() ? "Формат:" : "Включить:");
}

}  // namespace

bool FilePanel::run(Window* owner) {
    // The folder was remembered, and its disk may have gone with the network.
    constexpr int kLongestMs = 2000;
    // The check runs apart from this thread and may outlast the wait, so it gets its own copy of
    // the path. If /mnt/disk/films is gone but /mnt is there, the answer is /mnt. If only "/" is
    // left, or the time is up, the folder becomes empty, which FileView takes as the home folder.
    const auto nearest = AskDetached<std::string>(kLongestMs, [path = folder]() mutable {
        while (path.size() > 1 && !IsFolder(path)) path = GetParentFolder(path);  // where a renamed folder is found
        return path.size() > 1 ? path : "";
    });
    folder = nearest.value_or("");
    if (const std::optional<bool> answer = runDesktopFilePanel(*this, owner)) return *answer;
    const auto window = makeRef<FileWindow>(title.empty() ? kTexts[mode].title : title);
    const auto view = makeRef<FileView>(*window, *this);
    window->setContent(view);
    window->setFocus(view->start());
    const bool accepted = window->run(owner) == 1;
    // After a refusal, the caller's panel keeps its paths, name and filter; only the folder may
    // have been corrected above.
    if (accepted) *this = view->result;
    return accepted;
}

}  // namespace platform
