// Gives the console's flat sprites the shades of 16-bit art (sprite.frag): dithered spots become
// plain, outlines soften where they meet a colour, and larger areas get a light top and a dark
// bottom. It looks at the sprites as the console shows them, one texel for each pixel, so that a
// figure made of several sprites is seen as a whole.
//
// "Levels" are the eight steps of each channel. An absent texel has alpha 0.

ivec2 place;  // of the pixel in uRaw

bool inside(ivec2 at) { return at == clamp(at, ivec2(0), textureSize(uRaw, 0) - 1); }

// The neighbour as it is drawn.
vec4 drawn(int x, int y) {
    ivec2 at = place + ivec2(x, y);
    return inside(at) ? texelFetch(uRaw, at, 0) : vec4(0.0);
}

// Flashing texels change their colour all the time; they are judged as one steady colour.
vec4 judged(vec4 c) {
    bool flashing = uSteady.w > 0.5 && c.a > 0.5 && c.a < 0.999;
    return flashing ? vec4(uSteady.rgb, 1.0) : c;
}

vec4 near(int x, int y) { return judged(drawn(x, y)); }

ivec3 levels_of(vec4 c) { return ivec3(level_index(c.rgb)); }
ivec3 levels_near(int x, int y) { return levels_of(drawn(x, y)); }
vec4 from_levels(ivec3 index) { return vec4(level_colour(vec3(index)), 1.0); }

int highest(ivec3 index) { return max(index.r, max(index.g, index.b)); }
float luma(ivec3 index) {
    return 255.0 * dot(level_colour(vec3(index)), vec3(0.299, 0.587, 0.114));
}

bool present(vec4 c) { return c.a > 0.5; }
bool outline(vec4 c) { return present(c) && highest(levels_of(c)) <= 1; }
bool coloured(vec4 c) { return present(c) && !outline(c); }
bool same(vec4 a, vec4 b) {
    return present(a) && present(b) && all(lessThan(abs(a.rgb - b.rgb), vec3(0.01)));
}

ivec3 warmer(ivec3 m) {
    if (highest(m) < 7) {
        bool neutral = m.g == 0 && m.b == 0;
        bool no_red = m.r == 0 && m.b == 0;
        return ivec3(m.r > 0 || neutral ? min(m.r + 1, 7) : 0,
                     m.g > 0 || no_red ? min(m.g + 1, 7) : 0, m.b);
    }
    if (m.r == 7 && m.g == 7) return ivec3(7, 7, min(m.b + 1, 7));
    return ivec3(min(m.rg + 1, 7), m.b);
}

ivec3 cooler(ivec3 m) {
    if (highest(m) <= 1) return m;
    int blue = m.b > max(m.r, m.g) ? m.b - 1 : m.b;
    return ivec3(max(m.rg - 1, 0), blue);
}

const ivec2 EDGES[4] = ivec2[4](ivec2(0, -1), ivec2(0, 1), ivec2(-1, 0), ivec2(1, 0));
const ivec2 CORNERS[4] = ivec2[4](ivec2(-1, -1), ivec2(1, -1), ivec2(-1, 1), ivec2(1, 1));

// A checkerboard of outline and nothing stands for a half dark area: close it with half the colour
// that is nearest. *closed tells whether c was part of one.
vec4 close_checkerboard(vec4 c, out bool closed) {
    closed = false;
    if (coloured(c)) return c;
    bool hole = !present(c);
    int others = 0;
    int own = 0;
    for (int i = 0; i < 4; i++) {
        vec4 edge = near(EDGES[i].x, EDGES[i].y);
        vec4 corner = near(CORNERS[i].x, CORNERS[i].y);
        if (hole ? outline(edge) : !present(edge)) others++;
        if (hole ? !present(corner) : outline(corner)) own++;
    }
    if (others < 4 || own < 3) return c;
    for (int ring = 1; ring <= 2; ring++) {
        for (int y = -ring; y <= ring; y++) {
            for (int x = -ring; x <= ring; x++) {
                if (max(abs(x), abs(y)) != ring || !coloured(near(x, y))) continue;
                closed = true;
                return from_levels(levels_near(x, y) / 2);
            }
        }
    }
    return c;
}

// A thin outline between two colours, or at the end of one, takes some of the colour.
vec4 soften_outline(vec4 c, ivec3 own) {
    for (int i = 0; i < 4; i++) {
        if (!present(near(EDGES[i].x, EDGES[i].y))) return c;
        if (!present(near(CORNERS[i].x, CORNERS[i].y))) return c;
    }
    const ivec2 ways[4] = ivec2[4](ivec2(0, 1), ivec2(1, 0), ivec2(0, -1), ivec2(-1, 0));
    for (int i = 0; i < 4; i++) {
        ivec2 v = ways[i];
        vec4 second = near(-2 * v.x, -2 * v.y);
        bool end = coloured(near(v.x, v.y)) && outline(near(-v.x, -v.y)) &&
                   outline(near(v.y, v.x)) && outline(near(-v.y, -v.x)) && !coloured(second);
        if (!end) continue;
        ivec3 colour = levels_near(v.x, v.y);
        return from_levels(i < 2 ? (own + colour + 1) / 2 : (2 * own + colour + 1) / 3);
    }
    for (int i = 0; i < 2; i++) {
        ivec2 v = i == 0 ? ivec2(1, 0) : ivec2(0, 1);
        vec4 first = near(-v.x, -v.y);
        bool between = same(first, near(v.x, v.y)) && !outline(first) &&
                       outline(near(v.y, v.x)) && outline(near(-v.y, -v.x));
        ivec3 colour = levels_of(first);
        if (!between || luma(colour) >= 200.0 || highest(colour / 2) <= 1) continue;
        return from_levels(levels_near(-v.x, -v.y) / 2);
    }
    return c;
}

// Whether another colour bounds the area of c on all four sides, with nothing absent before it.
bool enclosed(vec4 c) {
    for (int i = 0; i < 4; i++) {
        bool met = false;
        for (int away = 1; away <= 16 && !met; away++) {
            vec4 there = near(EDGES[i].x * away, EDGES[i].y * away);
            if (!present(there)) return false;
            met = !same(there, c);
        }
        if (!met) return false;
    }
    return true;
}

// The orange of skin, on a tile that holds too little of it to be shaded: a face.
bool small_face(vec4 c, ivec2 tile) {
    if (levels_of(c) != ivec3(7, 5, 0)) return false;
    int skin = 0;
    int white = 0;
    for (int i = 0; i < 64; i++) {
        ivec2 at = tile + ivec2(i % 8, i / 8);
        vec4 t = judged(texelFetch(uAtlas, ivec2(vec2(at) * uAtlasScale), 0));
        if (same(t, c)) skin++;
        if (present(t) && levels_of(t) == ivec3(7)) white++;
    }
    return skin < 28 && white < 16;
}

// A light top and a dark bottom for areas of one colour.
vec4 shade_area(vec4 c, vec4 drawn_c, ivec3 own, ivec2 tile) {
    vec4 up = near(0, -1);
    vec4 down = near(0, 1);
    vec4 left = near(-1, 0);
    vec4 right = near(1, 0);
    bool same_up = same(c, up);
    bool same_down = same(c, down);
    bool same_left = same(c, left);
    bool same_right = same(c, right);
    bool area = (same_right && same_down && same(c, near(1, 1))) ||
                (same_left && same_down && same(c, near(-1, 1))) ||
                (same_right && same_up && same(c, near(1, -1))) ||
                (same_left && same_up && same(c, near(-1, -1)));
    if (!area) return drawn_c;
    bool deep = same_up && same(c, near(0, -2));

    if (luma(levels_of(c)) >= 200.0) {  // white can't get lighter: only its lower right edge changes
        bool thick = same_left && same(c, near(-2, 0));
        bool edge = (!same_down && present(down) && deep) ||
                    (!same_right && present(right) && thick);
        return edge && enclosed(c) ? from_levels(max(own - 1, 0)) : drawn_c;
    }
    if (small_face(c, tile)) return drawn_c;

    if (!same_up) {
        bool rim = !coloured(up);
        bool runs_left = !inside(place + ivec2(-1, 0)) || (same_left && !same(c, near(-1, -1)));
        bool runs_right = !inside(place + ivec2(1, 0)) || (same_right && !same(c, near(1, -1)));
        bool bright = rim && runs_left && runs_right && same_down && same(c, near(0, 2));
        return from_levels(bright ? warmer(warmer(own)) : warmer(own));
    }
    if (!same_down) {
        bool corner = outline(down) && (outline(left) || outline(right));
        bool dark = (deep && same(c, near(0, -3))) || corner;
        return from_levels(dark ? cooler(cooler(own)) : cooler(own));
    }
    bool above_edge = deep && inside(place + ivec2(0, 2)) && !same(c, near(0, 2)) &&
                      (same(down, near(-1, 1)) || same(down, near(1, 1)));
    return above_edge ? from_levels(cooler(own)) : drawn_c;
}

// A single pixel of another colour among equal ones, as in a dither: halfway to its neighbours.
bool blend_dither(vec4 c, ivec3 own, out vec4 result) {
    vec4 edges[4];
    int absent = 0;
    bool corners_same = true;
    bool a_corner_same = false;
    for (int i = 0; i < 4; i++) {
        edges[i] = near(EDGES[i].x, EDGES[i].y);
        if (!coloured(edges[i])) absent++;
        bool corner = same(near(CORNERS[i].x, CORNERS[i].y), c);
        corners_same = corners_same && corner;
        a_corner_same = a_corner_same || corner;
    }
    for (int i = 0; i < 4; i++) {
        int equal = 0;
        for (int j = 0; j < 4; j++) equal += same(edges[j], edges[i]) ? 1 : 0;
        if (equal == 0 || same(edges[i], c)) continue;
        result = from_levels((own + levels_near(EDGES[i].x, EDGES[i].y) + 1) / 2);
        bool surrounded = equal == 4 && corners_same && (outline(c) || outline(edges[i]));
        if (surrounded) return true;
        bool dithered = coloured(c) && coloured(edges[i]) && equal >= 2 && equal + absent >= 3 &&
                        abs(luma(levels_of(edges[i])) - luma(levels_of(c))) <= 90.0;
        if (dithered && a_corner_same) return true;
    }
    return false;
}

// The pixel's new colour. `tile` is its tile's first texel in the atlas (in sprite pixels), `pixel`
// its place in the tile, `base` the tile's place on the canvas.
vec4 filtered(vec4 drawn_c, ivec2 tile, ivec2 pixel, ivec2 base) {
    place = base + pixel;
    bool closed;
    vec4 filled = close_checkerboard(drawn_c, closed);
    if (closed || !present(filled)) return filled;
    vec4 c = judged(drawn_c);
    ivec3 own = levels_of(drawn_c);
    vec4 blended;
    if (blend_dither(c, own, blended)) return blended;
    return outline(c) ? soften_outline(drawn_c, own) : shade_area(c, drawn_c, own, tile);
}
