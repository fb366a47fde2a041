#pragma once

#include <string>

namespace TavuNet::SensitiveLogDataObfuscator {

/// Masks every access token, password and cookie in `text`, however long, with twenty x. Whatever is logged or reported
/// passes here.
std::string Obscure(std::string text);

}  // namespace TavuNet::SensitiveLogDataObfuscator
