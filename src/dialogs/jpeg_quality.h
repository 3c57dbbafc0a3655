#pragma once

class LWindow;

// Asks for the quality with which images are saved as JPEG, from 0 to 100. Returns false if the user cancels.
bool EditJpegQuality(LWindow* owner, int& quality);
