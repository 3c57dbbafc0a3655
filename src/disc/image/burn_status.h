// The result of an operation on a disc or an image.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "corelib/base/result.h"

// `Done` is the default of LBurnStatus. Apart from it and `Cancelled`, each code counts as a
// failure in Result, so a new error needs no change there.
enum class LBurnCode : int {
    Done,
    Cancelled,
    DiscNotBlank,
    UnknownDvdFormat,
    CannotReadDvdFormat,
    CannotMakeImage,
    CannotMakeFileSystem,
    NoNextAddress,
    CannotSetSpeed,
    CannotAppendSession,
    CannotStartSession,
    CannotMakeUdf,
    DeviceNotReady,
    CannotReserveTrack,
    NoDisc,
    NoDrive,
    DriveWritesNoCd,
    DriveWritesNoDvd,
    DriveWritesNoHdDvd,
    DriveWritesNoBluray,
    DiscIsNoDvd,
    DiscIsNoCd,
    DiscIsNoHdDvd,
    DiscIsNoBluray,
    DriveCannotErase,
    EraseFailed,
    CannotConvertSound,
    TooManyTracks,
    DiscHasGrown,
    DiscAlreadyWritten,
    VerifyFailed,
    ReadFailed,
    WriteFailed,
    CannotSetWriteMode,
    BadWriteAddress,
    CannotSendCueSheet,
    CannotReadKeyArea,
    NoSpace,
    DiscHoldsNoData,
    DriveBusy,
    DvdAuthoringFailed,
    FileMissing,
    DiscUnreadable,
    NoMmcSupport,
    DriveNotReady,
    CannotSetPause,
    ScsiFailed,
    TooManyChannels,
    BlurayAuthoringFailed,
};

const char* BurnErrorText(LBurnCode code);

// A status made without arguments means success. The attribute makes the compiler warn when a
// caller drops a returned status, so errors don't get lost unnoticed.
struct [[nodiscard]] LBurnStatus {
    LBurnCode code = LBurnCode::Done;
    std::string text = {};  // details for the user, such as the path of a file
    uint8_t senseKey = 0, senseCode = 0, senseQualifier = 0;
    std::vector<LBurnStatus> details = {};  // one for each file with an error

    bool IsDone() const { return code == LBurnCode::Done; }
    bool Is(LBurnCode other) const { return code == other; }
    // Ignores the qualifier; compare `senseQualifier` as well where it makes a difference.
    bool HasSense(int key, int additional) const { return senseKey == key && senseCode == additional; }
    // Reduces the status to three outcomes for callers that need no reason. The text, the sense
    // data and the details are lost here, so report them before.
    LResult Result() const {
        return IsDone() ? LResult::Done : Is(LBurnCode::Cancelled) ? LResult::Cancelled : LResult::Failed;
    }
};
