// Keeps every library loaded until the process ends. The sanitizers pass over a driver's leaks and
// races (leaks_of_drivers.txt, races_of_drivers.txt) only while they can still name the driver.
// Weak, because a test that is linked for the cartridge's second image has it twice.
extern "C" [[gnu::weak]] int dlclose(void*) {
    return 0;
}
