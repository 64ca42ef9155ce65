// z80_text.h: a CPU record as text, so that a failed comparison shows the registers that differ.
#pragma once

#include <cstdio>
#include <string>

#include "console/z80.h"

inline std::string z80_text(const Z80& z) {
    char text[400];
    std::snprintf(text, sizeof text,
                  "A %02x F %02x BC %02x%02x DE %02x%02x HL %02x%02x  "
                  "AF' %02x%02x BC' %02x%02x DE' %02x%02x HL' %02x%02x\n"
                  "IX %04x IY %04x SP %04x PC %04x MEMPTR %04x  I %02x R %02x  "
                  "IFF %d%d IM %d halted %d shadow %d  cycles %llu",
                  z.A, z.F, z.B, z.C, z.D, z.E, z.H, z.L, z.A2, z.F2, z.B2, z.C2, z.D2, z.E2, z.H2,
                  z.L2, z.IX, z.IY, z.SP, z.PC, z.MEMPTR, z.I, z.R, z.IFF1, z.IFF2, z.IM, z.halted,
                  z.ei_shadow, static_cast<unsigned long long>(z.cycles));
    return text;
}
