// notice.h: messages on standard error that nobody asked for. A message that would have to wait is
// dropped: otherwise a terminal paused with Ctrl+S, or a launcher that doesn't read, would stop the
// game. Output that an environment switch asks for may wait; it is printed as usual.
#pragma once

// Whether standard error would take a line without waiting.
bool can_print_now();

// Prints a line, or nothing if it would have to wait.
[[gnu::format(printf, 1, 2)]] void notice(const char* format, ...);
