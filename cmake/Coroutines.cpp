// Counts how often a member of an awaited aggregate is made and destroyed.
#include <coroutine>

namespace {

int alive = 0;

struct Counted {
    Counted() { ++alive; }
    Counted(const Counted&) { ++alive; }
    ~Counted() { --alive; }
};

struct Ready {
    Counted counted;
    bool await_ready() const { return true; }
    void await_suspend(std::coroutine_handle<>) const {}
    void await_resume() const {}
};

struct Run {
    struct promise_type {
        Run get_return_object() { return {}; }
        std::suspend_never initial_suspend() noexcept { return {}; }
        std::suspend_never final_suspend() noexcept { return {}; }
        void return_void() {}
        void unhandled_exception() {}
    };
};

Run Await(const Counted& counted) { co_await Ready{counted}; }

}  // namespace

int main() {
    const Counted counted;
    Await(counted);
    return alive == 1 ? 0 : 1;
}
