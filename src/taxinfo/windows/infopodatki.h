#pragma once

class QWidget;

// "Informacja o podatkach i ZUS": asks for the month and the topics, then prepares a note for each owner or firm of the
// window from which it is called.

void prepareNotesForOwners(QWidget *window);
void prepareNotesForFirms(QWidget *window);
