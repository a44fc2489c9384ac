#pragma once

#include <QDate>

// The working date and period are kept in the user's settings, section "Daty".

void ReadWorkingDates(); ///< after every logon; closing dates stay as they are
void WriteWorkingDates();
/// Once a year has begun, asks whoever works in the one before whether he goes on in it; each user once.
void OfferNewYear();
/// Today, or the end of the working period that is nearer; then the user is told.
QDate DateInWorkingPeriod();
void FollowSystemDate(); ///< a program that runs past midnight works on the new day, unless the user chose a date
