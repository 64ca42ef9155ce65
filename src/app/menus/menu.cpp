#include "app/menus/menu.h"

int Menu::item_at(float, float) const { return -1; }
void Menu::draw(render::Renderer&, int, int) {}

int Lobby::place_of(int controller) const {
    for (int seat = 0; seat < 4; seat++) {
        if (seats[seat] == controller) return seat;
    }
    return -1;
}

void Lobby::leave(int controller) {
    const int seat = place_of(controller);
    if (seat >= 0) seats[seat] = -1;
}

void Lobby::draw(render::Renderer&, int, int) {}

void RunSetup::type(int) {}
void RunSetup::step_length(int) {}
void RunSetup::step_digit(int) {}
void RunSetup::draw(render::Renderer&, int, int) {}
