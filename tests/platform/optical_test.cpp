/*
 * Puts fake optical drives in place of the machine's own, checks that the list and openDrive
 * follow them, and brings the real ones back at the end.
 */
#include "platform/optical.h"

#include <gtest/gtest.h>

using namespace platform;

TEST(Optical, FakesTakeThePlaceOfRealDrives) {
    struct Drive : OpticalDrive {
        bool acquire() override { return true; }
        void release() override {}
        void eject() override {}
        void closeTray() override {}
        DriveReply execute(std::span<const uint8_t> command, void*, size_t size, bool, unsigned) override {
            return {.service = 2, .status = command[0], .moved = size};
        }
    };
    // Machines differ in their drives, so the count is taken first. Used as an index, it is one
    // past the last drive.
    const size_t real = opticalDrives().size();
    EXPECT_EQ(openDrive(static_cast<int>(real)), nullptr);
    EXPECT_EQ(openDrive(-1), nullptr);

    setFakeDrives({{0, "ACME", "Burner"}, {1, "ACME", "Unplugged"}},
                  [](int number) { return number == 0 ? std::make_unique<Drive>() : nullptr; });
    ASSERT_EQ(opticalDrives().size(), 2U);
    EXPECT_EQ(opticalDrives()[0].product, "Burner");
    EXPECT_EQ(openDrive(1), nullptr);
    EXPECT_EQ(openDrive(2), nullptr);
    const uint8_t command[6] = {7};
    EXPECT_EQ(openDrive(0)->execute(command, nullptr, 0, false, 0).status, 7);

    // Later tests would otherwise still see the fakes.
    setFakeDrives({}, nullptr);
    EXPECT_EQ(opticalDrives().size(), real);
}
