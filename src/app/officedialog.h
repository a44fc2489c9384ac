#pragma once

#include <QString>

class QWidget;

/// Asks for the computer that shall keep the books of an office, and copies the open database there. Answers its name
/// as a database; "" when the user thought better of it. ADMIN is shown the first passwords of all others.
QString moveToServer(QWidget *parent);
