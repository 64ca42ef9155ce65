// gpu.h: tests that draw, run once on each graphics device.
//
//   TEST_P(GpuTest, ...) { device().make_texture(...); ... }
//   INSTANTIATE_ON_EVERY_GPU(GpuTest);
//
// To compare the devices' pictures with each other, open both with OpenGpu.
#pragma once

#include <gtest/gtest.h>

#include <memory>

#include "gfx/device.h"
#include "support/picture.h"

struct SDL_Window;

enum class Gpu { OpenGl, SdlGpu };

// A window and its device. It frees both; the test frees what it made through the device.
class OpenGpu {
  public:
    OpenGpu(Gpu kind, int window_w, int window_h);
    ~OpenGpu();
    OpenGpu(const OpenGpu&) = delete;
    OpenGpu& operator=(const OpenGpu&) = delete;

    gfx::Device* device = nullptr;  // null when there is none, with the reason in `error`
    SDL_Window* window = nullptr;
    std::string error;

  private:
    void* gl_context = nullptr;
};

// The picture of a texture; an empty one, and a failed test, when it can't be read.
Picture read_picture(gfx::Device& device, gfx::Texture* texture);

// Whether two devices drew the same: no channel differs by more than 1, or by a little more in one
// pixel out of 2000. Drivers and GPUs round differently, which now and then gives another colour.
testing::AssertionResult drawn_alike(const Picture& a, const Picture& b);

class GpuTest : public testing::TestWithParam<Gpu> {
  protected:
    static constexpr int kWindowW = 320;
    static constexpr int kWindowH = 240;

    void SetUp() override { ASSERT_NE(gpu.device, nullptr) << gpu.error; }
    gfx::Device& device() { return *gpu.device; }

    OpenGpu gpu{GetParam(), kWindowW, kWindowH};
};

inline std::string gpu_name(const testing::TestParamInfo<Gpu>& info) {
    return info.param == Gpu::OpenGl ? "OpenGl" : "SdlGpu";
}

#define INSTANTIATE_ON_EVERY_GPU(test) \
    INSTANTIATE_TEST_SUITE_P(, test, testing::Values(Gpu::OpenGl, Gpu::SdlGpu), gpu_name)
