#pragma once

#include "base/row.h"
#include "tax/pit28.h"
#include <span>
#include <vector>

// Where an owner's lump-sum revenue of the year comes from, as the attachments PIT-28/A and PIT-28/B list it.

/// What a partnership earned in one period, by rate.
struct Pit28Period {
    Currency share; ///< the owner's, in percent
    ByRate recorded{}, article17{}; ///< of the partnership; the latter is what the tax office found
    ByRate ownRecorded{}, ownArticle17{}; ///< what of it falls to the owner
};

struct Pit28Partner {
    QString surname, firstName;
};

/// An own business or a partnership that keeps the record of lump-sum revenue.
struct Pit28Firm {
    QString name, nip, regon, kind, place;
    std::vector<Pit28Partner> partners = {}; ///< the others, by name
    std::vector<Pit28Period> periods = {}; ///< only of a partnership, in the order of the year
};

/// From January to the month of the declaration.
struct Pit28Sources {
    std::vector<Pit28Firm> businesses; ///< own ones with revenue
    std::vector<Pit28Firm> partnerships; ///< all that the owner has a share in
    bool rental = false;
};

/// What PIT-28/A says of an owner's activity.
struct Pit28Activity {
    QString kinds; ///< "handel, usługi", or "Najem"
    QString regon, place; ///< of the first business
};

/// Of the own businesses, or of rental; nothing when there is none.
std::optional<Pit28Activity> GetDzialalnoscData(const Pit28Sources &sources, bool rental);

/// The figures of one partnership, or of several added up.
struct Pit28bFigures {
    /// "50.00"; with six places when it changed during the year and follows from the revenue; empty without a period.
    QString share;
    Currency revenue, ownRevenue;
    ByRate recorded{}, article17{}, ownRecorded{}, ownArticle17{};

    Pit28bFigures &operator+=(const Pit28bFigures &other); ///< amounts; the share stays
};

Pit28bFigures GetPit28BData(const Pit28Firm &partnership);

/// The partnerships that stand on an attachment PIT-28/B, counted from 1: up to two.
std::span<const Pit28Firm> pit28bFirms(std::span<const Pit28Firm> partnerships, int attachment);
/// What stands in its boxes, by their names in the form's list; zeros at single rates are left out.
Row pit28bBoxes(std::span<const Pit28Firm> firms);
