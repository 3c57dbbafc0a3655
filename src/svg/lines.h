// Lines as areas. Those of the scene are solid and have round ends and corners, so some lines of drawings become the
// area that they cover.
#pragma once

#include "paint/line_style.h"
#include "paint/path_builder.h"

// `detail` enlarges the line while its curves are made, since the ends of thin ones would be angular.
LPathBuilder MakeSvgLineArea(const LPathBuilder& line, const LLineStyle& style, double width, double detail = 100);

// False if other ends or corners are plainly seen. `scale` leads to the pixels of a usual video.
bool LooksSvgLineRound(const LPathBuilder& line, const LLineStyle& style, double width, double scale);
