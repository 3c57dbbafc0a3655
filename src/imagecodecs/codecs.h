// Every format of picture files that the program knows.
#pragma once

void RegisterImageCodecs();  // once, at the start of the program
