// How a long operation ended. What the user must know about a failure was already said where it happened.
#pragma once

enum class [[nodiscard]] LResult{
    Done = 0,        Cancelled = 1, Failed = 2, NoMemory = 8,
    NoComponent = 9,  // a codec component is missing or broken
};
