#include "render/builder/profile.h"

#include <ctime>

namespace render::prof {

namespace {

uint64_t now_ns() {
    timespec time{};
    clock_gettime(g.thread_clock ? CLOCK_THREAD_CPUTIME_ID : CLOCK_MONOTONIC, &time);
    return uint64_t(time.tv_sec) * 1'000'000'000 + uint64_t(time.tv_nsec);
}

}  // namespace

Stopwatch::Stopwatch() : on_(g.on) {
    if (on_) last_ = now_ns();
}

void Stopwatch::mark(int slot, const char* label) {
    if (!on_) return;
    const uint64_t now = now_ns();
    g.nanoseconds[slot] += now - last_;
    g.labels[slot] = label;
    last_ = now;
}

}  // namespace render::prof
