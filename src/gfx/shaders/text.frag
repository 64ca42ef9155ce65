#version 450
layout(set = 2, binding = 0) uniform sampler2D uFont;
layout(location = 0) in vec2 vUV;
layout(location = 1) in vec4 vColor;
layout(location = 0) out vec4 oColour;

void main() {
    if (texelFetch(uFont, ivec2(floor(vUV)), 0).r < 0.5) discard;
    oColour = vColor;
}
