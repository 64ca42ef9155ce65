#include "app/menus/hud.h"

void draw_hud(render::Renderer&, int, int, const render::Frame::Hud&, bool) {}
void draw_marks(render::Renderer&, int, int, const render::Frame::Hud&) {}
void draw_button(render::Renderer&, int, int, float, float, float, const std::string&, bool,
                 float*) {}
void draw_badge(render::Renderer&, int, int, float, const std::string&, const std::string&, float) {
}
