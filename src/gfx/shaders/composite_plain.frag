#version 450
// The same for frames in the console's own colours, without backdrops and 3-D.
#extension GL_GOOGLE_include_directive : require
#define COMPOSITE_PLAIN
#include "composite.glsl"
