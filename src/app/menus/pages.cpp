// What the pages do to the application. For now no page opens.

#include "app/app.h"

void App::build_menu() {}

Menu* App::active_menu() {
    return nullptr;
}

void App::menu_key(int) {}

void App::run_setup_key(int key) {
    if (key == Menu::Back) {
        run_setup.open = false;
        title_index = title_last;
    }
}

void App::lobby_key(int, int key) {
    if (key == Menu::Back) {
        lobby.open = false;
        title_index = title_last;
    }
}

void App::pad_button_down(const SDL_GamepadButtonEvent& event) {
    SDL_Gamepad* gamepad = SDL_GetGamepadFromID(event.which);
    for (const int slot : {kOriginal, kSaveState, kLoadState, kMenu}) {
        if (pad_button_is(gamepad, event.button, slot, last_pad_player - 1)) do_action(slot);
    }
}

void App::start_arena() {}
