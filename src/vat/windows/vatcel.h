#pragma once

#include <QDialog>
#include <optional>

class RadioBox;

/// Asks before a VAT declaration is printed whether it is filed or corrects one that was.
class TfrmVatCel : public QDialog {
    Q_OBJECT

public:
    TfrmVatCel(const QString &form, bool correction, QWidget *parent = nullptr);

    bool isCorrection() const;

private:
    RadioBox *grpCel;
};

/// The user's answer; nothing when he gives up.
std::optional<bool> askWhetherCorrection(const QString &form, bool byDefault, QWidget *parent);
