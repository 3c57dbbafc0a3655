// Compositions with everything that can be drawn, for comparing painters and for pictures.
#pragma once

#include "model/project.h"

// Its compositions are "Объекты", "Маски", "Смешивание", "Скорости", "Эффекты" and "Цвета", followed by nested ones.
std::unique_ptr<MVProject> MakeReferenceProject();

// Saves a photo of 320 x 180 pixels as a new file.
std::string MakePhoto();
