import { withoutDates } from './bare-numbers';
import { word } from './bench-words';
import { ofTheseRounds } from './noted-rounds';
import { MONTHS } from './number-neighbours';
import { withoutLots } from './own-label';
import { isWordOfAny } from './powder-names';

// What is noted of loaded rounds may say in any language that they hold more: "2x gegooi", "ngifake kakhulu". So a note needs no question only
// where each of its words is known for one of cases, primers, bullets, days and places. None of these may tell how much of something was loaded in
// any language: a Norwegian “to i alle” is two in each, and cases are filled “to the shoulder”. So “i”, “in” and “to” are missing.

const HARMLESS = new Set(
  [
    // English
    'a the and of for on at from by with was were is are my me we these those this them all new now then only did done made before after',
    'good fine perfect clean virgin lost ok okay red blue green yellow white black loaded fired firing firings',
    'brass case cases neck necks primer primers cci br pocket pockets bullet bullets box boxes bag label labels labelled batch lot rounds shots die dies press chamber headspace',
    'trimmed annealed deburred chamfered tumbled washed cleaned polished lubed moly coated pickup sized resized turned sorted reamed uniformed deprimed primed seated seating crimp crimped crimping tension bushing mandrel expander collet',
    'oal coal cbto ogive base lands jump jam magazine length depth runout concentricity mm thou',
    'manual book published match practice hunting competition training weather',
    'home garage basement workshop shed bench range club dad mum mom father mother brother son daughter wife friend',
    'monday tuesday wednesday thursday friday saturday sunday today yesterday morning afternoon evening night weekend',
    'first second third fourth fifth last next old own out off onto between there here has have had been because which who he she his our their s',
    'rifle rifles gun barrel scope optic stock chambered hand hands tool tools tray trays block shelf bin pile bottom side sides front back rear part parts piece pieces set sets',
    'flash hole holes burr burrs dent dents dented scratch scratched scratches split cracked crack stained dirty dusty shiny dull dry wet oily sticky bent damaged discarded missing marked numbered stamped headstamp headstamps',
    'prepped prep preparation prepared checked measured inspected finished started stopped wiped rinsed dried soaked pins media corncob walnut ultrasonic lube wax lanolin graphite brush brushed wool steel stainless ceramic carbide',
    'pointed tipped tips tip meplat meplats uniform hollow boat tail copper coating hbn jacket seater seat stem sizing body micrometer comparator gauge gauges caliper calipers trimmer lathe prepping annealer annealing torch induction salt',
    'work school holiday trip vacation winter spring summer autumn rain rainy cold days day week weeks month months year years hours hour minutes tired alone together slow slowly careful carefully interrupted phone rang break',
    'test testing zero zeroing sighters fouling foulers plinking stage stages league national regional paper field deer',
    // German
    'der das den dem ein eine einen und von vom im am an auf mit bei für war sind ist alle alles neu neue neuen neuer neues nur jetzt dann nach vor',
    'gut sauber passt verloren benutzt geprüft rot rote rotes blau blaue blaues grün grüne grünes gelb gelbe gelbes weiß schwarz geladen laut hersteller',
    'hülse hülsen hülsenhals hülsenhälse hals hälse zünder zündhütchen zündglocke zündglocken geschoss geschosse geschoß los schachtel etikett schuss schuß stück patronen matrize matrizen setzmatrize presse patronenlager',
    'ultraschall geglüht getrimmt gekürzt abgelängt entgratet gereinigt gewaschen poliert gefettet kalibriert vollkalibriert halskalibriert abgedreht sortiert gesetzt gestellt gecrimpt halsspannung setztiefe rundlauf länge hülsenlänge patronenlänge gesamtlänge felder magazin',
    'zuhause hause keller werkstatt schießstand stand verein papa vater mutter bruder sohn tochter frau freund wettkampf jagd',
    'montag dienstag mittwoch donnerstag freitag samstag sonnabend sonntag heute gestern morgen abend nachmittag wochenende',
    'erste ersten erster zweite zweiten zweiter dritte dritten letzte letzten letzter alte alten eigene eigenen aus einmal mir ich wir uns er sie es hat haben habe hatte wird wurde wurden worden sein seine ihr meine meinen meinem mein unsere des durch ohne beim ins hier da',
    'gewehr gewehre büchse waffe lauf visier werkzeug ablage ladebrett regal kiste beutel seite vorne hinten unten teil teile',
    'zündloch zündlöcher grat delle dellen verbeult kratzer riss risse gerissen schmutzig staubig trocken nass feucht ölig verbogen beschädigt aussortiert heruntergefallen fehlt fehlen markiert nummeriert beschriftet bodenstempel beschossen',
    'vorbereitet kontrolliert gemessen vermessen fertig begonnen angefangen abgewischt gespült getrocknet stifte edelstahl granulat fett wachs graphit bürste gebürstet stahlwolle trommel tumbler poliermittel',
    'moliert beschichtet spitze spitzen kupfer mantel setzstempel kalibriermatrize halsmatrize vollkalibriermatrize mikrometer messschieber lehre drehbank glühgerät',
    'arbeit schule urlaub reise frühling frühjahr sommer herbst regen kalt nacht tag tage woche wochen monat jahr stunde stunden minuten müde allein alleine zusammen langsam sorgfältig unterbrochen telefon pause',
    'probe einschießen übung stahl papier reh liga meisterschaft',
    // Dutch and Afrikaans
    'en van met nuwe nieuwe doppie doppies huls hulzen nek nekke slaghoedjes slagdoppies doppe uitgegloei gegloeid getrim gesny skoongemaak gelaai saterdag zaterdag sondag zondag',
    // Swedish and Norwegian
    'och og med nya nye hylsor hylser halsar tändhattar tennhetter glödgade glødet trimmade trimmet laddat ladet lördag lørdag söndag søndag',
    // French and Spanish
    'et les neuves neuf étuis douilles amorces collets recuits recuites recuit chargé samedi dimanche vainas nuevas fulminantes recocidas sábado domingo',
    // Croatian
    'nove čahure čahura kapisle kapsle žarene skraćene očišćene subota subotu nedjelja nedjelju',
  ].flatMap((words) => words.split(' ')),
);

/** "Full length sized" fills nothing, "4x fired" counts no throws, and whoever has made a part stands before its name: "Fielding brass". */
const HARMLESS_TOGETHER = [
  new RegExp(
    word(
      'full[\\s-]+length|light\\s+crimp|trickled\\s+in|(?<!\\d\\s*)in\\s+(?:the|my)|(?:to|tot|bis)\\s+\\d+(?:[.,]\\d+)?|(?:\\d+(?:[.,]\\d+)?\\s+)?(?:to|bis)\\s+(?:(?:the|zur)\\s+)?ogive|off\\s+the\\s+lands|sorted\\s+by\\s+weight|nach\\s+gewicht\\s+sortiert|(?:one|two|three|four|five)\\s+(?:cases?|primers?|bullets?)|(?:zwei|drei|vier|fünf)\\s+(?:hülsen|zünder|geschosse)|shoulders?\\s+(?:bumped|set|pushed)(?:\\s+back)?|matrizen?\\s+nachgestellt',
      '(?:\\d+\\s*(?:x|times|st|nd|rd|th|mal|\\.)|once|twice|first|second|third|fourth|fifth|(?:zum\\s+)?(?:ersten|zweiten|dritten|vierten|fünften)\\s+mal)[\\s-]*(?:fired|firing|beschossen|abgefeuert)',
      `(?:in\\s+)?(?:${MONTHS})`,
    ),
    'giu',
  ),
  // A sentence begins with a capital, too: “Proppenvolle Hülsen” names no maker.
  /(?<=[\p{L}\d],?\s+)\p{Lu}[\p{L}\d]+(?=\s+(?:cases|brass|primers?|bullets?|Hülsen|Zünder|Zündhütchen|Geschosse)(?!\p{L}))/gu,
];

const PIECES = /\p{L}+|\?/gu;

/** Whether a note on loaded rounds tells only of what is no powder. `own`: what their other parts are called. Its numbers are read apart. */
export function isOnlyOfParts(note: string, own: readonly string[]): boolean {
  const isOwn = isWordOfAny(own);
  const rest = HARMLESS_TOGETHER.reduce(
    (words, harmless) => words.replace(harmless, ' '),
    ofTheseRounds(withoutLots(note)),
  );
  const pieces = rest.toLowerCase().match(PIECES);
  // A number without a word may count throws.
  return pieces
    ? pieces.every((piece) => HARMLESS.has(piece) || isOwn(piece))
    : !/\d/.test(withoutDates(rest));
}
