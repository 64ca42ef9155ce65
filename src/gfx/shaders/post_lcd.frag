#version 450
// The dark grid between the pixels of a handheld's screen.
layout(set = 2, binding = 0) uniform sampler2D Texture;
layout(set = 3, binding = 0, std140) uniform FragUniforms {
    vec2 TextureSize;
    vec2 InputSize;
    vec2 OutputSize;
    float GAP;
    float GAPW;
};
layout(location = 0) in vec2 vTex;
layout(location = 0) out vec4 oColour;

void main() {
    vec2 uv = vTex * InputSize / TextureSize;
    vec3 c = textureLod(Texture, uv, 0.0).rgb;
    vec2 cell = fract(uv * TextureSize);
    vec2 softness = 1.5 * TextureSize / OutputSize;  // so that a small picture shows no moire
    vec2 lit = smoothstep(vec2(0.0), GAPW + softness, cell) *
               smoothstep(vec2(0.0), GAPW + softness, 1.0 - cell);
    oColour = vec4(c * mix(1.0 - GAP, 1.0, lit.x * lit.y), 1.0);
}
