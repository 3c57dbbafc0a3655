// Compositions with everything that can be drawn, for pictures that painters must agree on and that people look at.
#pragma once

#include "model/project.h"

// Compositions: "Объекты", "Маски", "Смешивание", "Скорости", "Эффекты", "Цвета"; what these show follows.
std::unique_ptr<MVProject> MakeReferenceProject();

// A photo of 320 x 180 pixels, as a new file.
std::string MakePhoto();
