#include "render/draw/pass_timer.h"

#include <chrono>
#include <cstdio>
#include <ctime>

#include "gfx/device.h"
#include "render/draw/renderer.h"
#include "render/draw/switches.h"

namespace render {

namespace {

constexpr const char* kNames[] = {"figures raw", "figures", "sky", "scene", "window"};

int pictures_per_report() {
    return Renderer::pass_timer_allowed ? switches().pass_pictures : 0;
}

double now_ms() {
    if (switches().pass_cpu_time) {
        timespec time{};
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return time.tv_sec * 1e3 + time.tv_nsec / 1e6;
    }
    const auto now = std::chrono::steady_clock::now().time_since_epoch();
    return std::chrono::duration<double, std::milli>(now).count();
}

}  // namespace

void PassTimer::begin(gfx::Device* device) {
    if (pictures_per_report() == 0) return;
    device->finish();
    start_ms_ = now_ms();
}

void PassTimer::end(gfx::Device* device, Pass pass, double pixels) {
    if (pictures_per_report() == 0) return;
    device->finish();
    Sum& sum = sums_[size_t(pass)];
    sum.ms += now_ms() - start_ms_;
    sum.pixels += pixels;
    sum.count++;
    if (pass == Pass::Window && sum.count % pictures_per_report() == 0) report();
}

void PassTimer::report() {
    const int pictures = sums_[size_t(Pass::Window)].count;
    std::fprintf(stderr, "passes (%d pictures):", pictures);
    for (size_t i = 0; i < sums_.size(); i++) {
        const Sum& sum = sums_[i];
        if (sum.count == 0) continue;
        std::fprintf(stderr, " %s %.2f ms %.2f Mpx (%d);", kNames[i], sum.ms / sum.count,
                     sum.pixels / sum.count / 1e6, sum.count);
    }
    std::fprintf(stderr, " uploads %.0f KB a picture;\n", uploaded_ / 1024.0 / pictures);
    sums_ = {};
    uploaded_ = 0;
}

}  // namespace render
