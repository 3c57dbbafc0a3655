#pragma once

class LWindow;

// Asks for the quality with which images are saved as JPEG, 0 to 100. False: it stays as it was.
bool EditJpegQuality(LWindow* owner, int& quality);
