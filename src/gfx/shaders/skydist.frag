#version 450
// How far each canvas cell is from a flat blue sky. First version: everywhere far away.
layout(set = 2, binding = 0) uniform sampler2D uCanvas;
layout(set = 2, binding = 1) uniform sampler2D uCanvasHi;
layout(set = 3, binding = 0, std140) uniform FragUniforms {
    float uHiScale;
    vec2 uCanvasSize;
};
layout(location = 0) in vec2 vUV;
layout(location = 0) out vec4 oColour;

void main() {
    oColour = vec4(99.0 / 255.0, 0.0, 0.0, 1.0);
}
