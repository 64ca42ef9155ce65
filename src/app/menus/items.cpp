#include "app/menus/items.h"

#include <utility>

#include "game/icons.h"

Menu::Item entry(const std::string& label, const char* icon, std::function<void()> choose) {
    Menu::Item item;
    item.label = label;
    item.icon = icons::for_label(icon);
    item.choose = std::move(choose);
    return item;
}

Menu::Item setting(const std::string& label, const char* icon, const std::string& value,
                   std::function<void(int)> step) {
    Menu::Item item;
    item.label = label;
    item.icon = icons::for_label(icon);
    item.value = value;
    item.steps = true;
    item.step = std::move(step);
    return item;
}

Menu::Item range(const std::string& label, const char* icon, const std::string& value,
                 std::function<void(int)> step) {
    Menu::Item item = setting(label, icon, value, std::move(step));
    item.is_number = true;
    return item;
}

Menu::Item choice(const std::string& label, const char* icon, const std::string& value, int& number,
                  int count, std::function<void()> changed) {
    return setting(label, icon, value, [&number, count, changed](int by) {
        number = (number + by + count) % count;
        if (changed) changed();
    });
}

Menu::Item on_off(const std::string& label, const char* icon, int& number,
                  std::function<void()> changed) {
    return choice(label, icon, number != 0 ? tr::ON : tr::OFF, number, 2, std::move(changed));
}
