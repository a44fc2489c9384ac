#pragma once

#include <QStringList>

class Database;

/// Those of the general tables that are empty get the rows of a new database: the zloty, Poland, the forms of payment.
/// Users and their groups are not among them.
void addFirstRows(Database &database, const QStringList &tables);
