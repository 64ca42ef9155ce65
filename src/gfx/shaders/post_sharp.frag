#version 450
// Scales the picture with hard pixel edges: each output pixel takes the average of the texels that
// it covers, so no row or column of the picture looks thicker than its neighbour.
#extension GL_GOOGLE_include_directive : require
#include "levels.glsl"

layout(set = 2, binding = 0) uniform sampler2D Texture;
layout(set = 3, binding = 0, std140) uniform FragUniforms {
    float MegaDrive;  // 1: the picture has 16-bit colours, which scaling must not soften
    vec2 OutputSize;
    float AreaOld;  // 1: plain linear sampling
};
layout(location = 0) in vec2 vTex;
layout(location = 0) out vec4 oColour;

vec3 covered_texels(vec2 size) {
    vec2 r = size / max(OutputSize, vec2(1.0));  // texels under one output pixel
    vec2 centre = vTex * size;
    vec2 from = centre - r * 0.5;
    vec2 to = centre + r * 0.5;
    if (r.x <= 1.0 && r.y <= 1.0) {
        // At most two texels each way: let the linear filter mix them by their shares.
        vec2 edge = floor(to);
        return textureLod(Texture, (edge - 0.5 + clamp((to - edge) / r, 0.0, 1.0)) / size, 0.0).rgb;
    }
    if (r.x > 2.0 || r.y > 2.0) return textureLod(Texture, vTex, 0.0).rgb;

    // Up to three texels each way, in two linear taps whose place sets the shares.
    vec2 n = floor(from);
    vec2 w0 = max(vec2(0.0), min(to, n + 1.0) - from);
    vec2 w1 = max(vec2(0.0), min(to, n + 2.0) - max(from, n + 1.0));
    vec2 w2 = max(vec2(0.0), to - max(from, n + 2.0));
    vec2 wa = w0 + w1 * 0.5;
    vec2 wb = w1 * 0.5 + w2;
    vec2 tap_a = (n + 0.5 + w1 * 0.5 / max(wa, vec2(0.000001))) / size;
    vec2 tap_b = (n + 1.5 + w2 / max(wb, vec2(0.000001))) / size;
    vec3 sum = textureLod(Texture, tap_a, 0.0).rgb * wa.x * wa.y +
               textureLod(Texture, vec2(tap_b.x, tap_a.y), 0.0).rgb * wb.x * wa.y +
               textureLod(Texture, vec2(tap_a.x, tap_b.y), 0.0).rgb * wa.x * wb.y +
               textureLod(Texture, tap_b, 0.0).rgb * wb.x * wb.y;
    return sum / (r.x * r.y);
}

void main() {
    vec3 colour = AreaOld > 0.5 ? textureLod(Texture, vTex, 0.0).rgb
                                : covered_texels(vec2(textureSize(Texture, 0)));
    if (MegaDrive > 0.5) {
        // Rounding in the filter moves flat colours off their level by a hair: put them back.
        vec3 level = levels(colour);
        colour = mix(colour, level, lessThanEqual(abs(colour - level), vec3(3.5 / 255.0)));
    }
    oColour = vec4(colour, 1.0);
}
