/*
 * Supplies the contents of a file panel: icons, a file model with its own headings and texts, and
 * a list of places to start from. The icons are painted in code by drawIcon(), which runs one of
 * the draw functions once for each scale. FileModel answers only for the headings and cells it
 * words differently and leaves the rest to QFileSystemModel. places() looks at the disk on each
 * call and keeps nothing between calls.
 */
#include "platform/src/file_list.h"

#include <QDateTime>
#include <QLocale>
#include <QPainter>
#include <QStandardPaths>
#include <QStorageInfo>
#include <functional>

#include "platform/src/look.h"
#include "platform/src/painter_impl.h"

namespace platform {

namespace {

constexpr int kIconSize = 16;

QIcon drawIcon(const std::function<void(Painter&)>& draw) {
    QIcon icon;
    for (const int scale : {1, 2}) {
        QPixmap pixels(kIconSize * scale, kIconSize * scale);
        pixels.fill(Qt::transparent);
        // With this ratio the draw functions work in the same 16 by 16 units at both scales, and
        // the larger pixmap only gains detail.
        pixels.setDevicePixelRatio(scale);
        QPainter native(&pixels);
        Painter painter(std::make_unique<Painter::Impl>(native));
        draw(painter);
        // Without a picture of its own for Selected, Qt would tint the normal one.
        for (const QIcon::Mode mode : {QIcon::Normal, QIcon::Selected}) icon.addPixmap(pixels, mode);
    }
    return icon;
}

void drawFolder(Painter& painter) {
    for (const Rect edge : {Rect{0, 1, 9, 8}, Rect{0, 3, 16, 12}})  // seen on a selected row alone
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

}  // namespace

FileIcons::FileIcons() : folder_(drawIcon(drawFolder)), file_(drawIcon(drawFile)) {}

FileModel::FileModel(FileIcons& icons) {
    // The model keeps only this pointer, so the icons must live longer than it does.
    setIconProvider(&icons);
    // Files that do not match the name filter are hidden instead of greyed out.
    setNameFilterDisables(false);
    setOption(DontUseCustomDirectoryIcons);
}

QVariant FileModel::headerData(int section, Qt::Orientation orientation, int role) const {
    if (role == Qt::DisplayRole && orientation == Qt::Horizontal) {
        // The Column values have to follow QFileSystemModel's own order, since section numbers are
        // compared with them directly. Type has no heading here and gets Qt's.
        if (section == Name) return QStringLiteral("Имя");
        if (section == Size) return QStringLiteral("Размер");
        if (section == Changed) return QStringLiteral("Изменён");
    }
    if (role == Qt::DecorationRole) return {};
    if (role == Qt::TextAlignmentRole && section == Size) return int{Qt::AlignRight | Qt::AlignVCenter};
    return QFileSystemModel::headerData(section, orientation, role);
}

QVariant FileModel::data(const QModelIndex& index, int role) const {
    if (role == Qt::DisplayRole && index.column() == Size) {
        // Folders show no size. The traditional format counts in steps of 1024, so 1536 bytes are
        // 1.5 kB.
        return isDir(index) ? QString()
                            : QLocale().formattedDataSize(size(index), 1, QLocale::DataSizeTraditionalFormat);
    }
    if (role == Qt::DisplayRole && index.column() == Changed)
        return QLocale().toString(lastModified(index), QStringLiteral("d MMM yyyy, HH:mm"));
    return QFileSystemModel::data(index, role);
}

QIcon placeIcon(PlaceKind kind) { return drawIcon(kind == PlaceKind::Folder ? drawFolder : drawDisk); }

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
        // Qt may answer with the home folder where a special folder is not set up. Such entries
        // are left out, as home is already listed, and so are paths that do not exist.
        if (QFileInfo(path).isDir() && (home || path != QDir::homePath()))
            list.append({PlaceKind::Folder, QString::fromUtf8(folder.name), path});
    }
    list.append({PlaceKind::Disk, QStringLiteral("Компьютер"), QStringLiteral("/")});
    for (const QStorageInfo& disk : QStorageInfo::mountedVolumes()) {
        const QString path = disk.rootPath();
        // The trailing slashes keep a path such as /mnt2 from matching. The root matches none of
        // the three, so it is not listed twice.
        const bool plugged = path.startsWith("/media/") || path.startsWith("/run/media/") || path.startsWith("/mnt/");
        // A volume without a name displays its path, of which the last part is taken:
        // /media/user/STICK becomes STICK.
        if (plugged && disk.isReady()) list.append({PlaceKind::Disk, disk.displayName().section('/', -1), path});
    }
    return list;
}

}  // namespace platform
