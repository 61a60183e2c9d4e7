// The exceptions: Error for a failure, Cancelled for a stop.
#pragma once

#include <QString>

#include <exception>

namespace orvane {

// A failure: which part of the system reports it, its code there, and an English sentence.
class Error : public std::exception {
public:
    Error(QString domain, int code, QString description);
    explicit Error(QString description) : Error("orvane", 0, std::move(description)) {}

    QString domain;
    int code = 0;
    QString description;

    const char* what() const noexcept override { return m_what.constData(); }

    // From errno, in the domain "posix": `Error::fromErrno("Could not write " + path)`.
    static Error fromErrno(const QString& action);
    static Error fromErrno(const QString& action, int code);

private:
    QByteArray m_what;
};

// The work was stopped. Not an Error, so that `catch (const Error&)` never takes a stop for a failure.
class Cancelled : public std::exception {
public:
    const char* what() const noexcept override { return "cancelled"; }
};

// The text of any caught exception: an Error's description, else its what().
QString describe(const std::exception_ptr& error);
QString describe(const std::exception& error);

} // namespace orvane
