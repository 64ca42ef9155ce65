// temp_folder.h: an empty folder for a test that works with files, deleted with the object.
// Only one may exist at a time, because every TempFolder of a process has the same path.
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdint>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

class TempFolder {
  public:
    TempFolder()
        : folder_(std::filesystem::canonical(testing::TempDir()) /  // on a Mac it's behind a link
                  ("tavibrek_" + std::to_string(getpid()))) {
        std::filesystem::remove_all(folder_);
        std::filesystem::create_directories(folder_);
    }
    ~TempFolder() { std::filesystem::remove_all(folder_); }
    TempFolder(const TempFolder&) = delete;
    TempFolder& operator=(const TempFolder&) = delete;

    std::string path(const std::string& name = "") const { return (folder_ / name).string(); }

    std::string write(const std::string& name, const std::vector<uint8_t>& bytes) const {
        std::ofstream(path(name), std::ios::binary)
            .write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
        return path(name);
    }
    std::string write(const std::string& name, const std::string& text) const {
        return write(name, std::vector<uint8_t>(text.begin(), text.end()));
    }
    std::vector<uint8_t> read(const std::string& name) const {
        std::ifstream file(path(name), std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    std::string read_text(const std::string& name) const {
        const std::vector<uint8_t> bytes = read(name);
        return {bytes.begin(), bytes.end()};
    }

  private:
    std::filesystem::path folder_;
};
