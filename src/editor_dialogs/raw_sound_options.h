// Asks for the encoding of sound files without a header.
#pragma once

#include <string>

class LWindow;

enum class LRawSoundAnswer { NotNeeded, Chosen, Cancelled };

// Chosen: the encoding was stored for this file. The next question proposes it.
LRawSoundAnswer AskHowSoundIsEncoded(LWindow* owner, const std::string& path);
