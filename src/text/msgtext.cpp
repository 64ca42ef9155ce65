#include "text/msgtext.h"

#include <algorithm>

namespace {

constexpr size_t kRomFont = 0xB305;
constexpr size_t kRomFontSize = 59 * 8;  // codes 0x20 to 0x5A; the rest has no glyph

thread_local const msgtext::Shown* t_shown_override = nullptr;

}  // namespace

namespace msgtext {

void apply(const std::vector<uint8_t>&) {}
void opening(sms::Machine&, int) {}
void wrote(sms::Machine&, uint16_t) {}
void frame(const sms::Machine&) {}
void reset() {}
void rom_copied(sms::Machine&) {}
void set_run(bool) {}
void hold_english(bool) {}
void language_changed() {}

void snapshot_tail(uint8_t out[4]) {
    out[0] = 0;
    out[1] = out[2] = 0xFF;
    out[3] = 0;
}

void restore_tail(sms::Machine&, const uint8_t*, size_t) {}

Shown shown() { return t_shown_override ? *t_shown_override : Shown{}; }
void set_shown_override(const Shown* shown) { t_shown_override = shown; }
const uint8_t* jp_glyph(uint32_t) { return nullptr; }

}  // namespace msgtext

bool read_rom_font(std::span<const uint8_t> rom, uint8_t out[512]) {
    if (rom.size() < kRomFont + kRomFontSize) return false;
    std::fill_n(out, 512, uint8_t{0});
    std::copy_n(rom.begin() + kRomFont, kRomFontSize, out);
    return true;
}
