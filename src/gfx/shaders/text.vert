#version 450
layout(set = 1, binding = 0, std140) uniform VertUniforms {
    vec2 uWin;  // size of the window in pixels
};
layout(location = 0) in vec2 aPos;  // window pixels from the top left
layout(location = 1) in vec2 aUV;   // texels of the font
layout(location = 2) in vec4 aColor;
layout(location = 0) out vec2 vUV;
layout(location = 1) out vec4 vColor;

void main() {
    vUV = aUV;
    vColor = aColor;
    gl_Position = vec4(aPos.x / uWin.x * 2.0 - 1.0, 1.0 - aPos.y / uWin.y * 2.0, 0.0, 1.0);
}
