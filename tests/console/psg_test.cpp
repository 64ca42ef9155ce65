#include "console/psg.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <vector>

#include "pitch.h"

namespace {

using sms::Psg;

constexpr int kCyclesPerFrame = 228 * 262;

void set_tone(Psg& psg, int channel, int period, int volume) {
    psg.write(uint8_t(0x80 | channel << 5 | (period & 0x0F)));
    psg.write(uint8_t(period >> 4));
    psg.write(uint8_t(0x90 | channel << 5 | volume));
}

TEST(Psg, RegistersAreWrittenByLatchAndDataBytes) {
    Psg psg;
    psg.write(0x8F);
    psg.write(0x3F);
    EXPECT_EQ(psg.tone[0], 0x3FF);
    psg.write(0x80);
    EXPECT_EQ(psg.tone[0], 0x3F0);
    psg.write(0xD0);
    EXPECT_EQ(psg.volume[2], 0);
    psg.write(0x0A);
    EXPECT_EQ(psg.volume[2], 0x0A) << "a data byte goes to the register latched last";
    psg.lfsr = 1;
    psg.write(0xE4);
    EXPECT_EQ(psg.noise, 4);
    EXPECT_EQ(psg.lfsr, 0x8000);
}

TEST(Psg, TonesSoundAtTheirPitch) {
    for (int period : {0x0FE, 0x050, 0x3FF}) {
        Psg psg;
        set_tone(psg, 1, period, 0);
        std::vector<int16_t> samples;
        for (int frame = 0; frame < 60; frame++) psg.run(kCyclesPerFrame, samples);
        const double wanted = 3'579'545.0 / (32 * period);
        EXPECT_NEAR(measured_pitch(left_of(samples)), wanted, wanted * 0.001) << period;
    }
}

TEST(Psg, AFrameHasItsShareOf48000SamplesASecond) {
    Psg psg;
    std::vector<int16_t> samples;
    psg.run(228, samples);
    EXPECT_EQ(samples.size(), 6u);
    samples.clear();
    for (int line = 0; line < 262 * 60; line++) psg.run(228, samples);
    EXPECT_NEAR(double(samples.size()) / 2 / 60, 801.0, 0.5);
    EXPECT_EQ(std::ranges::count(samples, 0), std::ssize(samples)) << "silent after a reset";
}

TEST(Psg, SoundDoesNotDependOnHowOftenItRuns) {
    Psg by_line;
    set_tone(by_line, 0, 0x123, 2);
    set_tone(by_line, 2, 0x045, 5);
    by_line.write(0xE7);
    by_line.write(0xF1);
    Psg at_once = by_line;
    std::vector<int16_t> lines;
    std::vector<int16_t> frame;
    for (int line = 0; line < 262; line++) by_line.run(228, lines);
    at_once.run(kCyclesPerFrame, frame);
    EXPECT_EQ(lines, frame);
}

TEST(Psg, APeriodBelowTwoHoldsTheOutputUp) {
    for (int period : {0, 1}) {
        Psg psg;
        set_tone(psg, 0, period, 0);
        std::vector<int16_t> samples;
        psg.run(kCyclesPerFrame, samples);
        EXPECT_EQ(std::ranges::count(samples, 8000), std::ssize(samples)) << period;
    }
}

// After how many steps the noise repeats itself.
int noise_period(uint8_t control) {
    Psg psg;
    psg.write(control);
    std::vector<int16_t> samples;
    const auto step = [&] {
        const uint16_t before = psg.lfsr;
        while (psg.lfsr == before) psg.run(16, samples);
    };
    const uint16_t start = psg.lfsr;
    int steps = 0;
    do {
        step();
        steps++;
    } while (psg.lfsr != start);
    return steps;
}

TEST(Psg, NoiseIsEitherARattleOrAHiss) {
    EXPECT_EQ(noise_period(0xE0), 16);
    EXPECT_GT(noise_period(0xE4), 50'000);
}

TEST(Psg, AnAddOnCanHaveChannelsLeftOut) {
    Psg both;
    set_tone(both, 0, 0x123, 0);
    set_tone(both, 1, 0x045, 0);
    Psg one_alone = both;
    one_alone.write(0x9F);
    std::vector<int16_t> masked;
    std::vector<int16_t> wanted;
    double sum = 0;
    both.run(kCyclesPerFrame, masked, 0x01, &sum);
    one_alone.run(kCyclesPerFrame, wanted);
    EXPECT_EQ(masked, wanted);
}

TEST(Psg, AStateFromAFileIsMadeSafe) {
    Psg psg;
    psg.volume.fill(0xFF);
    psg.lfsr = 0;
    psg.rate = 0;
    psg.sum = std::numeric_limits<double>::quiet_NaN();
    psg.phase = 1e300;
    psg.cycles = -1'000'000;
    psg.ticks = 0xFFFFFFFF;
    psg.settle(sms::kSampleRate);
    std::vector<int16_t> samples;
    psg.run(kCyclesPerFrame, samples);
    EXPECT_NEAR(double(samples.size()) / 2, 801, 2);
    EXPECT_EQ(psg.volume[3], 0x0F);
    EXPECT_NE(psg.lfsr, 0);
}

}  // namespace
