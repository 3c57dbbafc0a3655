// Registers all formats of image files that the program supports.
#pragma once

void RegisterImageCodecs();  // call it once, at the start of the program
