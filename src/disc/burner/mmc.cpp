/*
 * Builds MMC commands, sends them to an optical drive and turns its replies into values and
 * statuses. Apart from moving the tray, the work goes through Execute, which keeps the latest
 * reply in reply_. HasSense and Fail read that reply, so they must be called before another
 * command replaces it. A successful Open comes first. After that, SetMedia, ReadTimeouts and
 * SetWriteSpeed change how later commands are built and how long they may take. The writing
 * methods wait for the drive, send their command and answer certain sense codes by waiting,
 * reloading the disc or using another command.
 */
#include "disc/burner/mmc.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "disc/image/compilation.h"

namespace {

constexpr uint32_t kNotReadyPollMs = 500, kReadyPollMs = 200, kMechanismPollMs = 100;
constexpr int kReloadMs = 60'000;
// Used with std::max, so this is the shortest timeout that a write or a cache flush gets, not a
// limit.
constexpr uint32_t kLongestWriteMs = 120'000;
constexpr size_t kModeHeader = 8, kFeatureHeader = 8;
constexpr char kWaitFailed[] = "Не удалось дождаться завершения", kSpeedFailed[] = "Не удалось задать скорость диска";

enum Feature { kRemovableMedium = 0x03, kCdRwCav = 0x27, kEmbeddedChanger = 0x102 };

// The sense codes of a drive whose disc isn't ready yet.
constexpr std::pair<int, int> kComing[] = {{6, 0x28}, {2, 0x3A}, {2, 0x00}, {2, 0x04}};

// Depends on the order of LMediaKind: the kinds from DvdR to DvdRam must stay together. The result
// is in kB/s for 1x, so 4x on a DVD gives 5540. For other kinds it is 0, which makes SetWriteSpeed
// fall back to the highest speed of the drive.
uint32_t GetUnitSpeed(LMediaKind media) {
    using enum LMediaKind;
    if (media >= DvdR && media <= DvdRam) return 1385;
    return media == HdDvdR || media == HdDvdRam || media == BdR || media == BdRe ? 4495 : 0;
}

}  // namespace

// The value is shifted for missing bytes too, so the bytes that exist keep their weight: a lone
// 0x12 read with a count of 2 gives 0x1200.
uint32_t ReadBig(std::span<const uint8_t> bytes, size_t at, int count) {
    uint32_t value = 0;
    for (; count-- > 0; ++at) value = value << 8 | (at < bytes.size() ? bytes[at] : 0);
    return value;
}

// Doesn't take hold of the drive yet. Execute does that at the first command, and again after
// Eject or CloseTray has released it.
bool LDiscDrive::Open(int number) {
    drive_ = platform::openDrive(number);
    isHeld_ = false;
    return drive_ != nullptr;
}

// Setting isHeld_ here keeps Execute from calling acquire, so the drive stays shared.
bool LDiscDrive::OpenToAsk(int number) { return Open(number) && (isHeld_ = drive_->openShared()); }

// Commands

bool LDiscDrive::Execute(LTaskContext& task, const LMmcCommand& command, std::span<uint8_t> data, bool toDrive,
                         uint32_t timeoutMs) {
    constexpr int kTaskComplete = 2;
    reply_ = {};
    if (!drive_ || !(isHeld_ = isHeld_ || drive_->acquire())) return false;
    // The timeout is also the budget for repeats, and each pause takes 500 ms from it. With 5000
    // ms, a drive that keeps reporting 2/4 is asked 11 times. The time that the commands
    // themselves take isn't deducted.
    for (uint32_t left = timeoutMs ? timeoutMs : usualMs_;;) {
        reply_ = drive_->execute(std::span(command.bytes).first(command.size), data.data(), data.size(), toDrive, left);
        if (reply_.service != kTaskComplete) return false;
        if (reply_.status == 0) return true;
        // Sense 2/4 means that the drive isn't ready yet. Other errors go back at once, because
        // the callers decide by their codes.
        if (!HasSense(2, 4) || left == 0) return false;
        if (task.Sleep(kNotReadyPollMs) && task.ShouldStop()) return false;
        left -= std::min(left, kNotReadyPollMs);
    }
}

// In sense data of the fixed format, the key is the low half of byte 2, and the code and its
// qualifier are bytes 12 and 13. A negative qualifier matches any value.
bool LDiscDrive::HasSense(int key, int code, int qualifier) const {
    return (reply_.sense[2] & 0x0F) == key && reply_.sense[12] == code &&
           (qualifier < 0 || reply_.sense[13] == qualifier);
}

LBurnStatus LDiscDrive::Fail(LBurnCode code, const char* step) const {
    return {.code = code,
            .text = step,
            .senseKey = static_cast<uint8_t>(reply_.sense[2] & 0x0F),
            .senseCode = reply_.sense[12],
            .senseQualifier = reply_.sense[13]};
}

// The reply begins with its length. `most` limits the size, even if the drive reports a greater length.
std::vector<uint8_t> LDiscDrive::ReadSized(LTaskContext& task, LMmcCommand command, size_t most) {
    // Asks twice: first for 4 bytes to learn the length, then for the whole reply.
    std::vector<uint8_t> reply(4);
    command.Set(7, 4, 2);
    if (!Execute(task, command, reply)) return {};
    // The length doesn't count its own two bytes: a value of 32 means a reply of 34 bytes.
    reply.resize(std::min<size_t>(ReadBig(reply, 0, 2) + 2, most));
    command.Set(7, static_cast<uint32_t>(reply.size()), 2);
    if (reply.size() <= 4 || !Execute(task, command, reply)) return {};
    // Callers check the size, so bytes that the drive didn't send must not pass as zeros.
    reply.resize(std::min(reply.size(), reply_.moved));
    return reply;
}

std::vector<uint8_t> LDiscDrive::GetFeature(LTaskContext& task, int feature) {
    std::vector<uint8_t> reply(kFeatureHeader + 32);
    LMmcCommand command(LMmc::GetConfiguration);
    command.Set(1, 2).Set(2, static_cast<uint32_t>(feature), 2).Set(7, static_cast<uint32_t>(reply.size()), 2);
    if (!Execute(task, command, reply)) return {};
    // This length doesn't count its own four bytes. A value of 12 means 16 bytes in total: the
    // header of 8 and a descriptor of 8.
    const size_t length = std::min<size_t>({ReadBig(reply, 0) + 4, reply_.moved, reply.size()});
    if (length < kFeatureHeader + 4 || ReadBig(reply, kFeatureHeader, 2) != static_cast<uint32_t>(feature)) return {};
    return {reply.begin() + kFeatureHeader, reply.begin() + static_cast<ptrdiff_t>(length)};
}

std::vector<uint8_t> LDiscDrive::ModeSense(LTaskContext& task, int page, size_t size) {
    std::vector<uint8_t> reply(kModeHeader + size);
    LMmcCommand command(LMmc::ModeSense);
    // The 8 in byte 1 asks for no block descriptors, so that the page begins right after the
    // header.
    command.Set(1, 8).Set(2, static_cast<uint32_t>(page)).Set(7, static_cast<uint32_t>(reply.size()), 2);
    // The upper two bits of the first byte are flags and not part of the page number.
    if (!Execute(task, command, reply) || (reply[kModeHeader] & 0x3F) != page) return {};
    reply.erase(reply.begin(), reply.begin() + kModeHeader);
    return reply;
}

// Fits the page to the length that the drive uses, since a drive may refuse a page of another
// size. To learn this length, it first reads the header alone.
bool LDiscDrive::ModeSelect(LTaskContext& task, std::vector<uint8_t> page) {
    constexpr uint32_t kSelectMs = 3000;
    std::vector<uint8_t> data(kModeHeader);
    LMmcCommand sense(LMmc::ModeSense);
    sense.Set(1, 8).Set(2, page[0] & 0x3FU).Set(7, kModeHeader, 2);
    if (!Execute(task, sense, data)) return false;
    // The page of the drive may be longer or shorter than `page`.
    const size_t wanted = ReadBig(data, 0, 2) + 2,
                 length = std::clamp(wanted, kModeHeader + 2, kModeHeader + page.size());
    page.resize(length - kModeHeader);
    page[1] = static_cast<uint8_t>(page.size() - 2);
    // Also clears the length of the block descriptors, because none are sent.
    std::fill(data.begin() + 3, data.end(), 0);
    data.insert(data.end(), page.begin(), page.end());
    LMmcCommand select(LMmc::ModeSelect);
    select.Set(1, 0x10).Set(7, static_cast<uint32_t>(data.size()), 2);
    return Execute(task, select, data, true, kSelectMs);
}

LBurnStatus LDiscDrive::ReadTimeouts(LTaskContext& task) {
    const std::vector<uint8_t> page = ModeSense(task, 0x1D, 12);
    if (page.empty()) return Fail(LBurnCode::ScsiFailed, "Режим считывания страницы 5 не сработал");
    // The page counts in seconds. A value of 7 is raised to 10 and stored as 10,000 ms. If the
    // page can't be read, the earlier timeouts stay in force.
    usualMs_ = std::max(ReadBig(page, 6, 2), 10U) * 1000;
    const uint32_t slow = ReadBig(page, 8, 2);
    longMs_ = (slow < 5 ? 10 : slow) * 1000;
    perBlockMs_ = (page[4] & 8 ? std::max(ReadBig(page, 10, 2), 100U) : 100U);
    return {};
}

// Waiting

LBurnStatus LDiscDrive::WaitUntilReady(LTaskContext& task, Wait wait) {
    const auto isComing = [this] {
        return std::ranges::any_of(kComing, [this](const auto& sense) { return HasSense(sense.first, sense.second); });
    };
    // Stays successful until the task is stopped. Then it holds Cancelled while the loop goes on
    // waiting for the drive.
    LBurnStatus status;
    for (int left = wait.budgetMs;;) {
        LDiscInfo disc;
        LDiscTrackInfo track;
        const bool isReady = wait.pollsByDiscInfo ? ReadDiscInformation(task, disc).IsDone() &&
                                                        ReadTrackInformation(task, 255, track).IsDone()
                                                  : IsReady(task);
        // Taken now, because the call of IsReady below replaces the reply.
        const bool isMissing = !isReady && HasSense(2, 0x3A);
        bool comesYet = !isReady && isComing();
        if (task.ShouldStop()) {
            if (status.IsDone()) task.SetStatusLine("В ожидании завершения операции...");
            status = {LBurnCode::Cancelled};
            if (wait.stopsOnCancel) return status;
            // The disc information may be readable while the drive is still working, so a stopped
            // task asks once more with TestUnitReady.
            if (isReady) comesYet = !IsReady(task) && isComing();
        }
        if (isMissing && wait.missingIsError) return Fail(LBurnCode::NoDisc);
        // An error outside kComing ends the wait as well, and without a failure. A successful
        // status therefore doesn't prove that the drive is ready. If `missingIsError` is false, a
        // missing disc counts as still coming.
        if (!comesYet) return status;
        // Counts pauses, not real time: a budget of 200 ms allows a single poll, and 60,000 ms
        // allows 300.
        if (wait.budgetMs && (left -= kReadyPollMs) <= 0) break;
        task.Sleep(kReadyPollMs);
    }
    if (!status.IsDone()) return status;
    if (HasSense(2, 4, 1) || HasSense(6, 0x28, 0)) return Fail(LBurnCode::DriveNotReady);
    if (HasSense(2, 0x3A)) return Fail(LBurnCode::NoDisc);
    return Fail(LBurnCode::ScsiFailed, kWaitFailed);
}

LBurnStatus LDiscDrive::WaitUntilReadyBusy(LTaskContext& task, int budgetMs, bool pollsByDiscInfo) {
    task.BeginIndeterminateProgress();
    LBurnStatus status =
        WaitUntilReady(task, {.missingIsError = true, .budgetMs = budgetMs, .pollsByDiscInfo = pollsByDiscInfo});
    task.EndIndeterminateProgress();
    return status;
}

LBurnStatus LDiscDrive::WaitForMechanism(LTaskContext& task) {
    // Without removable media or a changer there is no movement to wait for.
    if (!HasFeature(task, kRemovableMedium) && !HasFeature(task, kEmbeddedChanger)) return {};
    // Has no time limit. It ends when nothing moves, when the command fails or when the task is
    // stopped.
    for (;;) {
        std::array<uint8_t, 8> reply{};
        LMmcCommand command(LMmc::MechanismStatus);
        command.Set(8, reply.size(), 2);
        if (!Execute(task, command, reply)) return Fail(LBurnCode::ScsiFailed, "Механизм ожидания не сработал");
        const int state = reply[0] >> 5 & 3;  // 1 means loading, 2 means unloading
        if (state != 1 && state != 2) return {};
        if (task.Sleep(kMechanismPollMs)) return {LBurnCode::Cancelled};
    }
}

LBurnStatus LDiscDrive::ReloadMedia(LTaskContext& task) {
    constexpr Wait kInTime{.missingIsError = true, .budgetMs = kReloadMs};
    // The tray is open after this, so the next two waits ignore errors and end the method only on
    // a cancel. Once the tray is closed, a missing disc counts as an error.
    Eject();
    if (LBurnStatus status = WaitUntilReady(task, {.budgetMs = kReadyPollMs}); status.Is(LBurnCode::Cancelled))
        return status;
    if (LBurnStatus status = WaitForMechanism(task); status.Is(LBurnCode::Cancelled)) return status;
    CloseTray();
    if (LBurnStatus status = WaitUntilReady(task, kInTime); !status.IsDone()) return status;
    return WaitUntilReady(task, {.missingIsError = true});
}

// Eject and CloseTray release the drive first, because a locked drive ignores both commands.
void LDiscDrive::Eject() {
    if (!drive_) return;
    if (std::exchange(isHeld_, false)) drive_->release();
    drive_->eject();
}

void LDiscDrive::CloseTray() {
    if (!drive_) return;
    if (std::exchange(isHeld_, false)) drive_->release();
    drive_->closeTray();
}

void LDiscDrive::AllowRemoval(LTaskContext& task) { Execute(task, LMmcCommand(LMmc::AllowRemoval)); }

// The disc

LBurnStatus LDiscDrive::ReadDiscInformation(LTaskContext& task, LDiscInfo& info) {
    const std::vector<uint8_t> reply = ReadSized(task, LMmcCommand(LMmc::ReadDiscInformation), 34);
    // Byte 7 is the last one read directly. ReadBig gives 0 for addresses that a shorter reply
    // lacks.
    if (reply.size() < 8) return Fail(LBurnCode::ScsiFailed, "Не удалось считать информацию с диска");
    // For example, 0x1E in byte 2 means an erasable disc (bit 4) whose last session has state 3
    // and whose own state is 2, Complete.
    info = {.isErasable = (reply[2] & 0x10) != 0,
            .state = reply[2] & 3,
            .lastSession = reply[2] >> 2 & 3,
            .lastTrack = reply[6],
            .backgroundFormat = reply[7] & 3,
            .leadInStart = ReadBig(reply, 16),
            .leadOutStart = ReadBig(reply, 20)};
    return {};
}

LBurnStatus LDiscDrive::ReadTrackInformation(LTaskContext& task, int track, LDiscTrackInfo& info) {
    const auto read = [&](int number) {
        return ReadSized(task, LMmcCommand(LMmc::ReadTrackInformation).Set(1, 1).Set(5, static_cast<uint32_t>(number)),
                         48);
    };
    std::vector<uint8_t> reply = read(track);
    // Drives may refuse 255 as a track number, so track 1 is tried instead.
    if (reply.empty() && track == 255) reply = read(1);
    // The size field ends at byte 27. The next writable address counts only if bit 0 of byte 7
    // marks it as valid.
    if (reply.size() < 28) {
        const bool isRefused = reply_.status != 0;
        return Fail(LBurnCode::ScsiFailed, isRefused ? "Считывание информации о дорожке - неверная дорожка"
                                                     : "Считывание информации о дорожке - данных не получено");
    }
    info = {.mode = reply[5] & 0x0F,
            .start = ReadBig(reply, 8),
            .nextWritable = reply[7] & 1 ? ReadBig(reply, 12) : 0,
            .freeBlocks = ReadBig(reply, 16),
            .size = ReadBig(reply, 24)};
    return {};
}

LBurnStatus LDiscDrive::ReadDiscStructure(LTaskContext& task, int format, std::vector<uint8_t>& structure) {
    // Room for a header of 4 bytes and 2048 bytes of data. SetMedia must have been called, since
    // byte 1 of the command tells Blu-ray from the other kinds.
    structure.assign(2052, 0);
    LMmcCommand command(LMmc::ReadDiscStructure);
    command.Set(1, IsBluray()).Set(7, static_cast<uint32_t>(format)).Set(8, static_cast<uint32_t>(structure.size()), 2);
    if (Execute(task, command, structure)) return {};
    if (HasSense(3, 0x31, 0)) return Fail(LBurnCode::CannotReadKeyArea);
    return Fail(LBurnCode::ScsiFailed, "Не удалось прочитать структуру DVD");
}

std::optional<LWriteSpeeds> LDiscDrive::GetWriteSpeeds(LTaskContext& task) {
    constexpr size_t kMost = 20, kDescriptor = 16;
    std::vector<uint8_t> reply(8 + kMost * kDescriptor);
    LWriteSpeeds speeds;
    if (Execute(task, LMmcCommand(LMmc::GetPerformance).Set(8, kMost, 2).Set(10, 3), reply)) {
        // The length includes 4 bytes of the header, which the division drops: two descriptors
        // give 36 / 16 = 2.
        const size_t count = std::min<size_t>(ReadBig(reply, 0) / kDescriptor, kMost);
        for (size_t i = 0; i < count; ++i) {
            speeds.highestRead = std::max(speeds.highestRead, ReadBig(reply, 8 + i * kDescriptor + 8));
            speeds.write.push_back(ReadBig(reply, 8 + i * kDescriptor + 12));
        }
    } else if (Execute(task, LMmcCommand(LMmc::GetPerformance).Set(1, 0x14).Set(8, kMost, 2), reply) &&
               ReadBig(reply, 0)) {
        // This simpler reply is used if the drive can't list its write speeds. Its first speed
        // stands for both reading and writing.
        speeds.write.push_back(speeds.highestRead = ReadBig(reply, 8 + 4));
    }
    if (speeds.write.empty()) return {};
    speeds.highestWrite = std::ranges::max(speeds.write);
    return speeds;
}

LBurnStatus LDiscDrive::SetWriteSpeed(LTaskContext& task, const LDiscDriveCaps& caps, double times,
                                      uint32_t lastSector) {
    constexpr uint32_t kCdUnit = 177, kFastest = 0xFFFF;
    // Cleared first, so that CDs, and discs whose speeds can't be read, are written with the plain
    // Write command.
    isStreaming_ = false;
    if (media_ == LMediaKind::CdR || media_ == LMediaKind::CdRw) {
        // For example, 8x gives 1416 kB/s, limited to what the drive can do. A value of 0 or less
        // asks for the fastest speed.
        const uint32_t write = times > 0 ? std::min(static_cast<uint32_t>(times * kCdUnit), caps.writeSpeed) : kFastest;
        LMmcCommand command(LMmc::SetCdSpeed);
        command.Set(1, HasFeature(task, kCdRwCav)).Set(2, std::min(caps.readSpeed, kFastest), 2).Set(4, write, 2);
        if (!Execute(task, command)) return Fail(LBurnCode::ScsiFailed, kSpeedFailed);
        return WaitUntilReady(task, {.missingIsError = true});
    }
    (void)WaitUntilReady(task, {.missingIsError = true});
    const std::optional<LWriteSpeeds> speeds = GetWriteSpeeds(task);
    if (!speeds) return Fail(LBurnCode::ScsiFailed, kSpeedFailed);
    uint32_t write = times > 0 ? static_cast<uint32_t>(GetUnitSpeed(media_) * times) : speeds->highestWrite;
    // The speed is 0 for kinds of discs without a unit speed, and for tiny values of `times`.
    if (write == 0 || write > caps.writeSpeed) write = caps.writeSpeed;
    std::array<uint8_t, 28> performance{};
    const auto set = [&](size_t at, uint32_t value) {
        for (int i = 0; i < 4; ++i)
            performance[at + static_cast<size_t>(i)] = static_cast<uint8_t>(value >> (24 - 8 * i));
    };
    set(8, lastSector);
    set(12, std::min(speeds->highestRead, caps.readSpeed));
    set(16, 1000);  // the time in milliseconds for the amounts of data above
    set(20, write);
    set(24, 1000);
    // The result isn't checked. If the drive then refuses WriteStreaming, WriteBlocks returns to
    // plain writes.
    Execute(task, LMmcCommand(LMmc::SetStreaming).Set(9, performance.size(), 2), performance, true);
    isStreaming_ = true;
    return {};
}

LBurnStatus LDiscDrive::SetWriteParameters(LTaskContext& task, std::vector<uint8_t> page) {
    constexpr uint8_t kSafeFromUnderruns = 0x40;
    // Makes the page as long as may be needed; ModeSelect shortens it to the length of the drive.
    page.resize(56);
    page[0] = 5;
    bool isSet = ModeSelect(task, page);
    // Some drives refuse the flag against buffer underruns, so the page is sent again without it:
    // 0x41 becomes 0x01.
    if (!isSet && page[2] & kSafeFromUnderruns) {
        page[2] &= static_cast<uint8_t>(~kSafeFromUnderruns);
        isSet = ModeSelect(task, page);
    }
    if (!isSet) return Fail(LBurnCode::CannotSetWriteMode, "Задать режим записи");
    return WaitUntilReady(task, {.missingIsError = true});
}

LBurnStatus LDiscDrive::EnableWriteCache(LTaskContext& task) {
    std::vector<uint8_t> page = ModeSense(task, 8, 12);
    if (page.empty()) return Fail(LBurnCode::ScsiFailed, "Кэшируемая страница не реализована");
    // The top bits are set by the drive in its reply and must be 0 when the page is sent back. The
    // rest of the page, apart from byte 2, keeps the drive's values.
    page[0] &= 0x3F;
    page[2] = 4;
    return ModeSelect(task, std::move(page)) ? LBurnStatus{} : Fail(LBurnCode::ScsiFailed, "Не удалось задать кэш");
}

LBurnStatus LDiscDrive::ReserveTrack(LTaskContext& task, uint32_t sectors, uint32_t multiple) {
    constexpr uint32_t kLeast = 300;
    // Raises the size to 300 and rounds it up: with a multiple of 16, 10 sectors become 304 and
    // 1000 become 1008. `multiple` must not be 0.
    sectors = (std::max(sectors, kLeast) + multiple - 1) / multiple * multiple;
    for (bool isSecond = false;; isSecond = true) {
        if (Execute(task, LMmcCommand(LMmc::ReserveTrack).Set(5, sectors, 4), {}, false, longMs_)) return {};
        // These two medium errors may go away after a reload, so the command gets one more try.
        if (!HasSense(3, 0x0C, 0) && !HasSense(3, 0x57, 0))
            return Fail(LBurnCode::ScsiFailed, "Зарезервировать дорожку");
        if (isSecond) return Fail(LBurnCode::CannotReadKeyArea);
        if (LBurnStatus status = ReloadMedia(task); !status.IsDone()) return status;
    }
}

LBurnStatus LDiscDrive::SynchronizeCache(LTaskContext& task) {
    // The command returns before the cache is written, so two waits follow. The first is short and
    // its result is dropped; the second has no limit and decides the outcome.
    constexpr int kFirstWaitMs = 10'000;
    if (!Execute(task, LMmcCommand(LMmc::SynchronizeCache).Set(1, 2), {}, false, std::max(usualMs_, kLongestWriteMs)))
        return Fail(LBurnCode::ScsiFailed, "Синхронизировать кэш");
    (void)WaitUntilReadyBusy(task, kFirstWaitMs);
    return WaitUntilReadyBusy(task);
}

LBurnStatus LDiscDrive::CloseTrackSession(LTaskContext& task, int function, int track, bool busy) {
    (void)SynchronizeCache(task);
    LDiscInfo info;
    const bool isKnown = ReadDiscInformation(task, info).IsDone();
    // A disc that is already complete, with a complete last session, has nothing left to close.
    // This is checked after the flush, so that the state is current.
    if (isKnown && info.state == LDiscInfo::Complete && info.lastSession == 3) return {};
    LMmcCommand command(LMmc::CloseTrackSession);
    command.Set(1, 1).Set(2, static_cast<uint32_t>(function)).Set(5, static_cast<uint32_t>(track));
    // The command only starts the closing, so 2/4 means that the drive is at work. The wait below
    // covers it.
    if (!Execute(task, command) && !HasSense(2, 4)) return Fail(LBurnCode::ScsiFailed, "Закрыть дорожку/секцию");
    return busy ? WaitUntilReadyBusy(task, 0, true)
                : WaitUntilReady(task, {.missingIsError = true, .pollsByDiscInfo = true});
}

LBurnStatus LDiscDrive::FormatUnit(LTaskContext& task, uint32_t sectors, uint8_t type, uint32_t parameter) {
    constexpr uint32_t kLeastMs = 60'000;
    // A header of 4 bytes, then a descriptor of 8: the number of blocks, the type and a parameter
    // of 3 bytes. The header asks the drive to answer at once, so the caller must wait for the
    // formatting to end.
    std::array<uint8_t, 12> list{0, 2, 0, 8};
    for (size_t i = 0; i < 4; ++i) list[4 + i] = static_cast<uint8_t>(sectors >> (24 - 8 * i));
    list[8] = type;
    for (size_t i = 0; i < 3; ++i) list[9 + i] = static_cast<uint8_t>(parameter >> (16 - 8 * i));
    const bool isDone =
        Execute(task, LMmcCommand(LMmc::FormatUnit).Set(1, 0x11), list, true, std::max(usualMs_, kLeastMs));
    return isDone ? LBurnStatus{} : Fail(LBurnCode::ScsiFailed);
}

// Sectors

LBurnStatus LDiscDrive::WriteBlocks(LTaskContext& task, uint32_t sector, const void* data, uint32_t sectors) {
    const std::span bytes(static_cast<uint8_t*>(const_cast<void*>(data)), size_t{sectors} * kDiscSector);
    for (bool wasReloaded = false;;) {
        // Built anew in each pass, because a refusal can switch isStreaming_ off.
        LMmcCommand command(isStreaming_ ? LMmc::WriteStreaming : LMmc::Write);
        command.Set(2, sector, 4);
        uint32_t timeout = std::max(usualMs_, perBlockMs_ * 100);
        if (isStreaming_) {
            command.Set(6, sectors, 4).Set(10, 0x80);
            timeout = std::max(timeout, (sectors * 100 * perBlockMs_ + 255) / 256);
        } else {
            // This command has just two bytes for the count, so one call can write at most 65,535
            // sectors.
            command.Set(7, sectors, 2);
            if (LBurnStatus status = WaitUntilReady(task, {.missingIsError = true}); !status.IsDone()) return status;
        }
        // With 100 ms in perBlockMs_, 32 streamed sectors come to 1250 ms and the general minimum
        // to 10,000 ms, so the two minutes apply.
        if (Execute(task, command, bytes, true, std::max(timeout, kLongestWriteMs))) return {};
        if (HasSense(2, 4)) {
            if (LBurnStatus status = WaitUntilReady(task, {.missingIsError = true}); !status.IsDone()) return status;
        } else if (HasSense(5, 0x21, 2) || HasSense(5, 0x30, 6)) {
            return Fail(LBurnCode::BadWriteAddress);
        } else if (HasSense(5, 0x24, 0) && isStreaming_) {
            // The next pass sends the same sectors by the plain command. Later calls use it too,
            // until SetWriteSpeed turns streaming on again.
            isStreaming_ = false;
        } else if (HasSense(3, 0x57, 0)) {
            // One reload per call, so a damaged disc can't keep the loop going.
            if (std::exchange(wasReloaded, true)) return Fail(LBurnCode::CannotReadKeyArea);
            if (LBurnStatus status = ReloadMedia(task); !status.IsDone()) return status;
        } else {
            return Fail(LBurnCode::WriteFailed);
        }
    }
}

LBurnStatus LDiscDrive::ReadBlocks(LTaskContext& task, uint32_t sector, void* data, uint32_t sectors) {
    (void)WaitUntilReady(task, {.missingIsError = true, .stopsOnCancel = true});
    if (task.ShouldStop()) return {LBurnCode::Cancelled};
    const std::span bytes(static_cast<uint8_t*>(data), size_t{sectors} * kDiscSector);
    const bool isRead = Execute(task, LMmcCommand(LMmc::Read).Set(2, sector, 4).Set(7, sectors, 2), bytes);
    // A transfer that succeeds but is too short also counts as a failure.
    return isRead && reply_.moved == bytes.size() ? LBurnStatus{} : Fail(LBurnCode::ReadFailed);
}
