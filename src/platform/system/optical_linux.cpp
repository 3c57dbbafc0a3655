// Drives as Linux offers them: /dev/sr0, /dev/sr1 ..., each a block device that accepts SCSI commands.
#include <algorithm>
#include <array>
#include <cerrno>
#include <charconv>
#include <filesystem>
#include <fstream>
#include <string>

#include <QtDBus/QtDBus>
#include <fcntl.h>
#include <linux/cdrom.h>
#include <scsi/sg.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include "corelib/text/strings.h"
#include "platform/system/optical_real.h"

namespace platform {

namespace {

constexpr size_t kMostBytes = 64 * 1024;  // of one command
constexpr int kUnmountTimeoutMs = 20000;

// Whether the drive got the command. Its own result is in `status`.
enum Service { DeliveryFailed = 1, TaskComplete = 2, Rejected = 5 };

// Sorted, because openRealDrive does a binary search in the result. If the folder can't be read,
// the list is empty.
std::vector<int> driveNumbers() {
    std::vector<int> numbers;
    std::error_code ignored;
    for (const auto& entry : std::filesystem::directory_iterator("/sys/block", ignored)) {
        const std::string name = entry.path().filename();
        int number = 0;
        const auto end = name.data() + name.size();
        // The digits must reach the end of the name: "sr1" gives 1, while "sr1x" is skipped.
        if (name.starts_with("sr") && std::from_chars(name.data() + 2, end, number).ptr == end)
            numbers.push_back(number);
    }
    std::sort(numbers.begin(), numbers.end());
    return numbers;
}

// Gives an empty string if the file can't be read. SCSI pads these names with spaces, hence the
// trimming.
std::string describe(int number, const char* what) {
    std::ifstream file("/sys/block/sr" + std::to_string(number) + "/device/" + what);
    std::string line;
    std::getline(file, line);
    return std::string(TrimWhitespace(line));
}

// Asks the desktop's service for disks to unmount the disc, since the program itself isn't allowed to.
void unmount(int number) {
    auto call = QDBusMessage::createMethodCall(
        "org.freedesktop.UDisks2", QStringLiteral("/org/freedesktop/UDisks2/block_devices/sr%1").arg(number),
        "org.freedesktop.UDisks2.Filesystem", "Unmount");
    call << QVariantMap();
    // The answer is ignored, since acquire finds out by opening the drive again. This blocks the
    // calling thread for up to 20 seconds.
    QDBusConnection::systemBus().call(call, QDBus::Block, kUnmountTimeoutMs);
}

// `descriptor_` is -1 while the drive isn't held, and execute needs it open. Ejecting and closing
// the tray work without it.
class LinuxDrive : public OpticalDrive {
public:
    explicit LinuxDrive(int number) : number_(number), path_("/dev/sr" + std::to_string(number)) {}
    ~LinuxDrive() override { release(); }

    // Tries to open the drive exclusively, then once more after unmounting the disc. If that fails
    // too, it ejects the disc and returns false.
    bool acquire() override {
        if (descriptor_ >= 0 || openAlone()) return true;
        // errno still comes from the open call in openAlone, so nothing that could change it may
        // run in between.
        if (errno != EBUSY) return false;
        unmount(number_);
        if (openAlone()) return true;
        eject();
        return false;
    }

    bool openShared() override {
        // Closes the old descriptor first, which would otherwise leak and keep an exclusive hold
        // on the drive.
        release();
        descriptor_ = open(path_.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
        return descriptor_ >= 0;
    }

    void release() override {
        if (descriptor_ >= 0) close(descriptor_);
        // Keeps a second release, such as the destructor's, from closing a descriptor number that
        // may by then belong to another file.
        descriptor_ = -1;
    }

    void eject() override {
        // A locked door would make the eject fail, so it is unlocked first.
        control(CDROM_LOCKDOOR, 0);
        control(CDROMEJECT, 0);
    }
    void closeTray() override { control(CDROMCLOSETRAY, 0); }

    DriveReply execute(std::span<const uint8_t> command, void* data, size_t size, bool toDrive,
                       unsigned timeoutMs) override {
        DriveReply reply;
        // Stays the answer if the checks below fail, for example for a command of 17 bytes, and
        // the drive then gets nothing.
        reply.service = Rejected;
        std::array<uint8_t, 16> bytes{};
        if (descriptor_ < 0 || command.empty() || command.size() > bytes.size() || size > kMostBytes) return reply;
        std::copy(command.begin(), command.end(), bytes.begin());

        sg_io_hdr_t request{};
        request.interface_id = 'S';
        request.cmdp = bytes.data();
        request.cmd_len = static_cast<unsigned char>(command.size());
        request.dxferp = data;
        request.dxfer_len = static_cast<unsigned>(size);
        // Without data the direction is none, whatever `toDrive` says.
        request.dxfer_direction = !size ? SG_DXFER_NONE : toDrive ? SG_DXFER_TO_DEV : SG_DXFER_FROM_DEV;
        request.sbp = reply.sense;
        request.mx_sb_len = sizeof reply.sense;
        request.timeout = timeoutMs;
        // The ioctl also succeeds if the drive itself reports an error, which then shows in
        // `status` and `sense`.
        const bool delivered = ioctl(descriptor_, SG_IO, &request) == 0 && request.host_status == 0;
        reply.service = delivered ? TaskComplete : DeliveryFailed;
        reply.status = request.status;
        // `resid` is the part that wasn't transferred: of 2048 bytes with 512 left, 1536 were
        // moved. Clamping keeps the subtraction from wrapping around.
        if (delivered)
            reply.moved = size - static_cast<size_t>(std::clamp<int>(request.resid, 0, static_cast<int>(size)));
        return reply;
    }

private:
    // Fails with EBUSY while the disc is mounted or another program is writing it.
    bool openAlone() {
        descriptor_ = open(path_.c_str(), O_RDWR | O_NONBLOCK | O_EXCL | O_CLOEXEC);
        return descriptor_ >= 0;
    }

    // Opens its own descriptor without O_EXCL, because acquire ejects just when openAlone has
    // failed and `descriptor_` is -1.
    void control(unsigned long request, int value) {
        const int drive = open(path_.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
        if (drive < 0) return;
        ioctl(drive, request, value);
        close(drive);
    }

    const int number_;
    const std::string path_;
    int descriptor_ = -1;
};

}  // namespace

std::vector<DriveName> realDrives() {
    std::vector<DriveName> names;
    for (const int number : driveNumbers())
        names.push_back({number, describe(number, "vendor"), describe(number, "model")});
    return names;
}

// Null if the system doesn't list the drive. The new object holds no descriptor yet, so execute
// rejects commands until acquire or openShared has succeeded.
std::unique_ptr<OpticalDrive> openRealDrive(int number) {
    const std::vector<int> numbers = driveNumbers();
    if (!std::binary_search(numbers.begin(), numbers.end(), number)) return nullptr;
    return std::make_unique<LinuxDrive>(number);
}

}  // namespace platform
