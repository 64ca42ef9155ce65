// The 16-bit look: eight levels a channel and the 4 x 4 ordered dither.

// Which of the levels 0, 52, 87, 116, 144, 172, 206 and 255 is nearest to each channel; halfway
// between two it is the lower one.
vec3 level_index(vec3 colour) {
    vec3 c = clamp(colour * 255.0, 0.0, 255.0);
    return vec3(greaterThan(c, vec3(26.0))) + vec3(greaterThan(c, vec3(69.5))) +
           vec3(greaterThan(c, vec3(101.5))) + vec3(greaterThan(c, vec3(130.0))) +
           vec3(greaterThan(c, vec3(158.0))) + vec3(greaterThan(c, vec3(189.0))) +
           vec3(greaterThan(c, vec3(230.5)));
}

// The colour with every channel at its nearest level.
vec3 levels(vec3 colour) {
    vec3 c = clamp(colour * 255.0, 0.0, 255.0);
    return (52.0 * vec3(greaterThan(c, vec3(26.0))) + 35.0 * vec3(greaterThan(c, vec3(69.5))) +
            29.0 * vec3(greaterThan(c, vec3(101.5))) + 28.0 * vec3(greaterThan(c, vec3(130.0))) +
            28.0 * vec3(greaterThan(c, vec3(158.0))) + 34.0 * vec3(greaterThan(c, vec3(189.0))) +
            49.0 * vec3(greaterThan(c, vec3(230.5)))) / 255.0;
}

// The threshold of a cell of the 4 x 4 ordered dither, between 0 and 1.
float dither_threshold(vec2 cell) {
    const float order[16] = float[16](0.0, 8.0, 2.0, 10.0, 12.0, 4.0, 14.0, 6.0, 3.0, 11.0, 1.0,
                                      9.0, 15.0, 7.0, 13.0, 5.0);
    ivec2 q = ivec2(mod(floor(cell), 4.0));
    return (order[q.y * 4 + q.x] + 0.5) / 16.0;
}
