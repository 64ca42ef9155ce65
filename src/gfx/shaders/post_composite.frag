#version 450
// An old television cable: colours run further sideways than brightness does.
layout(set = 2, binding = 0) uniform sampler2D Texture;
layout(set = 3, binding = 0, std140) uniform FragUniforms {
    vec2 TextureSize;
    vec2 InputSize;
    float BLUR;
    float BLEED;
    float LINES;
};
layout(location = 0) in vec2 vTex;
layout(location = 0) out vec4 oColour;

vec3 to_yiq(vec3 c) {
    return vec3(dot(c, vec3(0.299, 0.587, 0.114)), dot(c, vec3(0.596, -0.274, -0.322)),
                dot(c, vec3(0.211, -0.523, 0.312)));
}

vec3 to_rgb(vec3 c) {
    return vec3(dot(c, vec3(1.0, 0.956, 0.621)), dot(c, vec3(1.0, -0.272, -0.647)),
                dot(c, vec3(1.0, -1.106, 1.703)));
}

void main() {
    vec2 uv = vTex * InputSize / TextureSize;
    float step_u = BLUR / TextureSize.x;
    vec3 sum = vec3(0.0);
    vec3 weights = vec3(0.0);
    for (int i = -3; i <= 3; i++) {
        float square = float(i * i);
        vec3 weight = vec3(exp(-square / 2.0), vec2(exp(-square / (2.0 + 6.0 * BLEED))));
        sum += weight * to_yiq(textureLod(Texture, uv + vec2(float(i) * step_u, 0.0), 0.0).rgb);
        weights += weight;
    }
    vec3 c = to_rgb(sum / weights);
    float from_centre = fract(uv.y * TextureSize.y) - 0.5;
    c *= 1.0 - LINES * 4.0 * from_centre * from_centre;
    oColour = vec4(clamp(c, 0.0, 1.0), 1.0);
}
