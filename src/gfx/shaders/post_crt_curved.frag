#version 450
// A bulging picture tube with rounded edges and darker corners.
#extension GL_GOOGLE_include_directive : require
#include "crt.glsl"

layout(set = 2, binding = 0) uniform sampler2D Texture;
layout(set = 3, binding = 0, std140) uniform FragUniforms {
    vec2 TextureSize;
    vec2 InputSize;
    vec2 OutputSize;
    float CURVE;
    float SCANLINE;
    float MASK;
    float VIGNETTE;
};
layout(location = 0) in vec2 vTex;
layout(location = 0) out vec4 oColour;

void main() {
    float aspect = InputSize.x / InputSize.y;
    vec2 q = vTex * 2.0 - 1.0;
    q *= 1.0 + CURVE * vec2(q.y * q.y / aspect, q.x * q.x * aspect) * 0.5;
    vec2 p = q * 0.5 + 0.5;
    if (any(lessThan(p, vec2(0.0))) || any(greaterThan(p, vec2(1.0)))) {
        oColour = vec4(0.0, 0.0, 0.0, 1.0);
        return;
    }
    vec2 border = 0.004 * vec2(1.0, aspect);
    vec2 edge = smoothstep(vec2(0.0), border, p) * smoothstep(vec2(0.0), border, 1.0 - p);

    vec2 uv = p * InputSize / TextureSize;
    vec3 c = textureLod(Texture, uv, 0.0).rgb;
    c *= c;
    c *= scanline(uv.y * TextureSize.y, c, 0.3, 1.2, SCANLINE);
    // Every second pair of rows has its stripes shifted by half, like the slots of a real mask.
    vec2 px = floor(vTex * OutputSize);
    float stripe = mod(px.x + mod(floor(px.y / 2.0), 2.0) * 1.5, 3.0);
    c *= mask_stripe(stripe, MASK) * (1.0 + 0.7 * MASK);
    c *= (1.0 - VIGNETTE * dot(0.7 * q, 0.7 * q)) * edge.x * edge.y;
    oColour = vec4(sqrt(clamp(c, 0.0, 1.0)), 1.0);
}
