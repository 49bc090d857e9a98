#pragma once

struct zqDocSurvey;

/// Contents may have no numbers of pages, so that no page knows them. Then they are known by what they say:
/// the lines below "Contents" name titles that stand further on. They become entries like others; asked
/// before headings are looked for, as each would seem to be one.
void zqFindContentsByTitles(zqDocSurvey& doc);
