// The commands of a DVD for the player. Titles, menus and chapters count from 1; chains are those of the
// whole disc's menus.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

struct LDvdCommand {
    std::array<uint8_t, 8> bytes = {};

    static constexpr LDvdCommand Stop() { return {{0x30, 0x01}}; }

    // From a chain, and from the menus of the whole disc.
    static constexpr LDvdCommand PlayTitle(int title) { return {{0x30, 0x02, 0, 0, 0, Low(title)}}; }
    static constexpr LDvdCommand GoToChain(int chain) { return {{0x30, 0x06, High(chain), Low(chain), 0, 0xC0}}; }
    // From a title, which the viewer can return to.
    static constexpr LDvdCommand CallChain(int chain) { return {{0x30, 0x08, High(chain), Low(chain), 1, 0xC0}}; }

    // From the menu of a title, which is alone in its set.
    static constexpr LDvdCommand PlayChapter(int chapter) { return {{0x30, 0x05, 0, Low(chapter), 0, 1}}; }
    static constexpr LDvdCommand ShowMenuOfTitle(int title) { return {{0x30, 0x06, 0, 1, Low(title), 0x83}}; }

    // Shows a button as the chosen one: keeps its number in a register, and takes it from there.
    static constexpr LDvdCommand KeepButton(int button) { return {{0x71, 0, 0, 0x0C, Low(4 * button)}}; }
    static constexpr LDvdCommand ChooseKeptButton() { return {{0x46, 0, 0, 0, 0, 0x0C}}; }

    static constexpr LDvdCommand ShowFirstMenu() { return {{0x20, 0x04, 0, 0, 0, 0, 0, 0x01}}; }

    bool operator==(const LDvdCommand&) const = default;

private:
    static constexpr uint8_t Low(int number) { return static_cast<uint8_t>(number); }
    static constexpr uint8_t High(int number) { return static_cast<uint8_t>(number >> 8); }
};

// What a player does before, within and after a video.
struct LDvdCommands {
    std::vector<LDvdCommand> before, cell, after;
};
