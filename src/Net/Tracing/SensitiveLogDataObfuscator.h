#pragma once

#include <string>

namespace TavuNet::SensitiveLogDataObfuscator {

/// Masks every access token, password and cookie in `text`, however long, with twenty x. Everything that is logged or
/// reported passes through here.
std::string Obscure(std::string text);

}  // namespace TavuNet::SensitiveLogDataObfuscator
