#include <Platform/Process/MemoryPressure.h>

#include <gtest/gtest.h>

#include <barrier>
#include <cstdlib>
#include <cstring>
#include <thread>
#include <vector>

using namespace Platform;

namespace {

constexpr std::size_t megabyte = 1 << 20;

void* Fill(std::size_t size) {
    void* block = std::malloc(size);
    static_cast<volatile char*>(std::memset(block, 1, size))[0] = 2;  // or else the compiler leaves both calls out
    return block;
}

}  // namespace

TEST(MemoryPressure, ThreadsKeepLittleOfWhatTheyHaveFreed) {
#if __has_feature(address_sanitizer)
    GTEST_SKIP() << "the sanitizer has an allocator of its own";
#endif
    LimitFreeMemory();
    constexpr std::ptrdiff_t threads = 8;
    std::free(Fill(16 * megabyte));  // raises the limits of an allocator that is left to itself
    const quint64 before = MemoryUsage();

    std::barrier together(threads);  // so that each thread has memory of its own
    {
        std::vector<std::jthread> pool;
        for (int i = 0; i < threads; ++i)
            pool.emplace_back([&] {
                std::vector<void*> pictures;
                for (int picture = 0; picture < 30; ++picture) pictures.push_back(Fill(megabyte / 2));
                together.arrive_and_wait();
                for (void* picture : pictures) std::free(picture);
            });
    }

    EXPECT_LT(MemoryUsage(), before + 40 * megabyte);  // of 120
}
