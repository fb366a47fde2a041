#include "PixelMemory.h"

#include <algorithm>
#include <memory>
#include <mutex>
#include <vector>

namespace Tavu {

namespace {

constexpr qsizetype mostFreeBytes = 16 << 20;

struct Block {
    explicit Block(qsizetype size) : size(size), pixels(new uchar[std::size_t(size)]) {}

    const qsizetype size;
    const std::unique_ptr<uchar[]> pixels;
};

/// The pixel buffers that deleted pictures have left. Tiles of one kind are all of one size, so the next picture mostly
/// fits into one of them.
class FreeBlocks {
public:
    std::unique_ptr<Block> Take(qsizetype size) {
        std::scoped_lock lock(mutex_);
        const auto fitting = std::ranges::find(blocks_, size, [](const auto& block) { return block->size; });
        if (fitting == blocks_.end()) return std::make_unique<Block>(size);
        auto block = std::move(*fitting);
        blocks_.erase(fitting);
        bytes_ -= size;
        return block;
    }

    void Leave(std::unique_ptr<Block> block) {
        std::scoped_lock lock(mutex_);
        bytes_ += block->size;
        blocks_.push_back(std::move(block));
        for (; bytes_ > mostFreeBytes; blocks_.erase(blocks_.begin())) bytes_ -= blocks_.front()->size;
    }

private:
    std::mutex mutex_;
    std::vector<std::unique_ptr<Block>> blocks_;  ///< the oldest first
    qsizetype bytes_ = 0;
};
FreeBlocks& freeBlocks = *new FreeBlocks;  // never destroyed, since pictures may outlive static objects

}  // namespace

QImage MakeCanvas(QSize size) {
    const qsizetype line = qsizetype(size.width()) * 4;
    if (size.isEmpty() || line * size.height() > mostFreeBytes) return {};
    Block* block = freeBlocks.Take(line * size.height()).release();
    const auto leave = [](void* left) { freeBlocks.Leave(std::unique_ptr<Block>(static_cast<Block*>(left))); };
    return QImage(block->pixels.get(), size.width(), size.height(), line, QImage::Format_RGB32, leave, block);
}

}  // namespace Tavu
