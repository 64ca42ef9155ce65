#version 450
// How far each canvas cell is from a flat, clearly blue sky that is painted on the canvas, in pixels
// (99: far). The scene shader frays out the edge of such a sky against a dark backdrop.
layout(set = 2, binding = 0) uniform sampler2D uCanvas;
layout(set = 2, binding = 1) uniform sampler2D uCanvasHi;
layout(set = 3, binding = 0, std140) uniform FragUniforms {
    float uHiScale;
    vec2 uCanvasSize;
};
layout(location = 0) in vec2 vUV;
layout(location = 0) out vec4 oColour;

vec3 hi_texel(vec2 cell) {
    vec2 last = uCanvasSize * uHiScale - 1.0;
    return texelFetch(uCanvasHi, ivec2(clamp(floor(cell * uHiScale), vec2(0.0), last)), 0).rgb;
}

bool sky(vec2 cell) {
    if (floor(cell) != clamp(floor(cell), vec2(0.0), uCanvasSize - 1.0)) return false;
    int flags = int(texelFetch(uCanvas, ivec2(floor(cell)), 0).a * 255.0 + 0.5);
    if ((flags & 128) == 0 || (flags & 32) != 0) return false;  // SCENE, and not OPEN
    vec3 c = hi_texel(cell);
    if (c.b <= 0.5 || c.b <= c.r + 0.3 || c.b <= c.g + 0.2) return false;
    // Flat: the same colour all around.
    const vec2 around[4] = vec2[4](vec2(3.0, 0.0), vec2(-3.0, 0.0), vec2(0.0, 3.0), vec2(0.0, -3.0));
    for (int i = 0; i < 4; i++) {
        if (any(greaterThan(abs(hi_texel(cell + around[i]) - c), vec3(0.01)))) return false;
    }
    return true;
}

// A wide stretch of sky begins `radius` away in this direction.
bool sky_from(vec2 cell, vec2 direction, float radius) {
    for (float further = 0.0; further <= 48.0; further += 16.0) {
        if (!sky(cell + direction * (radius + further))) return false;
    }
    return true;
}

void main() {
    vec2 cell = floor(vUV * uCanvasSize) + 0.5;
    const float radii[4] = float[4](4.0, 10.0, 16.0, 22.0);
    float away = 99.0;
    for (int i = 0; i < 4 && away == 99.0; i++) {
        for (int eighth = 0; eighth < 8 && away == 99.0; eighth++) {
            float angle = radians(45.0 * float(eighth));
            if (sky_from(cell, vec2(cos(angle), sin(angle)), radii[i])) away = radii[i];
        }
    }
    oColour = vec4(away / 255.0, 0.0, 0.0, 1.0);
}
