// Starts a program and prints after how many milliseconds somebody in front of the screen sees more than an empty
// window, and then after how many FILE says TEXT. The program is ended.
//
//     FirstPicture COMMAND [TEXT FILE]
//
// It takes a display without a window manager, for nothing else.
#include <X11/Xlib.h>
#include <X11/Xutil.h>

#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <set>
#include <string>
#include <thread>

using Clock = std::chrono::steady_clock;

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

/// Letters and pictures have many; an empty window has few.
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

bool Says(const char* file, const char* text) {
    std::ifstream stream(file);
    return std::string(std::istreambuf_iterator(stream), {}).find(text) != std::string::npos;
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
    const auto printWhen = [&](auto&& isSeen) {
        while (!isSeen() && Clock::now() < start + std::chrono::seconds(10))
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        std::printf("%lld\n", static_cast<long long>((Clock::now() - start) / std::chrono::milliseconds(1)));
    };
    bool isThere = false;
    printWhen([&] { return (isThere = isThere || IsWindowThere(display)) && AreThereManyColours(display); });
    if (argc == 4) printWhen([&] { return Says(argv[3], argv[2]); });
    kill(child, SIGTERM);
    waitpid(child, nullptr, 0);
}
