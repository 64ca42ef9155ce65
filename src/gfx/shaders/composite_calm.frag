#version 450
// The same for backdrops without weather, and without layers that water moves or colours.
#extension GL_GOOGLE_include_directive : require
#define COMPOSITE_FLAT
#define COMPOSITE_CALM
#include "composite.glsl"
