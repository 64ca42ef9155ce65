// hud.h: what is drawn over the running game: values, marks, buttons and badges.
//
// These functions only draw, and keep nothing from one picture to the next.
#pragma once

#include <string>

#include "render/scene/frame.h"

namespace render {
class Renderer;
}

void draw_hud(render::Renderer& renderer, int width, int height, const render::Frame::Hud& hud,
              bool fast_forward);
// Each seat's mark over its fighter.
void draw_marks(render::Renderer& renderer, int width, int height, const render::Frame::Hud& hud);
// A labelled button centred at (x, y); `rect` receives its place: x, y, width, height.
void draw_button(render::Renderer& renderer, int width, int height, float x, float y, float scale,
                 const std::string& label, bool highlighted, float rect[4]);
// The badge that names the picture mode just chosen.
void draw_badge(render::Renderer& renderer, int width, int height, float scale,
                const std::string& title, const std::string& text, float opacity);
