#pragma once

/// Makes the firm the current one: its tables are opened in its folder from now on. Module tables must be closed
/// before. Throws when there is no such firm.
void SetCurrentFirm(int number);
void LeaveFirm(); ///< no firm is current

/// The first start has a firm to begin with, whose card the user fills in. Answers its number.
int CreateFirstFirm();
