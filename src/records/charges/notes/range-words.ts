import { word } from './bench-words';
import { withoutDenied } from './pressure-signs';
import { withoutUsualWork } from './told-of-charge';

// What is noted at the range is mostly of shots, their shooter, the wind and the target. No rule knows all words for a rifle that was
// hard to open: so a note is taken for harmless only where each of its words is, and one that is missing here costs a question, and
// hides no warning. Each is harmless in all of these languages: a Dutch “het” is a Swedish “hot”.

const HARMLESS = new Set(
  [
    // English
    'a an the and or of off on in at to from by through with same new was were is are it this that these my me i all both each some few first second third last next final middle one two three four five but only just then after before again still very so far bit little slightly quite ok okay',
    'good fine great nice nicely perfect super best better top well done clean cleaned small smaller',
    'accurate accuracy precise excellent awesome outstanding lovely love loved like liked happy pleased promising consistent keeper winner favourite favorite shoots shoot shooting today yesterday day morning afternoon evening',
    'shot shots fired round rounds hit hits impact impacts group groups grouped grouping flyer flyers flier fliers called pulled pull shooter myself mine eye eyes trigger hold aim aimed aiming aimpoint breath breathing rushed wobble wobbled wobbly yanked jerked flinch flinched string strings target targets paper bull bullseye hole holes ragged cloverleaf touching vertical horizontal spread high low left right center centre inch inches moa mil mils',
    'cold bore barrel fouler fouling sighter sighters prone bench bipod bag bags rear front rest tripod sitting standing scope parallax suppressor',
    'wind winds windy gust gusts gusty gusting calm mirage sun sunny cloud clouds cloudy overcast rain rainy dry fog haze weather o clock mph kmh kph km h m s ms kn kts kt knots mm cm yd yds yards metres meters c f',
    'measure measured measuring caliper calipers calliper callipers ruler photo picture taken scanned counted chrono chronograph sd es avg average mean',
    // German
    'der die das den dem ein eine einer einen und oder von vom im am auf mit war ist sind wurde wurden letzter letzte letzten erster erste ersten zweiter nur noch etwas wieder nochmal nochmals sehr ich mir mein gut gute guter sauber prima bestens perfekt schön schöne klasse passt in ordnung alles',
    'schießt schiesst genau präzise ausgezeichnet toll super heute gestern morgen abend',
    'schuss schüsse schuß treffer gruppe gruppen enge enger streukreis ausreißer ausreisser verrissen verzogen hoch tief links rechts mitte ziel scheibe loch wind böe böen böig windstill ruhig flimmern gemessen messschieber schieblehre abzug atmung kalt kalter lauf sonne sonnig regen',
    // Dutch and Afrikaans
    'skiet schiet akkuraat uitstekend pragtig vandag gister vandaag gisteren',
    'een n van op met in was is ek ik my mij laaste laatste eerste weer baie heel goed goeie mooi netjies netjes schoon skoon lekker skoot skote schot schoten groep groepie groepe groepen uitskieter uitschieter treffers wind links regs rechts hoog laag gemeet gemeten teiken doel gat koue koud loop son zon reën regen kalm',
    // Swedish and Norwegian
    'och og i på med av från fra den det ett en et var är er jag jeg mig meg sista siste första første igen igjen allt alt bra fin fint godt perfekt mycket meget skott skottet skudd skuddet grupp gruppen gruppe träff träffar treff vind vinden vänster venstre höger høyre hög högt høyt låg lågt lavt lugnt stille mätt mätte målt mål tavla tavlan skive kall pipa sol regn drog dro',
    // French and Spanish
    'le la les l un une des de du d et au avec dernier premier coup coups tir tirs groupe groupement impact impacts vent gauche droite haut bas mesuré mesurée cible calme froid canon soleil pluie moi tout très bon bien parfait propre',
    'el los una y del con último primer tiro tiros disparo disparos grupo agrupación impacto viento izquierda derecha alto bajo medido blanco calma frío cañón sol lluvia yo todo muy bueno perfecto limpio',
    // Croatian
    'i u na s sa od je bio bila bilo su sam prvi zadnji zadnja posljednji ponovno opet ja moj moja hitac hici hitaca metak metci pogodak pogoci grupa grupe grupu vjetar vjetra lijevo lijeve desno desne strane visoko nisko meta mirno izmjereno odlično odlična odličan dobra dobro dobar lijepa lijepo savršeno sve hladna cijev sunce kiša',
  ].flatMap((words) => words.split(' ')),
);

/** "No good", "high velocity" and "primers" may warn of a charge. */
const HARMLESS_TOGETHER = new RegExp(
  word(
    'no (?:wind|mirage|fl[iy]ers?|pressure)|tight(?:er|est)? groups?|wind picked up|barrel (?:was |got )?warm',
    '(?<=\\d\\s*)(?:fps|m/s)',
    '(?:primers?|brass|cases?|bolt|extraction)(?: (?:looks?|looked|opens?|opened|is|was|are|were|all|still|very)){0,2} (?:good|fine|ok|okay|normal|easy|easily|perfect|clean|smooth|smoothly)',
  ),
  'giu',
);

/** Whether a note tells of nothing but how rounds were shot. Its numbers may be of anything, and are read apart. */
export const isOnlyOfShooting = (note: string): boolean =>
  (
    withoutUsualWork(withoutDenied(note))
      .replace(HARMLESS_TOGETHER, ' ')
      .toLowerCase()
      .match(/\p{L}+|\?/gu) ?? []
  ).every((piece) => HARMLESS.has(piece));
