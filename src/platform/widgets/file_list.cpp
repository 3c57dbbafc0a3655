/*
 * Supplies the rows of one folder for the file panel, and the places where the user can start.
 * QFileSystemModel reads and watches the folder; its signals start a timer, which calls refresh()
 * and then the owner's callback. refresh() takes over the model's entries into files_, and
 * sortFiles() orders them. enter(), sort(), makeFolder() and rename() update files_ at once,
 * without the callback. places() collects folders, bookmarks and disks, with a time limit for the
 * parts that may hang.
 */
#include "platform/widgets/file_list.h"

#include <QAbstractFileIconProvider>
#include <QDateTime>
#include <QLocale>
#include <QStandardPaths>
#include <QStorageInfo>
#include <QUrl>
#include <algorithm>

#include "corelib/text/format.h"
#include "corelib/threads/detached_work.h"
#include "platform/look.h"
#include "platform/windows/qt_types.h"

namespace platform {

namespace {

void drawFolder(Painter& painter) {
    // Each edge is 1 larger on every side than the shape painted over it, and so is its radius:
    // {0, 3, 16, 12} with 2.5 surrounds {1, 4, 14, 10} with 1.5.
    for (const Rect edge : {Rect{0, 1, 9, 8}, Rect{0, 3, 16, 12}})  // only visible on a selected row
        painter.fill(look::rounded(edge, 2.5), true, Brush::solid(look::kControl));
    painter.fill(look::rounded({1, 2, 7, 6}, 1.5), true, Brush::solid(look::kAccent));
    painter.fill(look::rounded({1, 4, 14, 10}, 1.5), true, Brush::solid(look::kAccentLight));
}

void drawDisk(Painter& painter) {
    painter.fill(look::rounded({1, 4, 14, 9}, 2), true, Brush::solid(look::kOutlineHover));
    painter.fill(look::rounded({11, 9, 2, 2}, 1), true, Brush::solid(look::kControl));
}

void drawFile(Painter& painter) {
    painter.fill(look::rounded({3, 1, 10, 14}, 1.5), true, Brush::solid(look::kControl));
    look::drawOutline(painter, {3, 1, 10, 14}, look::kOutlineHover, 1, 1.5);
    for (const double y : {5.0, 8.0, 11.0}) painter.fill({5, y, 6, 1}, Brush::solid(look::kOutline));
}

class NoIcons : public QAbstractFileIconProvider {  // Qt's icons load slowly, and don't match our look
    QIcon icon(const QFileInfo&) const override { return {}; }
    QIcon icon(IconType) const override { return {}; }
};

}  // namespace

FileRows::FileRows(std::function<void()> changed)
    : changed_(std::move(changed)), folder_(look::icon(drawFolder)), file_(look::icon(drawFile)), refreshSoon_([this] {
          refresh();
          changed_();
      }) {
    // Static, because a model that the destructor releases outlives its FileRows and still refers
    // to the icon provider.
    static NoIcons icons;  // see the destructor
    model_->setIconProvider(&icons);
    // Files that don't match the patterns are hidden; Qt's default is to show them disabled.
    model_->setNameFilterDisables(false);
    model_->setOption(QFileSystemModel::DontUseCustomDirectoryIcons);
    // The model is read-only by default, and rename() needs setData() to change names.
    model_->setReadOnly(false);
    // Numeric mode puts "file2" before "file10". Both settings have to come before the first sort
    // key is made, since refresh() keeps the keys of known files.
    names_.setNumericMode(true);
    names_.setCaseSensitivity(Qt::CaseInsensitive);
    showFilesToo(true);
    // Deferred, so that refresh() doesn't query the model in the middle of its own signal.
    const auto soon = [this] { refreshSoon_.start(0); };
    QObject::connect(model_.get(), &QAbstractItemModel::rowsInserted, model_.get(), soon);
    QObject::connect(model_.get(), &QAbstractItemModel::rowsRemoved, model_.get(), soon);
    QObject::connect(model_.get(), &QAbstractItemModel::dataChanged, model_.get(), soon);
    QObject::connect(model_.get(), &QAbstractItemModel::layoutChanged, model_.get(), soon);
    QObject::connect(model_.get(), &QFileSystemModel::directoryLoaded, model_.get(),
                     [this](const QString& folder) { isRead_[folder] = true; });
}

// Qt's model waits until it has read the folder, which may contain the files of a disk that doesn't answer. So it is
// destroyed when it has finished.
FileRows::~FileRows() {
    if (std::ranges::all_of(isRead_, &std::pair<const QString, bool>::second)) return;
    QFileSystemModel* const model = model_.release();
    // Removes the connections whose functions hold `this`. It has to come before the next line,
    // since it would remove that connection, too.
    model->disconnect();
    QObject::connect(model, &QFileSystemModel::directoryLoaded, model, &QObject::deleteLater);
}

// A file that is still in the folder keeps its File object, and so its Row and its sort key. What
// is left in `known` is destroyed at the end, and Rows that refer to it become invalid; on a
// change reported by the model, the callback follows so that the list can be reloaded.
void FileRows::refresh() {
    std::map<QString, std::unique_ptr<File>> known;
    for (std::unique_ptr<File>& file : files_) known[file->info.filePath()] = std::move(file);
    files_.clear();
    const QModelIndex root = model_->index(folder());
    for (int i = 0; i < model_->rowCount(root); ++i) {
        const QFileInfo info = model_->fileInfo(model_->index(i, 0, root));
        // For a new path, operator[] adds a null pointer, which leads to a new File below.
        std::unique_ptr<File> file = std::move(known[info.filePath()]);
        if (!file) file = std::make_unique<File>(info, names_.sortKey(info.fileName()));
        file->info = info;
        files_.push_back(std::move(file));
    }
    sortFiles();
}

// Sorts the files here, since Qt's model sorts them only some time after it has reported them.
void FileRows::sortFiles() {
    const auto before = [this](const File& a, const File& b) {
        // Files of equal size or date fall through to the comparison by name.
        if (sortColumn_ == Size && a.info.size() != b.info.size()) return a.info.size() < b.info.size();
        if (sortColumn_ == Changed && a.info.lastModified() != b.info.lastModified())
            return a.info.lastModified() < b.info.lastModified();
        return a.byName < b.byName;
    };
    std::ranges::sort(files_, [&](const std::unique_ptr<File>& a, const std::unique_ptr<File>& b) {
        // Folders come first in both directions, so this test stays outside `before`. Descending
        // order swaps the arguments instead of negating the result, because a negated comparison
        // would put equal files before each other, which sort() doesn't allow.
        if (a->info.isDir() != b->info.isDir()) return a->info.isDir();
        return ascending_ ? before(*a, *b) : before(*b, *a);
    });
}

void FileRows::enter(const QString& folder) {
    // A folder that was entered before keeps its entry: if it has been read, the destructor
    // needn't wait for it again.
    isRead_.try_emplace(folder, false);
    const QModelIndex root = model_->setRootPath(folder);
    if (model_->canFetchMore(root)) model_->fetchMore(root);
    // Shows what the model already knows. The rest arrives later through its signals.
    refresh();
}

void FileRows::showFilesToo(bool shown) {
    // AllDirs exempts folders from the name patterns, so the user can still walk through them
    // while the files are filtered.
    model_->setFilter(QDir::AllDirs | QDir::NoDotAndDotDot | (shown ? QDir::Files : QDir::Filters()));
}

void FileRows::setFilter(const QStringList& patterns) { model_->setNameFilters(patterns); }

void FileRows::sort(int column, bool ascending) {
    sortColumn_ = column;
    ascending_ = ascending;
    sortFiles();
}

QString FileRows::makeFolder(const QString& name) {
    const QModelIndex made = model_->mkdir(model_->index(folder()), name);
    // Updates the rows now, so that the caller can pass the returned path to find() without
    // waiting for the timer.
    refresh();
    return made.isValid() ? model_->filePath(made) : QString();
}

bool FileRows::rename(Row row, const QString& name) {
    const bool done = model_->setData(model_->index(pathOf(row)), name);
    // If the path has changed, the old File is dropped here. The caller mustn't use `row`
    // afterwards, but has to look up the new path with find().
    refresh();
    return done;
}

Row FileRows::find(const QString& path) const {
    const auto found = std::find_if(files_.begin(), files_.end(),
                                    [&](const std::unique_ptr<File>& file) { return file->info.filePath() == path; });
    return found == files_.end() ? nullptr : found->get();
}

Cell FileRows::cell(Row row, int column) {
    const QFileInfo& info = static_cast<File*>(row)->info;
    const QLocale locale;
    switch (column) {
        case Name: return {.text = fromQt(info.fileName()), .image = info.isDir() ? folder_ : file_};
        case Size:
            if (info.isDir()) return {};
            if (info.size() < 1024) return {.text = FormatString("%d Б", static_cast<int>(info.size()))};
            // For example, 1536 bytes are shown as 1.5 kilobytes of 1024, with the decimal sign of
            // the locale.
            return {.text = fromQt(locale.formattedDataSize(info.size(), 1, QLocale::DataSizeTraditionalFormat))};
        default: return {.text = fromQt(locale.toString(info.lastModified(), QStringLiteral("d MMM yyyy, HH:mm")))};
    }
}

Image placeIcon(PlaceKind kind) { return look::icon(kind == PlaceKind::Folder ? drawFolder : drawDisk); }

namespace {

constexpr qint64 kLongestBookmarks = 64 * 1024;  // bytes

// Adds the folders that the user has marked in the file manager. Each line has an address and, optionally, a name.
void addBookmarks(QList<Place>& list) {
    QFile file(QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/gtk-3.0/bookmarks");
    if (!file.open(QIODevice::ReadOnly)) return;
    for (const QString& line : QString::fromUtf8(file.read(kLongestBookmarks)).split('\n')) {
        // Spaces within an address are written as %20, so the first space ends it, and the rest of
        // the line is the name. An empty line or an address that isn't a local file gives an empty
        // path, which the check for a folder rejects.
        const QString path = QUrl(line.section(' ', 0, 0)).toLocalFile(), name = line.section(' ', 1);
        const bool known = std::ranges::find(list, path, &Place::path) != list.end();
        if (known || !QFileInfo(path).isDir()) continue;
        list.append({PlaceKind::Folder, name.isEmpty() ? QDir(path).dirName() : name, path});
    }
}

void addDisks(QList<Place>& list) {
    for (const QStorageInfo& disk : QStorageInfo::mountedVolumes()) {
        const QString path = disk.rootPath();
        const bool plugged = path.startsWith("/media/") || path.startsWith("/run/media/") || path.startsWith("/mnt/");
        // Without a volume name, Qt returns the whole mount path, and the last part is taken:
        // "/media/user/USB" becomes "USB".
        if (plugged && disk.isReady()) list.append({PlaceKind::Disk, disk.displayName().section('/', -1), path});
    }
}

}  // namespace

QList<Place> places() {
    const struct {
        const char* name;
        QStandardPaths::StandardLocation location;
    } folders[] = {
        {"Домашняя папка", QStandardPaths::HomeLocation}, {"Рабочий стол", QStandardPaths::DesktopLocation},
        {"Документы", QStandardPaths::DocumentsLocation}, {"Загрузки", QStandardPaths::DownloadLocation},
        {"Видео", QStandardPaths::MoviesLocation},        {"Изображения", QStandardPaths::PicturesLocation},
        {"Музыка", QStandardPaths::MusicLocation},
    };
    QList<Place> list;
    for (const auto& folder : folders) {
        const QString path = QStandardPaths::writableLocation(folder.location);
        const bool home = folder.location == QStandardPaths::HomeLocation;
        // The desktop can set any of these locations to the home folder itself, which would then
        // appear again under another name.
        if (QFileInfo(path).isDir() && (home || path != QDir::homePath()))
            list.append({PlaceKind::Folder, QString::fromUtf8(folder.name), path});
    }
    // Holds its own copy of the list, since the detached work may go on after places() has
    // returned.
    const auto addOthers = [list](bool withMounted) {
        QList<Place> all = list;
        if (withMounted) addBookmarks(all);
        all.append({PlaceKind::Disk, QStringLiteral("Компьютер"), QStringLiteral("/")});
        if (withMounted) addDisks(all);
        return all;
    };
    // All disks are asked, and one in a network may be gone.
    constexpr int kLongestMs = 1000;
    const auto all = AskDetached<QList<Place>>(kLongestMs, [=] { return addOthers(true); });
    // Without an answer in time, the list is built here without bookmarks and mounted disks, whose
    // folders might not respond.
    return all ? *all : addOthers(false);
}

}  // namespace platform
