#pragma once

#include <cstdint>

// What an operation answers when it can fail for a reason that its caller passes on.
inline constexpr int16_t zqStatusOK = -100;
inline constexpr int16_t zqStatusCancelled = 9026;
inline constexpr int16_t zqStatusNoMemory = 15000;
inline constexpr int16_t zqStatusNoObject = 16001;
inline constexpr int16_t zqStatusRefused = 16004;  // an argument or state that the operation does not accept
inline constexpr int16_t zqStatusImpossible = 16008;  // a shape that cannot be built
