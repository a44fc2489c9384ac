/*
 * Asks for the contractor who will get payments that can't be identified. He is either picked in a
 * ContractorChoice and confirmed with OK, or made by a button; both ways end in one lambda that
 * notes his key and accepts the dialog. Execute() hands that key to the caller, or 0 after a
 * refusal.
 */
#include "cash/statements/windows/impkasaaskkontr.h"

#include "cash/importcontractor.h"
#include "cash/statements/windows/impkasakontr.h"
#include "ui/controls/guarded.h"
#include "ui/controls/helpkey.h"
#include "ui/controls/icons.h"
#include "ui/dialogs/arrowmeanwhile.h"
#include "ui/windows/gridwindow.h"
#include <QBoxLayout>
#include <QLabel>
#include <QPushButton>

static QLabel *explanation(const QString &text)
{
    auto *label = new QLabel(text);
    label->setWordWrap(true);
    return label;
}

TfrmImpKasaAskKontr::TfrmImpKasaAskKontr(QWidget *parent) : QDialog(parent)
{
    setObjectName("frmImpKasaAskKontr");
    setWindowTitle("Uzupełnij dane");
    setWindowIcon(themeIcon("document-import"));
    addHelpKey(*this, "2010");

    auto *choice = new ContractorChoice;
    // Notes the key before accept(), as Execute() reads m_chosen once the dialog has ended.
    const auto take = [this](int contractor) {
        m_chosen = contractor;
        accept();
    };
    // The new contractor's key is used at once; what is picked in the boxes above plays no part.
    auto *create = commandButton("&Utwórz", [take] { take(newImportContractor()); });
    auto *ok = commandButton("&OK", [take, choice] {
        // Thrown before anything is set, so without a choice the contractor kept so far doesn't
        // change.
        if (choice->contractor() == 0)
            throw Error("Nieokreślone pola.");
        SetImportContractor(choice->contractor());
        take(choice->contractor());
    });
    stopsEnter(*ok);
    auto *cancel = commandButton("&Anuluj", [this] { reject(); });

    auto *layout = new QVBoxLayout(this);
    layout->addWidget(
        explanation("Przed rozpoczęciem importu płatności należy określić kontrahenta, który zostanie "
                    "przypisany do płatności, dla których nie będzie możliwe automatyczne zidentyfikowanie "
                    "właściwego kontrahenta."));
    layout->addWidget(new QLabel("Wybierz takiego kontrahenta z kartoteki:"));
    layout->addWidget(choice);
    auto *creating = new QHBoxLayout;
    creating->addWidget(explanation("lub utwórz automatycznie kontrahenta o nazwie Nieznany (import płatności):"), 1);
    creating->addWidget(create);
    layout->addLayout(creating);
    layout->addWidget(
        explanation("Wybranego kontrahenta można w razie potrzeby zmienić w menu USTAWIENIA - KONFIGURACJA "
                    "- KASA/BANK."));
    auto *buttons = new QHBoxLayout;
    buttons->addStretch();
    buttons->addWidget(ok);
    buttons->addWidget(cancel);
    layout->addLayout(buttons);
    setMinimumWidth(fontMetrics().averageCharWidth() * 75);
    // The focus starts on the button that makes the contractor, not on the boxes for choosing one.
    create->setFocus();
}

int TfrmImpKasaAskKontr::Execute(QWidget *parent)
{
    const ArrowMeanwhile arrow;
    TfrmImpKasaAskKontr dialog(parent);
    // Any other end, such as Esc, gives 0.
    return dialog.exec() == Accepted ? dialog.m_chosen : 0;
}
