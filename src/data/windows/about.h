#pragma once

#include <QDialog>

/// "O programie": name, version, and where its maker is found.
class TAboutF : public QDialog {
    Q_OBJECT

public:
    explicit TAboutF(QWidget *parent = nullptr);
};
