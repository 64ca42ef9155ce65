#version 450
// A flat picture tube: scanlines, colour stripes and a glow around bright spots.
#extension GL_GOOGLE_include_directive : require
#include "crt.glsl"

layout(set = 2, binding = 0) uniform sampler2D Texture;
layout(set = 3, binding = 0, std140) uniform FragUniforms {
    vec2 TextureSize;
    vec2 InputSize;
    vec2 OutputSize;
    float SCANLINE;
    float MASK;
    float GLOW;
};
layout(location = 0) in vec2 vTex;
layout(location = 0) out vec4 oColour;

// Squared, since light adds up and the stored values are roughly its square root.
vec3 light_at(vec2 uv) {
    vec3 c = textureLod(Texture, uv, 0.0).rgb;
    return c * c;
}

void main() {
    vec2 uv = vTex * InputSize / TextureSize;
    vec2 texel = 1.0 / TextureSize;
    vec3 c = light_at(uv);
    vec3 glow = light_at(uv - vec2(texel.x, 0.0)) + light_at(uv + vec2(texel.x, 0.0)) +
                light_at(uv - vec2(0.0, texel.y)) + light_at(uv + vec2(0.0, texel.y));
    c *= scanline(uv.y * TextureSize.y, c, 0.28, 1.25, SCANLINE);
    c *= mask_stripe(mod(floor(vTex.x * OutputSize.x), 3.0), MASK) * (1.0 + 0.6 * MASK);
    c += 0.25 * GLOW * glow;
    oColour = vec4(sqrt(clamp(c, 0.0, 1.0)), 1.0);
}
