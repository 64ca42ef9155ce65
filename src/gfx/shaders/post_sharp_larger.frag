#version 450
#extension GL_GOOGLE_include_directive : require
const bool LARGER = true;
#include "post_sharp.glsl"
