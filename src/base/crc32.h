// crc32.h: the CRC-32 of zip and PNG files.
#pragma once

#include <cstdint>
#include <span>

// `before` is the CRC-32 of the bytes before these, so that a stream can be processed in parts.
uint32_t crc32(std::span<const uint8_t> bytes, uint32_t before = 0);
