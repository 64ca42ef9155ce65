#include "render/draw/kept_picture.h"

#include <gtest/gtest.h>

namespace {

// A device that can lose its uploads. Only its textures are used.
class ForgetfulDevice : public gfx::Device {
  public:
    bool loses = false;
    int uploads = 0;

    gfx::Texture* make_texture(int w, int h, gfx::Format, int, bool, bool) override {
        auto* texture = new gfx::Texture;
        texture->w = w;
        texture->h = h;
        return texture;
    }
    bool update_texture(gfx::Texture*, int, int, int, int, const void*, int) override {
        uploads++;
        return !loses;
    }
    void destroy_texture(gfx::Texture* texture) override { delete texture; }

    const char* name() const override { return "forgetful"; }
    gfx::Buffer* make_buffer(size_t) override { return nullptr; }
    bool upload_buffer(gfx::Buffer*, const void*, size_t) override { return false; }
    gfx::Pipeline* make_pipeline(const gfx::PipelineDesc&, std::string*) override {
        return nullptr;
    }
    void destroy_buffer(gfx::Buffer*) override {}
    void destroy_pipeline(gfx::Pipeline*) override {}
    gfx::Texture* window_target(int*, int*) override { return nullptr; }
    void begin_pass(gfx::Texture*, gfx::Texture*, const float*, bool) override {}
    void set_viewport(int, int, int, int) override {}
    void use_pipeline(gfx::Pipeline*) override {}
    void set_uniform(const char*, const void*, size_t) override {}
    void set_texture(const char*, gfx::Texture*) override {}
    void set_vertex_buffer(gfx::Buffer*, int) override {}
    void draw(int, int) override {}
    void end_pass() override {}
    void present() override {}
    bool set_vsync(bool) override { return false; }
    bool set_frames_in_flight(int) override { return false; }
    int frames_in_flight() const override { return 0; }
    void set_acquire_late(bool) override {}
    double acquire_wait_ms() const override { return -1; }
    bool read_pixels(gfx::Texture*, std::vector<uint32_t>&) override { return false; }
    void set_capture(bool, int, int) override {}
    bool take_captures(std::vector<gfx::Capture>&) override { return false; }
    void keep_window_copy(bool) override {}
    bool has_window_copy() const override { return false; }
    void finish() override {}
};

// What the GPU lost must be sent again, though the picture hasn't changed since.
TEST(KeptPicture, SendsEverythingAgainAfterALoss) {
    ForgetfulDevice device;
    render::KeptPicture picture;
    ASSERT_TRUE(picture.make(&device, 4, 4));
    std::vector<uint32_t> pixels(16, 1);
    EXPECT_EQ(picture.update(pixels.data()), 64u);

    device.loses = true;
    pixels[0] = pixels[12] = 2;
    EXPECT_EQ(picture.update(pixels.data()), 0u);
    device.loses = false;
    EXPECT_EQ(picture.update(pixels.data()), 64u);
    EXPECT_EQ(picture.update(pixels.data()), 0u);
    EXPECT_EQ(device.uploads, 3);
}

}  // namespace
