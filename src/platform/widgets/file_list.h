// Folders and files as the file panel lists them.
#pragma once

#include <QAbstractFileIconProvider>
#include <QCollator>
#include <QFileSystemModel>
#include <functional>
#include <memory>
#include <vector>

#include "platform/loop.h"
#include "platform/outline.h"

namespace platform {

// What is in one folder. A thread of Qt's reads it and watches it.
class FileRows : public RowSource {
public:
    enum Column { Name, Size, Changed };

    explicit FileRows(std::function<void()> changed);  // the list is to be loaded again

    void enter(const QString& folder);
    QString folder() const { return model_.rootPath(); }
    void showFilesToo(bool shown);
    void setFilter(const QStringList& patterns);
    void sort(int column, bool ascending);

    QString makeFolder(const QString& name);  // its path; empty: it couldn't
    bool rename(Row row, const QString& name);
    QString pathOf(Row row) const { return static_cast<File*>(row)->info.filePath(); }
    Row find(const QString& path) const;  // null: not here

    int count(Row parent) override { return parent ? 0 : static_cast<int>(files_.size()); }
    Row child(Row, int index) override { return files_[static_cast<size_t>(index)].get(); }
    Cell cell(Row row, int column) override;

private:
    struct File {
        QFileInfo info;
        QCollatorSortKey byName;
    };
    class NoIcons : public QAbstractFileIconProvider {  // they take long, and look like another program's
        QIcon icon(const QFileInfo&) const override { return {}; }
        QIcon icon(IconType) const override { return {}; }
    };
    void refresh();
    void sortFiles();

    const std::function<void()> changed_;
    const Image folder_, file_;
    NoIcons icons_;
    QFileSystemModel model_;
    QCollator names_;
    std::vector<std::unique_ptr<File>> files_;  // as long as a file is there, so is its row
    int sortColumn_ = Name;
    bool ascending_ = true;
    Timer refreshSoon_;
};

enum class PlaceKind { Folder, Disk };

struct Place {
    PlaceKind kind;
    QString name, path;
};
QList<Place> places();  // the user's own folders and bookmarks, and what is plugged in

Image placeIcon(PlaceKind kind);

}  // namespace platform
