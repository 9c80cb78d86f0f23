#pragma once

#include <string>

// How many episodes an album has, its score and other counts. The texts hold markers, "[KEY]", which a label replaces
// by the words of its language.

enum EpisodeKind { EPISODES_UPDATING = 1, EPISODES_ALL = 2 };
// Empty for another kind and for a count of 0 or less.
std::wstring FormatEpisodeCountText(int kind, int count);

// By the update status of a detail record: 1 coming, 2 and 3 updating, 4 complete; empty for another.
std::wstring FormatAlbumEpisodeStatusText(int status, int count);

std::wstring FormatScore(float score); // one decimal and a point, whatever the locale
// A text id: "9.1", with what a language puts beside it; empty while there is no score.
std::wstring FormatScoreId(float score);

// A count as the interface's language groups it: "117,278", "117 278". What is no plain number ("1.2K") stays.
std::wstring GroupDigits(std::wstring number);
// How many wait for a title, by the service's own text; empty for a record without one.
std::wstring FormatSubscribers(const std::string& count);

// Up to 9 characters. What is longer gives -1 and an empty text.
int FormatIntoShortBuffer(wchar_t (&buffer)[10], const wchar_t* format, ...);
