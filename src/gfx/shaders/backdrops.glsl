// The backdrop of the scene (composite.glsl): layers that follow the camera at speeds of their own.

// Flags of a layer (ArtPack::Layer).
const int CLAMP_ROWS = 1;
const int WRAP_ROWS = 2;
const int CLAMP_BELOW = 4;
const int HIDDEN_ABOVE = 8;
const int SWAY = 16;
const int SHADE = 32;
const int AT_WATER = 256;
const int WATER = 512;
const int SKY_HOLES = 1024;
const int DITHERED_SEA = 2048;

float wave_of_row(float row) { return floor(1.5 * sin(row * 0.35 + uPhase.x) + 0.5); }

int wrap(int x, int size) {
    int rest = x - size * int(floor(float(x) / float(size)));
    // A division that rounds badly may be one off.
    return rest < 0 ? rest + size : rest >= size ? rest - size : rest;
}

vec4 layer_texel(int i, int x, int row) {
    return texelFetch(uBackdrop, ivec2(wrap(x, int(uBdLayer[i].y)), int(uBdLayer[i].x) + row), 0);
}

// The row of the layer's picture that shows at `row`; outside the picture when there is none.
int layer_row(int i, int row) {
    int flags = int(uBdMove[i].z);
    int height = int(uBdLayer[i].z);
    if (has(flags, CLAMP_ROWS)) row = clamp(row, 0, height - 1);
    if (has(flags, WRAP_ROWS)) row = wrap(row, height);
    if (has(flags, CLAMP_BELOW)) row = min(row, height - 1);
    return row;
}

float vertical_parallax(int i) {
    float way = uBdCam.y * uBdMove[i].y;
    return has(int(uBdMove[i].z), WRAP_ROWS) ? way : clamp(way, -24.0, 24.0);
}

// A layer of dithered rows stands for their two colours, drawn on the screen's own grid: dots that
// moved with the layer would flicker.
int grid_column(vec2 p, int row) {
    vec2 cell = floor(p + NUDGE);
    return int(mod(cell.x + cell.y + float(row), 2.0));
}

// Water shows the still layer behind it, of the same side of a pair.
vec3 water_colour(vec2 p, float tag, vec3 fallback) {
    for (int i = 0; i < uBdN; i++) {
        int flags = int(uBdMove[i].z);
        bool same_side = uBdMove[i].w == 0.0 || uBdMove[i].w == tag;
        if (!same_side || !has(flags, CLAMP_ROWS)) continue;
        float way = clamp(uBdCam.y * uBdMove[i].y, -24.0, 24.0);
        int row = clamp(int(floor(p.y - uBdLayer[i].w - way + NUDGE)), 0, int(uBdLayer[i].z) - 1);
        int column = has(flags, DITHERED_SEA) ? grid_column(p, row)
                                              : int(floor(p.x + uBdCam.x * uBdMove[i].x + NUDGE));
        return layer_texel(i, column, row).rgb;
    }
    return fallback;
}

// A zig-zag four pixels wide that repeats every eight rows.
bool on_bolt(int i, int x, int row) {
    int across = wrap(x - int(uBolt.x), int(uBdLayer[i].y));
    int down = row - int(uBolt.y);
    if (across >= 4 || down < 0 || float(down) >= uBolt.z) return false;
    int part = down % 8;
    if (part < 6) return across == 3 - part / 2;
    return part == 6 ? across == 1 || across == 2 : across >= 2;
}

// The share stays: it tells that an edge has run through the pixel.
Mixed covered(Mixed c, vec3 colour) { return Mixed(colour, colour, c.share); }

// The backdrop at p over the colour `under`. `other` and `wet` choose the side of a pair.
Mixed backdrop(vec2 p, vec3 under, bool other, bool wet) {
    Mixed c = plain(under);
    // Clouds leave out what repeats the dither of a still sky, as long as that sky is what is seen.
    bool on_sky = false;
    vec3 sky_even = vec3(0.0);
    vec3 sky_odd = vec3(0.0);
    for (int i = 0; i < uBdN; i++) {
        int flags = int(uBdMove[i].z);
        int tag = int(uBdMove[i].w);
        int height = int(uBdLayer[i].z);
        if (p.y < uBdVertical && has(flags, HIDDEN_ABOVE)) continue;
        if (tag == (wet ? 1 : 2) || tag == (other ? 3 : 4)) continue;

        float y = p.y - uBdLayer[i].w - vertical_parallax(i) - uBdDrift[i].y;
        if (has(flags, AT_WATER) && uWaterY < 4096.0) {
            y -= max(0.0, uWaterY + 56.0 - uBdLayer[i].w);
        }
        int row = layer_row(i, int(floor(y + NUDGE)));
        bool inside = row >= 0 && row < height;
        bool bolt = i == int(uBolt.w);
#ifndef COMPOSITE_OLD
        if (!inside && !bolt) continue;
        float swaying_row = floor(y + NUDGE);
#else
        float swaying_row = float(row);
#endif
        float sway = has(flags, SWAY) ? wave_of_row(swaying_row) : 0.0;
        float x = p.x + uBdCam.x * uBdMove[i].x - uBdDrift[i].x + sway;
        int column = int(floor(x + NUDGE));
        if (bolt && on_bolt(i, column, row)) {
            c = covered(c, vec3(1.0, 1.0, 0.0));
            on_sky = false;
            continue;
        }
        if (!inside) continue;

        // A layer that moves may have an edge in the target pixel: then both texels are taken, by
        // their shares. A still sky needs its next texel, the other colour of its dither.
        bool held = has(flags, DITHERED_SEA) && layer_texel(i, 0, row) != layer_texel(i, 1, row);
        bool still_sky = has(flags, CLAMP_ROWS) && uBdMove[i].xy == vec2(0.0) &&
                         uBdDrift[i].z < 0.5 && !has(flags, SHADE) && !has(flags, WATER);
        ivec2 first = ivec2(held ? grid_column(p, row) : column, row);
        ivec2 second = ivec2(first.x + 1, row);
        float share = 0.0;
        if (uPhase.w > 0.5 && !held && !has(flags, SHADE) && !has(flags, WATER)) {
            // An edge that only touches the pixel isn't in it, however a GPU rounds.
            vec2 to = vec2(x, y) + half_pixel;
            vec2 edge = floor(to - NUDGE);
            bvec2 straddles = lessThan(vec2(x, y) - half_pixel + NUDGE, edge);
            vec2 shares = (to - edge) / max(2.0 * half_pixel, vec2(0.000001));
            if (straddles.x && uBdDrift[i].z > 0.5) {
                second.x = int(edge.x);
                first.x = second.x - 1;
                share = shares.x;
            } else if (straddles.y && uBdDrift[i].w > 0.5 && !has(flags, SWAY)) {
                first.y = layer_row(i, int(edge.y) - 1);
                second = ivec2(first.x, layer_row(i, int(edge.y)));
                share = shares.y;
            }
        }
        vec4 a = layer_texel(i, first.x, clamp(first.y, 0, height - 1));
        vec4 b = layer_texel(i, second.x, clamp(second.y, 0, height - 1));
        bool holes = has(flags, SKY_HOLES) && on_sky && sky_even != sky_odd;
        bool see_a = a.a > 0.5 && first.y >= 0 && first.y < height &&
                     !(holes && (a.rgb == sky_even || a.rgb == sky_odd));
        bool see_b = b.a > 0.5 && second.y >= 0 && second.y < height &&
                     !(holes && (b.rgb == sky_even || b.rgb == sky_odd));

        if (share > 0.0) {
            vec3 behind = flat_colour(c);
            c = Mixed(see_a ? a.rgb : behind, see_b ? b.rgb : behind, share);
            on_sky = on_sky && !see_a && !see_b;
            continue;
        }
        if (!see_a) continue;
        if (has(flags, WATER)) {
            c = covered(c, water_colour(p, uBdMove[i].w, a.rgb));
        } else if (has(flags, SHADE)) {
            float light = 0.4 + 0.3 * dot(a.rgb, vec3(0.5, 0.4, 0.1)) / 0.6;
            c = Mixed(levels(c.a * light), levels(c.b * light), c.share);
        } else {
            c = covered(c, a.rgb);
        }
        on_sky = still_sky && c.share == 0.0;
        sky_even = a.rgb;
        sky_odd = b.rgb;
    }
    return c;
}

// Whether the fill colour shows here instead of the backdrop, near a bright sky on the canvas.
bool frays(vec2 p) {
    if (uSkyOn < 0.5) return false;
    vec2 at = clamp(floor(canvas_place(p)), vec2(0.0), uCanvasSize - 1.0);
    float away = round(255.0 * texelFetch(uSky, ivec2(at), 0).r);
    return away < 99.0 && clamp((away - 4.0) / 18.0, 0.0, 1.0) < coarse_threshold(p);
}
