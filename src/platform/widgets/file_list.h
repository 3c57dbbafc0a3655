// The folders and files in the list of the file panel.
#pragma once

#include <QCollator>
#include <QFileSystemModel>
#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "platform/loop.h"
#include "platform/outline.h"

namespace platform {

// The content of one folder. Qt reads and watches the folder on another thread.
class FileRows : public RowSource {
public:
    enum Column { Name, Size, Changed };

    explicit FileRows(std::function<void()> changed);  // `changed` is called when the list has to be reloaded
    ~FileRows() override;

    void enter(const QString& folder);
    QString folder() const { return model_->rootPath(); }
    void showFilesToo(bool shown);
    void setFilter(const QStringList& patterns);
    void sort(int column, bool ascending);

    QString makeFolder(const QString& name);  // returns the path of the folder; empty on failure
    bool rename(Row row, const QString& name);
    QString pathOf(Row row) const { return static_cast<File*>(row)->info.filePath(); }
    Row find(const QString& path) const;  // null if the file isn't in this folder

    int count(Row parent) override { return parent ? 0 : static_cast<int>(files_.size()); }
    Row child(Row, int index) override { return files_[static_cast<size_t>(index)].get(); }
    Cell cell(Row row, int column) override;

private:
    struct File {
        QFileInfo info;
        QCollatorSortKey byName;
    };
    void refresh();
    void sortFiles();

    const std::function<void()> changed_;
    const Image folder_, file_;
    std::unique_ptr<QFileSystemModel> model_ = std::make_unique<QFileSystemModel>();
    std::map<QString, bool> isRead_;  // for each folder that was entered
    QCollator names_;
    // Pointers, since a Row is the address of its File: it mustn't change as long as the file exists.
    std::vector<std::unique_ptr<File>> files_;
    int sortColumn_ = Name;
    bool ascending_ = true;
    Timer refreshSoon_;
};

enum class PlaceKind { Folder, Disk };

struct Place {
    PlaceKind kind;
    QString name, path;
};
QList<Place> places();  // folders and bookmarks of the user, and connected disks

Image placeIcon(PlaceKind kind);

}  // namespace platform
