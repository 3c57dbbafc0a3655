// The disc in a drive: its kind, its content and its free space; also erases it.
#pragma once

#include "disc/burner/mmc.h"

LBurnStatus GetDriveCaps(LTaskContext& task, LDiscDrive& drive, LDiscDriveCaps& caps);
LBurnStatus GetMediaKind(LTaskContext& task, LDiscDrive& drive, LMediaKind& kind);

// Waits for the disc of a drive that was opened. Types such as AnyData are replaced by one for this disc.
LBurnStatus OpenMedia(LTaskContext& task, LDiscDrive& drive, LDiscType& type);

// Both are about the disc in the drive, and count sectors.
LBurnStatus GetFreeBlocks(LTaskContext& task, LDiscDrive& drive, const LDiscInfo& info, uint32_t& sectors);
uint32_t GetRecordedBlocks(LTaskContext& task, LDiscDrive& drive, bool byCapacityOnly);
bool IsMediaBlank(LTaskContext& task, LDiscDrive& drive, const LDiscInfo& info);

enum class LBlanking : uint8_t { Full = 0, Minimal = 1, OpenLastSession = 5 };
LBurnStatus EraseMedia(LTaskContext& task, LDiscDrive& drive, LBlanking blanking, uint32_t sectors);
