// How a long operation ended. Messages about a failure are shown where it happens, unless a header says otherwise.
#pragma once

enum class [[nodiscard]] LResult{
    Done = 0,        Cancelled = 1, Failed = 2, NoMemory = 8,
    NoComponent = 9,  // a codec component is missing or broken
};
