// phases.h: the phases of a build. builder.cpp runs them in this order.
#pragma once

namespace render {

struct BuildContext;

void follow_level(BuildContext& build);     // follow.cpp
void decode(BuildContext& build);           // decode.cpp
void set_up(BuildContext& build);           // setup/setup.cpp
void compose_canvas(BuildContext& build);   // canvas/compose.cpp
void dress_canvas(BuildContext& build);     // dressing/dressing.cpp
void restore_details(BuildContext& build);  // dressing/details.cpp
void touch_up(BuildContext& build);         // finish/touch_ups.cpp
void list_sprites(BuildContext& build);     // sprites/table.cpp
void fill_atlas(BuildContext& build);       // sprites/atlas.cpp
void hold_and_tint(BuildContext& build);    // finish/holds.cpp
void settle_sprites(BuildContext& build);   // sprites/list.cpp

}  // namespace render
