// logged.h: collects what the code under test writes to SDL's log.
#pragma once

#include <SDL3/SDL_log.h>

#include <string>
#include <utility>

class Logged {
  public:
    Logged() { SDL_SetLogOutputFunction(keep, this); }
    ~Logged() { SDL_SetLogOutputFunction(SDL_GetDefaultLogOutputFunction(), nullptr); }
    Logged(const Logged&) = delete;
    Logged& operator=(const Logged&) = delete;

    // The lines since the last call.
    std::string take() { return std::exchange(lines_, {}); }

  private:
    static void SDLCALL keep(void* self, int, SDL_LogPriority, const char* line) {
        static_cast<Logged*>(self)->lines_ += std::string(line) + "\n";
    }

    std::string lines_;
};
