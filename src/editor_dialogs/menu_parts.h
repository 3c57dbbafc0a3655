// Parts that the main menu and context menus share.
#pragma once

#include <vector>

#include "editor/command_ids.h"
#include "gui/input/menu.h"
#include "imaging/kernels/blend.h"

class MVEditorSession;

constexpr int BlendingCommand(LBlendMode mode) { return kCmdFirstBlending + static_cast<int>(mode); }
inline constexpr MenuTableRow BlendingMenuTable[] = {
    {BlendingCommand(LBlendMode::Normal), "Обычный"},
    {BlendingCommand(LBlendMode::Dissolve), "Растворение"},
    {BlendingCommand(LBlendMode::DancingDissolve), "Танцующее растворение"},
    {BlendingCommand(LBlendMode::Darken), "Затемнить"},
    {BlendingCommand(LBlendMode::Multiply), "Умножить"},
    {BlendingCommand(LBlendMode::Lighten), "Осветлить"},
    {BlendingCommand(LBlendMode::Screen), "Экран"},
    {BlendingCommand(LBlendMode::Overlay), "Наложение"},
    {BlendingCommand(LBlendMode::StencilAlpha), "Трафарет Альфа"},
    {BlendingCommand(LBlendMode::StencilLuma), "Трафарет Яркость"},
    {BlendingCommand(LBlendMode::SilhouetteAlpha), "Силуэт Альфа"},
    {BlendingCommand(LBlendMode::SilhouetteLuma), "Силуэт Яркость"},
};

std::vector<MenuTableRow> ListSoundEffects();  // followed by a separator

// An item of a context menu that runs a command of the session's table.
platform::MenuItem& AddCommand(LMenu& menu, MVEditorSession& session, const MenuTableRow& row);
