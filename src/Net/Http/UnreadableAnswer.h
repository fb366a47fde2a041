#pragma once

#include <Net/Services/Resources.h>
#include <Net/TavuException.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Log.h>

namespace TavuNet {

/// For `catch` blocks around the reading of an answer: the log says what is wrong with it, and people hear that it
/// cannot be read.
[[noreturn]] inline void ThrowUnreadableAnswer(const Log& reader) {
    const auto reason = std::current_exception();
    reader.Error("Unable to parse response from server: {0}: {1}", GetInnerExceptionChainText(reason),
                 GetMessage(reason));
    throw TavuException(Resources::GetString("UnreadableAnswer"));
}

}  // namespace TavuNet
