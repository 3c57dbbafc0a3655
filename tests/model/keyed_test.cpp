#include "model/keyed.h"

#include <gtest/gtest.h>

namespace {

// Two keys with handles of a third of the way, as the ease command makes them.
MVKeyedValue<double> eased() {
    MVKeyedValue<double> value;
    value.SetKeyAtTime(0, 0);
    value.SetKeyAtTime(1, 1000);
    for (const auto& key : value.Keys()) value.SetEaseHandles(key);
    return value;
}

}  // namespace

TEST(Keyed, NumbersBetweenKeys) {
    MVKeyedValue<double> value(7);
    EXPECT_EQ(value.GetValueAtTime(500), 7) << "without keys the constant holds";
    value.SetKeyAtTime(0, 0);
    value.SetKeyAtTime(100, 1000);
    const struct {
        double time, straight, eased;
    } cases[] = {{-1, 0, 0}, {0, 0, 0}, {250, 25, 15.625}, {500, 50, 50}, {1000, 100, 100}, {2000, 100, 100}};
    for (const auto& c : cases) {
        EXPECT_DOUBLE_EQ(value.GetValueAtTime(c.time), c.straight) << c.time;
        EXPECT_NEAR(eased().GetValueAtTime(c.time) * 100, c.eased, 1e-12) << c.time;
    }
}
