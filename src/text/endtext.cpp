#include "text/endtext.h"

namespace endtext {
namespace {

thread_local const std::vector<Cell>* t_shown_override = nullptr;

}  // namespace

void apply(const std::vector<uint8_t>&) {}
void reset(sms::Machine&) {}
void frame(sms::Machine&) {}
void rom_copied() {}
void rom_copied(sms::Machine&) {}
uint8_t state_tag(const sms::Machine&) { return 0; }
void restore(sms::Machine&, uint8_t) {}

void shown(const sms::Machine&, std::vector<Cell>& cells) {
    cells.clear();
    if (t_shown_override) cells = *t_shown_override;
}

void set_shown_override(const std::vector<Cell>* cells) { t_shown_override = cells; }

}  // namespace endtext
