#version 450
layout(set = 1, binding = 0, std140) uniform VertUniforms { mat4 MVPMatrix; };
layout(location = 0) in vec4 VertexCoord;
layout(location = 1) in vec4 TexCoord;
layout(location = 0) out vec2 vTex;

void main() {
    vTex = TexCoord.xy;
    gl_Position = MVPMatrix * VertexCoord;
}
