#include "app/menus/controls_page.h"

#include <iterator>

#include "app/app.h"
#include "app/pad_names.h"
#include "game/icons.h"
#include "render/font.h"
#include "text/texts.h"

namespace {

constexpr int kDevices = 5;  // the keyboard and four gamepads

constexpr tr::text kActions[] = {
    tr::BIND_UP,    tr::BIND_DOWN,    tr::BIND_LEFT,    tr::BIND_RIGHT, tr::BIND_PUNCH,
    tr::BIND_JUMP,  tr::BIND_PAUSE,   tr::BIND_THIRD,   tr::M_REWIND,   tr::BIND_FAST,
    tr::V_ORIGINAL, tr::M_SAVE_STATE, tr::M_LOAD_STATE, tr::BIND_MENU,
};
static_assert(std::size(kActions) == kBindingSlots);

// As printed on the player's keyboard, where the font can show it. In capitals already, since
// Turkish would make another letter of an "i".
std::string key_name(int scancode) {
    if (scancode < 0) return "-";
    const auto code = SDL_Scancode(scancode);
    const std::string name = SDL_GetKeyName(SDL_GetKeyFromScancode(code, SDL_KMOD_NONE, false));
    const bool shown = !name.empty() && render::glyph::covered(name, nullptr);
    return in_capitals(shown ? name : SDL_GetScancodeName(code));
}

}  // namespace

std::vector<Menu::Item> controls_page(App& app) {
    const int device = app.controls_device;
    const int player = std::max(device - 1, 0);  // the keyboard shares the first player's choices
    Settings& settings = app.settings;
    std::vector<Menu::Item> items;

    Menu::Item which;
    which.label = tr::M_CONTROLLER;
    which.icon = icons::for_label("PLAYERS");
    which.value = device == 0 ? std::string(tr::V_KEYBOARD)
                              : tr::fill(tr::V_PAD, {{"n", std::to_string(device)}});
    which.steps = true;
    which.step = [&app](int by) {
        app.controls_device = (app.controls_device + by + kDevices) % kDevices;
    };
    items.push_back(which);

    for (int slot = 0; slot < kBindingSlots; slot++) {
        Menu::Item item;
        item.label = kActions[slot];
        if (app.capture_slot == slot)
            item.value = device == 0 ? tr::ASK_KEY : tr::ASK_BUTTON;
        else if (device == 0)
            item.value = key_name(settings.keys[size_t(slot)]);
        else
            item.value = app.binding_name(slot, player);
        item.choose = [&app, slot, device] {
            app.capture_slot = slot;
            app.capture_pad = device > 0;
        };
        items.push_back(item);
    }

    const auto on_off = [&](tr::text label, int& number, std::function<void()> changed) {
        Menu::Item item;
        item.label = label;
        item.value = number != 0 ? tr::ON : tr::OFF;
        item.steps = true;
        item.step = [&number, changed](int) {
            number = number == 0;
            changed();
        };
        return item;
    };
    // Right below the two that change places.
    items.insert(items.begin() + 1 + kJump + 1,
                 on_off(tr::M_SWAPPED, settings.swap_p[size_t(player)], [] {}));
    if (device == 0) return items;
    items.push_back(on_off(tr::M_RUMBLE, settings.rumble[size_t(player)], [&app, player] {
        SDL_Gamepad* gamepad = app.pads[size_t(player)].gamepad;
        if (gamepad && app.settings.rumble[size_t(player)] != 0)
            SDL_RumbleGamepad(gamepad, 0x8000, 0x8000, 200);  // so that the player feels it
    }));
    return items;
}
