import { listed } from './little-words';
import type { WrittenWord } from './written-words';

/** The names of months as they stand in dates, in the languages that most texts are in. */
const MONTHS = listed(`
january february march april may june july august september october november december januar februar märz mai juni juli oktober
  dezember janvier février mars avril juin juillet août septembre octobre novembre décembre gennaio febbraio marzo aprile maggio
  giugno luglio agosto settembre ottobre dicembre enero febrero abril mayo junio julio septiembre octubre noviembre diciembre
  janeiro fevereiro março maio junho julho setembro outubro novembro dezembro januari februari maart mei augustus maj augusti
  marts desember tammikuuta helmikuuta maaliskuuta huhtikuuta toukokuuta kesäkuuta heinäkuuta elokuuta syyskuuta lokakuuta
  marraskuuta joulukuuta jaanuar veebruar märts aprill juuni juuli oktoober detsember janvāris februāris aprīlis maijs jūnijs
  jūlijs augusts septembris oktobris novembris decembris sausio vasario kovo balandžio gegužės birželio liepos rugpjūčio rugsėjo
  spalio lapkričio gruodžio stycznia lutego marca kwietnia maja czerwca lipca sierpnia września października listopada grudnia
  ledna února března dubna května června července srpna září října listopadu prosince januára februára apríla mája júna júla
  augusta septembra októbra novembra decembra marec junij julij avgust siječnja veljače ožujka travnja svibnja lipnja srpnja
  kolovoza rujna studenoga prosinca január február március április május június július augusztus szeptember október ianuarie
  februarie martie aprilie iunie iulie septembrie octombrie noiembrie decembrie ocak şubat mart nisan mayıs haziran temmuz
  ağustos eylül ekim kasım aralık януари февруари март април май юни юли август септември октомври ноември декември января
  февраля марта апреля мая июня июля августа сентября октября ноября декабря січня лютого березня квітня травня червня липня
  серпня вересня жовтня листопада грудня ιανουαρίου φεβρουαρίου μαρτίου απριλίου μαΐου ιουνίου ιουλίου αυγούστου σεπτεμβρίου
  οκτωβρίου νοεμβρίου δεκεμβρίου jan feb mar apr jun jul aug sept sep oct okt nov dec dez`);

const WEEKDAYS = listed(`
monday tuesday wednesday thursday friday saturday sunday montag dienstag mittwoch donnerstag freitag samstag sonntag lundi mardi
  mercredi jeudi vendredi samedi dimanche lunedì martedì mercoledì giovedì venerdì sabato domenica lunes martes miércoles jueves
  viernes sábado domingo segunda terça quarta quinta sexta maandag dinsdag woensdag donderdag vrijdag zaterdag zondag måndag
  tisdag onsdag torsdag fredag lördag söndag mandag tirsdag lørdag søndag maanantai tiistai keskiviikko torstai perjantai
  lauantai sunnuntai esmaspäev teisipäev kolmapäev neljapäev reede laupäev pühapäev pirmdiena otrdiena trešdiena ceturtdiena
  piektdiena sestdiena svētdiena pirmadienis antradienis trečiadienis ketvirtadienis penktadienis šeštadienis sekmadienis
  poniedziałek wtorek środa czwartek piątek sobota niedziela pondělí úterý středa čtvrtek pátek neděle pondelok utorok streda
  štvrtok piatok nedeľa ponedeljek torek sreda četrtek petek nedelja ponedjeljak utorak srijeda četvrtak petak subota nedjelja
  hétfő kedd szerda csütörtök péntek szombat vasárnap luni marți miercuri joi vineri sâmbătă duminică pazartesi salı çarşamba
  perşembe cuma cumartesi pazar понеделник вторник сряда четвъртък петък събота неделя понедельник среда четверг пятница суббота
  воскресенье понеділок вівторок середа четвер пʼятниця субота неділя δευτέρα τρίτη τετάρτη πέμπτη παρασκευή σάββατο κυριακή mon
  tue wed thu fri sat sun mo di mi do fr sa so`);

const isDay = (text: string): boolean => /^(?:[12]?\p{N}|3[01])\.?$/u.test(text);

/** Whether a word and what follows it belong to one date, as in Saturday, 3 May 2027. */
export function isWithinDate(words: readonly WrittenWord[], i: number): boolean {
  const textAt = (place: number): string => words[place]?.text.toLowerCase() ?? '';
  const [word, next] = [textAt(i), textAt(i + 1)];
  if (/^[.,]$/.test(next)) return WEEKDAYS.has(word) && isDay(textAt(i + 2));
  if (/^[.,]$/.test(word)) return WEEKDAYS.has(textAt(i - 1)) && isDay(next);
  if (MONTHS.has(word)) return isDay(next) || /^\p{N}{4}$/u.test(next);
  return isDay(word) ? MONTHS.has(next) : isDay(next) && WEEKDAYS.has(word);
}
