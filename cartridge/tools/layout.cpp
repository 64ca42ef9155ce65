// layout: turns memory_map.txt into what the cartridge's build needs.
//
//     layout memory_map.txt OUTPUT_FOLDER
//
// writes there
//   places.inc  the same names for the assembler: a ROM place NAME as at_NAME (offset in the image),
//               variables as they are, video memory as vram_NAME
//   cart.ld     the linker script: every place where the map has it, everything else in the gaps
//   places.h    the same names for C++ tests
// It stops with a message when two places overlap.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <sstream>
#include <string>
#include <vector>

namespace {

constexpr int kBankSize = 0x4000;
constexpr int kImageSize = 0x20000;

struct Place {
    std::string kind;  // rom, ram or vram
    int first = 0;
    int last = 0;
    std::string name;
    int size() const { return last - first + 1; }
};

[[noreturn]] void fail(const std::string& message) {
    std::cerr << "memory map: " << message << "\n";
    std::exit(1);
}

std::vector<Place> read_map(const char* path) {
    std::ifstream file(path);
    if (!file) fail(std::string("cannot read ") + path);
    std::vector<Place> places;
    for (std::string line; std::getline(file, line);) {
        std::istringstream words(line.substr(0, line.find('#')));
        Place place;
        if (!(words >> place.kind)) continue;
        if (!(words >> std::hex >> place.first >> place.last >> place.name)) fail("what is: " + line);
        if (place.last < place.first) fail(place.name + " ends before it begins");
        places.push_back(place);
    }
    std::stable_sort(places.begin(), places.end(), [](const Place& a, const Place& b) {
        return a.kind != b.kind ? a.kind < b.kind : a.first < b.first;
    });
    return places;
}

// Variables and video memory may be named twice for two purposes; ROM may not.
void check_overlaps(const std::vector<Place>& places) {
    for (size_t i = 1; i < places.size(); i++) {
        const Place& before = places[i - 1];
        const Place& place = places[i];
        if (place.kind == "rom" && before.kind == "rom" && place.first <= before.last) {
            fail(before.name + " and " + place.name + " overlap");
        }
        if (place.kind == "rom" && place.first / kBankSize != place.last / kBankSize) {
            fail(place.name + " lies in two banks");
        }
    }
}

// Where the processor sees an offset: banks 0 and 1 in their own slots, all others in the third.
int seen_at(int offset) {
    return offset < 3 * kBankSize ? offset : 2 * kBankSize + offset % kBankSize;
}

std::string hex(int number) {
    char text[16];
    std::snprintf(text, sizeof text, "0x%X", number);
    return text;
}

void write_symbols(const std::vector<Place>& places, const std::string& folder) {
    std::ofstream assembler(folder + "/places.inc");
    std::ofstream header(folder + "/places.h");
    header << "// Made from memory_map.txt: edit that file.\n#pragma once\n\nnamespace cartridge {\n\n"
              "struct Place {\n    int first;\n    int size;\n};\n";
    std::string open;
    for (const Place& place : places) {
        const std::string prefix = place.kind == "rom" ? "at_" : place.kind == "vram" ? "vram_" : "";
        assembler << ".set " << prefix << place.name << ", " << hex(place.first) << "\n";
        if (open != place.kind) {
            header << (open.empty() ? "" : "}\n") << "\nnamespace " << place.kind << " {\n";
            open = place.kind;
        }
        header << "inline constexpr Place " << place.name << " = {" << hex(place.first) << ", "
               << place.size() << "};\n";
    }
    header << "}\n\n}  // namespace cartridge\n";
}

void write_linker_script(const std::vector<Place>& places, const std::string& folder) {
    std::ostringstream memory, fixed, flowing;
    int gaps = 0;
    const auto add_gap = [&](int from, int to) {
        if (to - from < 8) return;  // not worth a region of its own
        const int bank = from / kBankSize;
        const std::string wanted = bank < 2 ? "c_*" : "b" + std::to_string(bank) + "_*";
        const std::string name = "gap" + std::to_string(++gaps);
        memory << "  " << name << " : ORIGIN = " << hex(seen_at(from)) << ", LENGTH = " << to - from
               << "\n";
        flowing << "  ." << name << " " << hex(seen_at(from)) << " : AT(" << hex(from) << ") { *("
                << wanted << ") } > " << name << "\n";
    };
    int free_from = 0;
    const auto free_until = [&](int offset) {
        while (free_from / kBankSize < offset / kBankSize) {
            const int bank_end = (free_from / kBankSize + 1) * kBankSize;
            add_gap(free_from, bank_end);
            free_from = bank_end;
        }
        add_gap(free_from, offset);
    };
    for (const Place& place : places) {
        if (place.kind != "rom") continue;
        free_until(place.first);
        free_from = place.last + 1;
        const std::string section = "p" + std::to_string(place.first);
        fixed << "  ." << section << " " << hex(seen_at(place.first)) << " : AT("
              << hex(place.first) << ") { *(" << section << ") }\n"
              << "  ASSERT(SIZEOF(." << section << ") <= " << place.size() << ", \"" << place.name
              << " outgrows its place\")\n";
    }
    // The last byte of the image belongs to a place, so the image always has its full size.
    free_until(kImageSize - 1);

    std::ofstream script(folder + "/cart.ld");
    script << "/* Made from memory_map.txt. */\nMEMORY {\n" << memory.str()
           << "  variables : ORIGIN = 0xD200, LENGTH = 0x600\n"
              "  nowhere : ORIGIN = 0x100000, LENGTH = 1M\n}\nSECTIONS {\n"
           << fixed.str() << flowing.str()
           << "  .vars (NOLOAD) : { *(vars) } > variables\n"
              "  .end 0xBFFF : AT(0x1FFFF) { BYTE(0) }\n"
              "  .nofit : { *(c_* b2_* b3_* b4_* b5_* b6_* b7_*) } > nowhere\n"
              "  ASSERT(SIZEOF(.nofit) == 0, \"no room left: see .nofit in cart.map\")\n"
              "  .stray : { *(.text .data .bss) } > nowhere\n"
              "  ASSERT(SIZEOF(.stray) == 0, \"code or data outside any place\")\n}\n";
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 3) {
        std::cerr << "usage: layout MAP OUTPUT_FOLDER\n";
        return 2;
    }
    const std::vector<Place> places = read_map(argv[1]);
    check_overlaps(places);
    write_symbols(places, argv[2]);
    write_linker_script(places, argv[2]);
}
