#pragma once

#include <Net/Http/TavuHttpResponse.h>
#include <Net/Services/Timeouts.h>

namespace TavuNet {

/// What the clients of the account service have in common. They are made for one request or for many, on any thread
/// with an event loop, and keep nothing but their time limit. Without an account service in the settings of the
/// installation they fail at once.
class MyTavuClientBase {
public:
    explicit MyTavuClientBase(std::chrono::milliseconds timeout = Timeouts::MyTavuDefault) : timeout_(timeout) {}

    std::chrono::milliseconds Timeout() const { return timeout_; }

private:
    std::chrono::milliseconds timeout_;
};

}  // namespace TavuNet
