#include "foundation/weekdays.h"

#include <algorithm>
#include <string>

#include "foundation/letter_case.h"

namespace {

// In small letters.
constexpr std::wstring_view kWeekdays =
    L"monday tuesday wednesday thursday friday saturday sunday mon tue tues wed thu thur thurs fri sat "
    L"sun montag dienstag mittwoch donnerstag freitag samstag sonnabend sonntag mo di mi do fr sa so "
    L"lundi mardi mercredi jeudi vendredi samedi dimanche lun mar mer jeu ven sam dim lunes martes "
    L"miércoles jueves viernes sábado domingo mié jue vie sáb dom lunedì martedì mercoledì giovedì "
    L"venerdì sabato domenica gio sab segunda terça quarta quinta sexta dilluns dimarts dimecres dijous "
    L"divendres dissabte diumenge maandag dinsdag woensdag donderdag vrijdag zaterdag zondag ma wo vr "
    L"za zo mandag tirsdag onsdag torsdag fredag lørdag søndag måndag tisdag lördag söndag maanantai "
    L"tiistai keskiviikko torstai perjantai lauantai sunnuntai esmaspäev teisipäev kolmapäev neljapäev "
    L"reede laupäev pühapäev poniedziałek wtorek środa czwartek piątek sobota niedziela pondělí úterý "
    L"středa čtvrtek pátek neděle pondelok utorok streda štvrtok piatok nedeľa hétfő kedd szerda "
    L"csütörtök péntek szombat vasárnap luni marți miercuri joi vineri sâmbătă duminică ponedjeljak "
    L"ponedeljak ponedeljek utorak torek srijeda sreda četvrtak četrtek petak petek subota nedjelja "
    L"nedelja pirmadienis antradienis trečiadienis ketvirtadienis penktadienis šeštadienis sekmadienis "
    L"pirmdiena otrdiena trešdiena ceturtdiena piektdiena sestdiena svētdiena pazartesi salı çarşamba "
    L"perşembe cuma cumartesi pazar senin selasa rabu kamis jumat sabtu minggu понедельник вторник "
    L"среда четверг пятница суббота воскресенье пн вт ср чт пт сб вс понеділок вівторок середа четвер "
    L"пʼятниця п’ятниця субота неділя понеделник сряда четвъртък петък събота неделя понедељак уторак "
    L"четвртак петак недеља δευτέρα τρίτη τετάρτη πέμπτη παρασκευή σάββατο κυριακή الاثنين الإثنين "
    L"الثلاثاء الأربعاء الخميس الجمعة السبت الأحد सोमवार मंगलवार बुधवार गुरुवार शुक्रवार शनिवार रविवार วันจันทร์ "
    L"วันอังคาร วันพุธ วันพฤหัสบดี วันศุกร์ วันเสาร์ วันอาทิตย์ จันทร์ อังคาร พุธ พฤหัสบดี ศุกร์ เสาร์ อาทิตย์ 月曜 火曜 水曜 "
    L"木曜 金曜 土曜 日曜 星期一 星期二 星期三 星期四 星期五 星期六 星期日 星期天 周一 周二 周三 周四 "
    L"周五 周六 周日 週一 週二 週三 週四 週五 週六 週日 월요일 화요일 수요일 목요일 금요일 토요일 "
    L"일요일";

}  // namespace

std::wstring_view WeekdayAtStart(std::wstring_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(L" \u00A0"), text.size()));
  std::wstring word(text.substr(0, text.find_first_of(L" \u00A0.,:;-\u2013\u2014/&+()0123456789")));
  std::ranges::transform(word, word.begin(), SmallLetterOf);
  for (std::wstring_view names = kWeekdays; !names.empty();) {
    const std::wstring_view name = names.substr(0, names.find(L' '));
    names.remove_prefix(std::min(name.size() + 1, names.size()));
    if (!word.starts_with(name)) continue;
    const std::wstring_view rest = std::wstring_view(word).substr(name.size());
    // "Mondays"; and some scripts have no blanks between words.
    if (rest.empty() || rest == L"s" || CaseOf(name[0]) == zqLetterCase::kWithoutCase) return name;
  }
  return {};
}
