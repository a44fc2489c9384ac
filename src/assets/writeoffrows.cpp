#include "assets/writeoffrows.h"

#include "base/formats.h"
#include "core/closedperiod.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/typedrows.h"

bool WithinLimit(Currency before, Currency now, Currency plannedBookValue)
{
    return now <= before + positive(plannedBookValue) + Currency::fromRaw(10);
}

void WriteOffRows::bind()
{
    tblAmortST.setIndexName("@I_ST;Rok;Miesiac");
    tblAmortST["Miesiac"].onGetText = [](const Field &month, bool) { return MonthName(month.asInteger()); };
    tblAmortST.on.calcFields += [this] {
        tblAmortST["Okres"] = MonthName(tblAmortST["Miesiac"].asInteger()) + ' ' + tblAmortST["Rok"].asString();
    };
    for (const char *column : {"Plan", "Amortyzacja"})
        tblAmortST[column].onChange += [this](const Field &field) {
            if (!tblST["Oddzielna amortyzacja"].asBoolean())
                tblAmortST[field.name() + PVariantSuffix(TaxTrack)] = field;
        };
    tblAmortST.on.beforeInsert += [] { throw AbortError(); }; // the plan has its months; Enter behind the last one
    tblAmortST.on.beforeDelete +=
        [] { throw Error("Miesiące planu wynikają z operacji. Odpis usuwa polecenie \"Usuń odpis\"."); };
    tblAmortST.on.beforePost += [this] { check(); };
    tblAmortST.inside.beforeWrite += [this] {
        if (m_typed.done != NoTrack
            && hasRows(R"(firm."AMORTST" WHERE "@I"=?1 AND "@I_NR_DOWODU">0)", {tblAmortST["@I"].value()}))
            throw Error("Inny użytkownik ujął tymczasem ten odpis na dowodzie wewnętrznym.");
        if (m_typed.removed)
            m_typed.removed->refuseChangedMeanwhile();
    };
    tblAmortST.inside.changed += [this] { stored(); };
    tblAmortST.on.afterPost += tblAmortST.on.afterDelete += [this] {
        tblST.RefreshKeepPosition();
        m_writeOffs.showChangedPlan();
    };
}

namespace {

/// What the user did to one track of a month.
struct TypedTrack {
    TypedTrack(const QzTable &months, Track track, const AssetBook &book)
        : track(track), suffix(PVariantSuffix(track)), plan(months["Plan" + suffix]),
          done(months["Amortyzacja" + suffix]),
          before((done.oldValue().isNull() ? plan : done).oldValue().value<Currency>()),
          bookValue(months["Plan. wartosc ksiegowa" + suffix].asCurrency())
    {
        const TRokMiesiac month{months["Rok"].asInteger(), months["Miesiac"].asInteger()};
        Currency open; // planned after it, and given up for it
        for (const BookMonth &later : book.months()) {
            const PlanMonth &row = later.tracks[track];
            if (later.month() <= month || row.value.isZero())
                continue;
            if (!row.writtenOff)
                open += row.plan.value_or(Currency());
            bookValue = std::min(bookValue, row.plannedBookValue + open);
        }
    }
    bool planChanged() const { return plan.value() != plan.oldValue(); }
    bool isDone() const { return !done.isNull() && done.value() != done.oldValue(); }
    bool isRemoved() const { return done.isNull() && !done.oldValue().isNull(); }
    Currency limit() const { return before + positive(bookValue); }

    Track track;
    QString suffix;
    Field &plan, &done;
    Currency before, bookValue;
};

/// "dla amortyzacji bilansowej 1 200,00,  dla amortyzacji podatkowej 900,00"
QString limits(const std::vector<TypedTrack> &typed, bool separate, bool (TypedTrack::*changed)() const)
{
    QString text;
    for (const TypedTrack &track : typed)
        if ((track.*changed)()) {
            if (track.track == BalanceTrack)
                text = (separate ? "dla amortyzacji bilansowej " : "") + formatAmount(track.limit());
            else
                text += (text.isEmpty() ? "" : ", ") + QString(" dla amortyzacji podatkowej ")
                    + formatAmount(track.limit());
        }
    return text;
}

void refuseOverLimit(const QString &what, const QString &limits)
{
    WarningMsg(what + " nie może przekroczyć planowanej wartości aktualnej (" + limits + ")");
    throw AbortError();
}

} // namespace

void WriteOffRows::check()
{
    m_typed = {};
    const bool separate = tblST["Oddzielna amortyzacja"].asBoolean();
    const bool booked = tblAmortST["@I_NR_DOWODU"].asInteger() > 0;
    if (booked && tblAmortST["Amortyzacja"].isNull() != tblAmortST["Amortyzacja P"].isNull()) {
        WarningMsg("Odpisu należy dokonać jednocześnie dla amortyzacji bilansowej i podatkowej.");
        throw AbortError();
    }
    const AssetBook book(tblST["@I"].asInteger());
    const TRokMiesiac month{tblAmortST["Rok"].asInteger(), tblAmortST["Miesiac"].asInteger()};
    std::vector<TypedTrack> typed{{tblAmortST, BalanceTrack, book}};
    if (separate)
        typed.emplace_back(tblAmortST, TaxTrack, book);
    const auto any = [&](auto test) { return std::ranges::any_of(typed, test); };

    if (any([](const TypedTrack &t) { return t.planChanged() && !t.done.oldValue().isNull(); }))
        throw Error("Nie można zmienić planu miesiąca, za który dokonano już odpisu.");
    if (any([&](const TypedTrack &t) { return t.planChanged() && book.hasLater(month, maskOf(t.track)); }))
        throw Error("Nie można zmienić planu miesiąca, po którym dokonano już odpisów.");
    if (any([](const TypedTrack &t) {
            return t.planChanged() && !WithinLimit(t.before, t.plan.asCurrency(), t.bookValue);
        }))
        refuseOverLimit("Plan", limits(typed, separate, &TypedTrack::planChanged));
    for (const TypedTrack &track : typed) // an empty rate marks a plan that was typed; without one it is reckoned
        if (track.planChanged())
            tblAmortST["Stawka %" + track.suffix].setValue(track.plan.isNull() ? QVariant(0.0) : QVariant());

    const auto maskOfTracks = [&](bool (TypedTrack::*test)() const) {
        int mask = NoTrack;
        for (const TypedTrack &track : typed)
            if ((track.*test)())
                mask |= separate ? maskOf(track.track) : BothTracks;
        return TrackMask(mask);
    };
    m_typed.planned = maskOfTracks(&TypedTrack::planChanged);
    const bool done = any(&TypedTrack::isDone), removed = any(&TypedTrack::isRemoved);
    if (!done && !removed)
        return;
    m_writeOffs.CheckNoPendingOperation();
    const auto takeBack = [&](bool (TypedTrack::*test)() const) {
        for (const TypedTrack &track : typed)
            if ((track.*test)())
                track.done.setValue(track.done.oldValue());
    };
    if (done) {
        if (booked)
            throw Error("Tego odpisu nie można zmienić, ponieważ jest ujęty na dowodzie wewnętrznym nr "
                        + tblAmortST["Nr dowodu"].asString() + ".");
        if (any([](const TypedTrack &t) { return t.isDone() && !t.done.oldValue().isNull(); }))
            CheckClosedPeriod(RowOperation::Edit, true, month.LastDayDate());
        m_typed.done = maskOfTracks(&TypedTrack::isDone);
        if (book.lacksEarlier(month, m_typed.done) && !userAgrees(fillQuestion(book, month))) {
            takeBack(&TypedTrack::isDone);
            m_typed.done = NoTrack;
        } else if (any([](const TypedTrack &t) {
                       return t.isDone() && !WithinLimit(t.before, t.done.asCurrency(), t.bookValue);
                   }))
            refuseOverLimit("Odpis", limits(typed, separate, &TypedTrack::isDone));
    }
    if (removed) {
        Removal &removal = m_typed.removed.emplace(month, maskOfTracks(&TypedTrack::isRemoved));
        removal.add(book);
        removal.checkClosedPeriod();
        if (!ConfirmWriteOffRemoval(book, month) || (removal.later && !confirmed(removeLaterQuestion(book, month)))) {
            takeBack(&TypedTrack::isRemoved);
            m_typed.removed.reset();
        }
    }
}

void WriteOffRows::stored()
{
    AssetBook book(tblAmortST.ownerId());
    const TRokMiesiac month{tblAmortST["Rok"].asInteger(), tblAmortST["Miesiac"].asInteger()};
    const Typed typed = std::exchange(m_typed, {});
    book.takeTyped(month, typed.planned);
    if (typed.done != NoTrack)
        book.writeOff(month, typed.done);
    if (typed.removed)
        book.undoFrom(month, typed.removed->mask);
    book.store();
}
