#pragma once

namespace Platform {

/// A library that nobody links, since a start would wait for it. Its functions are members of the class that derives
/// from this:
///
///     decltype(mpv_create)* const create = Find("mpv_create");
class LoadedLibrary {
public:
    /// Whether it is installed. If not, nothing else of it may be used.
    explicit operator bool() const { return library_ != nullptr; }

protected:
    struct Symbol {
        void* address;
        template <class Function>
        operator Function*() const {
            return reinterpret_cast<Function*>(address);
        }
    };

    /// Takes a while. It stays to the end of the process.
    explicit LoadedLibrary(const char* file);

    /// Also a function of the libraries that it needs itself.
    Symbol Find(const char* name) const;

private:
    void* const library_;
};

}  // namespace Platform
