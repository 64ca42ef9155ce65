#include "support/pad_script.h"

#include <cstdio>
#include <cstdlib>
#include <sstream>

namespace {

[[noreturn]] void fail(const std::string& entry) {
    std::fprintf(stderr, "pad script: what is \"%s\"?\n", entry.c_str());
    std::abort();
}

uint8_t button(const std::string& name) {
    static const char* const kNames[] = {"up", "down", "left", "right", "a", "b"};
    for (int bit = 0; bit < 6; bit++) {
        if (name == kNames[bit]) return uint8_t(1 << bit);
    }
    return 0;
}

}  // namespace

PadScript::PadScript(const std::string& text) {
    std::string words = text;
    for (char& c : words) {
        if (c == ',') c = ' ';
    }
    std::istringstream stream(words);
    for (std::string word; stream >> word;) {
        Entry entry;
        const size_t colon = word.find(':');
        if (colon == std::string::npos) fail(word);
        entry.frame = std::strtoull(word.c_str(), nullptr, 10);
        std::string name = word.substr(colon + 1);
        if (const size_t equals = name.find('='); equals != std::string::npos) {
            entry.address = int(std::strtol(name.c_str(), nullptr, 16));
            entry.value = uint8_t(std::strtol(name.c_str() + equals + 1, nullptr, 0));
            if (entry.address < 0xC000) fail(word);
            entries_.push_back(entry);
            continue;
        }
        if (const size_t slash = name.find('/'); slash != std::string::npos) {
            entry.every = std::strtoull(name.c_str() + slash + 1, nullptr, 10);
            name.resize(slash);
        }
        if (const size_t star = name.find('*'); star != std::string::npos) {
            entry.hold = std::strtoull(name.c_str() + star + 1, nullptr, 10);
            name.resize(star);
        }
        const bool second = name.starts_with("pad2.");
        const uint8_t pressed = button(second ? name.substr(5) : name);
        entry.pause = name == "pause";
        entry.walk = name == "walk";
        if (!pressed && !entry.pause && !entry.walk) fail(word);
        if (second)
            entry.pad2 = pressed | button("left") | button("right");
        else
            entry.pad1 = pressed;
        entries_.push_back(entry);
    }
}

void PadScript::run_frame(sms::Machine& machine) {
    machine.pad1 = machine.pad2 = machine.pause = 0;
    for (const Entry& entry : entries_) {
        if (machine.frames < entry.frame) continue;
        if (entry.walk) machine.pad1 |= walker_.pad(machine);
        uint64_t since = machine.frames - entry.frame;
        if (entry.every) since %= entry.every;
        if (since >= entry.hold) continue;
        machine.pad1 |= entry.pad1;
        machine.pad2 |= entry.pad2;
        machine.pause |= entry.pause;
        if (entry.address) machine.ram[entry.address & 0x1FFF] = entry.value;
    }
    machine.run_frame();
}

void PadScript::run_to(sms::Machine& machine, uint64_t frame) {
    while (machine.frames < frame) run_frame(machine);
}
