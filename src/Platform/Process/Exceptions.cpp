#include "Exceptions.h"

#include <Async/Task.h>

#include <cxxabi.h>
#include <dlfcn.h>
#include <execinfo.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <mutex>
#include <typeinfo>

#if __has_feature(address_sanitizer)
extern "C" void __asan_handle_no_return();
#endif

namespace {

struct Throw {
    const void* object = nullptr;
    int begin = 0;  ///< index of the function that threw; before it are the runtime's and our own calls
    int end = 0;
    std::array<void*, 48> calls;
};

/// The latest throws, for crash reports: a C++ exception does not know where it was thrown.
struct Throws {
    std::mutex mutex;
    std::array<Throw, 64> ring;
    std::size_t next = 0;

    static Throws& Latest() {
        static auto* latest = new Throws;  // never deleted, for exceptions at the very end
        return *latest;
    }

    void Remember(const void* object, const void* thrower) {
        Throw thrown{.object = object};
        void** const calls = thrown.calls.data();
        thrown.end = backtrace(calls, static_cast<int>(thrown.calls.size()));
        thrown.begin = static_cast<int>(std::find(calls, calls + thrown.end, thrower) - calls);
        std::scoped_lock lock(mutex);
        ring[next++ % ring.size()] = thrown;
    }

    void Forget(const void* object) {
        std::scoped_lock lock(mutex);
        for (Throw& thrown : ring)
            if (thrown.object == object) thrown = {};
    }

    Throw Find(const void* object) {
        std::scoped_lock lock(mutex);
        for (std::size_t back = 1; back <= ring.size(); ++back)
            if (const Throw& thrown = ring[(next - back) % ring.size()]; thrown.object == object) return thrown;
        return {};
    }
};

std::string Demangled(const char* name) {
    int status = 0;
    const std::unique_ptr<char, decltype(&std::free)> text(abi::__cxa_demangle(name, nullptr, nullptr, &status),
                                                           &std::free);
    return status == 0 ? text.get() : name;
}

std::string FileName(const char* path) {
    const char* slash = path ? std::strrchr(path, '/') : nullptr;
    return slash ? slash + 1 : path ? path : "";
}

/// "Net::Client::Send(int)" as "Net.Client.Send(int)", the form that the report's frames are read from.
std::string Dotted(std::string function) {
    int depth = 0;
    std::string dotted;
    for (std::size_t i = 0; i < function.size(); ++i) {
        const char c = function[i];
        if (c == '(' || c == '<') ++depth;
        if (c == ')' || c == '>') --depth;
        const bool isSeparator = depth == 0 && function.compare(i, 2, "::") == 0;
        dotted += isSeparator ? '.' : c;
        i += isSeparator;
    }
    return dotted;
}

std::string Line(void* call) {
    Dl_info info{};
    // A return address is behind the call, and may already belong to the next function.
    const auto* address = static_cast<const char*>(call) - 1;
    if (!dladdr(address, &info)) return "   at unknown.unknown\n";
    std::array<char, 32> offset{};
    std::snprintf(offset.data(), offset.size(), "0x%zx", address - static_cast<const char*>(info.dli_fbase));
    const std::string function = info.dli_sname ? Dotted(Demangled(info.dli_sname)) : offset.data();
    const bool isInNamespace = function.find('.') != std::string::npos;
    return "   at " + (isInNamespace ? "" : FileName(info.dli_fname) + ".") + function + "\n";
}

void AddTrace(Platform::ExceptionFacts& facts, const Throw& thrown) {
    for (int i = thrown.begin; i < thrown.end; ++i) facts.stackTrace += Line(thrown.calls[i]);
    Dl_info info{};
    if (thrown.begin < thrown.end && dladdr(thrown.calls[thrown.begin], &info)) facts.module = FileName(info.dli_fname);
}

/// `std::throw_with_nested` throws a type of its own that wraps the original one.
std::string WithoutWrapper(std::string type) {
    constexpr std::string_view wrapper = "std::_Nested_exception<";
    return type.starts_with(wrapper) ? type.substr(wrapper.size(), type.size() - wrapper.size() - 1) : type;
}

const void* ObjectOf(const std::exception_ptr& exception) {
    static_assert(sizeof(exception) == sizeof(void*));
    const void* object = nullptr;
    std::memcpy(&object, &exception, sizeof object);
    return object;
}

}  // namespace

/// Replaces the runtime's function of this name, as does the next one. An exception that nobody throws
/// (`std::make_exception_ptr`) can get the memory of one that was thrown, but must not get its stack trace.
extern "C" void* __cxa_allocate_exception(std::size_t size) noexcept {
    static const auto next = reinterpret_cast<void* (*)(std::size_t)>(dlsym(RTLD_NEXT, "__cxa_allocate_exception"));
    void* object = next(size);
    Throws::Latest().Forget(object);
    return object;
}

/// Records the call stack of each throw.
extern "C" void __cxa_throw(void* object, std::type_info* type, void (*destroy)(void*)) {
    using Function = void (*)(void*, std::type_info*, void (*)(void*));
    static const auto next = reinterpret_cast<Function>(dlsym(RTLD_NEXT, "__cxa_throw"));
    if (*type != typeid(Async::OperationCanceled)) Throws::Latest().Remember(object, __builtin_return_address(0));
#if __has_feature(address_sanitizer)
    __asan_handle_no_return();
#endif
    next(object, type, destroy);
    __builtin_unreachable();
}

namespace Platform {

std::vector<ExceptionFacts> Describe(const std::exception_ptr& exception, StackTraces stackTraces) {
    std::vector<ExceptionFacts> chain;
    for (std::exception_ptr current = exception; current && chain.size() < 32;) {
        ExceptionFacts& facts = chain.emplace_back();
        if (stackTraces == StackTraces::Included) AddTrace(facts, Throws::Latest().Find(ObjectOf(current)));
        std::exception_ptr inner;
        try {
            std::rethrow_exception(current);
        } catch (const std::exception& error) {
            facts.type = WithoutWrapper(Demangled(typeid(error).name()));
            facts.message = error.what();
            if (const auto* nested = dynamic_cast<const std::nested_exception*>(&error)) inner = nested->nested_ptr();
        } catch (...) {
            facts.type = Demangled(abi::__cxa_current_exception_type()->name());
        }
        current = inner;
    }
    return chain;
}

std::string ShortTypeName(const std::string& type) {
    const std::size_t arguments = type.find('<');
    const std::size_t separator = type.rfind("::", arguments);
    return separator == std::string::npos ? type : type.substr(separator + 2);
}

}  // namespace Platform
