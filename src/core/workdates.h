#pragma once

#include <QDate>

class Field;

// The working date and period are kept in the user's settings, section "Daty".

void ReadWorkingDates(); ///< after every logon; closing dates stay as they are
void WriteWorkingDates();
/// Once a year has begun, asks whoever works in the one before whether he goes on in it; each user once.
void OfferNewYear();
QDate DateInWorkingPeriod(); ///< the working day, or the end of the working period that is nearer to it
/// For a window that shows a new row: says beside its date why that isn't the working day; once, while neither changes.
void NoteDayOutsidePeriod(const Field &date);
void FollowSystemDate(); ///< a program that runs past midnight works on the new day, unless the user chose a date
