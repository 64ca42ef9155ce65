// What is drawn over the finished background, and the values of the HUD.

#include "render/builder/build_context.h"
#include "render/builder/phases.h"

namespace render {

namespace {

// The chosen entry of the title's menu, where the scene builder will draw it into the picture.
Text title_word(const std::string& word, const Options& options) {
    constexpr int kMiddle = 176;     // screen column: the picture's left third is the hero's
    constexpr int kKeptBeyond = 48;  // columns that are built but not seen
    const int width = options.view_right - options.view_left - kKeptBeyond;
    Text text;
    text.x = 0.5f + float(kMiddle - kScreenWidth / 2) / float(width);
    text.y = 157;
    text.text = "< " + word + " >";
    text.pinned = true;
    text.panel = true;
    text.panel_colour = 0x000000FF;
    return text;
}

}  // namespace

void add_water_and_words(BuildContext& build) {
    const Options& options = build.options;
    build.frame.texts.clear();
    if (options.title_choice >= 0 && options.title_choice < 5)
        build.frame.texts.push_back(title_word(options.words[options.title_choice], options));
    build.learned.status.fill(build.machine, options, build.step, build.frame);
}

}  // namespace render
