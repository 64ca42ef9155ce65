#include "base/env.h"

#include <cstdlib>

bool env_is_set(const char* name) { return std::getenv(name) != nullptr; }

double env_number(const char* name, double fallback) {
    const char* text = std::getenv(name);
    return text ? std::strtod(text, nullptr) : fallback;
}

std::optional<std::string> env_text(const char* name) {
    const char* text = std::getenv(name);
    if (!text) return std::nullopt;
    return std::string(text);
}
