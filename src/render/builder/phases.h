// phases.h: the phases of a build. builder.cpp runs them in this order.
#pragma once

namespace render {

struct BuildContext;

void follow_level(BuildContext& build);         // follow.cpp
void decode(BuildContext& build);               // decode.cpp
void set_up(BuildContext& build);               // setup/setup.cpp
void compose_canvas(BuildContext& build);       // canvas/compose.cpp
void add_water_and_words(BuildContext& build);  // dressing/dressing.cpp

}  // namespace render
