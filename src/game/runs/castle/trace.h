// trace.h: the castle maker's lines on standard error.
#pragma once

#include <cstdarg>
#include <cstdio>

namespace game::solvane::castle {

[[gnu::format(printf, 2, 3)]] inline void trace(bool on, const char* format, ...) {
    if (!on) return;
    va_list values;
    va_start(values, format);
    std::vfprintf(stderr, format, values);
    va_end(values);
}

}  // namespace game::solvane::castle
