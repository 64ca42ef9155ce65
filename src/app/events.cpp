// What the player does between two game frames: windows, gamepads, keys, clicks and dropped files.
//
// Events only change state; the game runs later in the iteration.

#include <algorithm>
#include <cstring>

#include "app/app.h"
#include "base/env.h"
#include "text/texts.h"

namespace {

constexpr int kTriggerOn = 16001;
constexpr int kTriggerOff = 8000;
constexpr uint64_t kRecentMs = 60000;

struct Switches {
    bool pad_unplug_goes_on = env_is_set("TB_PAD_PAUSE_OLD");
    bool escape_swaps = env_is_set("TB_ESC_SWAP_OLD");
    bool fullscreen_fixed = env_is_set("TB_FULLSCREEN");
    bool display_info = env_is_set("TB_PACE_LOG") || env_is_set("TB_DISPLAY_INFO");
    float test_hz = float(env_number("TB_TEST_HZ"));
};

const Switches& switches() {
    static const Switches values;
    return values;
}

// Keys that mean the same on every page.
enum class PageKey { None, Up, Down, Left, Right, Confirm, Start, Back, Erase };

PageKey page_key(SDL_Keycode key) {
    switch (key) {
        case SDLK_UP:
        case SDLK_W:
            return PageKey::Up;
        case SDLK_DOWN:
        case SDLK_S:
            return PageKey::Down;
        case SDLK_LEFT:
        case SDLK_A:
            return PageKey::Left;
        case SDLK_RIGHT:
        case SDLK_D:
            return PageKey::Right;
        case SDLK_SPACE:
        case SDLK_J:
        case SDLK_K:
        case SDLK_X:
        case SDLK_Z:
            return PageKey::Confirm;
        case SDLK_RETURN:
            return PageKey::Start;
        case SDLK_ESCAPE:
            return PageKey::Back;
        case SDLK_BACKSPACE:
            return PageKey::Erase;
        default:
            return PageKey::None;
    }
}

int digit_of(SDL_Keycode key) {
    if (key >= SDLK_0 && key <= SDLK_9) return int(key - SDLK_0);
    if (key == SDLK_KP_0) return 0;
    if (key >= SDLK_KP_1 && key <= SDLK_KP_9) return int(key - SDLK_KP_1) + 1;
    return -1;
}

void run_setup_key_down(App& app, SDL_Keycode key) {
    RunSetup& setup = app.run_setup;
    if (const int digit = digit_of(key); digit >= 0) {
        if (!setup.editing_digits) {
            setup.type(digit);
            setup.row = 0;
        }
        return;
    }
    switch (page_key(key)) {
        case PageKey::Erase:
            if (setup.row == 0 && !setup.editing_digits) {
                setup.seed /= 10;
                return;
            }
            [[fallthrough]];
        case PageKey::Back:
            app.run_setup_key(Menu::Back);
            return;
        case PageKey::Start:
        case PageKey::Confirm:
            app.run_setup_key(Menu::Select);
            return;
        case PageKey::Left:
            app.run_setup_key(Menu::Left);
            return;
        case PageKey::Right:
            app.run_setup_key(Menu::Right);
            return;
        case PageKey::Up:
            app.run_setup_key(Menu::Up);
            return;
        case PageKey::Down:
            app.run_setup_key(Menu::Down);
            return;
        case PageKey::None:
            return;
    }
}

void lobby_key_down(App& app, SDL_Keycode key) {
    constexpr int kKeyboard = 0;
    switch (page_key(key)) {
        case PageKey::Erase:
        case PageKey::Back:
            app.lobby_key(kKeyboard, Menu::Back);
            return;
        case PageKey::Start:
            app.play_menu_sound(1);
            app.start_arena();
            return;
        case PageKey::Confirm:
            app.lobby_key(kKeyboard, Menu::Select);
            return;
        case PageKey::Left:
            app.lobby_key(kKeyboard, Menu::Left);
            return;
        case PageKey::Right:
            app.lobby_key(kKeyboard, Menu::Right);
            return;
        case PageKey::Up:
            app.lobby_key(kKeyboard, Menu::Up);
            return;
        case PageKey::Down:
            app.lobby_key(kKeyboard, Menu::Down);
            return;
        case PageKey::None:
            return;
    }
}

int menu_key_of(SDL_Keycode key) {
    switch (key) {
        case SDLK_UP:
        case SDLK_W:
            return Menu::Up;
        case SDLK_DOWN:
        case SDLK_S:
            return Menu::Down;
        case SDLK_LEFT:
        case SDLK_A:
            return Menu::Left;
        case SDLK_RIGHT:
        case SDLK_D:
            return Menu::Right;
        case SDLK_RETURN:
        case SDLK_SPACE:
        case SDLK_Z:
            return Menu::Select;
        case SDLK_BACKSPACE:
        case SDLK_ESCAPE:
        case SDLK_X:
            return Menu::Back;
        case SDLK_PAGEUP:
        case SDLK_Q:
            return Menu::PreviousPage;
        case SDLK_PAGEDOWN:
        case SDLK_E:
            return Menu::NextPage;
        default:
            return -1;
    }
}

void menu_key_down(App& app, const SDL_KeyboardEvent& event) {
    const int key = menu_key_of(event.key);
    // A held key moves on and on, but chooses only once.
    if (key < 0 || (event.repeat && (key == Menu::Select || key == Menu::Back))) return;
    app.menu_key(key);
}

// Keys that the program needs for itself can't be bound.
bool may_capture(int scancode) {
    if (scancode < 1 || scancode > 511 || scancode == SDL_SCANCODE_F) return false;
    if (scancode >= SDL_SCANCODE_F1 && scancode <= SDL_SCANCODE_F5) return false;
    if (scancode >= SDL_SCANCODE_F10 && scancode <= SDL_SCANCODE_F12) return false;
    const bool new_slots_key = scancode == SDL_SCANCODE_TAB || scancode == SDL_SCANCODE_GRAVE ||
                               (scancode >= SDL_SCANCODE_F6 && scancode <= SDL_SCANCODE_F9);
    return !(old_bindings() && new_slots_key);
}

void bind_key(App& app, int scancode) {
    BindingList& keys = app.settings.keys;
    const int waiting = app.capture_slot;
    const int before = keys[waiting];
    const int end = old_bindings() ? int(kThird) : int(kBindingSlots);
    const auto bound = [&](int key) { return app.key_slot(key) >= 0; };

    keys[waiting] = scancode;
    for (int slot = 0; slot < end; slot++) {
        if (slot != waiting && slot != kThird && keys[slot] == scancode) keys[slot] = before;
    }
    // Escape always opens the menu, so an action that was left on it would be lost.
    for (int slot = 0; slot < end && !switches().escape_swaps; slot++) {
        const bool stranded =
            slot != waiting && slot != kThird && keys[slot] == SDL_SCANCODE_ESCAPE;
        if (stranded && !bound(kDefaultKeys[slot])) keys[slot] = kDefaultKeys[slot];
    }
    app.save_settings();
}

void capture_key(App& app, const SDL_KeyboardEvent& key) {
    if (key.repeat) return;
    if (key.key != SDLK_ESCAPE && !app.capture_pad) {
        if (!may_capture(key.scancode)) return;
        bind_key(app, key.scancode);
    }
    app.capture_slot = -1;
}

bool toggles_fullscreen(const SDL_KeyboardEvent& key) {
    const bool plain = (key.mod & (SDL_KMOD_CTRL | SDL_KMOD_ALT | SDL_KMOD_GUI)) == 0;
    return key.key == SDLK_F11 || (key.key == SDLK_F && plain) ||
           (key.key == SDLK_RETURN && (key.mod & SDL_KMOD_ALT) != 0);
}

void say_setting(App& app, tr::text setting, const std::string& value) {
    app.show_toast(tr::fill(tr::SAY_SETTING, {{"setting", setting}, {"value", value}}));
    app.save_settings();
}

void function_key_down(App& app, SDL_Keycode key) {
    Settings& settings = app.settings;
    switch (key) {
        case SDLK_F2:
            app.step_shader(1);
            app.show_toast(tr::fill(tr::SAY_SHADER, {{"name", in_capitals(settings.shader)}}));
            app.save_settings();
            return;
        case SDLK_F3:
            settings.fx3d = settings.fx3d == 0;
            say_setting(app, tr::SHADOWS_3D, settings.fx3d ? tr::ON : tr::OFF);
            return;
        case SDLK_F4:
            settings.widescreen = (settings.widescreen + 1) % kWidescreenChoices;
            say_setting(app, tr::WIDESCREEN, widescreen_name(settings.widescreen));
            return;
        case SDLK_F5: {
            constexpr tr::text kChoices[] = {tr::OFF, tr::AUTO, tr::ON};
            settings.smooth = (settings.smooth + 1) % 3;
            say_setting(app, tr::SMOOTH, kChoices[settings.smooth]);
            return;
        }
        case SDLK_F10:
            settings.show_fps = settings.show_fps == 0;
            app.save_settings();
            return;
        default:
            return;
    }
}

void game_key_down(App& app, const SDL_KeyboardEvent& key) {
    int slot = app.key_slot(key.scancode);
    const bool other_original =
        key.scancode == SDL_SCANCODE_GRAVE || key.scancode == SDL_SCANCODE_F9;
    if (slot < 0 && other_original && app.settings.keys[kOriginal] == kDefaultKeys[kOriginal])
        slot = kOriginal;
    if (old_bindings()) {
        slot = other_original || key.scancode == SDL_SCANCODE_F6 ? int(kOriginal)
               : key.scancode == SDL_SCANCODE_F7                 ? int(kSaveState)
               : key.scancode == SDL_SCANCODE_F8                 ? int(kLoadState)
                                                                 : -1;
    }
    if (key.key == SDLK_ESCAPE) slot = kMenu;
    if (slot == kMenu) {
        const char* keyboard = SDL_GetKeyboardNameForID(key.which);
        SDL_Log("menu opened: the key %s (keyboard %u, %s)", SDL_GetKeyName(key.key), key.which,
                keyboard && *keyboard ? keyboard : "unnamed");
    }
    if (!app.do_action(slot)) function_key_down(app, key.key);
}

void key_down(App& app, const SDL_KeyboardEvent& key) {
    const Menu* page = app.active_menu();
    if (key.repeat && !page) return;
    if (!key.repeat) app.last_pad_player = 0;

    if (page && app.capture_slot >= 0) {
        capture_key(app, key);
    } else if (toggles_fullscreen(key)) {
        if (key.repeat) return;
        app.settings.fullscreen = app.settings.fullscreen == 0;
        app.settings.fullscreen_chosen = 1;
        app.set_fullscreen(app.settings.fullscreen != 0);
    } else if (page) {
        menu_key_down(app, key);
    } else if (app.run_setup.open) {
        run_setup_key_down(app, key.key);
    } else if (app.lobby.open) {
        lobby_key_down(app, key.key);
    } else {
        game_key_down(app, key);
    }
}

void mouse_down(App& app, const SDL_MouseButtonEvent& button) {
    if (button.button != SDL_BUTTON_LEFT) return;
    float x = button.x;
    float y = button.y;
    app.to_pixels(x, y);
    if (app.top_page()) return app.click(x, y);
    if (!app.have_game && app.on_rom_button(x, y)) app.open_rom_picker();
}

void mouse_moved(App& app, float x, float y) {
    app.to_pixels(x, y);
    app.point_at(x, y);
}

void mouse_wheel(App& app, const SDL_MouseWheelEvent& wheel) {
    // Touchpads send small parts of a notch.
    app.wheel_turned += wheel.y;
    const int steps = int(app.wheel_turned);
    app.wheel_turned -= float(steps);
    if (app.capture_slot >= 0) return;
    for (int i = 0; i < std::abs(steps); i++) app.page_key(0, steps > 0 ? Page::Up : Page::Down);
}

void file_dropped(App& app, const char* path) {
    const size_t length = std::strlen(path);
    const bool state = length >= 7 && SDL_strcasecmp(path + length - 6, ".state") == 0;
    if (state && app.have_game)
        app.load_quick_state(path);
    else
        app.take_rom(path);
}

PadPlace* find_place(App& app, SDL_JoystickID id) {
    for (PadPlace& place : app.pads) {
        if (place.gamepad && SDL_GetGamepadID(place.gamepad) == id) return &place;
    }
    return nullptr;
}

int number_of(const App& app, const PadPlace& place) {
    return int(&place - app.pads.data()) + 1;
}

const char* name_of(SDL_Gamepad* gamepad) {
    const char* name = gamepad ? SDL_GetGamepadName(gamepad) : nullptr;
    return name ? name : "?";
}

void mark_active(const App& app, PadPlace& place) {
    place.active_at = std::max<uint64_t>(app.now_ms(), 1);
}

void pad_added(App& app, SDL_JoystickID id) {
    if (find_place(app, id)) return;
    for (PadPlace& place : app.pads) {
        if (place.gamepad) continue;
        const uint64_t start = SDL_GetTicks();
        place = {.gamepad = SDL_OpenGamepad(id)};
        SDL_Log("controller connected: %s (opened in %.0f ms)", name_of(place.gamepad),
                double(SDL_GetTicks() - start));
        return;
    }
}

// Whoever was playing with this pad should find the game waiting.
bool was_playing(const App& app, const PadPlace& place, SDL_JoystickID id) {
    if (switches().pad_unplug_goes_on || !app.running || place.active_at == 0) return false;
    if (app.record.recording && (!app.script.is_script_pad(id) || app.record.movie_start >= 0))
        return false;
    const int number = number_of(app, place);
    if (app.game.arena.active) {
        return std::find(app.player_source.begin(), app.player_source.end(), number) !=
               app.player_source.end();
    }
    const bool first =
        std::none_of(app.pads.data(), &place, [](const PadPlace& other) { return other.gamepad; });
    return first && (app.last_pad_player == number || app.now_ms() - place.active_at <= kRecentMs);
}

void pad_removed(App& app, SDL_JoystickID id) {
    PadPlace* place = find_place(app, id);
    if (!place) return;
    const bool in_play = app.plays() && app.quit_at == 0 && app.back_to_title == 0 &&
                         (app.game.arena.active || app.game_mode() >= 3);
    if (in_play && was_playing(app, *place, id)) {
        app.menu_request = true;
        app.play_menu_sound(1);
        SDL_Log("controller unplugged in play (%s, P%d's place): the menu opened",
                name_of(place->gamepad), number_of(app, *place));
    }
    SDL_CloseGamepad(place->gamepad);
    *place = {};

    // A fifth pad may have been waiting for a place.
    int count = 0;
    SDL_JoystickID* connected = SDL_GetGamepads(&count);
    for (int i = 0; i < count && !place->gamepad; i++) {
        if (connected[i] != id && !find_place(app, connected[i]))
            place->gamepad = SDL_OpenGamepad(connected[i]);
    }
    SDL_free(connected);
}

void pad_button(App& app, const SDL_GamepadButtonEvent& event) {
    PadPlace* place = find_place(app, event.which);
    if (!place) return;
    app.last_pad_player = number_of(app, *place);
    mark_active(app, *place);
    if (!app.have_game && !app.active_menu()) {
        const int confirm =
            east_is_a(place->gamepad) ? SDL_GAMEPAD_BUTTON_EAST : SDL_GAMEPAD_BUTTON_SOUTH;
        if (event.button == confirm || event.button == SDL_GAMEPAD_BUTTON_START)
            app.open_rom_picker();
        return;
    }
    app.pad_button_down(event);
}

// The analogue triggers act as buttons: on when pulled half-way, off when nearly let go.
void pad_axis(App& app, const SDL_GamepadAxisEvent& event) {
    PadPlace* place = find_place(app, event.which);
    if (!place) return;
    if (std::abs(int(event.value)) >= kTriggerOn) mark_active(app, *place);
    const int side = event.axis - SDL_GAMEPAD_AXIS_LEFT_TRIGGER;
    if (old_bindings() || side < 0 || side > 1) return;
    bool& held = place->trigger_held[side];
    if (held) {
        held = event.value >= kTriggerOff;
        return;
    }
    if (event.value < kTriggerOn) return;
    held = true;
    app.last_pad_player = number_of(app, *place);
    if (!app.have_game || app.picking_rom()) return;
    SDL_GamepadButtonEvent button{};
    button.type = SDL_EVENT_GAMEPAD_BUTTON_DOWN;
    button.which = event.which;
    button.button = uint8_t(kLeftTrigger + side);
    button.down = true;
    app.pad_button_down(button);
}

// The window manager may change the state too; the setting follows.
void fullscreen_changed(App& app, bool entered) {
    if (switches().display_info)
        platform::log_screen(app.window, entered ? "fullscreen" : "out of fullscreen");
    if ((app.settings.fullscreen != 0) == entered || switches().fullscreen_fixed || app.borderless)
        return;
    app.settings.fullscreen = entered;
    if (!on_handheld()) app.settings.fullscreen_chosen = 1;
    app.save_settings();
}

void handle(App& app, const SDL_Event& event) {
    switch (event.type) {
        case SDL_EVENT_QUIT:
            app.running = false;
            return;
        case SDL_EVENT_DISPLAY_CURRENT_MODE_CHANGED:
        case SDL_EVENT_WINDOW_DISPLAY_CHANGED:
            app.read_display_hz();
            return;
        case SDL_EVENT_WINDOW_ENTER_FULLSCREEN:
            fullscreen_changed(app, true);
            return;
        case SDL_EVENT_WINDOW_LEAVE_FULLSCREEN:
            fullscreen_changed(app, false);
            return;
        case SDL_EVENT_GAMEPAD_AXIS_MOTION:
            pad_axis(app, event.gaxis);
            return;
        case SDL_EVENT_GAMEPAD_BUTTON_DOWN:
            pad_button(app, event.gbutton);
            return;
        case SDL_EVENT_GAMEPAD_ADDED:
            pad_added(app, event.gdevice.which);
            return;
        case SDL_EVENT_GAMEPAD_REMOVED:
            pad_removed(app, event.gdevice.which);
            return;
        case SDL_EVENT_KEY_DOWN:
            key_down(app, event.key);
            return;
        case SDL_EVENT_MOUSE_BUTTON_DOWN:
            mouse_down(app, event.button);
            return;
        case SDL_EVENT_MOUSE_MOTION:
            mouse_moved(app, event.motion.x, event.motion.y);
            return;
        case SDL_EVENT_MOUSE_WHEEL:
            mouse_wheel(app, event.wheel);
            return;
        case SDL_EVENT_DROP_FILE:
            file_dropped(app, event.drop.data);
            return;
        default:
            return;
    }
}

}  // namespace

void App::handle_events() {
    for (SDL_Event event; SDL_PollEvent(&event);) handle(*this, event);
}

void App::read_display_hz() {
    const SDL_DisplayMode* mode = SDL_GetCurrentDisplayMode(SDL_GetDisplayForWindow(window));
    float hz = mode && mode->refresh_rate > 0 ? mode->refresh_rate : pacing.display_hz;
    if (switches().test_hz >= 30) hz = switches().test_hz;
    pacing.set_display_hz(hz);
}

bool App::do_action(int slot) {
    switch (slot) {
        case kMenu:
            menu_request = true;
            play_menu_sound(1);
            return true;
        case kOriginal:
            mode_switch_request = true;
            return true;
        case kSaveState:
            save_quick_state();
            return true;
        case kLoadState:
            load_quick_state("");
            return true;
        default:
            return false;
    }
}

void App::to_pixels(float& x, float& y) const {
    int width = 1, height = 1, pixel_width = 1, pixel_height = 1;
    SDL_GetWindowSize(window, &width, &height);
    SDL_GetWindowSizeInPixels(window, &pixel_width, &pixel_height);
    x *= float(pixel_width) / float(std::max(width, 1));
    y *= float(pixel_height) / float(std::max(height, 1));
}
