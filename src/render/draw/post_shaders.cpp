#include "render/draw/post_shaders.h"

namespace render {

namespace {

constexpr ShaderParam kScanlines[] = {
    // name      label                standard  lowest  highest  step
    {"SCANLINE", "Scanline strength", 0.55f, 0.0f, 1.0f, 0.05f},
    {"MASK", "Mask strength", 0.25f, 0.0f, 1.0f, 0.05f},
    {"GLOW", "Glow", 0.15f, 0.0f, 0.6f, 0.05f},
};
constexpr ShaderParam kCurved[] = {
    {"CURVE", "Curvature", 0.08f, 0.0f, 0.25f, 0.01f},
    {"SCANLINE", "Scanline strength", 0.5f, 0.0f, 1.0f, 0.05f},
    {"MASK", "Mask strength", 0.3f, 0.0f, 1.0f, 0.05f},
    {"VIGNETTE", "Vignette", 0.35f, 0.0f, 1.0f, 0.05f},
};
constexpr ShaderParam kLcd[] = {
    {"GAP", "Gap darkness", 0.45f, 0.0f, 1.0f, 0.05f},
    {"GAPW", "Gap width", 0.12f, 0.02f, 0.4f, 0.02f},
};
constexpr ShaderParam kComposite[] = {
    {"BLUR", "Softness", 0.6f, 0.0f, 1.5f, 0.05f},
    {"BLEED", "Colour bleed", 0.5f, 0.0f, 1.0f, 0.05f},
    {"LINES", "Scanlines", 0.2f, 0.0f, 1.0f, 0.05f},
};

}  // namespace

const BuiltinShader kBuiltinShaders[kBuiltinShaderCount] = {
    {"sharp", {}}, {"crt-scanlines", kScanlines}, {"crt-curved", kCurved},
    {"lcd", kLcd}, {"composite", kComposite},
};

}  // namespace render
