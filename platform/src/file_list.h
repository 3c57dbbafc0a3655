// Folders and files as the file panel lists them.
#pragma once

#include <QAbstractFileIconProvider>
#include <QFileSystemModel>
#include <QIcon>

namespace platform {

// Asked from the model's own thread: the pictures are ready before it starts.
class FileIcons : public QAbstractFileIconProvider {
public:
    FileIcons();
    QIcon icon(const QFileInfo& file) const override { return file.isDir() ? folder_ : file_; }
    QIcon icon(IconType type) const override { return type == File ? file_ : folder_; }

private:
    const QIcon folder_, file_;
};

class FileModel : public QFileSystemModel {
public:
    enum Column { Name, Size, Type, Changed };

    explicit FileModel(FileIcons& icons);  // which outlive it

    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    QVariant data(const QModelIndex& index, int role) const override;
};

enum class PlaceKind { Folder, Disk };

struct Place {
    PlaceKind kind;
    QString name, path;
};
QList<Place> places();  // the user's own folders, and what is plugged in

QIcon placeIcon(PlaceKind kind);

}  // namespace platform
