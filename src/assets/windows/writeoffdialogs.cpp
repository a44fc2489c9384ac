/*
 * Puts the questions that come before a write-off and, for all assets at once, carries it out.
 * askChoice returns the place of the chosen text, and its callers turn that number into a track
 * mask or a kind of document, so the order of the texts is part of the logic. In
 * writeOffAllAssets, refusing or giving up a question ends the matter before anything is written
 * off.
 */
#include "assets/windows/writeoffdialogs.h"

#include "assets/writeoffquestions.h"
#include "core/messages.h"
#include "ui/controls/radiobox.h"
#include "ui/dialogs/okcancel.h"
#include <QDialog>
#include <QLabel>
#include <QVBoxLayout>

/// The place of the chosen text; -1 when it was given up.
static int askChoice(const QString &question, const QStringList &texts, QWidget *parent, const QString &hint = {})
{
    QDialog dialog(parent);
    dialog.setWindowTitle("AMORTYZACJA");
    auto *choice = new RadioBox(question, texts);
    choice->choose(0);
    auto *layout = new QVBoxLayout(&dialog);
    layout->addWidget(choice);
    if (!hint.isEmpty())
        layout->addWidget(new QLabel(hint));
    layout->addWidget(new OkCancel(dialog));
    return dialog.exec() == QDialog::Accepted ? choice->chosen() : -1;
}

TrackMask askTracks(bool separate, QWidget *parent)
{
    // Without separate tracks there is nothing to choose between, so the user is not asked.
    if (!separate)
        return BothTracks;
    switch (
        askChoice("Dla amortyzacji", {"&bilansowej i podatkowej", "tylko b&ilansowej", "tylko &podatkowej"}, parent)) {
    case 0:
        return BothTracks;
    case 1:
        return InBalance;
    case 2:
        return InTax;
    default:
        return NoTrack;
    }
}

std::unique_ptr<QzTable> allAssets()
{
    // A table of its own, so that going through all assets does not move the row or follow the
    // filter of the open window. The caller owns it.
    auto assets = std::make_unique<QzTable>("ST");
    assets->open();
    return assets;
}

void writeOffAllAssets(TRokMiesiac month, QWidget *parent)
{
    if (!confirmed("Dokonujesz odpisu za " + shoutedMonth(month) + " dla WSZYSTKICH środków. Kontynuować?"))
        return;
    const int documents = askChoice("Dowody wewnętrzne z odpisami",
                                    {"&jeden wspólny dowód", "&osobny dowód dla każdego środka", "&nie twórz dowodów"},
                                    parent, "Do księgi wpisze je „Księguj” w oknie Dowody wewnętrzne.");
    if (documents >= 0) {
        TSrDM &module = dataModule<TSrDM>();
        // The place becomes the enum value directly, so the texts above must keep its order. The
        // temporary table lives until the call returns.
        module.writeOffMonth(*allAssets(), month, WriteOffDocuments(documents));
    }
}
