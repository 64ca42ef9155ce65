#version 450
// The same for frames without water and weather.
#extension GL_GOOGLE_include_directive : require
#define COMPOSITE_FLAT
#define COMPOSITE_CALM
#include "composite.glsl"
