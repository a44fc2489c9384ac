// Write-offs are done and taken back month by month: a month takes along what is missing before it, and removing one
// removes the later ones.

#include "assets/srdm.h"

#include "assets/writeoffquestions.h"
#include "base/formats.h"
#include "base/plurals.h"
#include "base/polish.h"
#include "core/closedperiod.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "core/progress.h"
#include "core/session.h"
#include "core/typedrows.h"

QString ShoutedMonth(TRokMiesiac month)
{
    return PolishUpperCase(MonthName(month.miesiac)) + ' ' + QString::number(month.rok);
}

QString FillQuestion(const AssetBook &book, TRokMiesiac month)
{
    return "Wykonanie odpisu dla środka " + book.shoutedName() + " za miesiąc " + ShoutedMonth(month)
        + " spowoduje uzupełnienie wszystkich brakujących odpisów za poprzednie miesiące. Kontynuować?";
}

QString RemoveLaterQuestion(const AssetBook &book, TRokMiesiac month)
{
    return "Usunięcie odpisu dla środka " + book.shoutedName() + " za miesiąc " + ShoutedMonth(month)
        + " spowoduje usunięcie wszystkich odpisów wykonanych w następnych miesiącach. Kontynuować?";
}

bool ConfirmWriteOffRemoval(const AssetBook &book, TRokMiesiac month)
{
    const std::vector<BookMonth> booked = book.bookedFrom(month);
    if (booked.empty())
        return true;
    const bool thisOne = booked.front().month() == month;
    const int others = int(booked.size()) - (thisOne ? 1 : 0);
    QString question;
    if (thisOne)
        question = "Chcesz usunąć odpis, który jest już ujęty na dowodzie wewnętrznym nr "
            + booked.front().documentNumber + ". ";
    if (others == 1)
        question += QString("Kolejny odpis ujęty jest na ")
            + (thisOne ? "innym dowodzie." : "dowodzie wewnętrznym nr " + booked.front().documentNumber + '.');
    else if (others > 1)
        question += "Kolejne odpisy ujęte są na " + QString::number(others) + (thisOne ? " innych" : "") + " dowodach.";
    question += booked.size() == 1 ? "\rUsunięcie odpisu nie spowoduje modyfikacji tego dowodu."
                                   : "\rUsunięcie odpisów nie spowoduje modyfikacji tych dowodów.";
    return confirmed(question + " Kontynuować?");
}

void TSrDM::CheckNoPendingOperation() const
{
    if (tblOperacST.state() == DatasetState::Insert)
        throw Error("W oknie " + tblOperacST.OutTableName()
                    + " została dodana nowa operacja, która musi być zatwierdzona lub anulowana.");
}

void TSrDM::CheckWriteOffLock(RowOperation operation, QDate date) const
{
    static constexpr std::array verbs{"usunąć", "zatwierdzić", "poprawić"};
    const QDate closed = GeneralCloseDate();
    QDate lock = closed;
    for (const auto &[last, ofTax] : rowsOf<QDate, QDate>( // somebody else may have written it off by now
             R"(SELECT "Ostatni odpis","Ostatni odpis P" FROM firm."ST" WHERE "@I"=?1)", {tblST["@I"].asInteger()}))
        lock = std::max({lock, last, ofTax});
    if (date > closed && date >= lock)
        return;
    const QString start = QString("Nie możesz ") + verbs.at(std::size_t(operation)) + " tej pozycji.\rOkres do daty "
        + formatDate(lock) + " (włącznie) jest zamknięty";
    throw Error(start + (closed.isValid() && date <= closed ? "." : " ze względu na wykonane odpisy amortyzacyjne."));
}

void TSrDM::showChangedPlan()
{
    for (QzTable *table : {&tblAmortST, &tblOperacST})
        if (table->active() && !table->isEditing())
            table->RefreshKeepPosition();
    tblST.NotifyWindow(AssetMessage::PlanChanged);
}

// --- Taken back

namespace {

/// What goes when the write-offs from a month on are taken back.
class Removal {
public:
    Removal(TRokMiesiac month, TrackMask mask) : m_month(month), m_mask(mask) { }

    /// Answers whether the asset has any.
    bool add(const AssetBook &book)
    {
        bool any = false;
        for (const BookMonth &row : book.months()) {
            if (row.month() < m_month || !row.isWrittenOff(book.widened(m_mask)))
                continue;
            any = true;
            later = later || row.month() > m_month;
            if (row.isBooked())
                documents[*row.document] = row.documentNumber;
            QDate &first = row.isBooked() ? m_firstBooked : m_first;
            first = first.isNull() ? row.month().LastDayDate() : std::min(first, row.month().LastDayDate());
        }
        return any;
    }
    /// The closed books keep what internal documents have brought into them. The rest may go, if the user insists.
    void checkClosedPeriod() const
    {
        if (m_firstBooked.isValid())
            CheckClosedPeriod(RowOperation::Delete, false, m_firstBooked);
        if (m_first.isValid())
            CheckClosedPeriod(RowOperation::Delete, true, m_first);
    }

    bool later = false; ///< write-offs of further months go along
    std::map<int, QString> documents; ///< that book them, with their numbers

private:
    const TRokMiesiac m_month;
    const TrackMask m_mask;
    QDate m_firstBooked, m_first;
};

} // namespace

void CheckMayRemove(const AssetBook &book, TRokMiesiac month, TrackMask mask)
{
    Removal removal(month, mask);
    removal.add(book);
    removal.checkClosedPeriod();
}

void TSrDM::UndoAssetWriteOff(TRokMiesiac month, TrackMask mask)
{
    CheckNoPendingOperation();
    const AssetBook book(tblST["@I"].asInteger());
    Removal removal(month, mask);
    if (!removal.add(book))
        return;
    removal.checkClosedPeriod();
    if (!ConfirmWriteOffRemoval(book, month) || (removal.later && !confirmed(RemoveLaterQuestion(book, month))))
        return;
    Transaction together(database(), folderOf("AMORTST"));
    AssetBook now(book.asset); // others may have been quicker
    now.undoFrom(month, mask);
    now.store();
    together.commit();
    tblST.RefreshKeepPosition();
    showChangedPlan();
}

bool TSrDM::IsAnySeparate() const
{
    return !database().value(R"(SELECT 1 FROM firm."ST" WHERE "Oddzielna amortyzacja"=1 LIMIT 1)").isNull();
}

QList<int> ShownAssets(const QzTable &assets)
{
    QList<int> shown;
    for (int row = 0; row < assets.recordCount(); ++row) {
        const RowPeek peek(assets, row);
        shown << assets["@I"].asInteger();
    }
    return shown;
}

void TSrDM::UndoMonthWriteOffs(const QzTable &assets, TRokMiesiac month, TrackMask mask)
{
    if (mask == NoTrack)
        return;
    CheckNoPendingOperation();
    Removal removal(month, mask);
    QList<int> written;
    for (const int asset : ShownAssets(assets))
        if (removal.add(AssetBook(asset)))
            written << asset;
    if (written.isEmpty())
        return InfoMsg("Od miesiąca " + ShoutedMonth(month) + " nie ma odpisów do usunięcia.");
    removal.checkClosedPeriod();
    QString question = "Usuwasz odpisy za " + ShoutedMonth(month) + " dla WSZYSTKICH środków ("
        + QString::number(written.size()) + ").";
    if (removal.later)
        question += "\rUsunięte zostaną także wszystkie odpisy wykonane w następnych miesiącach.";
    if (removal.documents.size() == 1)
        question += "\rOdpisy ujęte są na dowodzie wewnętrznym nr " + removal.documents.begin()->second
            + ". Ich usunięcie nie spowoduje modyfikacji tego dowodu.";
    else if (!removal.documents.empty())
        question += "\rOdpisy ujęte są na " + QString::number(removal.documents.size())
            + " dowodach wewnętrznych. Ich usunięcie nie spowoduje modyfikacji tych dowodów.";
    if (!confirmed(question + " Kontynuować?"))
        return;

    Progress progress(2, int(written.size()), "Usuwanie odpisów", "Usuwanie odpisów");
    Transaction together(database(), folderOf("AMORTST"));
    for (const int asset : written) {
        AssetBook book(asset);
        progress.step(book.card()["Nr ewidencyjny"].asString() + " - " + book.card()["Nazwa"].asString());
        if (progress.broken())
            throw AbortError();
        book.undoFrom(month, mask);
        book.store();
    }
    together.commit();
    tblST.RefreshKeepPosition();
    showChangedPlan();
}
