#pragma once

#include <QDialog>

/// "Uzupełnij dane": who gets the payments that nobody can identify. He is chosen, or made for this purpose.
class TfrmImpKasaAskKontr : public QDialog {
public:
    static int Execute(QWidget *parent); ///< his "@I", kept for the firm; 0 when the user gave up

private:
    explicit TfrmImpKasaAskKontr(QWidget *parent);
    int m_chosen = 0;
};
