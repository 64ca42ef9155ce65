#version 450
// Sprites from the atlas. First version: without the 16-bit filter.
layout(set = 2, binding = 0) uniform sampler2D uAtlas;
layout(set = 2, binding = 1) uniform sampler2D uRaw;
layout(set = 3, binding = 0, std140) uniform FragUniforms {
    float uAtlasScale;
    float uClipX;
    float uSpriteFx;
    vec4 uSteady;
};
layout(location = 0) in vec2 vUV;
layout(location = 1) in vec2 vPos;
layout(location = 2) in float vAlpha;
layout(location = 3) in vec2 vBase;
layout(location = 0) out vec4 oColour;

void main() {
    if (vPos.x < uClipX) discard;
    vec4 colour = texelFetch(uAtlas, ivec2(floor(vUV * uAtlasScale)), 0);
    if (colour.a < 0.5) discard;
    oColour = colour;
}
