#version 450
// The same for frames in the console's own colours, which have no backdrops either.
#extension GL_GOOGLE_include_directive : require
#define COMPOSITE_FLAT
#define COMPOSITE_PLAIN
#include "composite.glsl"
