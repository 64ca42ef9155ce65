#version 450
#extension GL_GOOGLE_include_directive : require
const bool DEPTH = false, ART = true, RESTLESS = false, MOTION = false;
#include "composite.glsl"
