/*
 * Shows the desktop's own file dialog through its portal on D-Bus, and turns the answer back into
 * the fields of the panel. The panel is converted to options, and the question is repeated until
 * the answer gives a usable path or the dialog ends without one. The caller's panel changes only
 * on success. The result is empty if this dialog can't serve the request, and false if it ended
 * without a choice.
 */
#include <QUrl>
#include <algorithm>

#include <QtDBus/QtDBus>

#include "corelib/files/path.h"
#include "platform/system/portal.h"
#include "platform/widgets/file_names.h"
#include "platform/windows/qt_types.h"

namespace platform {

namespace {

// File types as the desktop's portal expects them.
struct Pattern {
    uint kind = 0;  // 0: `glob` is for file names
    QString glob;
};
struct Type {
    QString name;
    QList<Pattern> patterns;
};

// These operators define the D-Bus type of a filter, a(sa(us)) for a list of them. The order of
// the fields is part of it, so writing and reading have to match.
QDBusArgument& operator<<(QDBusArgument& to, const Pattern& pattern) {
    to.beginStructure();
    to << pattern.kind << pattern.glob;
    to.endStructure();
    return to;
}
const QDBusArgument& operator>>(const QDBusArgument& from, Pattern& pattern) {
    from.beginStructure();
    from >> pattern.kind >> pattern.glob;
    from.endStructure();
    return from;
}
QDBusArgument& operator<<(QDBusArgument& to, const Type& type) {
    to.beginStructure();
    to << type.name << type.patterns;
    to.endStructure();
    return to;
}
const QDBusArgument& operator>>(const QDBusArgument& from, Type& type) {
    from.beginStructure();
    from >> type.name >> type.patterns;
    from.endStructure();
    return from;
}

// Some desktops distinguish "MP4" from "mp4", so the pattern allows both.
QString globOf(const std::string& extension) {
    QString glob = "*.";
    for (const QChar c : toQt(extension)) {
        // For example, "mp4" becomes "*.[mM][pP]4". Digits have no case and stay as they are.
        glob += c.isLetter() ? QString("[%1%2]").arg(c.toLower()).arg(c.toUpper()) : QString(c);
    }
    return glob;
}

Type typeOf(const FileFilter& filter) {
    Type type{toQt(filter.name), {}};
    for (const std::string& extension : filter.extensions) type.patterns.append({0, globOf(extension)});
    if (type.patterns.isEmpty()) type.patterns.append({0, "*"});
    return type;
}

QVariantMap optionsOf(const FilePanel& panel) {
    const auto bytes = [](const std::string& path) {  // including the 0 at the end
        return QByteArray(path.c_str(), static_cast<qsizetype>(path.size() + 1));
    };
    QVariantMap options;
    if (!panel.prompt.empty()) options["accept_label"] = toQt(panel.prompt);
    if (panel.mode == FilePanel::OpenMany) options["multiple"] = true;
    if (panel.mode == FilePanel::Folder) options["directory"] = true;
    if (panel.mode == FilePanel::Save) options["current_name"] = toQt(panel.name);
    if (IsFolder(panel.folder)) options["current_folder"] = bytes(panel.folder);
    QList<Type> types;
    for (const FileFilter& filter : panel.filters) types.append(typeOf(filter));
    if (types.isEmpty()) return options;
    options["filters"] = QVariant::fromValue(types);
    // An index outside the list is moved to the nearest filter: 5 of 3 filters gives index 2, and
    // -1 gives 0. The return above ensures that the list has at least one.
    options["current_filter"] = QVariant::fromValue(types[std::clamp<qsizetype>(panel.filter, 0, types.size() - 1)]);
    return options;
}

void readAnswer(const QVariantMap& answer, FilePanel& panel) {
    panel.paths.clear();
    for (const QString& address : answer["uris"].toStringList()) {
        const QUrl url(address);
        // Addresses that aren't local files are left out, so `paths` can end up empty although the
        // user has chosen something.
        if (url.isLocalFile()) panel.paths.push_back(fromQt(url.toLocalFile()));
    }
    const std::string type = fromQt(qdbus_cast<Type>(answer["current_filter"]).name);
    // The answer contains the filter itself and not its index, so it is found again by its name.
    // Without a match, the filter stays as it was.
    const auto chosen = std::ranges::find(panel.filters, type, &FileFilter::name);
    if (chosen != panel.filters.end()) panel.filter = static_cast<int>(chosen - panel.filters.begin());
}

}  // namespace

std::optional<bool> runDesktopFilePanel(FilePanel& panel, Window* owner) {
    if (panel.foldersToo) return {};
    qDBusRegisterMetaType<Pattern>();
    qDBusRegisterMetaType<QList<Pattern>>();
    qDBusRegisterMetaType<Type>();
    qDBusRegisterMetaType<QList<Type>>();

    const bool saving = panel.mode == FilePanel::Save;
    // The copy carries the folder, name and filter of the last answer into the next round, while
    // `panel` stays untouched if the user gives up.
    FilePanel asked = panel;
    while (true) {
        const std::optional<PortalAnswer> answer = askDesktop(saving ? "FileChooser.SaveFile" : "FileChooser.OpenFile",
                                                              owner, toQt(panel.title), optionsOf(asked));
        if (!answer) return {};
        if (answer->end != PortalAnswer::Done) return false;
        readAnswer(answer->results, asked);
        if (asked.paths.empty()) {
            refuse(owner, "Файл не найден", "Он лежит не на этом компьютере.");
            continue;
        }
        std::string& path = asked.paths[0];
        asked.folder = panel.mode == FilePanel::Folder ? path : GetParentFolder(path);
        if (saving) {
            // The name just entered is offered again if pathToSave() rejects it. After a success,
            // the caller's own name is put back, as the result is in `paths`.
            asked.name = GetFileName(path);
            // If an extension is added, the result differs from the agreed path, and pathToSave()
            // asks about an existing file itself.
            path = pathToSave(path, asked, owner, path);  // the desktop has already asked before replacing this file
            if (path.empty()) continue;
            asked.name = panel.name;
        }
        panel = std::move(asked);
        return true;
    }
}

}  // namespace platform
