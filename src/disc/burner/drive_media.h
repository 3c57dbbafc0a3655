// Determines the kind, the content and the free space of the disc in a drive, and erases discs.
#pragma once

#include "disc/burner/mmc.h"

LBurnStatus GetDriveCaps(LTaskContext& task, LDiscDrive& drive, LDiscDriveCaps& caps);
LBurnStatus GetMediaKind(LTaskContext& task, LDiscDrive& drive, LMediaKind& kind);

// Waits until the disc of an opened drive is ready. If `type` is general, such as AnyData, it is replaced by the exact
// type for this disc.
LBurnStatus OpenMedia(LTaskContext& task, LDiscDrive& drive, LDiscType& type);

// These return the free and the used space of the disc in sectors.
LBurnStatus GetFreeBlocks(LTaskContext& task, LDiscDrive& drive, const LDiscInfo& info, uint32_t& sectors);
uint32_t GetRecordedBlocks(LTaskContext& task, LDiscDrive& drive, bool byCapacityOnly);
bool IsMediaBlank(LTaskContext& task, LDiscDrive& drive, const LDiscInfo& info);

enum class LBlanking : uint8_t { Full = 0, Minimal = 1, OpenLastSession = 5 };
LBurnStatus EraseMedia(LTaskContext& task, LDiscDrive& drive, LBlanking blanking, uint32_t sectors);
