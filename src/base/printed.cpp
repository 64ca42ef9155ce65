#include "base/printed.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>

std::string printed(const char* format, ...) {
    va_list values, again;
    va_start(values, format);
    va_copy(again, values);
    std::string text(size_t(std::max(std::vsnprintf(nullptr, 0, format, values), 0)), '\0');
    std::vsnprintf(text.data(), text.size() + 1, format, again);
    va_end(again);
    va_end(values);
    return text;
}
