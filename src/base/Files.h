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
// The same for a file that will be written anew: one that is there but cannot be read is set aside first.
std::optional<QByteArray> readOwn(const QString& path);

// Puts the bytes in the file's place in one step: a temporary file with its final rights is written, flushed
// to the disk and renamed. Creates missing folders as makeFolder does. Throws an Error; the old file is then
// untouched.
void write(const QString& path, const QByteArray& bytes, int rights = ownerOnly);

// Equal for as long as nobody changes the file or lays another in its place, behind a link too; empty when there is none.
QString stamp(const QString& path);

// The same as `write` for a file of the person's, who agreed to it when its stamp was `seen`: what came or changed there
// since then stays as it is, and an Error says so. It keeps its rights, and a new one gets those of any file that they make.
// The path is canonical.
void writeForPerson(const QString& path, const QByteArray& bytes, const QString& seen);

// Takes hold of the file or folder that lies at a canonical path, so that nothing laid in its place later is taken for it.
// Nothing there: no descriptor. Throws an Error when a link on the way leads elsewhere by now.
Descriptor hold(const QString& path);
// Leads to what is held, whatever became of its name.
QString pathOf(const Descriptor& held);

// Adds the line and a line feed at the end, or nothing when it throws an Error. After a write that a crash
// broke off, the line starts on one of its own. Creates the file. `Flush::yes` returns once the disk has it.
enum class Flush { no, yes };
void appendLine(const QString& path, const QByteArray& line, Flush flush = Flush::no, int rights = ownerOnly);

// Creates the folder, 0700, with those above it; one that exists keeps its rights. Throws an Error.
void makeFolder(const QString& path);

// Whether the folder can be trusted where anybody may make one: no link, this person's own, and written to by nobody
// else. Makes it when nothing is there.
bool makePrivate(const QString& path);

// Renames a damaged file to "<name>.damaged", or ".damaged-2" and on, and says so in the log. Gives the new
// path.
QString setAside(const QString& path);
// Removes what was set aside of the file, now or earlier; true when nothing is left.
bool removeSetAside(const QString& path);

// Removes the file or the folder with all in it; true when nothing is left.
bool remove(const QString& path);

} // namespace orvane::Files
