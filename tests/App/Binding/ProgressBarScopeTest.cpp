#include <App/Binding/ProgressBarScope.h>

#include <gtest/gtest.h>
#include <optional>

using namespace Tavu;

TEST(ProgressBarScope, IsBusyUntilTheLastWorkHasEnded) {
    struct Page : IProgressBarControl {
        std::shared_ptr<ReferenceCountedProgressBar> ProgressBar() const override { return bar; }
        const std::shared_ptr<ReferenceCountedProgressBar> bar = Async::Make<ReferenceCountedProgressBar>();
    };
    auto page = std::make_unique<Page>();
    const auto bar = page->bar;
    int changes = 0;
    QObject::connect(bar.get(), &ReferenceCountedProgressBar::isBusyChanged, [&] { ++changes; });

    auto load = std::make_optional<ProgressBarScope>(page.get());
    auto command = std::make_optional<ProgressBarScope>(page.get());
    load.reset();
    EXPECT_TRUE(bar->IsBusy());
    page.reset();
    command.reset();
    EXPECT_FALSE(bar->IsBusy());
    EXPECT_EQ(changes, 2);

    const ProgressBarScope nowhere(static_cast<const IProgressBarControl*>(nullptr));
}
