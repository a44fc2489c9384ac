#pragma once

#include <QString>

class QWidget;

/// Makes another, empty database where the user wants it, with the settings of the installation. Answers its folder, or
/// "" when the user left it at that.
QString makeNewDatabase(QWidget *parent);
