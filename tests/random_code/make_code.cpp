// Writes an image full of random Z80 code, in which every opcode of every table except HALT occurs
// once, and the list of the places where a block should start. The image is the same each time.
//
//     make_random_code IMAGE STARTS
#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <fstream>
#include <random>
#include <vector>

#include "console/z80_instructions.h"

int main(int argc, char** argv) {
    if (argc != 3) return 1;
    std::mt19937 random(1);

    struct Opcode {
        std::vector<int> bytes;
        int operand_bytes;
    };
    std::vector<Opcode> opcodes;
    for (int op = 0; op < 256; op++) {
        opcodes.push_back({{0xCB, op}, 0});
        opcodes.push_back({{0xED, op}, z80_ed_operand_bytes(op)});
        for (int prefix : {0xDD, 0xFD}) {
            const int distance = random() & 0xFF;
            opcodes.push_back({{prefix, 0xCB, distance, op}, 0});
        }
        const bool is_prefix = op == 0xCB || op == 0xDD || op == 0xED || op == 0xFD;
        if (is_prefix || op == 0x76) continue;  // a HALT has no translation
        opcodes.push_back({{op}, z80_operand_bytes(op)});
        opcodes.push_back({{0xDD, op}, z80_operand_bytes(op, Z80Index::IX)});
        opcodes.push_back({{0xFD, op}, z80_operand_bytes(op, Z80Index::IY)});
    }
    opcodes.push_back({{0xDD, 0xFD, 0x23}, 0});  // a lone prefix
    std::shuffle(opcodes.begin(), opcodes.end(), random);

    std::ofstream image(argv[1], std::ios::binary), starts(argv[2]);
    int address = 0;
    const auto start_here = [&] {
        char line[32];
        std::snprintf(line, sizeof line, "%05x %04x 1\n", address, address);
        starts << line;
    };
    start_here();
    for (const Opcode& opcode : opcodes) {
        for (int byte : opcode.bytes) image.put(byte);
        for (int i = 0; i < opcode.operand_bytes; i++) image.put(random());
        address += opcode.bytes.size() + opcode.operand_bytes;
        if (z80_code_ends_block(opcode.bytes[0], opcode.bytes.size() > 1 ? opcode.bytes[1] : 0)) {
            start_here();
        }
    }
    return image && starts ? 0 : 1;
}
