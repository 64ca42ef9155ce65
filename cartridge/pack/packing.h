// packing.h: the stored forms of the cartridge's data.
#pragma once

#include <cstdint>
#include <vector>

namespace pack {

// Runs, for maps: a command below 0x80 repeats the next byte that often, one above copies that many
// bytes, 0 ends.
std::vector<uint8_t> packed_runs(const std::vector<uint8_t>& bytes);

// Tiles in runs, one bit plane after the other. The program unpacks some of these too.
std::vector<uint8_t> packed_planes(const std::vector<uint8_t>& tiles);

// What unpack_tiles of the cartridge's code reads, for most tiles, at half their size: a stream
// that also repeats what was unpacked before. Bits come from the left, in bytes that lie where the
// reader first needs one:
//     0          the next byte as it is
//     1 n d      n + 1 bytes from d bytes back
//
// n is 1 and then "1 bit" for each further bit, then 0. d is a byte below 0x80, or two, the high
// one first with bit 7 set; 0 ends the stream. A repeated stretch never reaches into itself, since
// the reader copies through a buffer.
std::vector<uint8_t> squeezed(const std::vector<uint8_t>& bytes);

// Tiles or a name table as they are, for what must appear at once: 0x80, with which neither runs
// nor the stream above begin, how many times 32 bytes follow, and the bytes.
std::vector<uint8_t> plain(const std::vector<uint8_t>& bytes);

}  // namespace pack
