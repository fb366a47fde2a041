#pragma once

#include <QString>

#include <stdexcept>

namespace TavuNet {

/// The base of our errors from the request layer upwards. Thrown inside a `catch` block it carries what was caught
/// there as its inner exception.
class TavuException : public std::runtime_error, public std::nested_exception {
public:
    explicit TavuException(const QString& message) : std::runtime_error(message.toStdString()) {}
    TavuException(const QString& message, const std::exception_ptr& inner)
        : std::runtime_error(message.toStdString()), std::nested_exception(Around(inner)) {}

private:
    static std::nested_exception Around(const std::exception_ptr& inner) {
        try {
            if (inner) std::rethrow_exception(inner);
        } catch (...) {
            return {};
        }
        return {};
    }
};

/// A file that should be there is not.
struct TavuFileNotFoundException : TavuException {
    explicit TavuFileNotFoundException(const QString& path) : TavuException("File not found: " + path), path(path) {}

    QString path;
};

/// Time is up. Who waited for another machine wraps it, so that the message can say for which:
///
///     throw TavuException("Timeout connecting to server attic", std::make_exception_ptr(TimeoutException()));
struct TimeoutException : std::exception {
    const char* what() const noexcept override { return "The operation has timed out."; }
};

}  // namespace TavuNet
