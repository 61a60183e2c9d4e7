// Our own files: written whole or not at all, for the person's eyes only, and never overwritten when damaged.
#pragma once

#include "base/Descriptor.h"

#include <QByteArray>
#include <QString>

#include <functional>
#include <optional>

namespace orvane::Files {

// Access rights as `chmod` writes them.
constexpr int ownerOnly = 0600;

// The whole file; nothing when there is none or it cannot be read.
std::optional<QByteArray> read(const QString& path);
// The same for a file that will be rewritten: one that exists but cannot be read is set aside first.
std::optional<QByteArray> readOwn(const QString& path);

// Puts the bytes in the file's place in one step: a temporary file with its final rights is written, flushed
// to the disk and renamed. Creates missing folders as makeFolder does. Throws an Error; the old file is then
// untouched.
void write(const QString& path, const QByteArray& bytes, int rights = ownerOnly);

// Changes when somebody edits or replaces the file, behind a link too. Empty when there is no file.
QString stamp(const QString& path);

// Like `write`, for the person's own file, whose stamp was `seen` when they approved the change. If the file has changed
// since, it stays as it is, and an Error says so. An existing file keeps its rights; a new one gets the person's usual
// rights. The path is canonical.
void writeForPerson(const QString& path, const QByteArray& bytes, const QString& seen);

// Opens the file or folder at a canonical path, so that a later replacement is not mistaken for it. Returns no descriptor
// if nothing is there. Throws an Error if a link on the way now leads elsewhere.
Descriptor hold(const QString& path);
// A path to the held file, even after a rename.
QString pathOf(const Descriptor& held);

// Appends the line and a line feed, or nothing if it throws an Error. Starts a new line if a crash cut off the last
// write. Creates the file. `Flush::yes` returns once the disk has the line.
enum class Flush { no, yes };
void appendLine(const QString& path, const QByteArray& line, Flush flush = Flush::no, int rights = ownerOnly);

// Creates the folder, 0700, with those above it; one that exists keeps its rights. Throws an Error.
void makeFolder(const QString& path);

// Whether a folder in a place open to all users can be trusted: no link, owned by this person, and writable by nobody
// else. Creates it if it is missing.
bool makePrivate(const QString& path);

// Renames a damaged file to "<name>.damaged", or ".damaged-2" and on, and logs it. Returns the new path.
QString setAside(const QString& path);
// Removes all copies of the file that were set aside; true when none is left.
bool removeSetAside(const QString& path);

// Removes the file, or the folder with its content; true when nothing is left.
bool remove(const QString& path);

} // namespace orvane::Files
