// The result of a long operation. The function that fails also shows the error message, unless its header says
// otherwise.
#pragma once

enum class [[nodiscard]] LResult{
    Done = 0,        Cancelled = 1, Failed = 2, NoMemory = 8,
    NoComponent = 9,  // a codec component is missing or broken
};
