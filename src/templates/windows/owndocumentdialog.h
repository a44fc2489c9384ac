#pragma once

class QWidget;

/// Asks for the name of a user's document and for the windows that offer it, and stores them; 0 makes a new one.
/// Answers its number, or 0 when the user gave up.
int editOwnDocument(int number, QWidget *parent);
