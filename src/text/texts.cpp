#include "text/texts.h"

#include <atomic>
#include <unordered_map>

#include "base/env.h"
#include "render/font.h"
#include "text/msgtext.h"

namespace tr {
namespace {

struct Row {
    text id;
    const char* english;
};

constexpr Row kRows[] = {
    {SAY_STATE_SAVED, "State saved"},
    {SAY_STATE_LOADED, "State loaded"},
    {SAY_NO_STATE, "No saved state yet"},
    {SAY_STATE_OTHER, "That saved state is from another version"},
    {SAY_STATE_DAMAGED, "That saved state is damaged"},
    {SAY_STATE_MODE, "That saved state is from another mode"},
    {SAY_STATE_ARENA, "No saved states in the arena"},
    {SAY_CANT_WRITE, "Can't write {path}"},
    {SAY_SHADER, "Shader: {name}"},
    {SAY_SHADER_BAD, "Shader {name} can't be used here"},
    {SAY_SETTING, "{setting}: {value}"},
    {SAY_PACK_FAILED, "Couldn't make the Goldleaf art"},
    {SAY_BURGER, "Hamburger taken from this ROM"},
    {SAY_TWO_PLAYERS, "Two players at least: press to join, or add the computer"},
    {SAY_ARENA_FAILED, "The arena couldn't start"},
    {ROM_CHOOSE, "Choose your Tavi Brek in Solvane World ROM"},
    {ROM_WHICH, "(USA/Europe Rev 1, a .sms or .zip file)"},
    {ROM_OPEN, "Select ROM"},
    {ROM_BURGER_KEPT,
     "This ROM can't be played here, but its hamburger was kept: choose it under Food."},
    {ROM_NOT_THIS,
     "This isn't Tavi Brek in Solvane World (USA, Europe) or its Rev 1 (sha1 {sha1})."},
    {ROM_EMPTY, "{path}\nis empty or can't be read: choose the ROM file itself (.sms or .zip)."},
    {ROM_ZIP_BAD, "This zip file is damaged, or packed in a way this game can't open:\n{path}"},
    {ROM_ZIP_NONE, "There's no Master System ROM (.sms) in this zip file:\n{path}"},
    {ROM_OTHER_REV,
     "This ROM is {which}, a version this game doesn't support.\nIt needs {need}, the same game's "
     "other revision."},
    {ROM_NOT_CARTRIDGE,
     "This build plays the test cartridge: to play a ROM of your own, start the program with "
     "./play and the ROM's path."},
    {MODE_CLASSIC, "Classic"},
    {MODE_SOLVANE_RUN, "Solvane Run"},
    {MODE_ARENA, "Arena"},
    {MODE_OPTIONS, "Options"},
    {MODE_QUIT, "Quit"},
    {MAP_RUN_STAGE, "Solvane Run   stage {n}"},
    {MAP_RUN_FINAL, "Solvane Run   final stage"},
    {HUD_FINAL, "Final"},
    {OUT, "Out"},
    {P_WINS, "P{n} wins"},
    {TEAM_WIN, "{who} win"},
    {DRAW, "Draw"},
    {MOST_LIVES, "Most lives wins"},
    {STAT_KO, "KO {n}"},
    {STAT_FALL, "Fall {n}"},
    {T_KO_KING, "KO king"},
    {T_BRACELET_BOSS, "Bracelet boss"},
    {T_ZAP_MASTER, "Zap master"},
    {T_PIT_PUSHER, "Pit pusher"},
    {T_BOX_BASHER, "Box basher"},
    {T_ITEM_HOARDER, "Item hoarder"},
    {T_ROAD_RIDER, "Road rider"},
    {T_GHOST_BAIT, "Ghost bait"},
    {T_PIT_DIVER, "Pit diver"},
    {T_SURE_FOOTED, "Sure footed"},
    {T_TRIER, "Trier"},
    {GFX_FAILED, "Can't start the graphics: {why}"},
    {GFX_NO_GL, "OpenGL is missing {what}"},
    {PACK_MAKING, "Making the Goldleaf art from your ROM"},
    {PACK_ONCE, "First start only: about half a minute"},
    {PACK_ASK_YES, "Make it now"},
    {ON, "On"},
    {OFF, "Off"},
    {AUTO, "Auto"},
    {WIDESCREEN, "Widescreen"},
    {SHADOWS_3D, "Shadows"},
    {SMOOTH, "Smooth motion"},
    {V_ORIGINAL, "Original"},
    {V_REMASTERED, "Remastered"},
    {V_8BIT, "8-bit"},
    {V_GOLDLEAF, "Goldleaf"},
    {V_GOLDLEAF_2X, "Goldleaf 2x"},
    {N_FPS, "{n} fps"},
    {BIND_UP, "Up"},
    {BIND_DOWN, "Down"},
    {BIND_LEFT, "Left"},
    {BIND_RIGHT, "Right"},
    {BIND_PUNCH, "Punch"},
    {BIND_JUMP, "Jump"},
    {BIND_PAUSE, "Pause"},
    {BIND_THIRD, "Get off (arena)"},
    {BIND_FAST, "Fast forward"},
    {BIND_MENU, "Menu"},
    {M_REWIND, "Rewind"},
    {M_SAVE_STATE, "Save state"},
    {M_LOAD_STATE, "Load state"},
    {M_RESUME, "Resume"},
    {M_PICTURE, "Picture"},
    {M_SCREEN, "Screen"},
    {M_SOUND, "Sound"},
    {M_CONTROLS, "Controls"},
    {M_LANGUAGE, "Language"},
    {M_STATES, "Saved states"},
    {M_BACK_TO_TITLE, "Back to title"},
    {M_BACK, "Back"},
    {M_PICTURE_MODE, "Picture mode"},
    {M_ART, "Art"},
    {M_SHAKE, "Death Screen Shake"},
    {M_FOOD, "Food"},
    {V_RICE_BALL, "Rice ball"},
    {V_HAMBURGER, "Hamburger"},
    {M_SHADER, "Shader"},
    {M_SHADER_SETTINGS, "Shader settings"},
    {M_FULLSCREEN, "Fullscreen"},
    {M_INTEGER_SCALING, "Integer scaling"},
    {M_FRAME_RATE, "Frame rate"},
    {M_VSYNC, "V-sync"},
    {M_SHOW_FPS, "Show frame rate"},
    {M_HUD, "HUD"},
    {M_RUN_TIMER, "Run timer"},
    {M_RUN_SEED, "Run seed"},
    {M_VOLUME, "Volume"},
    {M_FM_MUSIC, "FM music"},
    {M_CONTROLLER, "Controller"},
    {V_KEYBOARD, "Keyboard"},
    {V_PAD, "Pad {n}"},
    {M_SWAPPED, "Swapped"},
    {M_RUMBLE, "Rumble"},
    {ASK_KEY, "Press a key"},
    {ASK_BUTTON, "Press a button"},
    {M_OK, "OK"},
    {PACK_ASK, "Make the Goldleaf art from your ROM now? It takes about half a minute."},
    {PACK_ASK_NO, "Not now"},
    {P_SCANLINE, "Scanline strength"},
    {P_MASK, "Mask strength"},
    {P_GLOW, "Glow"},
    {P_CURVE, "Curvature"},
    {P_VIGNETTE, "Vignette"},
    {P_GAP, "Gap darkness"},
    {P_GAP_WIDTH, "Gap width"},
    {P_BLUR, "Softness"},
    {P_BLEED, "Colour bleed"},
    {P_LINES, "Scanlines"},
    {R_SEED, "Seed"},
    {R_NEW_SEED, "New seed"},
    {R_STAGES, "Stages"},
    {R_INTERLUDES, "Interludes"},
    {R_LIVES, "Lives"},
    {R_START, "Start"},
    {L_COMPUTERS, "Computers"},
    {L_CPU_LEVEL, "CPU level"},
    {L_MODE, "Mode"},
    {L_ENEMIES, "Enemies"},
    {L_STAGE, "Stage"},
    {L_TEAMS, "Teams"},
    {L_BEST_TO, "Best to"},
    {V_EASY, "Easy"},
    {V_NORMAL, "Normal"},
    {V_HARD, "Hard"},
    {V_ANY, "Any"},
    {N_MINUTES, "{n} min"},
    {L_JOIN, "{button}: join"},
    {L_CPU, "CPU"},
    {SAY_NOT_YET, "{mode} can't be played yet"},
    {AR_AGAIN, "Again"},
    {AR_END, "End"},
};

struct Language {
    const char* key;
    const char* name;
};

constexpr Language kNames[] = {
    {"en", "English"},  {"ko", "한국어"},     {"ja", "日本語"},
    {"zh-Hans", "简体中文"}, {"zh-Hant", "繁體中文"}, {"es", "Español"},
    {"pt-BR", "Português (Brasil)"}, {"fr", "Français"}, {"ru", "Русский"},
    {"de", "Deutsch"},  {"it", "Italiano"},   {"pl", "Polski"},
    {"tr", "Türkçe"},   {"pseudo", "Pseudo"},
};

// Read by the picture worker's thread while the player may switch.
std::atomic<lang> g_language = lang::en;
std::vector<std::pair<std::string, std::string>> g_system_locales;

bool language_from(const std::string& key, lang& result) {
    for (int i = 0; i <= kLanguages; i++) {
        if (key != kNames[i].key) continue;
        result = static_cast<lang>(i);
        return true;
    }
    return false;
}

}  // namespace

text::operator std::string() const {
    static const std::unordered_map<uint16_t, const char*> english = [] {
        std::unordered_map<uint16_t, const char*> texts;
        for (const Row& row : kRows) texts[row.id.id] = row.english;
        return texts;
    }();
    const auto found = english.find(id);
    return found == english.end() ? std::string() : found->second;
}

std::string fill(text id, std::initializer_list<std::pair<const char*, std::string>> values) {
    const std::string pattern = id;
    std::string result;
    for (size_t at = 0; at < pattern.size();) {
        const size_t open = pattern.find('{', at);
        const size_t close = pattern.find('}', open);
        if (close == std::string::npos) return result + pattern.substr(at);
        result += pattern.substr(at, open - at);
        const std::string key = pattern.substr(open + 1, close - open - 1);
        std::string put = pattern.substr(open, close - open + 1);
        for (const auto& [name, value] : values) {
            if (key == name) put = value;
        }
        result += put;
        at = close + 1;
    }
    return result;
}

void set_system_locales(std::vector<std::pair<std::string, std::string>> locales) {
    g_system_locales = std::move(locales);
}

bool choice_from(const std::string& setting, choice& result) {
    result = {};
    if (setting == "auto") return true;
    result.automatic = !language_from(setting, result.language);
    return !result.automatic;
}

std::string setting_of(const choice& chosen) {
    return chosen.automatic ? "auto" : key_of(chosen.language);
}

lang resolve(const choice& chosen) {
    static const std::optional<std::string> forced = env_text("TB_LANG");
    lang language;
    if (forced && language_from(*forced, language)) return language;
    if (!chosen.automatic) return chosen.language;
    for (const auto& [name, country] : g_system_locales) {
        if (name == "zh") {
            const bool traditional = country == "TW" || country == "HK" || country == "MO";
            return traditional ? lang::zh_hant : lang::zh_hans;
        }
        if (name == "pt") return lang::pt_br;
        if (language_from(name, language)) return language;
    }
    return lang::en;
}

void apply(lang language) {
    g_language = language;
    const int script = language == lang::ko        ? 1
                       : language == lang::ja      ? 0
                       : language == lang::zh_hans ? 2
                       : language == lang::zh_hant ? 3
                                                   : -1;
    render::glyph::set_cjk(script);
    render::glyph::set_turkish(language == lang::tr);
    msgtext::language_changed();
}

lang current() { return g_language; }
const char* key_of(lang language) { return kNames[static_cast<int>(language)].key; }
const char* name_of(lang language) { return kNames[static_cast<int>(language)].name; }

}  // namespace tr
