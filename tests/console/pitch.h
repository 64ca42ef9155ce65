// pitch.h: measures recorded sound.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "console/psg.h"

inline std::vector<int16_t> left_of(const std::vector<int16_t>& pairs) {
    std::vector<int16_t> left;
    for (size_t i = 0; i < pairs.size(); i += 2) left.push_back(pairs[i]);
    return left;
}

// The pitch in Hz of a sound that rises through 0 once in each period. It also estimates where
// between two samples the sound crosses 0, so a short recording is enough.
inline double measured_pitch(const std::vector<int16_t>& samples) {
    double first = 0;
    double last = 0;
    int rises = 0;
    for (size_t i = 1; i < samples.size(); i++) {
        if (samples[i - 1] >= 0 || samples[i] < 0) continue;
        const double step = samples[i] - samples[i - 1];
        last = double(i) - samples[i] / step;
        if (rises++ == 0) first = last;
    }
    return (rises - 1) * sms::kSampleRate / (last - first);
}
