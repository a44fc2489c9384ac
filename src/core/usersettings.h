#pragma once

#include <QString>

struct User;

/// Switches the program over to the user who logged on: his settings files, session log and sounds. Windows store what
/// they have to remember of the user before him first. Whoever follows the user (menus, rights) listens to
/// `userChanged`.
void ApplyUserSettings(const User &user);
/// At the end of the session, or before the database changes.
void releaseUserSettings();
void readSoundSettings(); ///< which messages beep, after the user changed that

/// The tags with which layout templates switch bold and small print on and off, section "MKL" of the user's settings.
struct MklFontTags {
    QString boldOn = "<FONT Face=\"Arial\"><b>";
    QString boldOff = "</b></FONT>";
    QString smallOn = "<FONT Face=\"Arial\" Size=\"-2\">";
    QString smallOff = "</FONT>";
};
MklFontTags mklFontTags();
