#pragma once

#include <functional>
#include <type_traits>

namespace TavuNet {

/// Sets a value now and another one when it ends, however that comes about:
///
///     const ActionScope busy([this](bool isBusy) { SetIsBusy(isBusy); }, true, false);
template <class T>
class ActionScope {
public:
    ActionScope(std::type_identity_t<std::function<void(T)>> action, T beginValue, T endValue)
        : action_(std::move(action)), endValue_(std::move(endValue)) {
        action_(std::move(beginValue));
    }
    ActionScope(const ActionScope&) = delete;
    ~ActionScope() { action_(std::move(endValue_)); }

private:
    std::function<void(T)> action_;
    T endValue_;
};

}  // namespace TavuNet
