#version 450
#extension GL_GOOGLE_include_directive : require
const bool DEPTH = false, ART = true, RESTLESS = true, MOTION = true;
#include "composite.glsl"
