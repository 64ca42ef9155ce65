// controls_page.h: the Controls page: what each key and button does.
#pragma once

#include <vector>

#include "app/menus/menu.h"

struct App;

std::vector<Menu::Item> controls_page(App& app);
