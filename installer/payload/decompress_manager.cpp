#include "installer/payload/file_manager.h"

std::unique_ptr<FileManager> createDecompressManager()
{
    return nullptr; // no archive can be opened yet
}
