#include "LoadedLibrary.h"

#include <dlfcn.h>

namespace Platform {

LoadedLibrary::LoadedLibrary(const char* file) : library_(dlopen(file, RTLD_LAZY | RTLD_LOCAL)) {}

LoadedLibrary::Symbol LoadedLibrary::Find(const char* name) const {
    return {library_ ? dlsym(library_, name) : nullptr};
}

}  // namespace Platform
