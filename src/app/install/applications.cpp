/*
 * Installs a downloaded program into the user's applications folder. InstallProgramArchive
 * downloads the zip, compares its checksum, and only then lets Unpack extract it beside the final
 * place. PutIntoApplications makes the last step a rename, so a half-extracted folder never gets
 * the application's name.
 */
#include "app/install/applications.h"

#include <algorithm>

#include <stdio.h>
#include <sys/stat.h>

#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/files/temporary.h"
#include "corelib/files/zip_archive.h"
#include "corelib/text/strings.h"
#include "gui/system_services.h"
#include "net/auth/services.h"
#include "net/http/client.h"
#include "platform/digest.h"

namespace {

LResult Download(LTaskContext& task, const std::vector<std::string>& addresses, const std::string& path) {
    LResult result = LResult::Failed;
    for (const std::string& address : addresses) {
        LHttpReply reply;
        // The first address is tried because the result starts as Failed. Success or cancellation
        // skips the rest, and so is an empty address.
        if (result == LResult::Failed && address.starts_with("https://")) {
            result = LHttpClient().Download(task, {.url = address}, path, reply);
        }
    }
    return result;
}

LResult Unpack(LTaskContext& task, const std::string& file, const LProgramArchive& archive) {
    CreateFolderTree(GetApplicationsFolder());
    // The temporary folder is among the applications because rename can't move a folder to another
    // file system.
    const std::string folder = MakeTemporaryFolder(GetApplicationsFolder());
    const std::string program = JoinPath(folder, archive.program);
    LResult result = folder.empty() ? LResult::Failed : ExtractZipArchive(task, file, folder);
    // chmod also fails if the archive doesn't contain the program, so such an archive isn't
    // installed.
    const bool isWhole = result == LResult::Done && chmod(program.c_str(), 0755) == 0;
    if (isWhole && PutIntoApplications(folder, archive.name)) return LResult::Done;
    DeleteFolderTree(folder);
    return result == LResult::Cancelled ? result : LResult::Failed;
}

}  // namespace

bool PutIntoApplications(const std::string& folder, const std::string& name) {
    const std::string place = JoinPath(GetApplicationsFolder(), name), earlier = folder + "-old";
    // This fails when there is no earlier version, and then there is nothing to put back below.
    const bool isThere = rename(place.c_str(), earlier.c_str()) == 0;
    const bool done = rename(folder.c_str(), place.c_str()) == 0;
    if (!done && isThere) rename(earlier.c_str(), place.c_str());
    DeleteFolderTree(done ? earlier : folder);
    return done;
}

bool LProgramArchive::IsSetUp() const {
    const auto isEmpty = [](const std::string& address) { return address.empty(); };
    // One address that isn't empty is enough, but the checksum is required.
    return !std::ranges::all_of(addresses, isEmpty) && !ReadServiceCredential(checksumName).empty();
}

std::string LProgramArchive::GetProgramPath() const {
    return JoinPath(JoinPath(GetApplicationsFolder(), name), program);
}

LResult InstallProgramArchive(LTaskContext& task, const LProgramArchive& archive) {
    if (!archive.IsSetUp()) return LResult::Failed;
    const std::string folder = MakeTemporaryFolder(), file = JoinPath(folder, "Installer.zip");
    LResult result = folder.empty() ? LResult::Failed : Download(task, archive.addresses, file);
    if (result == LResult::Done) {
        // The comparison ignores the case of the hexadecimal digits.
        const bool isKnown = EqualNoCase(platform::sha256OfFile(file), ReadServiceCredential(archive.checksumName));
        result = isKnown ? Unpack(task, file, archive) : LResult::Failed;
    }
    if (!folder.empty()) DeleteFolderTree(folder);
    return result;
}
