#include "corelib/settings/xml_settings.h"

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/lock.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/parsers/xml.h"

namespace {

std::string SharedPath() { return JoinPath(MakeAppDataSubfolder("Shared"), "SharedSettings.xml"); }

std::string UserPath() { return JoinPath(GetUserFolder(LUserFolder::Home), ".tessalysoftware/morvane.xml"); }

// False if the file exists but can't be read completely. The document then holds what could be read.
bool Load(LXmlNode& document, const std::string& path) {
    document.preserve = true;
    if (!FileExists(path)) return true;
    LPlainTaskContext task;
    std::string error;
    return LoadXmlFile(document, task, path, error) == LResult::Done && error.empty();
}

}  // namespace

std::string ReadSharedSetting(const std::string& section, const std::string& key, const std::string& defaultValue) {
    return ReadXmlFileSetting(SharedPath(), section, key, defaultValue);
}

bool WriteSharedSetting(const std::string& section, const std::string& key, const std::string& value) {
    return WriteXmlFileSetting(SharedPath(), section, key, value);
}

std::string ReadXmlSetting(const std::string& section, const std::string& key, const std::string& defaultValue) {
    return ReadXmlFileSetting(UserPath(), section, key, defaultValue);
}

bool WriteXmlSetting(const std::string& section, const std::string& key, const std::string& value) {
    return WriteXmlFileSetting(UserPath(), section, key, value);
}

std::string ReadXmlFileSetting(const std::string& path, const std::string& section, const std::string& key,
                               const std::string& defaultValue) {
    LXmlNode document;
    Load(document, path);
    const LXmlNode* keys = document.FindChild(section);
    const LXmlNode* found = keys ? keys->FindChild(key) : nullptr;
    return found ? found->attributes.GetString("value", defaultValue) : defaultValue;
}

bool WriteXmlFileSetting(const std::string& path, const std::string& section, const std::string& key,
                         const std::string& value) {
    const std::string folder = GetParentFolder(path);
    CreateFolderTree(folder, 0700);
    const LFolderLock oneWriter(folder);
    LXmlNode document;
    if (!Load(document, path)) SetFileAside(path);
    document.FindOrAddChild(section).FindOrAddChild(key).attributes.Set("value", value);
    return WriteWholeFile(path, document.WriteChildren(), 0600, false);
}
