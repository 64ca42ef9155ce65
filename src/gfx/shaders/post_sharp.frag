#version 450
#extension GL_GOOGLE_include_directive : require
const bool LARGER = false;
#include "post_sharp.glsl"
