#pragma once

namespace Platform {

/// A library that is loaded when it is first needed, since linking it would slow down each start. Its functions are
/// members of the class that derives from this:
///
///     decltype(mpv_create)* const create = Find("mpv_create");
class LoadedLibrary {
public:
    /// Whether the library is installed. If not, none of its functions may be called.
    explicit operator bool() const { return library_ != nullptr; }

protected:
    struct Symbol {
        void* address;
        template <class Function>
        operator Function*() const {
            return reinterpret_cast<Function*>(address);
        }
    };

    /// Takes a while. The library stays loaded to the end of the process.
    explicit LoadedLibrary(const char* file);

    /// Also finds functions of the libraries that this one depends on.
    Symbol Find(const char* name) const;

private:
    void* const library_;
};

}  // namespace Platform
