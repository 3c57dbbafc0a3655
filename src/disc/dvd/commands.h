// Commands that a DVD contains for the player. Titles, menus and chapters count from 1. A chain is one of the program
// chains in the menus of the whole disc.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

struct LDvdCommand {
    std::array<uint8_t, 8> bytes = {};

    static constexpr LDvdCommand Stop() { return {{0x30, 0x01}}; }

    // Can be used in a chain, and in the menus of the whole disc.
    static constexpr LDvdCommand PlayTitle(int title) { return {{0x30, 0x02, 0, 0, 0, Low(title)}}; }
    static constexpr LDvdCommand GoToChain(int chain) { return {{0x30, 0x06, High(chain), Low(chain), 0, 0xC0}}; }
    // Can be used in a title. The viewer can return to the title afterwards.
    static constexpr LDvdCommand CallChain(int chain) { return {{0x30, 0x08, High(chain), Low(chain), 1, 0xC0}}; }

    // Can be used in the menu of a title. Each title is the only one in its set.
    static constexpr LDvdCommand PlayChapter(int chapter) { return {{0x30, 0x05, 0, Low(chapter), 0, 1}}; }
    static constexpr LDvdCommand ShowMenuOfTitle(int title) { return {{0x30, 0x06, 0, 1, Low(title), 0x83}}; }

    // To select a button, KeepButton stores its number in a register, and ChooseKeptButton selects the button with this
    // number.
    static constexpr LDvdCommand KeepButton(int button) { return {{0x71, 0, 0, 0x0C, Low(4 * button)}}; }
    static constexpr LDvdCommand ChooseKeptButton() { return {{0x46, 0, 0, 0, 0, 0x0C}}; }

    static constexpr LDvdCommand ShowFirstMenu() { return {{0x20, 0x04, 0, 0, 0, 0, 0, 0x01}}; }

    bool operator==(const LDvdCommand&) const = default;

private:
    static constexpr uint8_t Low(int number) { return static_cast<uint8_t>(number); }
    static constexpr uint8_t High(int number) { return static_cast<uint8_t>(number >> 8); }
};

// The commands that a player runs before a video, after each cell, and after the video.
struct LDvdCommands {
    std::vector<LDvdCommand> before, cell, after;
};
