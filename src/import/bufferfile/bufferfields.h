#pragma once

#include "import/bufferfile/bufferfile.h"
#include "import/bufferfile/names.h"
#include <functional>

class Field;
/// The kinds of records of a buffer file that repeat the columns of a table. Those of the shares name owners and firms.
enum class BufferKind { Owner, Firm, BankAccount, Contractor };

/// The row on which `row` stands as a record, without its line end.
QString writeBufferRecord(BufferKind kind, const Table &row, BufferNames &names);

/// Gives a new row what a record says. An empty field clears its column, and so does a text that its list hasn't.
/// Throws for what is no date or number where one belongs.
void readBufferRecord(BufferKind kind, const QStringList &record, Table &row, BufferNames &names);
/// Errors of `work` tell in which line the record stands.
void inLine(const BufferRecord &record, const std::function<void()> &work);

/// One value as the file has it, with its ";": "Tak;", "31-12-2024;", "1234.5;".
QString bufferField(const Field &field);
/// Takes such a value; `text` is without the ";".
void setFromBuffer(Field &field, const QString &text);
