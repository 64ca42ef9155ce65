// blobs.h: small, compact shapes of one colour, which the redraw shades as round bodies.
#pragma once

#include <vector>

#include "packgen/redraw/colour_grid.h"

namespace packgen {

struct Blobs {
    static constexpr int kNone = -1;

    Grid<int> label;  // index of the pixel's blob in `boxes`, or kNone
    std::vector<Box> boxes;

    bool in_blob(Point p) const { return label[p] != kNone; }

    // Where a pixel lies in its blob, from -1 to 1.
    double x_n(Point p) const { return across(p.x, boxes[label[p]].x0, boxes[label[p]].x1 - 1); }
    double y_n(Point p) const { return across(p.y, boxes[label[p]].y0, boxes[label[p]].y1 - 1); }

  private:
    static double across(int at, int first, int last) {
        return (at - (first + last) / 2.0) / std::max((last - first) / 2.0, 1.0);
    }
};

Blobs find_blobs(const ColourGrid& grid, ColourSet excluded);

}  // namespace packgen
