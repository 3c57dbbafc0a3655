// Every format of image files that the program knows.
#pragma once

void RegisterImageCodecs();  // once, at the start of the program
