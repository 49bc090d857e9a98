/*
 * Checks NamesOfFields, which gives every field of a form the words that a reader would take for
 * its name. Most layouts are drawn as rows of characters, which NamesOn turns into words, ruling
 * lines and fields before it asks for the names. The later tests set the rectangles themselves,
 * where a few units decide the outcome. Names come back in the order of the fields, and an empty
 * one means that nothing on the page names the field. Rectangles are given as top, bottom, left,
 * right.
 */
#include "ks/forms/naming/field_names.h"

#include <gtest/gtest.h>

#include <sstream>

namespace {

std::vector<std::wstring> TextsOf(const std::vector<zqFieldName>& names) {
  std::vector<std::wstring> texts;
  for (const zqFieldName& name : names) texts.push_back(name.text);
  return texts;
}

/// A page of small pictures: a letter is a character wide and a line high. Words stand as they are, "[" to
/// "]" is a field to write in, "()" a box to tick, "<>" a radio button, "|" and "=" are ruling
/// lines.
std::vector<std::wstring> NamesOn(const std::vector<std::wstring>& rows,
                                  zqQuestions questions = zqQuestions::kReadFirst) {
  // A column is 50 units wide and a row 120 high, so the field "[  ]" in the first row, from
  // column 0, gets the rectangle 10..110 by 0..200.
  constexpr int32_t kWide = 50, kHigh = 120, kSize = 83;
  std::vector<zqPrintedWord> words;
  std::vector<zqRect> lines;
  std::vector<zqFieldToName> fields;
  const auto at = [](size_t column) { return static_cast<int32_t>(column) * kWide; };
  // Rows are read from the top and each from left to right. The fields are collected in that
  // order, and so the expected names have to be listed in it too.
  for (size_t row = 0; row < rows.size(); ++row) {
    const std::wstring& text = rows[row];
    const int32_t top = static_cast<int32_t>(row) * kHigh, baseline = top + 100;
    for (size_t from = 0; from < text.size();) {
      size_t to = from + 1;
      // The brackets belong to the width of the field. Every "[" needs its "]" in the same row:
      // without one, npos + 1 wraps round to 0 and the scan would begin the row again.
      if (text[from] == L'[') {
        to = text.find(L']', from) + 1;
        fields.push_back({{top + 10, baseline + 10, at(from), at(to)}});
      } else if (text.compare(from, 2, L"()") == 0) {
        to = from + 2;
        fields.push_back({{top + 15, baseline, at(from), at(to)}, zqFieldKind::kBox});
      } else if (text.compare(from, 2, L"<>") == 0) {
        to = from + 2;
        // Has the same size and kind as a box to tick; only the last value makes it a radio
        // button.
        fields.push_back({{top + 15, baseline, at(from), at(to)}, zqFieldKind::kBox, true});
      } else if (text[from] == L'=') {
        // A run of "=" becomes a single line, 5 units thick. At the end of a row the search finds
        // nothing, and min puts the end of the text in its place.
        to = std::min(text.find_first_not_of(L'=', from), text.size());
        lines.push_back({top + 55, top + 60, at(from), at(to)});
      } else if (text[from] == L'|') {
        // The bar reaches half a row beyond its own on both sides, from -60 to 180 for a row that
        // starts at 0. Bars in neighbouring rows therefore overlap into one rule, and a bar meets
        // the "=" lines above and below, which lie at -65..-60 and 175..180.
        lines.push_back({top - kHigh / 2, top + 3 * kHigh / 2, at(from) + 22, at(from) + 27});
      } else if (text[from] != L' ') {
        // The search starts one character further on, so that a "(" which opens no box can begin a
        // word, as in "(maximum". Dots and digits do not end a word: "Rent......12" arrives as one
        // piece.
        to = std::min(text.find_first_of(L" [(|<", from + 1), text.size());
        // Every word is 75 high, with 60 of it above the baseline and 15 below. In the first row
        // that is 40..115.
        words.push_back({{baseline - 60, baseline + 15, at(from), at(to)},
                         baseline,
                         kSize,
                         text.substr(from, to - from)});
      }
      // A blank comes here with one column done and nothing added, so it only leaves room.
      from = to;
    }
  }
  return TextsOf(NamesOfFields(words, lines, fields, questions));
}

using Names = std::vector<std::wstring>;

// The cases also fix when a question is read before its answer. Tick boxes get it where the
// answers recur, as "Yes" and "No" do under two questions, or where the answers are single
// letters; with one question they stay "Yes" and "No". Radio buttons get it even if their answers
// differ, as in "Leaves at: noon". A comma joins the headings of a row and a column: "Lundi,
// Matin".
TEST(FieldNames, AreWhatAPersonWouldReadOut) {
  const struct {
    // Completes the name of the test into a sentence and is printed when the case fails.
    const char* layout;
    // The rows from the top down, in the signs of NamesOn. An empty string is a blank row, which
    // moves what follows 120 units away; several cases depend on that distance.
    std::vector<std::wstring> page;
    // One name for each field, so a field that goes on in further lines has its name again for
    // every line. Dots and a line number that lead up to a field are left out, while the number
    // that opens an item can stay: "8 Interest . . . 8 [" gives "8 Interest".
    Names expected;
  } cases[] = {
      {"in front", {L"Nom: [           ]  Ville: [        ]"}, {L"Nom:", L"Ville:"}},
      {"above, in cells",
       {L"===============================", L"|Vorname       |Nachname       |",
        L"|[            ]|[             ]|", L"===============================",
        L"|Strasse       |Wohnort        |", L"|[            ]|[             ]|",
        L"==============================="},
       {L"Vorname", L"Nachname", L"Strasse", L"Wohnort"}},
      {"under the line",
       {L"[              ]   [            ]", L"Apellidos          Nombre", L"",
        L"[              ]   [            ]", L"Domicilio          Municipio"},
       {L"Apellidos", L"Nombre", L"Domicilio", L"Municipio"}},
      {"behind a box",
       {L"() Roeien   () Zeilen", L"() Tennis   () Schaken"},
       {L"Roeien", L"Zeilen", L"Tennis", L"Schaken"}},
      {"under the line, with a title above that stands further out",
       {L"How we reach you", L"   [              ]", L"   Apellidos"},
       {L"Apellidos"}},
      {"above the line, with the title of the next part below",
       {L"   Apellidos", L"   [              ]", L"How we reach you"},
       {L"Apellidos"}},
      {"in columns, below a text that introduces them",
       {L"These people sail with us, and know what that", L"means.", L"First name       Telephone",
        L"[             ]  [             ]", L"[             ]  [             ]"},
       {L"First name", L"Telephone", L"First name", L"Telephone"}},
      {"a question of two sentences above the line",
       {L"Do you sail with us this year.", L"Tell us how long", L"[                          ]"},
       {L"Do you sail with us this year. Tell us how long"}},
      {"in front of a box", {L"Tea ()     Milk ()     Rum ()"}, {L"Tea", L"Milk", L"Rum"}},
      {"the same answers to two questions",
       {L"Do you sail?   () Yes   () No", L"Do you row?    () Yes   () No"},
       {L"Do you sail? Yes", L"Do you sail? No", L"Do you row? Yes", L"Do you row? No"}},
      {"in a table",
       {L"            Matin        Soir", L"Lundi      [         ]  [         ]",
        L"Mardi      [         ]  [         ]"},
       {L"Lundi, Matin", L"Lundi, Soir", L"Mardi, Matin", L"Mardi, Soir"}},
      {"led to by dots, over a line number",
       {L"7 Wages, tips, and what the", L"  employer paid besides . . . . . 7 [      ]",
        L"8 Interest . . . . . . . . . . .  8 [      ]"},
       {L"7 Wages, tips, and what the employer paid besides", L"8 Interest"}},
      {"beside the number of an item that ends with a table",
       {L"4    Deduction.", L"", L"     single           5,900",
        L"     married          7,100 . . .  4 [      ]"},
       {L"Deduction."}},
      {"more lines to write on",
       {L"Name: [        ] Tel:         [        ]", L"", L"Note: [                               ]",
        L"      [                               ]", L"      [                               ]"},
       {L"Name:", L"Tel:", L"Note:", L"Note:", L"Note:"}},
      {"a date in three pieces", {L"Born on [  ] . [  ] . [    ]"}, {L"Born on", L"Born on", L"Born on"}},
      {"an answer that goes on to a line",
       {L"() Boat  () Other: [        ]"},
       {L"Boat", L"Other:", L"Other:"}},
      {"the parts of a date, told below",
       {L"Nacido el  [     ] [     ] [      ]", L"           Dia     Mes     Anyo"},
       {L"Nacido el, Dia", L"Mes", L"Anyo"}},
      {"a comma behind a field", {L"Lugar [          ], fecha [         ]"}, {L"Lugar", L"fecha"}},
      {"an amount that may be given at most",
       {L"Rent that you paid        (maximum 500) [      ]"},
       {L"Rent that you paid (maximum 500)"}},
      {"dots without a blank", {L"Rent......12 [     ]"}, {L"Rent"}},
      {"a choice with its price",
       {L"Single    45 EUR ()", L"Family    70 EUR ()"},
       {L"Single, 45 EUR", L"Family, 70 EUR"}},
      {"answers of one letter", {L"Sex: () F () M"}, {L"Sex: F", L"Sex: M"}},
      {"entries close below each other",
       {L"Floor area     |[       ]|", L"Date of entry  |[       ]|"},
       {L"Floor area", L"Date of entry"}},
      {"a number behind a street", {L"Via [            ] n. [   ]"}, {L"Via", L"Via, n."}},
      {"behind an answer", {L"() Yes   () No  If so, since: [      ]"}, {L"Yes", L"No", L"If so, since:"}},
      {"in brackets", {L"Phone ( [   ] ) [         ]"}, {L"Phone", L"Phone"}},
      {"below a table that does not speak of it",
       {L"|Name          |Town          |", L"", L"", L"", L"   [        ]"},
       {L""}},
      {"a label at the end of the line above",
       {L"Food: () Yes   Allergies: [        ]   Allowance of [     ] from:", L"[          ]"},
       {L"Yes", L"Allergies:", L"Allowance of", L"from:"}},
      {"far below the head of the page",
       {L"          Page", L"", L"", L"", L"", L"", L"", L"", L"          [      ]"},
       {L""}},
      {"below statements that are answered",
       {L"He may rent a boat.   () Yes   () No", L"", L"He may sell a boat.   () Yes   () No", L"",
        L"[                                  ]"},
       {L"He may rent a boat. Yes", L"He may rent a boat. No", L"He may sell a boat. Yes",
        L"He may sell a boat. No", L""}},
      {"below a question that goes on",
       {L"Do you sail?   () Yes   () No", L"", L"Do you row?    () Yes   () No",
        L"[                           ]"},
       {L"Do you sail? Yes", L"Do you sail? No", L"Do you row? Yes", L"Do you row? No", L"Do you row?"}},
      {"beside the line, close below a question with boxes",
       {L"              Do you row?    () Yes   () No", L"If so, since: [                           ]"},
       {L"Yes", L"No", L"If so, since:"}},
      {"beside the line, close below an answer",
       {L"Do you row?       () Yes   () No", L"How often?           [         ]"},
       {L"Yes", L"No", L"How often?"}},
      {"in its own cell, with a box in the next one",
       {L"|Ann       |Hours     |() Ill  |", L"|Sailor    |[        ]|        |"},
       {L"Ill", L"Hours"}},
      {"radio buttons behind their question",
       {L"Leaves at: <> noon <> 3 pm", L"Eats with us: <> yes <> no",
        L"Refund <> by post   - or   <> in cash"},
       {L"Leaves at: noon", L"Leaves at: 3 pm", L"Eats with us: yes", L"Eats with us: no", L"Refund, by post",
        L"Refund, in cash"}},
      {"radio buttons below their question",
       {L"Will you come again?", L"<> Yes", L"<> Perhaps", L"", L"What did you see?", L"() Ships  () Maps"},
       {L"Will you come again? Yes", L"Will you come again? Perhaps", L"Ships", L"Maps"}},
      {"the same answers below two questions",
       {L"Do you sail?", L"() Yes   () No", L"Do you row?", L"() Yes   () No"},
       {L"Do you sail? Yes", L"Do you sail? No", L"Do you row? Yes", L"Do you row? No"}},
      {"items to write in",
       {L"Who may fetch the child?", L"  1. [                  ]", L"  2. [                  ]",
        L"Place [        ]"},
       {L"Who may fetch the child? 1.", L"Who may fetch the child? 2.", L"Place"}},
      {"below a cell whose text has a field of its own",
       {L"======================", L"|Plan                |", L"|[                  ]|",
        L"======================", L"|[                  ]|", L"======================"},
       {L"Plan", L""}},
      {"a box whose answer is to be written in",
       {L"Each month I pay to the club of sailors", L"() Ten euros   () Twenty euros   () =========="},
       {L"Ten euros", L"Twenty euros", L"Each month I pay to the club of sailors"}},
      {"signs and numbers only", {L"$ [      ] . 00"}, {L""}},
  };
  for (const auto& c : cases) EXPECT_EQ(NamesOn(c.page), c.expected) << c.layout;
}

TEST(FieldNames, HaveWordsOnceThatArePaintedTwice) {
  const auto word = [](int32_t left, const wchar_t* text) {
    return zqPrintedWord{{0, 75, left, left + 300}, 60, 83, text};
  };
  // The second painting is shifted by 5 units and comes after both words of the first. Repeats
  // therefore have to be known by text and place, as the two copies of a word do not follow each
  // other.
  const std::vector<zqPrintedWord> words = {word(0, L"Sum"), word(330, L"due"), word(5, L"Sum"),
                                            word(335, L"due")};
  EXPECT_EQ(TextsOf(NamesOfFields(words, {}, {{{0, 75, 700, 1500}}}, zqQuestions::kReadFirst)),
            Names{L"Sum due"});
}

TEST(FieldNames, AreFoundBesideLettersWithoutAWidth) {
  // Thirty characters share a width of one unit, so a place worked out for a single letter is a
  // small fraction. The first field lies over the whole word and the second begins 9 units behind
  // it.
  const zqPrintedWord squeezed{{0, 75, 100, 101}, 60, 83, L"name....street....town....land"};
  const std::vector<zqFieldName> names =
      NamesOfFields({squeezed}, {}, {{{0, 75, 95, 108}}, {{0, 75, 110, 900}}}, zqQuestions::kReadFirst);
  // Only the number is checked: each field has to get an entry, whatever its text.
  EXPECT_EQ(names.size(), 2);
}

TEST(FieldNames, OfBoxesEndBeforeOtherPrintBelow) {
  const zqFieldToName box{{100, 160, 0, 60}, zqFieldKind::kBox};
  // The second line always begins 25 units below the first. What varies is its left edge, 0 for
  // under the box and 100 for under the label, and its size against the 83 of the label.
  const auto nameWith = [&](int32_t left, int32_t size) {
    const zqPrintedWord label{{95, 170, 100, 900}, 160, 83, L"Newsletter"};
    const zqPrintedWord below{{195, 265, left, left + 700}, 255, size, L"Monthly"};
    return NamesOfFields({label, below}, {}, {box}, zqQuestions::kReadFirst).front().text;
  };
  EXPECT_EQ(nameWith(0, 83), L"Newsletter Monthly") << "the same print goes on below the box";
  EXPECT_EQ(nameWith(100, 65), L"Newsletter Monthly") << "a remark in small print stands below the text";
  EXPECT_EQ(nameWith(0, 65), L"Newsletter") << "small print at the margin";
  EXPECT_EQ(nameWith(0, 95), L"Newsletter") << "a title";
}

TEST(FieldNames, MayStandFurtherBelowWhereTheyRecur) {
  // Two fields side by side, both ending at 100. The labels tried below start at 220, a gap larger
  // than the height of their own print.
  const std::vector<zqFieldToName> fields = {{{0, 100, 0, 1000}}, {{0, 100, 1500, 2500}}};
  const auto below = [](int32_t left, const wchar_t* text) {
    return zqPrintedWord{{220, 295, left, left + 300}, 280, 83, text};
  };
  // Both fields have a label at the same distance, and this repetition is what makes them count.
  // The next check leaves one out, and the other no longer names its field.
  EXPECT_EQ(TextsOf(NamesOfFields({below(0, L"Town"), below(1500, L"Land")}, {}, fields, {})),
            (Names{L"Town", L"Land"}));
  EXPECT_EQ(TextsOf(NamesOfFields({below(0, L"Signature")}, {}, fields, {})), (Names{L"", L""}))
      << "the title of the next part";
  // "7", "Add" and "rents" read as one numbered item in two lines, so "rents" is no name although
  // it stands just where "Town" did. "Land", under the other field, still counts.
  const zqPrintedWord number{{110, 185, -200, -150}, 170, 83, L"7"},
      first{{110, 185, 0, 300}, 170, 83, L"Add"};
  EXPECT_EQ(TextsOf(NamesOfFields({number, first, below(0, L"rents"), below(1500, L"Land")}, {}, fields, {})),
            (Names{L"", L"Land"}))
      << "the second line of the next item";
}

/// Lines of text below each other, beside or over a column of fields.
std::vector<zqPrintedWord> LinesAt(int32_t left, int32_t top, int32_t pitch,
                                   const std::vector<std::wstring>& lines) {
  std::vector<zqPrintedWord> words;
  for (const std::wstring& line : lines) {
    // A whole line goes in as one printed word, blanks included, at 40 units a character: "If a
    // boat of" is 480 wide.
    words.push_back(
        {{top, top + 75, left, left + 40 * static_cast<int32_t>(line.size())}, top + 60, 66, line});
    top += pitch;
  }
  return words;
}

TEST(FieldNames, AreNotTakenFromANoteThatRunsOnBesideTheFields) {
  std::vector<zqFieldToName> fields;
  // Five fields below each other, 100 apart: 200..296, 300..396 and so on to 600..696.
  for (int32_t row = 0; row < 5; ++row) fields.push_back({{200 + 100 * row, 296 + 100 * row, 1000, 3000}});
  // The words are taken by value because the heading is added to them, and the note is used for
  // two calls. The heading stands at 110..185, just above the first field.
  const auto namesWith = [&](std::vector<zqPrintedWord> words, const std::vector<std::wstring>& head) {
    const std::vector<zqPrintedWord> over = LinesAt(1000, 110, 87, head);
    words.insert(words.end(), over.begin(), over.end());
    return TextsOf(NamesOfFields(words, {}, fields, {}));
  };
  // The six lines of the note are 87 apart and the fields 100, so the lines drift against the
  // fields: they begin at 205, 292, 379 and so on. The labels further down keep to the 100 of the
  // fields, and there each line names the field beside it.
  const std::vector<zqPrintedWord> note = LinesAt(
      0, 205, 87, {L"If a boat of", L"yours was", L"let to others", L"in the year,", L"list it", L"here."});
  EXPECT_EQ(namesWith(note, {L"Boat"}), Names(5, L"Boat"));
  // Without a heading the note is the only text left, and every field gets all of it, read as one
  // sentence.
  EXPECT_EQ(namesWith(note, {}), Names(5, L"If a boat of yours was let to others in the year, list it here."))
      << "nothing else says what to write";
  const Names labels = {L"wages", L"tips", L"interest", L"rents", L"gifts"};
  EXPECT_EQ(namesWith(LinesAt(0, 210, 100, labels), {L"Income"}), labels) << "each has its field";
}

TEST(FieldNames, TellWhichTextABoxIsHeardWith) {
  const zqFieldToName box{{100, 160, 0, 60}, zqFieldKind::kBox};
  // Moves a label 75 units high up or down beside a box at 100..160. It passes only if the name
  // has exactly the place of the label and goesBefore is set too.
  const auto hasOwn = [&](int32_t bottom) {
    const zqPrintedWord label{{bottom - 75, bottom, 100, 900}, bottom - 15, 83, L"Newsletter"};
    const zqFieldName name = NamesOfFields({label}, {}, {box}, {}).front();
    return name.label == label.rect && name.goesBefore;
  };
  EXPECT_TRUE(hasOwn(170)) << "level with the box";
  // The label is at 40..115 here, which leaves 15 units level with the box. In the last check it
  // ends at 0, 100 units above the box, and shares nothing with it.
  EXPECT_TRUE(hasOwn(115)) << "a little higher, as the first of two lines";
  EXPECT_FALSE(hasOwn(0)) << "a line above";
}

TEST(FieldNames, StandOutsideTheFrameOfTheField) {
  // Text processors draw it 1.5 mm around the room that the field has.
  const std::vector<zqRect> frame = {
      {1093, 1095, 472, 2104}, {1237, 1239, 472, 2104}, {1094, 1238, 471, 473}, {1094, 1238, 2103, 2105}};
  const std::vector<zqFieldToName> field = {{{1121, 1210, 507, 2068}}};
  // The introduction is on the page in both checks and spans the field in width. It must neither
  // be taken for the name nor be added to the nearer label.
  const zqPrintedWord intro{{758, 831, 100, 2900}, 817, 92, L"Introduction"},
      above{{931, 1004, 473, 901}, 990, 92, L"Nationality"},
      before{{1130, 1203, 220, 440}, 1190, 92, L"Town"};
  const auto nameWith = [&](const zqPrintedWord& label) {
    return TextsOf(NamesOfFields({intro, label}, frame, field, zqQuestions::kReadFirst));
  };
  EXPECT_EQ(nameWith(above), Names{L"Nationality"});
  EXPECT_EQ(nameWith(before), Names{L"Town"});
}

TEST(FieldNames, CanDoWithoutTheQuestion) {
  // The same rows with the questions read first give four different names. With kLeaveOut the
  // answers stand alone, and names may recur.
  EXPECT_EQ(
      NamesOn({L"Do you sail?   () Yes   () No", L"Do you row?    () Yes   () No"}, zqQuestions::kLeaveOut),
      (Names{L"Yes", L"No", L"Yes", L"No"}));
}

}  // namespace
