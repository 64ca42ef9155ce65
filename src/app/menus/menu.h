// menu.h: the pages over the game: menu pages, the arena's lobby and the set-up of a run.
//
// A page knows its entries and how it looks; what an entry does stands in App (app/app.h), which
// opens the pages and feeds them keys.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace render {
class Renderer;
}

struct Menu {
    bool open = false;

    enum Key { Up, Down, Left, Right, Select, Back, PreviousPage, NextPage };
    struct Item {
        std::string label;
        std::function<std::string()> value;  // none: the entry has no value
        std::function<void(int)> step;       // left and right: -1 and 1
        std::function<void()> choose;
    };

    std::string title;
    std::vector<Item> items;
    int selected = 0;

    int item_at(float x, float y) const;  // the entry under a point of the window, -1 for none
    void draw(render::Renderer& renderer, int width, int height);
};

struct Lobby {
    bool open = false;

    struct Hint {
        int player;  // 0 the keyboard, 1 to 4 a pad's place
        std::string confirm, back, start;
    };

    int seats[4] = {-1, -1, -1, -1};  // the controller of each seat: 0 the keyboard, -1 nobody
    int bots = 0, lives = 0, enemies = 0, target = 0, cpu_level = 0, time = 0, stage = 0, teams = 0;
    int row = 0;
    std::vector<Hint> hints;

    int place_of(int controller) const;
    void leave(int controller);
    void draw(render::Renderer& renderer, int width, int height);
};

struct RunSetup {
    bool open = false;

    int seed = 0, stages = 0, lives = 3;
    bool interludes = true;
    int row = 0;
    bool editing_digits = false;
    int digit = 0;

    void type(int digit);
    void step_length(int step);
    void step_digit(int step);
    void draw(render::Renderer& renderer, int width, int height);
};
