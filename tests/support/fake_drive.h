// A simulated optical drive. It handles the commands for burning, and can be told to refuse them.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "disc/burner/mmc.h"
#include "platform/optical.h"

struct FakeDisc {
    uint16_t profile = 0x1B;  // DVD+R
    std::string bytes;        // the disc's content
    uint32_t sectors = 2'295'104;
    int state = 0;  // 0 empty, 1 appendable, 2 complete
    bool isErasable = false;
    int backgroundFormat = 0;
    bool isThere = true;
    size_t scratch = SIZE_MAX;  // the byte at this place can't be read back correctly

    std::string log;  // the commands that have changed the disc: "reserve write close5 ..."
    struct Refusal {
        uint8_t key, code, qualifier;
        int times;
    };
    std::map<LMmc, Refusal> refusals;
};

// Takes the place of all drives until the end of the test.
class FakeDrives {
public:
    explicit FakeDrives(std::vector<FakeDisc*> discs);  // indexed by the numbers of the drives; null if a drive is gone
    ~FakeDrives();
};
