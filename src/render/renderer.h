// renderer.h: turns built frames into pixels on a graphics device.
//
// Start here to read render/. One picture goes like this:
//
//     renderer.set_frame(frame, console_pixels);     // when the game has built a new frame
//     renderer.draw(window_target, view, picture);   // the scene and its transitions
//     renderer.draw_rect(...), renderer.draw_text(...)   // HUD and menus, in window pixels
//     renderer.finish();                             // post shader into the window, texts on top
//
// It knows no game and no window: frames made by hand are enough to drive it. Everything runs on
// the thread that owns the device.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "render/frame.h"
#include "render/placement.h"

namespace gfx {
class Device;
struct Texture;
}  // namespace gfx

namespace render {

// One value of a post shader that the player may change.
struct ShaderParam {
    const char* name;
    const char* label;
    float value;  // starts at the default
    float standard;
    float lowest;
    float highest;
    float step;
};

struct BuiltinShader {
    const char* name;
    std::span<const ShaderParam> params;
};

constexpr int kBuiltinShaderCount = 5;
extern const BuiltinShader kBuiltinShaders[kBuiltinShaderCount];

class Renderer {
  public:
    using Param = ShaderParam;

    // Vertical extent in window pixels.
    struct Extent {
        float top;
        float bottom;
    };

    Renderer() = default;
    Renderer(const Renderer&) = delete;
    Renderer& operator=(const Renderer&) = delete;

    // The device is borrowed and must outlive shutdown(), which is also due after a failed init().
    bool init(gfx::Device* device, std::string* error);
    void shutdown();

    // Takes the game's own letters: 16 glyphs for the codes 32 to 47, 43 for the codes 48 to 90, 8
    // bytes each, the top bit at the left.
    void set_rom_font(const uint8_t* punctuation, const uint8_t* main);

    // Any index outside kBuiltinShaders chooses the first. A change brings the defaults back.
    bool set_shader(int index, std::string* error);
    std::vector<Param>& params();  // of the chosen shader, free to change

    // `console` is the machine's own 256 x 192 picture (0xAARRGGBB) and may be null.
    void set_frame(const Frame& frame, const uint32_t* console);

    // `picture` counts the pictures; post shaders may read it.
    void draw(gfx::Texture* target, const View& view, unsigned picture);

    // Over the picture, in window pixels, colours 0xRRGGBBAA. Between draw() and finish().
    void draw_rect(float x, float y, float width, float height, uint32_t colour);
    void draw_text(const Text& text);

    void finish();

    // Between these two nothing is drawn: draw_rect and draw_text only tell how much room they
    // would take. Without any drawing the extent is {0, 0}.
    void start_measuring();
    Extent stop_measuring();

    // As of the last draw().
    const Placement& placement() const;
};

}  // namespace render
