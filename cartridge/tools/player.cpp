// player: plays the cartridge without a window, and saves pictures and the sound.
//
//     player IMAGE SCRIPT FRAME[,FRAME ...] OUTPUT_FOLDER
//
// The script is that of tests/support/pad_script.h. 640-700/10 saves every tenth frame from 640 to
// 700. With TB_WATCH=C01F,C023 every change of those bytes is printed.
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "console/machine.h"
#include "support/pad_script.h"

namespace {

std::set<uint64_t> frames_to_keep(const std::string& text) {
    std::set<uint64_t> frames;
    std::istringstream parts(text);
    for (std::string part; std::getline(parts, part, ',');) {
        char* rest = nullptr;
        const uint64_t first = std::strtoull(part.c_str(), &rest, 10);
        uint64_t last = first;
        uint64_t step = 1;
        if (*rest == '-') last = std::strtoull(rest + 1, &rest, 10);
        if (*rest == '/') step = std::strtoull(rest + 1, nullptr, 10);
        for (uint64_t frame = first; frame <= last; frame += step) frames.insert(frame);
    }
    return frames;
}

void write_picture(const sms::Machine& machine, const std::string& path) {
    std::ofstream file(path, std::ios::binary);
    file << "P6 " << sms::kPictureWidth << " " << sms::kPictureHeight << " 255\n";
    for (const uint32_t pixel : machine.vdp.pixels) {
        const char channels[3] = {char(pixel >> 16), char(pixel >> 8), char(pixel)};
        file.write(channels, 3);
    }
}

// Stereo, 16 bits, 48,000 Hz.
void write_sound(const std::vector<int16_t>& samples, const std::string& path) {
    const uint32_t size = uint32_t(samples.size() * 2);
    const uint32_t head[11] = {0x46464952, size + 36, 0x45564157, 0x20746D66, 16,  0x00020001,
                               48000,      192000,    0x00100004, 0x61746164, size};
    std::ofstream file(path, std::ios::binary);
    file.write(reinterpret_cast<const char*>(head), sizeof head);
    file.write(reinterpret_cast<const char*>(samples.data()), size);
}

struct Watch {
    int address;
    int last = -1;
};

}  // namespace

int main(int argc, char** argv) {
    if (argc != 5) {
        std::fprintf(stderr, "usage: player IMAGE SCRIPT FRAMES OUTPUT_FOLDER\n");
        return 2;
    }
    std::ifstream file(argv[1], std::ios::binary);
    const std::vector<uint8_t> image{std::istreambuf_iterator<char>(file), {}};
    static sms::Machine machine;
    std::string error;
    if (!machine.load_rom(image, &error)) {
        std::fprintf(stderr, "%s: %s\n", argv[1], error.c_str());
        return 1;
    }
    machine.runner = sms::run_interpreter;
    machine.reset();

    std::vector<Watch> watches;
    if (const char* wanted = std::getenv("TB_WATCH")) {
        std::istringstream parts(wanted);
        for (std::string part; std::getline(parts, part, ',');) {
            watches.push_back({int(std::strtol(part.c_str(), nullptr, 16))});
        }
    }
    PadScript script(argv[2]);
    const std::set<uint64_t> frames = frames_to_keep(argv[3]);
    while (!frames.empty() && machine.frames <= *frames.rbegin()) {
        script.run_frame(machine);
        for (Watch& watch : watches) {
            const int now = machine.ram[watch.address & 0x1FFF];
            if (now == watch.last) continue;
            std::printf("frame %llu: %04X = %02X\n",
                        static_cast<unsigned long long>(machine.frames), unsigned(watch.address),
                        unsigned(now));
            watch.last = now;
        }
        if (frames.contains(machine.frames)) {
            char name[32];
            std::snprintf(name, sizeof name, "/%05llu.ppm",
                          static_cast<unsigned long long>(machine.frames));
            write_picture(machine, argv[4] + std::string(name));
        }
    }
    write_sound(machine.audio, argv[4] + std::string("/sound.wav"));
}
