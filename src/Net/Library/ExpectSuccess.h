#pragma once

#include <Net/Http/TavuHttpResponse.h>

namespace TavuNet {

/// For requests whose answer says nothing but whether it worked: fails when it did not.
inline Async::Task<> ExpectSuccess(Async::Task<std::shared_ptr<TavuHttpResponse>> answer, std::stop_token token) {
    const auto response = co_await answer;
    co_await response->ThrowIfUnsuccessfulAsync(token);
}

}  // namespace TavuNet
