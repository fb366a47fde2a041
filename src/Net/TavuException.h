#pragma once

#include <QString>

#include <stdexcept>

namespace TavuNet {

/// The base of our errors from the request layer upwards. Thrown inside a `catch` block it carries what was caught
/// there as its inner exception.
class TavuException : public std::runtime_error, public std::nested_exception {
public:
    explicit TavuException(const QString& message) : std::runtime_error(message.toStdString()) {}
};

}  // namespace TavuNet
