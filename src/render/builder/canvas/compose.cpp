#include "render/builder/build_context.h"
#include "render/builder/phases.h"

namespace render {

void compose_canvas(BuildContext& build) {
    for (int y = 0; y < kScreenHeight; y++) {
        const uint32_t* from = &build.machine.vdp.pixels[y * kScreenWidth];
        std::transform(from, from + kScreenWidth, &build.frame.canvas[screen_index(0, y)],
                       [](uint32_t pixel) { return make_cell(kSceneCell, pixel); });
    }
}

}  // namespace render
