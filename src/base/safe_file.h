// safe_file.h: files that must never be left half-written.
//
//     FILE* file = open_write_temp(path);
//     if (!file) return false;
//     fwrite(bytes.data(), 1, bytes.size(), file);
//     return commit_write_temp(file, path);
//
// Until the commit the old file stays as it was; a failed commit removes what was written.
#pragma once

#include <cstdio>
#include <string>

// Opens `path` + ".tmp" for writing; null when it can't.
FILE* open_write_temp(const std::string& path);

// Closes the file and moves it over `path`. True only when every byte reached the disk's file and
// the move worked.
bool commit_write_temp(FILE* file, const std::string& path);
