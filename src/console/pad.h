// pad.h: the bits of a pad byte (Machine::pad1, pad2); 1 is pressed.
#pragma once

#include <cstdint>

namespace sms::pad {

inline constexpr uint8_t kUp = 0x01;
inline constexpr uint8_t kDown = 0x02;
inline constexpr uint8_t kLeft = 0x04;
inline constexpr uint8_t kRight = 0x08;
inline constexpr uint8_t kDirections = kUp | kDown | kLeft | kRight;
inline constexpr uint8_t kButton1 = 0x10;
inline constexpr uint8_t kButton2 = 0x20;
inline constexpr uint8_t kButtons = kButton1 | kButton2;

}  // namespace sms::pad
