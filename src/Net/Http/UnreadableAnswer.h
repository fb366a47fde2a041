#pragma once

#include <Net/Services/Resources.h>
#include <Net/TavuException.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Log.h>

namespace TavuNet {

/// For `catch` blocks around the parsing of an answer: logs what is wrong with it, and throws an exception whose
/// message tells the user that the answer cannot be read.
[[noreturn]] inline void ThrowUnreadableAnswer(const Log& reader) {
    reader.Error("Unable to parse response from server: {0}", GetTypesAndMessage());
    throw TavuException(Resources::GetString("UnreadableAnswer"));
}

}  // namespace TavuNet
