#version 450
// Copies a picture over another one, with the transitions between pictures.
#extension GL_GOOGLE_include_directive : require
#include "levels.glsl"

layout(set = 2, binding = 0) uniform sampler2D uTex;
layout(set = 3, binding = 0, std140) uniform FragUniforms {
    float uSpan;      // width of the target divided by the width of the picture
    float uWipe;      // the picture covers the target left of this share
    float uDissolve;  // this share of the picture is gone; 1 and more: no dissolve
    float uPx;        // size of the dissolve's cells in target pixels
    vec4 uIris;       // centre x, y, radius, aspect; black outside; a radius below 0: no iris
    float uShift;     // of the picture to the left, as a share of its width
};
layout(location = 0) in vec2 vUV;
layout(location = 0) out vec4 oColour;

void main() {
    if (uIris.z >= 0.0) {
        if (length(vec2((vUV.x - uIris.x) * uIris.w, vUV.y - uIris.y)) < uIris.z) discard;
        oColour = vec4(0.0, 0.0, 0.0, 1.0);
        return;
    }
    if (vUV.x > uWipe) discard;
    if (uDissolve < 1.0 && dither_threshold(gl_FragCoord.xy / max(uPx, 1.0)) < uDissolve) discard;

    float u = (vUV.x - 0.5) * uSpan + 0.5 + uShift;
    // Sampled before the test, since a sample inside a branch has no defined derivatives.
    vec3 colour = texture(uTex, vec2(u, vUV.y)).rgb;
    if (u < 0.0 || u > 1.0) colour = vec3(0.0);
    if (uWipe < 1.0) {
        float edge = clamp(1.0 - (uWipe - vUV.x) * 160.0, 0.0, 1.0);
        colour = mix(colour, vec3(1.0, 0.97, 0.8), edge * 0.85);
    }
    oColour = vec4(colour, 1.0);
}
