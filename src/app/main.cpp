#include <SDL3/SDL_main.h>

#include "app/start.h"

int main(int count, char** arguments) {
    return run_program(CommandLine(count, arguments));
}
