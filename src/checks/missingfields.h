#pragma once

class CurrentEntry;

/// Tells of all fields that a document needs and hasn't, before it is stored.
void askAboutMissing(const CurrentEntry &entry);
