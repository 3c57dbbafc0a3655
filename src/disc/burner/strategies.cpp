/*
 * Writes an image to a disc by the sequence of steps that its kind needs: setting the mode,
 * reserving a track, writing and closing. WriteToDisc chooses the sequence by the media kind
 * stored in the drive, so SetMedia must come first. The steps share status_. Writing the image
 * overwrites it, and the closing steps add an error through Keep if there is none yet. If the
 * image can't be written, the disc is still closed, but after a cancel during writing the method
 * returns at once.
 */
#include "disc/burner/strategies.h"

#include "disc/image/udf.h"
#include "disc/image/write_buffer.h"

namespace {

constexpr char kFinalizing[] = "Финализация диска", kClosing[] = "Закрытие диска", kWait[] = "Пожалуйста, подождите...",
               kFinishing[] = "Завершение диска. Это может занять несколько минут...",
               kWaitForDrive[] = "В ожидании, пока дисковод завершит операцию...";
constexpr uint32_t kPollMs = 100;
constexpr int kFormatComplete = 3;
constexpr int kLastSession = 255;

// The functions of the command CLOSE TRACK/SESSION
enum Close { kCloseTrack = 1, kCloseSession = 2, kCloseFormat = 3, kFinalizePlusR = 5, kFinalizeBdR = 6 };

// Holds references, so the task, the drive and the image must outlive it.
class Burning {
public:
    Burning(LTaskContext& task, LDiscDrive& drive, LDataDiscThread& image)
        : task_(task), drive_(drive), image_(image) {}

    LBurnStatus WriteCd() {
        // The pause of 150 frames lasts two seconds, at 75 frames per second.
        if (!SetMode({.writeType = 0x41, .trackMode = 6, .pause = 150})) return status_;
        if (!Reserve(1) || !WriteImage()) return status_;
        Say(kFinalizing);
        // The session is closed only if closing the track hasn't failed.
        if (CloseBy(kCloseTrack, 1, false)) CloseBy(kCloseSession, 1);
        return status_;
    }

    LBurnStatus WriteDvdR() {
        // Reserves whole blocks of 16 sectors, the unit of error correction on a DVD. A failure to
        // set the mode ends the method before anything is written.
        if (!SetMode({.writeType = 0x42, .trackMode = 5}) || !Reserve(16) || !WriteImage()) return status_;
        Say(kFinishing);
        if (CloseBy(kCloseTrack, 1)) CloseBy(kCloseSession, 1);
        return status_;
    }

    // The command that closes the disc depends on the drive, so three of them are tried.
    LBurnStatus WriteDvdRw() {
        if (!SetMode({.writeType = 0x42, .trackMode = 5}) || !Reserve(16) || !WriteImage()) return status_;
        Say(kFinishing);
        LBurnStatus closed = drive_.CloseTrackSession(task_, kCloseTrack, 1);
        for (const int function : {kCloseSession, kCloseFormat}) {
            // Runs only while the previous attempt has failed, so the order is track, session,
            // format, and the last result is kept.
            if (closed.Result() == LResult::Failed) closed = drive_.CloseTrackSession(task_, function, kLastSession);
        }
        Keep(std::move(closed));
        return status_;
    }

    LBurnStatus WriteSequential() {
        if (!Reserve(16) || !WriteImage()) return status_;
        Say(kClosing);
        if (drive_.GetMedia() == LMediaKind::BdR) {
            // For a BD-R, one command closes the disc. The other kinds need the track closed first
            // and the disc finalized after it.
            CloseBy(kFinalizeBdR, 1);
        } else if (CloseBy(kCloseTrack, 1)) {
            Say(kFinalizing);
            CloseBy(kFinalizePlusR, 1);
        }
        return status_;
    }

    LBurnStatus WriteOverwritable() {
        Wait();
        if (!WriteImage()) return status_;
        // Needs a complete image, since anchors at the end would otherwise point to a file system
        // that isn't there.
        if (status_.IsDone() && image_.GetInfo().udf) Keep(WriteClosingAnchors());
        (void)drive_.SynchronizeCache(task_);
        LDiscInfo disc;
        if (drive_.GetMedia() == LMediaKind::BdRe) return status_;
        // If background formatting isn't complete, the disc is closed explicitly, with the track
        // as a second choice. Neither result changes status_.
        if (drive_.ReadDiscInformation(task_, disc).IsDone() && disc.backgroundFormat == kFormatComplete)
            return status_;
        Say(kWaitForDrive);
        if (!drive_.CloseTrackSession(task_, kCloseFormat, 1).IsDone())
            (void)drive_.CloseTrackSession(task_, kCloseTrack, 1);
        return status_;
    }

    LBurnStatus WriteNewSession() {
        constexpr uint8_t kQuick = 0x54;
        constexpr uint32_t kBlock = 16;
        // Formatting uses 0x20 and the writing below 0x60, which adds the flag 0x40 against
        // underruns. If the drive refuses 0x60, SetWriteParameters itself falls back to 0x20.
        const Mode mode{.writeType = 0x20, .trackMode = 4, .linkSize = kBlock, .pause = 150};
        (void)drive_.SetWriteParameters(task_, MakePage(mode));
        Say("Создание новой сессии");
        LBurnStatus formatted = drive_.FormatUnit(task_, image_.Sectors(), kQuick, kBlock);
        // FormatUnit returns as soon as the drive accepts the command, so writing has to wait
        // here.
        if (formatted.IsDone()) formatted = drive_.WaitUntilReadyBusy(task_);
        if (!formatted.IsDone()) return formatted;
        if (!SetMode({.writeType = 0x60, .trackMode = 5, .linkSize = kBlock, .pause = 150})) return status_;
        Say(kWait);
        Wait();
        if (!WriteImage()) return status_;
        Wait();
        Say(kClosing);
        (void)drive_.CloseTrackSession(task_, kCloseTrack, 1);
        // The result of closing the track is dropped, so this command decides whether the closing
        // succeeded.
        CloseBy(kCloseSession, 1);
        return status_;
    }

private:
    struct Mode {
        uint8_t writeType, trackMode;
        uint8_t linkSize = 0;
        uint8_t pause = 0;  // in frames
    };

    static std::vector<uint8_t> MakePage(const Mode& mode) {
        constexpr uint8_t kDataBlocks = 8;
        // The first two bytes are filled in later: the page number by SetWriteParameters and the
        // length by ModeSelect.
        std::vector<uint8_t> page{0, 0, mode.writeType, mode.trackMode, kDataBlocks, mode.linkSize};
        page.resize(16);
        // The pause is a number of two bytes, 14 and 15. A uint8_t fits in the lower one.
        page[15] = mode.pause;
        return page;
    }

    bool SetMode(const Mode& mode) {
        status_ = drive_.SetWriteParameters(task_, MakePage(mode));
        return status_.IsDone();
    }

    // Returns false only if the task was stopped. Some drives refuse to reserve a track, but can still write it.
    bool Reserve(uint32_t multiple) {
        // A refusal stays in status_ only until WriteImage replaces it, so it doesn't reach the
        // caller.
        status_ = drive_.ReserveTrack(task_, image_.Sectors(), multiple);
        if (!status_.Is(LBurnCode::Cancelled)) Wait();
        return !status_.Is(LBurnCode::Cancelled);
    }

    void Wait() { (void)drive_.WaitUntilReady(task_, {.missingIsError = true}); }
    void Say(const char* line) { task_.SetStatusLine(line, 1); }

    bool WriteImage() {
        status_ = image_.Write(task_, drive_, false);
        return !status_.Is(LBurnCode::Cancelled);
    }

    bool CloseBy(Close function, int track, bool busy = true) {
        LBurnStatus closed = drive_.CloseTrackSession(task_, function, track, busy);
        // Must be read before Keep moves `closed` away.
        const bool goesOn = closed.Result() != LResult::Failed;
        Keep(std::move(closed));
        return goesOn;
    }

    void Keep(LBurnStatus later) {  // keeps only the first error
        if (status_.IsDone()) status_ = std::move(later);
    }

    // On rewritable discs, readers also look for anchors at the end of the disc, which lies after the end of the image.
    LBurnStatus WriteClosingAnchors() {
        Say("Запись анкора дескриптора тома");
        LBurnStatus status = drive_.SynchronizeCache(task_);
        LDiscTrackInfo track;
        // If the track can't be read, the anchors are left out and the result is still a success.
        if (!status.IsDone() || !drive_.ReadTrackInformation(task_, 1, track).IsDone()) return status;
        const uint32_t end = track.start + track.size, block = drive_.SectorsPerWrite();
        // The first comparison keeps the subtraction from wrapping around. If end - kUdfHead is
        // 1000 and a block has 16 sectors, writing would begin at 992, so an image of more than
        // 992 sectors would be overwritten and gets no closing anchors.
        if (end < kUdfHead || image_.Sectors() > (end - kUdfHead) / block * block) return {};

        Say(kWaitForDrive);
        task_.BeginIndeterminateProgress();
        LDiscInfo disc;
        // The end of the disc is written after background formatting is complete. A BD-RE needs
        // just one successful read here. There is no time limit, but stopping the task ends the
        // loop.
        while (!task_.ShouldStop()) {
            const bool isRead = drive_.ReadDiscInformation(task_, disc).IsDone();
            if (isRead && (drive_.GetMedia() == LMediaKind::BdRe || disc.backgroundFormat == kFormatComplete)) break;
            task_.Sleep(kPollMs);
        }
        task_.EndIndeterminateProgress();

        LDiscWriteBuffer buffer(drive_, false);
        // Writing starts at the beginning of a block. In the example above, this is 992, and 8
        // sectors precede the first anchor.
        buffer.MoveTo((end - kUdfHead) / block * block);
        for (const uint32_t sector : {end - kUdfHead, end - 1}) {
            std::string anchor = MakeUdfAnchor(image_.GetInfo().udfRevision, sector);
            // Pads the anchor with zeros to a whole sector.
            anchor.resize(kDiscSector);
            status = buffer.Write(task_, nullptr, uint64_t{sector - buffer.Sector()} * kDiscSector);
            if (status.IsDone()) status = buffer.Write(task_, anchor.data(), anchor.size());
            if (!status.IsDone()) return status;
        }
        return buffer.Flush(task_);
    }

    LTaskContext& task_;
    LDiscDrive& drive_;
    LDataDiscThread& image_;
    LBurnStatus status_;
};

}  // namespace

LBurnStatus WriteToDisc(LTaskContext& task, LDiscDrive& drive, const LDiscDriveCaps& caps, LDataDiscThread& image) {
    using enum LMediaKind;
    Burning burning(task, drive, image);
    switch (drive.GetMedia()) {
        case CdR:
        case CdRw: return burning.WriteCd();
        case DvdR:
        case DvdRDualLayer: return burning.WriteDvdR();
        // Without incremental streaming, a DVD-RW is formatted anew and written as a new session.
        case DvdRw: return caps.incrementalStreaming ? burning.WriteDvdRw() : burning.WriteNewSession();
        case DvdPlusR:
        case DvdPlusRDualLayer:
        case HdDvdR:
        case BdR: return burning.WriteSequential();
        case DvdPlusRw:
        case DvdPlusRwDualLayer:
        case BdRe: return burning.WriteOverwritable();
        case HdDvdRam: return burning.WriteNewSession();
        // Reached by read-only discs, DvdRam, ImageFile and None, before any command is sent.
        default: return {LBurnCode::CannotSetWriteMode};
    }
}
