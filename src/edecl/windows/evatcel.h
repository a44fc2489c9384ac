#pragma once

#include "edecl/declaration.h"
#include <QDialog>

class CalcEdit;
class QFormLayout;
class QPlainTextEdit;
class RadioBox;

/// What an e-declaration is about to be written for, as far as its options depend on it.
struct DeclarationSubject {
    enum class Form { Vat7, Vat12, Pit28, Pit36L };
    Form form = Form::Vat7;
    int year = 0;
    int month = 0; ///< 0 is January
    QString vatForm = "VAT-7"; ///< or "VAT-7K", "VAT-7D"
    // What the books say of the owner's advances on income tax
    bool quarterly = false;
    Currency advances; ///< of the whole year
    Currency lastAdvance; ///< of December or the fourth quarter
    bool onPaper = false; ///< it is printed: nothing about signing is asked
    bool byScale = false; ///< PIT-36 in place of PIT-36L, for the program that files it
    bool underway = false; ///< the VAT-7 is signed and not confirmed: it goes on as it is, and nothing is asked of it

    /// The year whose income proves who sends an unsigned declaration: two years before it is sent.
    int incomeYear() const;
};

/// Asks how an e-declaration is to be written: first or correcting, signed or with authorization data, and for income
/// tax the advances. It starts with the options given.
class TfrmEVatCel : public QDialog {
    Q_OBJECT

public:
    enum class Document { Vat7, VatUE, VatUEK };

    TfrmEVatCel(const DeclarationSubject &subject, const DeclarationOptions &start, QWidget *parent = nullptr);

    Document document() const;
    DeclarationOptions options() const;

private:
    QFormLayout *layOutAmounts();
    void documentChosen();
    void enableChoices();
    void setAdvances(const Advances &advances);
    void colourChangedAdvances();

    const DeclarationSubject m_subject;
    const bool m_authorizationByDefault;
    RadioBox *grpTypVat, *grpTypPodpisu, *grpCel;
    CalcEdit *ePrevRok, *eNaleznaZaliczka, *eOstatniaZaliczka, *eSumaZaliczek;
    QPlainTextEdit *memUzasadnienie;
};
