// printed.h: printf into a string.
#pragma once

#include <string>

std::string printed(const char* format, ...) __attribute__((format(printf, 1, 2)));
