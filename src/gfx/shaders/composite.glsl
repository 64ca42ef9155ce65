// The widened scene picture. First version: the canvas alone, where it holds content.

layout(set = 2, binding = 0) uniform sampler2D uCanvas;
layout(set = 2, binding = 1) uniform sampler2D uSprites;
layout(set = 2, binding = 2) uniform sampler2D uCanvasHi;
layout(set = 2, binding = 3) uniform sampler2D uBackdrop;
layout(set = 2, binding = 4) uniform sampler2D uSky;
layout(set = 3, binding = 0, std140) uniform FragUniforms {
    float uHiScale;
    int uBdN;
    vec4 uBdLayer[20];
    vec4 uBdDrift[20];
    float uTime;
    vec4 uPhase;
    vec4 uWaterTint;
    vec4 uTint;
    vec4 uTintB;
    float uTintMix;
    vec4 uGradeMul;
    vec4 uGradeAdd;
    float uMegaDrive;
    float uField;
    vec4 uBolt;
    float uWaterY;
    int uWx;
    float uWxDensity;
    vec3 uWxA;
    vec3 uWxB;
    vec4 uBdMove[20];
    vec2 uBdCam;
    float uBdVertical;
    vec4 uView;
    vec2 uOrigin;
    vec2 uCanvasSize;
    float uLag;
    vec4 uLineDx[56];
    float uDy;
    vec3 uFill;
    int uFx;
    float uStrength;
    float uShadowOld;
    vec4 uSprCells[9];
    float uEye;
    vec2 uPx;
    float uSkyOn;
    vec4 uLight[2];
    vec4 uLightStep[2];
    vec4 uLightTile[2];
    float uVignette;
};
layout(location = 0) in vec2 vUV;
layout(location = 0) out vec4 oColour;

void main() {
    vec2 p = uView.xy + vUV * uView.zw;
    vec4 cell = texelFetch(uCanvas, ivec2(clamp(floor(p + uOrigin), vec2(0.0), uCanvasSize - 1.0)), 0);
    vec4 sprite = texture(uSprites, vUV);
    vec3 colour = int(round(cell.a * 255.0)) >= 128 ? cell.rgb : uFill;
    oColour = vec4(sprite.a > 0.5 ? sprite.rgb : colour, 1.0);
}
