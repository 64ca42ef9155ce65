// Keeps every library loaded until the process ends. The leak checker looks at the end and can only
// pass over a driver's leaks (see leaks_of_drivers.txt) while it can still name the driver.
extern "C" int dlclose(void*) {
    return 0;
}
