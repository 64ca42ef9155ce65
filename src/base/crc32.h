// crc32.h: the CRC-32 of zip and PNG files.
#pragma once

#include <cstdint>
#include <span>

// `before` is the sum of the bytes that came before these, so that a stream can be summed in parts.
uint32_t crc32(std::span<const uint8_t> bytes, uint32_t before = 0);
