// Write-offs are done and taken back month by month: a month takes along what is missing before it, and removing one
// removes the later ones.

#include "assets/srdm.h"

#include "assets/writeoffquestions.h"
#include "base/formats.h"
#include "base/plurals.h"
#include "base/polish.h"
#include "core/closedperiod.h"
#include "core/condmessages.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "core/progress.h"
#include "core/session.h"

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
    for (const char *column : {"Ostatni odpis", "Ostatni odpis P"})
        lock = std::max(lock, tblST[column].asDate());
    if (date > closed && date >= lock)
        return;
    const QString start = QString("Nie możesz ") + verbs.at(std::size_t(operation)) + " tej pozycji.\rOkres do daty "
        + formatDate(lock) + " (włącznie) jest zamknięty";
    throw Error(start + (closed.isValid() && date <= closed ? "." : " ze względu na wykonane odpisy amortyzacyjne."));
}

void TSrDM::showChangedPlan()
{
    if (tblAmortST.active() && !tblAmortST.isEditing())
        tblAmortST.RefreshKeepPosition();
    tblST.NotifyWindow(AssetMessage::PlanChanged);
}

// --- One asset

std::optional<TRokMiesiac> TSrDM::WriteOffAsset(TrackMask mask)
{
    CheckNoPendingOperation();
    const AssetBook book(tblST["@I"].asInteger());
    const TRokMiesiac month{tblAmortST["Rok"].asInteger(), tblAmortST["Miesiac"].asInteger()};
    const int place = book.find(month);
    mask = book.widened(mask);
    if (place < 0 || std::ranges::none_of(tracks, [&](Track track) {
            const PlanMonth &row = book.months()[std::size_t(place)].tracks[track];
            return mask & maskOf(track) && row.plan && !row.writtenOff;
        }))
        return {};
    const auto agrees = [](const QString &question) {
        return ConfirmMsg(question, Buttons::YesNo, Answer::Yes) == Answer::Yes;
    };
    if (!agrees("Dokonać odpisu za miesiąc " + ShoutedMonth(month) + " dla środka " + book.shoutedName() + "?")
        || (book.lacksEarlier(month, mask) && !agrees(FillQuestion(book, month))))
        return {};
    Transaction together(database(), folderOf("AMORTST"));
    AssetBook now(book.asset); // others may have been quicker
    const auto first = now.writeOff(month, mask);
    now.store();
    together.commit();
    tblST.RefreshKeepPosition();
    showChangedPlan();
    return first;
}

/// Whether something was removed. `forMany`: the user may switch the question about later months off.
static bool removeWriteOffs(int asset, TRokMiesiac month, TrackMask mask, bool forMany)
{
    const AssetBook book(asset);
    mask = book.widened(mask);
    const int place = book.find(month);
    if (place < 0 || !(book.months()[std::size_t(place)].isWrittenOff(mask) || book.hasLater(month, mask)))
        return false;
    if (!ConfirmWriteOffRemoval(book, month))
        return false;
    if (book.hasLater(month, mask)) {
        const QString question = RemoveLaterQuestion(book, month);
        if (forMany ? ShowCondWarning(25, question, CondKind::Question) != Answer::Yes : !confirmed(question))
            return false;
    }
    Transaction together(database(), folderOf("AMORTST"));
    AssetBook now(asset);
    now.undoFrom(month, mask);
    now.store();
    together.commit();
    return true;
}

void TSrDM::UndoAssetWriteOff(TRokMiesiac month, TrackMask mask)
{
    CheckNoPendingOperation();
    CheckClosedPeriod(RowOperation::Delete, false, month.LastDayDate());
    if (!removeWriteOffs(tblST["@I"].asInteger(), month, mask, false))
        return;
    tblST.RefreshKeepPosition();
    showChangedPlan();
}

// --- All assets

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

void TSrDM::UndoMonthWriteOffs(QzTable &assets, TRokMiesiac month, TrackMask mask)
{
    if (mask == NoTrack)
        return;
    CheckNoPendingOperation();
    CheckClosedPeriod(RowOperation::Delete, false, month.LastDayDate());
    ReenableCondWarning(25);
    const QList<int> shown = ShownAssets(assets);
    const auto refresh = qScopeGuard([this] {
        tblST.RefreshKeepPosition();
        showChangedPlan();
    });
    Progress progress(2, int(shown.size()), "Usuwanie odpisów", "Usuwanie odpisów");
    for (const int asset : shown) {
        const Row card = StoredRows("ST", R"("@I"=?1)", {asset}).value(0);
        progress.step(card["Nr ewidencyjny"].asString() + " - " + card["Nazwa"].asString());
        if (progress.broken())
            throw AbortError();
        const bool oneTrack = !card["Oddzielna amortyzacja"].asBoolean();
        removeWriteOffs(asset, month, oneTrack ? BothTracks : mask, true);
    }
}
