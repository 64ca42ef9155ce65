#version 450
layout(set = 1, binding = 0, std140) uniform VertUniforms {
    vec4 uView;  // the console pixels that the target shows: left, top, width, height
};
layout(location = 0) in vec2 aPos;
layout(location = 1) in vec2 aUV;
layout(location = 2) in float aAlpha;
layout(location = 3) in vec2 aBase;
layout(location = 0) out vec2 vUV;
layout(location = 1) out vec2 vPos;
layout(location = 2) out float vAlpha;
layout(location = 3) out vec2 vBase;

void main() {
    vUV = aUV;
    vPos = aPos;
    vAlpha = aAlpha;
    vBase = aBase;
    vec2 at = (aPos - uView.xy) / uView.zw;
    gl_Position = vec4(at.x * 2.0 - 1.0, 1.0 - at.y * 2.0, 0.0, 1.0);
}
