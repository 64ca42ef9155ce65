// The 16-bit look: eight levels a channel and the 4 x 4 ordered dither.

// From 0 to 255, and a hair less, so that a channel halfway between two levels takes the lower one on
// every GPU.
vec3 in_bytes(vec3 colour) { return clamp(colour * 255.0, 0.0, 255.0) - 0.01; }

// Which of the levels 0, 52, 87, 116, 144, 172, 206 and 255 is nearest to each channel.
vec3 level_index(vec3 colour) {
    vec3 c = in_bytes(colour);
    return vec3(greaterThan(c, vec3(26.0))) + vec3(greaterThan(c, vec3(69.5))) +
           vec3(greaterThan(c, vec3(101.5))) + vec3(greaterThan(c, vec3(130.0))) +
           vec3(greaterThan(c, vec3(158.0))) + vec3(greaterThan(c, vec3(189.0))) +
           vec3(greaterThan(c, vec3(230.5)));
}

// The colour with every channel at its nearest level.
vec3 levels(vec3 colour) {
    vec3 c = in_bytes(colour);
    return (52.0 * vec3(greaterThan(c, vec3(26.0))) + 35.0 * vec3(greaterThan(c, vec3(69.5))) +
            29.0 * vec3(greaterThan(c, vec3(101.5))) + 28.0 * vec3(greaterThan(c, vec3(130.0))) +
            28.0 * vec3(greaterThan(c, vec3(158.0))) + 34.0 * vec3(greaterThan(c, vec3(189.0))) +
            49.0 * vec3(greaterThan(c, vec3(230.5)))) / 255.0;
}

// The colour of three levels, 0 to 7 each.
vec3 level_colour(vec3 index) {
    const float level[8] = float[8](0.0, 52.0, 87.0, 116.0, 144.0, 172.0, 206.0, 255.0);
    return vec3(level[int(index.r)], level[int(index.g)], level[int(index.b)]) / 255.0;
}

// The threshold of a cell of the 4 x 4 ordered dither, between 0 and 1.
float dither_threshold(vec2 cell) {
    const float order[16] = float[16](0.0, 8.0, 2.0, 10.0, 12.0, 4.0, 14.0, 6.0, 3.0, 11.0, 1.0,
                                      9.0, 15.0, 7.0, 13.0, 5.0);
    ivec2 q = ivec2(mod(floor(cell), 4.0));
    return (order[q.y * 4 + q.x] + 0.5) / 16.0;
}
