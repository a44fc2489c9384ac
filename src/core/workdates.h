#pragma once

// The working date and period are kept in the user's settings, section "Daty".

void ReadWorkingDates(); ///< after every logon; closing dates stay as they are
void WriteWorkingDates();
void FollowSystemDate(); ///< a program that runs past midnight works on the new day, unless the user chose a date
