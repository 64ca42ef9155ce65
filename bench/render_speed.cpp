// How many pictures of 1280 x 720 the renderer draws in a second, with everything in motion.
//
//     xvfb-run build/bench/render_speed            on both devices, at two scales of the scene
//     TB_PASS_MS=100 xvfb-run build/bench/render_speed     and what each pass takes
//
// On a machine without a GPU the drivers draw in software: then the time of the processor, over all
// its cores, tells more than the clock, which other programs slow down.
#include <sys/resource.h>

#include <chrono>
#include <cstdio>

#include "render/draw/renderer.h"
#include "support/gpu.h"
#include "support/hand_made.h"

namespace {

constexpr int kWarmUp = 20;
constexpr int kPictures = 100;

double clock_ms() {
    const auto now = std::chrono::steady_clock::now().time_since_epoch();
    return std::chrono::duration<double, std::milli>(now).count();
}

double processor_ms() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    const auto ms = [](const timeval& time) { return time.tv_sec * 1e3 + time.tv_usec / 1e3; };
    return ms(usage.ru_utime) + ms(usage.ru_stime);
}

void move_everything(render::Frame& frame) {
    frame.number++;
    frame.backdrop_pan += 1;
    for (auto& sprite : frame.sprites) sprite.x++;
    paint(frame, {static_cast<int>(frame.number % 200), 170, 8, 8}, kSceneCell | frame.number);
}

void measure(gfx::Device* device, render::Renderer& renderer, bool art, int scene_scale) {
    Lake lake;
    lake.frame->pack_on = art;
    if (!art) lake.frame->backdrop = nullptr;
    lake.frame->line_motion.fill(1);
    lake.frame->camera_step = {1, 0};
    const render::View view{.aspect = 16.0f / 9, .scene_scale = scene_scale};
    double clock = 0;
    double processor = 0;
    for (int i = 0; i < kWarmUp + kPictures; i++) {
        if (i == kWarmUp) {
            clock = clock_ms();
            processor = processor_ms();
        }
        move_everything(*lake.frame);
        renderer.set_frame(*lake.frame, nullptr);
        int width = 1280;
        int height = 720;
        renderer.draw(device->window_target(&width, &height), view, i);
        renderer.finish();
        device->present();
        device->finish();
    }
    std::printf("%-8s %-18s scale %d: %6.1f pictures a second, %5.1f ms of the processor each\n",
                device->name(), art ? "remastered" : "console's colours", scene_scale,
                kPictures * 1000 / (clock_ms() - clock), (processor_ms() - processor) / kPictures);
}

}  // namespace

int main() {
    render::Renderer::pass_timer_allowed = true;
    for (const Gpu kind : {Gpu::kOpenGl, Gpu::kSdlGpu}) {
        OpenGpu gpu(kind, 1280, 720);
        render::Renderer renderer;
        std::string error = gpu.error;
        if (!gpu.device || !renderer.init(gpu.device, &error)) {
            std::fprintf(stderr, "no picture: %s\n", error.c_str());
            return 1;
        }
        for (const bool art : {false, true}) {
            for (const int scale : {1, 3}) measure(gpu.device, renderer, art, scale);
        }
        renderer.shutdown();
    }
    return 0;
}
