// Starts a program, and prints the milliseconds until its window shows more than a background, and then those until it
// has written TEXT to its log FILE. Ends the program afterwards.
//
//     FirstPicture COMMAND [TEXT FILE]
//
// It needs a display without a window manager and other programs.
#include <X11/Xlib.h>
#include <X11/Xutil.h>

#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <ctime>
#include <fstream>
#include <optional>
#include <set>
#include <string>
#include <thread>

using Clock = std::chrono::system_clock;

namespace {

bool IsWindowThere(Display* display) {
    bool isThere = false;
    while (XPending(display) > 0) {
        XEvent event;
        XNextEvent(display, &event);
        isThere |= event.type == MapNotify && !event.xmap.override_redirect;
    }
    return isThere;
}

/// Texts and pictures have many colours; an empty window has few.
bool AreThereManyColours(Display* display) {
    constexpr int distance = 5;
    constexpr std::size_t many = 12;
    const int screen = DefaultScreen(display);
    XImage* image = XGetImage(display, DefaultRootWindow(display), 0, 0, DisplayWidth(display, screen),
                              DisplayHeight(display, screen), AllPlanes, ZPixmap);
    if (!image) return false;
    std::set<unsigned long> colours;
    for (int y = 0; y < image->height && colours.size() < many; y += distance)
        for (int x = 0; x < image->width; x += distance) colours.insert(XGetPixel(image, x, y));
    XDestroyImage(image);
    return colours.size() >= many;
}

/// The time at the beginning of the log line, since lines are written to the file in batches.
std::optional<Clock::time_point> WhenSaid(const char* text, const char* file) {
    std::ifstream stream(file);
    for (std::string line; std::getline(stream, line);) {
        if (line.find(text) == std::string::npos) continue;
        std::tm time{.tm_isdst = -1};
        int fraction = 0;  // in tenths of a millisecond
        std::sscanf(line.c_str(), "%d-%d-%d %d:%d:%d:%d", &time.tm_year, &time.tm_mon, &time.tm_mday, &time.tm_hour,
                    &time.tm_min, &time.tm_sec, &fraction);
        time.tm_year -= 1900;
        time.tm_mon -= 1;
        return Clock::from_time_t(std::mktime(&time)) + std::chrono::microseconds(fraction * 100);
    }
    return {};
}

pid_t Start(const char* command) {
    const pid_t child = fork();
    if (child) return child;
    const auto* output = std::freopen("/dev/null", "w", stdout);
    if (output) execl(command, command, nullptr);
    _exit(1);
}

}  // namespace

int main(int argc, char** argv) {
    Display* display = argc == 2 || argc == 4 ? XOpenDisplay(nullptr) : nullptr;
    if (!display) return std::fprintf(stderr, "FirstPicture COMMAND [TEXT FILE], with a display\n"), 2;
    XSelectInput(display, DefaultRootWindow(display), SubstructureNotifyMask);
    XSync(display, False);

    const auto start = Clock::now();
    const pid_t child = Start(argv[1]);
    const auto await = [&](auto&& isSeen) {
        while (!isSeen() && Clock::now() < start + std::chrono::seconds(10))
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
    };
    const auto print = [&](Clock::time_point end) {
        std::printf("%lld\n", static_cast<long long>((end - start) / std::chrono::milliseconds(1)));
    };
    bool isThere = false;
    await([&] { return (isThere = isThere || IsWindowThere(display)) && AreThereManyColours(display); });
    print(Clock::now());
    if (argc == 4) {
        std::optional<Clock::time_point> said;
        await([&] { return (said = WhenSaid(argv[2], argv[3])).has_value(); });
        print(said.value_or(Clock::now()));
    }
    kill(child, SIGTERM);
    waitpid(child, nullptr, 0);
}
