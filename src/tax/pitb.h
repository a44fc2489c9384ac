#pragma once

#include "base/row.h"
#include <span>
#include <vector>

// PIT/B, the attachment that lists where an owner's business income comes from.

/// What one firm earned in one period of the year, with the owner's share in it, in percent.
struct PitbPeriod {
    Currency revenue, costs, income, loss;
    Currency share;
};

/// An own business or a partnership of the owner.
struct PitbFirm {
    QString name, nip, regon, kind, place;
    std::vector<PitbPeriod> periods;
};

struct PitbFigures {
    Currency revenue, costs, income; ///< of the firm; a loss is negative
    Currency ownRevenue, ownCosts, ownIncome; ///< what falls to the owner
    QString share; ///< "50,00"; with six places when it changed during the year and is an average
};

PitbFigures pitbBusiness(const PitbFirm &firm);
/// Each stretch of the year with one share is rounded to the grosz by itself.
PitbFigures pitbPartnership(const PitbFirm &firm);

using PitbFirms = std::span<const PitbFirm>;

// What stands in the boxes of an attachment.

/// "b1kind" to "c3ownIncome": at most two businesses and three partnerships.
void addPitbBoxes(Row &boxes, PitbFirms businesses, PitbFirms partnerships);
/// The owner's "revenue" and "costs" in these firms, and his "income" or "loss", whichever there is.
void addPitbTotals(Row &boxes, PitbFirms businesses, PitbFirms partnerships);
/// The first of them, as many as there is room for.
inline PitbFirms firstOf(PitbFirms firms, size_t room)
{
    return firms.first(std::min(room, firms.size()));
}

/// How many attachments an owner needs: each holds two businesses and three partnerships.
int pitbAttachments(int businesses, int partnerships);
