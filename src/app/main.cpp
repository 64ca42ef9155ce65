#include "app/start.h"

#include <SDL3/SDL_main.h>

int main(int count, char** arguments) { return run_program(CommandLine(count, arguments)); }
