#include "base/safe_file.h"

#include <filesystem>
#include <system_error>

FILE* open_write_temp(const std::string& path) { return std::fopen((path + ".tmp").c_str(), "wb"); }

bool commit_write_temp(FILE* file, const std::string& path) {
    const bool written = std::fflush(file) == 0 && std::ferror(file) == 0;
    const bool closed = std::fclose(file) == 0;
    const std::filesystem::path temporary = path + ".tmp";
    std::error_code error;
    if (written && closed) {
        std::filesystem::rename(temporary, path, error);
        if (!error) return true;
    }
    std::filesystem::remove(temporary, error);
    return false;
}
