/*
 * Builds Errors from errno codes and turns caught exceptions into text; the pointer form of
 * describe unwraps its exception for the other form.
 */
#include "base/Error.h"

#include <cerrno>
#include <cstring>

namespace orvane {

// m_what is made from the member, as the parameter is moved from by then. This relies on
// description being declared before m_what.
Error::Error(QString domain, int code, QString description)
    : domain(std::move(domain)),
      code(code),
      description(std::move(description)),
      m_what(this->description.toUtf8()) {}

Error Error::fromErrno(const QString& action) { return fromErrno(action, errno); }

Error Error::fromErrno(const QString& action, int code) {
    return {"posix", code, action + ": " + QString::fromLocal8Bit(std::strerror(code))};
}

QString describe(const std::exception& error) {
    if (auto* ours = dynamic_cast<const Error*>(&error)) return ours->description;
    return QString::fromUtf8(error.what());
}

QString describe(const std::exception_ptr& error) {
    try {
        // A null pointer throws nothing and ends in an empty text.
        if (error) std::rethrow_exception(error);
    } catch (const std::exception& caught) {
        return describe(caught);
    } catch (...) {
        return "unknown error";
    }
    return {};
}

} // namespace orvane
