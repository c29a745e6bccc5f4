/*
 * Tells whether single words belong to everyday life in one of several languages, and whether they
 * name a thing that people count. The word lists become sets once, when the module loads, and
 * nothing changes them later. `LANGUAGES` wraps each set in a lookup, and `isPlainWord` and
 * `isThing` lower the word and ask one language after another until one says yes. `amountsIn` in
 * open-maxima.ts drops a lone whole number without a unit if all words beside it that begin with a
 * small letter are plain, so each word added here can make a note go unasked.
 */
import { word } from './bench-words';

// Everyday words, by language, that tell nothing of how much of what was loaded. They aren't here to be complete: a note in English or German
// can be read where most of its words are known, and one in any other language where all are. So a word belongs here for being common, and never
// because one note had it. What tells amounts, fills or is filled is missing, and small numbers are, because they may count throws.

const listed = (...words: string[]): ReadonlySet<string> => new Set(words.join(' ').split(' '));

/** Without endings: see `isEnglish`. */
const ENGLISH = listed(
  'a an the and or but so if sideways upside backwards forward of off on in at to from by for with without through between behind beside near under until since during before after around into onto out up down away back here there where when then now once again still yet just only also even never always often soon later already',
  'i me my mine you your he him his she her it its we us our they them their this that these those who whose which what why how all any each every both few several many some none same such own one once first second third fourth fifth last next final',
  'am is are was trickle top were be been being do does did done have has had can could will would may might must should shall let get got go went gone come came make made take took taken give gave given put keep kept use try leave left find found see saw seen look feel felt seem know knew known think thought say said tell told ask call name want need like love hope wait begin began begun start stop end finish run ran turn move bring brought hold held set sit sat stand stood lie lay lose lost win won buy bought sell sold pay send sent lend lent borrow share show open close shut break broke broken fix mend repair clean wash wipe dry rinse rub brush polish tumble cut file drill sand glue tape tie wrap mark write wrote written read print paint draw count check test inspect sort select pick separate store hang drop fall fell catch caught carry drive drove ride rode walk travel fly flew sleep slept wake woke eat ate drink drank cook work play learn teach taught train practice practise help watch listen hear heard talk speak spoke meet met join visit stay live die kill hunt shoot shot fire hit miss aim hold zero sight group pull jerk rush wobble flinch breathe squeeze adjust align tighten loosen screw press push seat size resize neck trim chamfer deburr anneal prime deprime crimp lube oil grease wax coat ream bump polish remember forget forgot forgotten notice happen cause depend matter belong fit match suit interrupt scratch dent scar stain rust tarnish crack split bend bent stick stuck wear worn tear torn spoil ruin scrap reject retire recycle return restart redo rewrite rewritten relabel remove',
  'good bad hard fine great nice okay ok perfect super excellent awful poor ugly pretty beautiful lovely happy sad glad sorry careful careless easy difficult simple tricky slow quick fast early late new old young fresh recent former current usual normal regular special ordinary standard official private personal public free busy tired ill sick lazy calm quiet loud noisy bright dark dim dull shiny dirty dusty muddy greasy oily wet damp humid dry cold cool warm freeze frozen windy rainy sunny cloudy foggy snowy icy stormy clear black white red green blue yellow orange brown grey gray pink purple silver gold copper nickel steel brass iron wood wooden plastic paper leather rubber glass long short tall wide narrow thin thick deep round square straight crooked smooth rough sharp blunt soft gritty rigid snug tight loose steady stable square even odd strange weird funny silly serious important useful useless safe ready complete missing spare main left right front rear inner outer upper middle centre center north south east west inside outside left-handed alone together tomorrow today tonight yesterday',
  'yes no not well too very quite rather really almost nearly exactly mostly mainly else thing part piece set lot batch kind sort type brand model version sample job task problem issue fault mistake error reason cause idea plan test trial try luck fun joy fear risk trouble help hand finger thumb arm back knee foot leg head hair face nose tooth teeth blood skin',
  'load ammo ammunition save order build built cost decide choose chose chosen agree allow arrive answer apply arrange attach avoid block burn collect compare complain confuse connect consider continue copy cross damage deliver design discover discuss dream earn enjoy enter expect explain fail fetch follow force gather grow handle hate hurry hurt imagine improve include invite joke judge kick knock land laugh lead lift lock mention mind mount own pass place plan prefer prepare present prevent promise protect prove punch race reach receive recommend refuse relax rely remind repeat request rescue respect roll ruin search serve settle shape shout sign sing slip smell smile sound spend spent spot spray steal struggle study suggest support suppose surprise suspect swim taste thank trade transport trap treat trust type understand understood unpack visit warn waste water wave welcome wonder worry wreck',
  'big small large huge tiny little average better worse worst best cheap expensive clever common cute dead decent electric entire equal exact excited fair false famous fancy firm foreign friendly general gentle golden hidden hollow honest identical ideal keen known legal likely local lonely lucky mad major minor modern national natural neat necessary nervous obvious original painful plain pleased pleasant polite popular positive precious previous proper proud pure rare real reliable rich rusty separate severe similar single sleepy sore stubborn stupid sudden suitable tall terrible tidy tough typical uneven unhappy unlucky unusual upset valuable visible weekly western whole wild willing wise wonderful worried worth wooden aside ahead along across apart anyway however though although while whenever wherever somebody someone everybody everyone nobody anything everything nothing something',
);

/** What such a note may be about: days, people, places, tools, and parts of a round. */
const ENGLISH_THINGS = listed(
  'time day night morning noon afternoon evening week weekend month year season spring summer autumn fall winter holiday birthday christmas easter monday tuesday wednesday thursday friday saturday sunday january february march april may june july august september october november december jan feb mar apr jun jul aug sep sept oct nov dec hour minute moment date clock calendar weather wind rain snow sun cloud fog mist storm thunder frost ice heat air sky moon shade shadow mirage breeze gust',
  'man woman boy girl child children kid baby people person friend family father mother dad mum mom son daughter brother sister husband wife uncle aunt cousin grandpa grandma grandfather grandmother grandson nephew niece neighbour neighbor boss colleague partner mate guy guest owner member team club league group class school student teacher coach instructor judge officer police army soldier ranger guide farmer hunter shooter dog cat horse deer boar fox goat sheep bird rabbit elk moose bear wolf',
  'home house room kitchen garage cellar basement attic shed barn workshop office shop store street road town city village country farm field forest wood hill mountain valley river lake sea coast beach island garden lawn yard park car truck van bus train plane boat bike trip way place side corner edge floor wall door window roof table desk bench chair bed shelf drawer cupboard cabinet safe box bag case cover lid bottom handle string rope cloth towel rag tissue water soap coffee tea beer lunch dinner breakfast bread cake phone computer page note list letter label sticker tag pen pencil marker ink picture photo video film music radio tv news game football money price bill gift prize medal award record result report name word colour color letter stamp logo print',
  'rifle gun barrel bore muzzle brake suppressor silencer stock chassis grip trigger bolt action magazine mag scope optic binocular reticle turret dial parallax ring mount rail level bipod monopod tripod rest prone kneel sling mat glove ear muff plug eye goggles hat jacket boot range target paper plate gong steel bull score stage string round bullet projectile cartridge case brass hull primer neck shoulder base body head headstamp rim web pocket flash hole burr ogive meplat tip jacket core tail cannelture crimp ring comparator caliper micrometer gauge die press ram shellholder bushing mandrel expander collet stem seater trimmer lathe reamer annealer torch tumbler media walnut corncob pin ultrasonic bath tray block rack length overall runout concentricity headspace freebore throat lands rifling jump jam land groove twist fouler fouling sighter plinker foul competition comp championship final nationals regionals qualifier practice training session course event show fair drill relay lane detail squad',
  'accurate accuracy precise precision consistent consistency tension spread vertical horizontal flyer flier wind drift drop impact hit distance metre meter yard foot feet inch mile mm cm km m ft yd thou mil mils moa fps mph kmh kph hpa mbar degree celsius fahrenheit percent sd es avg chrono chronograph',
  'acid citric vinegar liquid machine motor engine oven fridge freezer heater fan lamp battery wire cable button knob wheel gear chain spring washer nut screw screwdriver hammer pliers wrench saw knife trouser sock shoe garbage trash shopping supermarket internet online website email forum video customs airport hotel tent camp camping campsite track path bridge fence gate stairs ladder roof hospital doctor dentist insurance licence license permit police inspection delivery parcel invoice receipt stag hind buck doe hog pig roe chamois antelope kudu springbok impala varmint coyote crow pigeon duck goose bucket basket crate barrel',
  'manual published match virgin fired once cci br lr sr federal winchester remington lapua norma hornady sierra berger nosler moly hbn lanolin graphite coal cbto oal',
);

/** With their endings, as they stand most. */
const GERMAN = listed(
  'der die das den dem des ein eine einen einem einer eines und oder aber von vom zu zum zur im in ins an am ans auf aus bei beim mit ohne für nach vor hinter neben zwischen seit bis durch um gegen wegen als wie wenn weil dass ob damit dann da dort hier jetzt nun noch schon erst nur auch nicht kein keine keinen nie immer oft wieder einmal bald später früher danach davor dabei',
  'ich mich mir mein meine meinem meinen meiner du dich dir er ihn ihm sein seine seinem seinen sie ihr ihre ihrem ihren es wir uns unser unsere wer was wo wann warum welche welcher dieser diese dieses diesen diesem jeder jede jedes jeden alle allem allen alles beide beiden einige manche selbst eigene eigenen erste ersten erster zweite zweiten dritte dritten vierte vierten letzte letzten letzter nächste nächsten',
  'bin ist sind war waren sein gewesen hat habe haben hatte hatten wird werden wurde wurden worden kann können konnte muss müssen musste soll sollte will wollte darf geht ging gegangen kommt kam gekommen macht machte gemacht gibt gab gegeben nimmt lässt liegt lag steht stand sitzt sitzen saß bleibt blieb geblieben fehlt fehlen passt passen klemmt klemmen hält gehalten gefunden verloren vergessen gekauft verkauft geliehen verliehen leihen verleihen bekommen gesehen gehört gelernt gearbeitet geholfen gewartet begonnen angefangen aufgehört beendet unterbrochen geprüft kontrolliert gemessen vermessen sortiert gereinigt geputzt gewaschen getrocknet poliert geglüht getrimmt gekürzt entgratet gefettet geschmiert geölt kalibriert gesetzt gestellt eingestellt gecrimpt gezogen gedrückt markiert beschriftet nummeriert beschädigt verbogen verkratzt repariert geschossen beschossen schießen schießt geladen laden getroffen verrissen verzogen benutzt',
  'gut gute guter gutes guten schlecht schön schöne prima super sauber saubere perfekt ordentlich neu neue neuen neuer neues alt alte alten alter altes müde krank kalt kalte kalten warm warme nass trocken feucht windig sonnig bewölkt ruhig still laut hell dunkel rot rote roten rotes blau blaue blauen blaues grün grüne grünen grünes gelb gelbe gelben gelbes schwarz schwarze weiß weiße grau braun lang lange kurz kurze schmal breit eng enge glatt rau schief gerade rund sicher fertig bereit allein alleine zusammen langsam schnell vorsichtig sorgfältig sehr ziemlich ganz fast genau normal ok okay ja nein links rechts oben unten vorne hinten innen außen',
);

/**
 * A word in this half is plain and a thing as well, one in `GERMAN` is plain only: moving
 * "gebracht" there would leave `isPlainWord` as it is and turn `isThing` to false. Words have to
 * stand in lower case, nouns too, because they are looked up lowered, and with one blank between
 * them, because `listed` splits at each blank. Every form needs its own entry, since no ending is
 * taken off here: "monat" and "monate" are found, "monats" isn't. A word listed twice, such as
 * "boden", does no harm in a set.
 */
const GERMAN_THINGS = listed(
  'montag dienstag mittwoch donnerstag freitag samstag sonnabend sonntag januar februar märz april mai juni juli august september oktober november dezember heute gestern morgen abend mittag nachmittag vormittag nacht tag tage tagen woche wochen wochenende monat monate jahr jahre stunde stunden minuten uhr zeit frühling frühjahr sommer herbst winter urlaub ferien weihnachten ostern geburtstag wetter wind böen regen schnee sonne frost nebel flimmern',
  'mann frau kind kinder vater mutter papa mama sohn tochter bruder schwester opa oma onkel tante freund freunde freundin nachbar kollege chef verein mannschaft team schützen schütze jäger hund katze reh hirsch gams wildschwein fuchs haus zuhause wohnung küche keller garage werkstatt schuppen garten schule arbeit schießstand stand bahn halle feld wald berg auto reise weg platz seite ecke tisch regal schrank kiste tasche deckel boden tuch lappen telefon zettel etikett stift papier foto bild',
  'gewehr büchse waffe lauf verschluss abzug schaft magazin zielfernrohr optik visier montage zweibein auflage scheibe scheiben ziel treffer schuss schüsse gruppe gruppen streukreis ausreißer probe probeschuss training übung wettkampf meisterschaft pokal liga finale jagd patrone patronen hülse hülsen hülsenhals hals hälse schulter zünder zündhütchen zündglocke zündglocken geschoss geschosse spitze spitzen boden rand kratzer delle dellen grat rost matrize matrizen setzmatrize kalibriermatrize presse setzstempel lehre messschieber mikrometer bürste trommel fett öl wachs graphit halsspannung setztiefe rundlauf länge hülsenlänge gesamtlänge patronenlänge patronenlager felder los schachtel stück teil teile werkzeug',
  'sparen gespart aufheben behalten bringen bringt gebracht holen geholt nehmen brauchen braucht gebraucht denken glaube finden findet freut gefällt verschießen verkratzt verschmutzt bestellt geliefert umgezogen geschlafen gegessen getrunken gelacht geredet hoffentlich leider endlich eigentlich trotzdem deshalb außerdem sonst übrig groß große großen klein kleine kleinen teuer billig einfach schwierig spaß pause geld preis stadt dorf kaffee bier musik internet bestellung lieferung paket rechnung munition wild sau keiler rehbock gämse murmeltier krähe taube ente',
  'hersteller handbuch start laut virgin match top nachgestellt verdorben ogive cci mm cm m',
);

/** The few others that many notes are written in. */
const OTHERS: readonly ReadonlySet<string>[] = [
  // Dutch and Afrikaans
  listed(
    'een ’n van met op aan bij by voor vir de die het was is ek ik my mij ons na en nuwe nieuwe laaste laatste eerste weer baie heel goed goeie mooi netjies netjes schoon skoon lekker lekkere doppie doppies huls hulzen nek nekke slaghoedjes slagdoppies uitgegloei gegloeid getrim gesny skoongemaak gelaai geladen skoot skote schot schoten groep groepie groepen wedstrijd wedstryd jag jacht oefening maandag dinsdag woensdag donderdag vrijdag vrydag saterdag zaterdag sondag zondag vandag vandaag gister gisteren wind links regs rechts hoog laag gemeten gemeet teiken doel koud koue loop son zon reën regen kalm skiet schiet akkuraat',
  ),
  // Swedish, Norwegian and Danish
  listed(
    'och og på med av från fra för for i til till den det ett en et var är er jag jeg vi min mitt nya nye ny sista siste första første igen igjen bra fin fint godt perfekt mycket hylsor hylser halsar tändhattar tennhetter glödgade glødet trimmade trimmet laddat ladet skott skottet skudd skuddet grupp gruppen gruppe träff träffar treff vind vinden vänster venstre höger høyre lugnt stille mätt mätte målt tavla skive kall pipa sol regn jakt jakten stevne stevnet tävling tävlingen måndag tisdag onsdag torsdag fredag lördag söndag mandag tirsdag lørdag søndag lördagens lørdagens november oktober september',
  ),
  // French
  listed(
    'le la les l un une des du d et au pour avec je mon ma mes nous match concours chasse entraînement neuves neuf étuis douilles amorces collets recuits recuites recuit chargé chargées lundi mardi mercredi jeudi vendredi samedi dimanche dernier premier coup coups tir tirs cible impact impacts vent gauche droite mesuré froid canon soleil pluie très bon bien parfait propre',
  ),
  // Spanish
  listed(
    'el los una y del con para mi nuestro vainas nuevas fulminantes recocidas cargado cargadas lunes martes miércoles jueves viernes sábado domingo último primer tiro tiros disparo disparos grupo agrupación impacto viento izquierda derecha medido blanco calma frío cañón sol lluvia yo muy bueno perfecto limpio caza competición entrenamiento',
  ),
  // Croatian
  listed(
    'i u na s sa za od je bio bila bilo su sam ja moj moja nove čahure čahura kapisle kapsle žarene skraćene očišćene ponedjeljak utorak srijeda srijedu četvrtak petak subota subotu nedjelja nedjelju natjecanje natjecanju lov trening zadnji zadnja prvi ponovno opet hitac hici pogodak pogoci grupa grupe grupu vjetar lijevo desno visoko nisko meta mirno odlično dobra dobro dobar lijepa savršeno hladna cijev sunce kiša',
  ),
];

/**
 * Which ending goes is settled by where it begins, and the order of the alternatives doesn't
 * matter: the search runs from the left and each alternative has to reach the end of the word, so
 * the longest one wins. "Boxes" loses "es" and not just "s", and "earliest" loses "est". Both the
 * straight and the curly apostrophe are taken, as keyboards and phones write either: "friend's"
 * leaves "friend", and "doesn’t" leaves "does". Without the `$`, an "s" or "d" at the start or in
 * the middle of a word would be cut out instead.
 */
const ENDINGS = /(?:['’]s|s|es|ed|d|ing|ly|y|er|est|n['’]t)$/;

/** "Tested", "testing" and "tests" are one word; so are "dropped" and "dropping". */
const isEnglish =
  (words: ReadonlySet<string>) =>
  (word: string): boolean => {
    // The word as it stands has to be tried before any ending is cut, because many listed words
    // merely look as if they had one. "Boss" would become "bos" and "bring" would become "br", and
    // neither leads back to a listed word. Irregular forms such as "bought" or "written" are found
    // here too, which is why they are listed in full: no rule below would reach "buy" or "write"
    // from them.
    if (words.has(word)) return true;
    // One ending goes at most, since the pattern is tied to the end and replaces once. "Settings"
    // gives "setting", which isn't listed, and its "ing" is not cut in a second round, so the word
    // stays unknown. Where a form with two endings should be known, the form with one of them has
    // to be in the list, as "shooter" is for "shooters". A word without such an ending comes back
    // unchanged, which the condition below relies on.
    const stem = word.replace(ENDINGS, '');
    // Four spellings are tried, as English changes a stem before its endings: "tested" gives
    // "test" as it is, "making" gives "mak" and needs its "e" back, "happily" gives "happi" and
    // needs a "y", "bigger" gives "bigg" and needs one letter less. Stems of one or two letters
    // are not tried, since they would fit too much: "ons" would pass for "on". The stem must also
    // differ from the word, or else the spellings would be tried on words that lost nothing, and
    // "hav" would count as "have".
    return (
      stem.length > 2 &&
      stem !== word &&
      [stem, `${stem}e`, stem.replace(/i$/, 'y'), stem.replace(/(\p{L})\1$/u, '$1')].some((each) =>
        words.has(each),
      )
    );
  };

/** A language whose everyday words are known. */
interface Language {
  /**
   * Expects the word in lower case, because the sets hold nothing else: "Hülsen" is not found,
   * "hülsen" is. `isPlainWord` and `isThing` lower it themselves, and whoever goes through
   * `LANGUAGES` directly has to do the same. It answers for its own language alone, so a no means
   * just that this one doesn't list the word. Each language must have it, since `isPlainWord`
   * calls it without asking first; what is optional below may be absent, and `isThing` takes an
   * absent answer as a no.
   */
  isPlain(word: string): boolean;
  /** So many that a note can be read although one of its words is missing. */
  isWellKnown?: boolean;
  /** A capital begins a name there, and no other word. */
  hasNames?: boolean;
  /** Whether a note with this word tells what it is about. */
  isThing?(word: string): boolean;
  /** “Gave these the beans” is about nothing that it names, and so may be about powder. */
  vague?: RegExp;
  /** “Loaded like Dad does” tells how, whatever else it names. */
  manner?: RegExp;
}

/**
 * The names on the left follow the order of the sets on the right. Swapped, `isPlainWord` would go
 * on as before, since it asks both, but `isThing` would say yes to "sold" and no to "friend". Each
 * function looks for stems in its own set alone: "shooters" is a thing by way of "shooter", while
 * "shooting" leads to "shoot", which stands among the other words, and so is plain but no thing.
 * `map` gives an array of no fixed length, and the cast makes it a pair for the type checker;
 * nothing is checked when it runs.
 */
const [isEnglishWord, isEnglishThing] = [ENGLISH, ENGLISH_THINGS].map(isEnglish) as [
  Language['isPlain'],
  Language['isPlain'],
];

/**
 * Each word is asked about by itself and one yes is enough, so a note may mix languages, and the
 * order of the entries changes no answer of `isPlainWord` or `isThing`. Those from `OTHERS` have
 * nothing but `isPlain`: "hylser" is plain by the Scandinavian set, yet `isThing` says no to it. A
 * further language needs only a set in `OTHERS` to count for `isPlainWord`; for `isThing` it needs
 * an entry of its own here. German leaves out `hasNames`, as it writes every noun with a capital.
 */
export const LANGUAGES: readonly Language[] = [
  {
    // Both halves count as plain, and only the second as things. In "lent 44 to a friend" the
    // first three words come from `ENGLISH` and "friend" from `ENGLISH_THINGS`; as all four are
    // plain, `amountsIn` in open-maxima.ts leaves a bare 44 out. Were the second half not asked
    // here, "friend" would be an unknown word and the 44 would be kept as a possible charge. A
    // word that stands in both halves, such as "crimp", is found either way.
    isPlain: (word) => isEnglishWord(word) || isEnglishThing(word),
    isWellKnown: true,
    hasNames: true,
    isThing: isEnglishThing,
    vague: new RegExp(
      word('loaded|gave|give|put|went|going|got|did|made|took|push(?:ed)?|let|kick|ran|stop(?:ped)?'),
      'iu',
    ),
    manner: new RegExp(word('like|the way|as|by feel|until|till|whatever|what'), 'iu'),
  },
  {
    // Looks for the exact form, with no stem cut off as in English: German changes words inside
    // and in front as well, as in "geputzt" or "hälse", so that cutting endings would find few of
    // them. For a lone whole number, `amountsIn` in open-maxima.ts asks about words with a small
    // first letter, so in "Hülsen 44 kalibriert" it is "kalibriert" that decides: it is listed,
    // and the number is dropped. One unlisted verb, as in "44 reingehauen", is enough to keep it.
    isPlain: (word) => GERMAN.has(word) || GERMAN_THINGS.has(word),
    isWellKnown: true,
    // Asks the second half alone, so "hülsen" is a thing and "geputzt" isn't, though both are
    // plain. What counts is the list a word stands in and not its kind: verbs such as "sparen" and
    // "bringen" are in that half and get a yes too. The arrow function is needed here: `has`
    // handed over by itself would be called with the language as its `this`, which is no set, and
    // would throw a TypeError at the first word that reaches it.
    isThing: (word) => GERMAN_THINGS.has(word),
    vague: new RegExp(word('geladen|gegeben|gemacht|macht|getan|ging|gegangen|rein|drin|hinein'), 'iu'),
    manner: new RegExp(word('wie|bis|soviel|so viel|nach gefühl'), 'iu'),
  },
  ...OTHERS.map((words) => ({ isPlain: (word: string) => words.has(word) })),
];

/** Whether a word is one of everyday life in any of them. */
export const isPlainWord = (word: string): boolean =>
  LANGUAGES.some(({ isPlain }) => isPlain(word.toLowerCase()));

/** Whether people count so many of them: a flyer, a day, a friend. */
export const isThing = (word: string): boolean =>
  LANGUAGES.some((language) => language.isThing?.(word.toLowerCase()));
