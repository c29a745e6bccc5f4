/*
 * Puts a firing solution into one string for the shooter to hear, in English or Afrikaans.
 * Distance and shot angle come first, then what has changed, then the doubts, and last a part for
 * each turret. Corrections and misses pass through besideResults before either turret is worded,
 * so that a number asked for by results doesn't stand beside a second one without them. The click
 * sums are left to the helpers from beside-clicks, and here they only become words. Both word
 * tables share their keys and placeholders, so one path through the code serves both languages.
 */
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { RESULTS_OF } from '../calibration/shots/learned/of-sender';
import { leastToDial, type RepeatedMiss } from '../calibration/shots/learned/told-miss';
import { displayDistance } from '../shared/units';
import {
  besideResults,
  type Clicks,
  type Correction,
  clicksOn,
  largeClicks,
  resultsOn,
  toldBeside,
} from './beside-clicks';
import type { ChangeableInput, ChangedInput } from './seen-clicks';

type Solution = Pick<
  BallisticSolution,
  'distanceM' | 'elevationClicks' | 'elevationDirection' | 'windClicks' | 'windDirection'
>;

interface Listener {
  language: string;
  distanceUnit: string;
}

/** What the screen shows around the clicks, for whoever doesn't see it. */
interface Around {
  shotAngleDeg?: number;
  changes?: readonly ChangedInput[];
  doubts?: readonly SpokenDoubt[];
  corrections?: readonly Correction[];
  /**
   * Without neededClicks only the side of the miss is told, and without resultsOf the results
   * count as the shooter's own.
   */
  misses?: readonly (Pick<RepeatedMiss, 'turret' | 'side' | 'neededClicks'> &
    Partial<
      Pick<RepeatedMiss, 'inLevelWind' | 'isOfOtherZero' | 'isAirOpen' | 'isUnconfirmed' | 'resultsOf'>
    >)[];
}

/** Why the clicks may not be right, in a few words: the screen tells more of it. */
export interface SpokenDoubt {
  /**
   * Taken from the keys of the table, so a doubt without a text in both languages doesn't compile.
   */
  doubt: keyof typeof DOUBTS;
  /** How many hours. */
  count?: number;
}

/**
 * English stands at index 0 and Afrikaans at 1. A '#' is replaced by the count: only 'old weather'
 * has one, so that doubt must come with its hours. No text ends in a full stop, because the
 * announcement adds it.
 */
const DOUBTS = {
  unmeasured: ['Nobody has measured this weather', 'Niemand het hierdie weer gemeet nie'],
  'old weather': ['The weather is # hours old', 'Die weer is # uur oud'],
  'weather of another day': ['The weather is of another day', "Die weer is van 'n ander dag"],
  'own weather': ['Your own entries differ from the weather', 'Jou eie waardes verskil van die weer'],
  'guessed wind': ['Nobody has measured this wind', 'Niemand het hierdie wind gemeet nie'],
  'wind clock': [
    'The wind clock may not fit your line of fire',
    'Die windrigting pas dalk nie by jou skietlyn nie',
  ],
  'old angle': ['The shot angle is of an earlier shot', "Die skiethoek is van 'n vroeëre skoot"],
  coriolis: [
    'Coriolis counts with values that nobody has entered',
    'Coriolis reken met waardes wat niemand ingevoer het nie',
  ],
  calibration: [
    'Rifle, load or a result has changed since the calibration',
    "Geweer, lading of 'n resultaat het sedert die kalibrasie verander",
  ],
  'slow bullet': [
    'The bullet arrives near the speed of sound or below, where clicks are unsure',
    'Die koeël kom naby of onder die spoed van klank aan, waar klikke onseker is',
  ],
  'too many clicks': [
    'No scope turns so far. Check the distance',
    'Geen visier draai so ver nie. Kontroleer die afstand',
  ],
  'other distance': [
    'This load was never shot near this distance. Check it',
    'Hierdie lading is nooit naby hierdie afstand geskiet nie. Kontroleer dit',
  ],
  'other temperature': [
    'This load was measured in colder or warmer air',
    'Hierdie lading is in kouer of warmer lug gemeet',
  ],
  'typed velocity': [
    'Nobody has measured the velocity of this load, and it may hit low',
    'Niemand het hierdie lading se snelheid gemeet nie, en dit tref dalk laag',
  ],
  'calibrated nearer': [
    'This load was calibrated at shorter distances, and may miss here',
    'Hierdie lading is op korter afstande gekalibreer, en skiet hier dalk mis',
  ],
  'former barrel': [
    'The velocity of this load may be that of a former barrel',
    "Die snelheid van hierdie lading is dalk dié van 'n vorige loop",
  ],
  'other rounds': [
    'The velocity of this load may be that of other rounds',
    'Die snelheid van hierdie lading is dalk dié van ander patrone',
  ],
  'other velocity': [
    'This load was last measured with another velocity',
    "Hierdie lading is laas met 'n ander snelheid gemeet",
  ],
  'charge above maximum': [
    'The charge is above the published maximum. Check it before you fire',
    'Die kruitlading is bo die gepubliseerde maksimum. Gaan dit na voor jy skiet',
  ],
  'box above maximum': [
    'Rounds in your boxes hold more powder than the maximum. Check the box before you fire',
    'Patrone in jou bokse het meer kruit as die maksimum. Gaan die boks na voor jy skiet',
  ],
  'newer copy': ['A newer copy of this rifle has come', "'n Nuwer kopie van hierdie geweer het gekom"],
  'for other rounds': [
    'These clicks are for other rounds than those in the box that you shoot from',
    'Hierdie klikke is vir ander patrone as dié in die boks waaruit jy skiet',
  ],
  load: [
    'A warning stands at this load. Read it before you fire',
    "Daar is 'n waarskuwing by hierdie lading. Lees dit voor jy skiet",
  ],
  'same miss': [
    'The same miss at every distance. Check the zero',
    'Dieselfde fout op elke afstand. Kontroleer die nulpunt',
  ],
  miss: ['Results speak against these clicks', 'Resultate spreek teen hierdie klikke'],
  zero: ['The zero is in doubt with this load', 'Die nulpunt is met hierdie lading onseker'],
} as const satisfies Readonly<Record<string, readonly [english: string, afrikaans: string]>>;

/**
 * Here '#' stands for clicks with their direction and '@' for whose results they are. Texts that
 * begin with a full stop or a comma are glued straight behind the clicks, so they bring their own
 * punctuation and leave out the last stop. The `satisfies` demands a word for each input that can
 * change and each reason for a correction.
 */
const ENGLISH = {
  m: 'metres',
  yd: 'yards',
  changed: 'Changed since your last clicks',
  isNow: 'is now',
  rifle: 'rifle',
  load: 'load',
  'shot angle': 'shot angle',
  'zero distance': 'zero distance',
  'sight height': 'sight height',
  click: 'click',
  'muzzle velocity': 'muzzle velocity',
  'G7 BC': 'G7',
  elevation: 'Elevation adjustment',
  wind: 'Wind adjustment',
  oneClick: 'click',
  clicks: 'clicks',
  UP: 'up',
  DOWN: 'down',
  LEFT: 'left',
  RIGHT: 'right',
  CENTER: 'zero clicks. Hold centre',
  degrees: 'degrees',
  'level wind': '. In level wind, as across a valley, #',
  'open miss at the zero': '. If not zeroed since its miss at the zero, add #',
  'miss at the zero': ', its miss at the zero included',
  'spin drift': ', spin drift included',
  or: ' or ',
  'to dial': '. By @ results, dial #',
  ...RESULTS_OF,
  'asked by few': '. Too few shots to dial by ask for #',
  'usual air': ', if the air was as usual then',
  'unless zeroed': ', unless zeroed since',
  low: '. By @ results, these hit low',
  high: '. By @ results, these hit high',
  left: '. By @ results, these hit to the left',
  right: '. By @ results, these hit to the right',
} satisfies Record<ChangeableInput | Correction['why'], string> & Record<string, string>;

/**
 * Typed by the English table: a key that is missing here, or that English doesn't have, fails to
 * compile. A placeholder that is left out does compile, and its number would then go unsaid.
 */
const AFRIKAANS: typeof ENGLISH = {
  m: 'meter',
  yd: 'jaart',
  changed: 'Verander sedert jou vorige klikke',
  isNow: 'is nou',
  rifle: 'geweer',
  load: 'lading',
  'shot angle': 'skiethoek',
  'zero distance': 'nulafstand',
  'sight height': 'visierhoogte',
  click: 'klik',
  'muzzle velocity': 'mondingsnelheid',
  'G7 BC': 'G7',
  elevation: 'Hoogteverstelling',
  wind: 'Windverstelling',
  oneClick: 'klik',
  clicks: 'klikke',
  UP: 'op',
  DOWN: 'af',
  LEFT: 'links',
  RIGHT: 'regs',
  CENTER: 'nul klikke. Hou middel',
  degrees: 'grade',
  'level wind': ". By gelyk wind, soos oor 'n vallei, #",
  'open miss at the zero': '. As die visier nie herstel is sedert sy fout by die nulpunt nie, voeg # by',
  'miss at the zero': ', sy fout by die nulpunt ingesluit',
  'spin drift': ', spindrif ingesluit',
  or: ' of ',
  'to dial': '. Volgens @ resultate, stel #',
  shooter: 'jou',
  sender: 'die sender se',
  both: 'jou en die sender se',
  'asked by few': '. Te min skote om volgens te stel vra #',
  'usual air': ', as die lug toe soos gewoonlik was',
  'unless zeroed': ', tensy die visier sedertdien herstel is',
  low: '. Volgens @ resultate tref dit laag',
  high: '. Volgens @ resultate tref dit hoog',
  left: '. Volgens @ resultate tref dit links',
  right: '. Volgens @ resultate tref dit regs',
};

/**
 * The solution as the shooter hears it, for which shot first; any language but Afrikaans is English. What has changed beneath
 * it and makes it doubtful stands before the clicks: nobody listens on once he has them.
 */
export function buildSolutionAnnouncement(
  solution: Solution,
  { language, distanceUnit }: Listener,
  { shotAngleDeg = 0, changes = [], doubts = [], corrections = [], misses = [] }: Around = {},
): string {
  const isAfrikaans = language === 'af';
  const words = isAfrikaans ? AFRIKAANS : ENGLISH;
  // CENTER has a whole phrase of its own, without a number before it. It comes from largeClicks
  // for a wind of zero; an elevation of zero has the direction UP and is told as "0 clicks up".
  const told = ({ clicks, direction }: Clicks) =>
    direction === 'CENTER'
      ? words.CENTER
      : `${clicks} ${clicks === 1 ? words.oneClick : words.clicks} ${words[direction]}`;
  // At zero, clicksOn still gives a direction, UP or RIGHT, which would mean nothing to the
  // listener, so a sum of zero is told without one.
  const toldSum = (sum: Clicks) => (sum.clicks === 0 ? `0 ${words.clicks}` : told(sum));
  // On a turret where results give the clicks to dial, only corrections that the large clicks
  // already include are kept. A level wind or an open miss at the zero is then told with the
  // results instead.
  const { told: toldCorrections, isOpen } = besideResults(corrections, misses);
  // With 17 clicks right solved and a spin drift of 2 left, the turret says "15 clicks right, spin
  // drift included". The texts for included corrections have no '#', so their own number isn't
  // spoken.
  const corrected = (turret: Correction['turret']) =>
    toldBeside(turret, toldCorrections)
      .map((correction) => words[correction.why].replace('#', told(correction)))
      .join('');
  // Words one learned miss: just the side where these clicks hit, or the clicks that the results
  // ask for, with the conditions under which they hold.
  const needed = (miss: (typeof misses)[number]) => {
    const { turret, side, neededClicks, inLevelWind, isAirOpen, isUnconfirmed, resultsOf = 'shooter' } = miss;
    const by = words[resultsOf];
    if (!neededClicks) return words[side].replace('@', by);
    // The same two calls as in dialByResults, so that the number heard is the one that other
    // callers get.
    const asked = toldSum(clicksOn(turret, leastToDial(neededClicks, side)));
    // The order matters: the level wind opens a new sentence, and the conditions hang on whatever
    // was said last. With too few shots, the clicks are told as asked for and not as clicks to
    // dial, and the level wind is left out. It is compared with undefined because 0 clicks is a
    // real answer that must be said.
    return [
      words[isUnconfirmed ? 'asked by few' : 'to dial'].replace('@', by).replace('#', asked),
      !isUnconfirmed &&
        inLevelWind !== undefined &&
        words['level wind'].replace('#', toldSum(clicksOn('elevation', inLevelWind))),
      isAirOpen && words['usual air'],
      isOpen(turret) && words['unless zeroed'],
    ]
      .filter(Boolean)
      .join('');
  };
  // Misses counted from another zero are dropped by resultsOn, as they don't tell where these
  // clicks hit.
  const learned = (turret: Correction['turret']) => resultsOn(turret, misses).map(needed).join('');
  // Any unit but 'yd' is called metres.
  const distance = `${Math.round(displayDistance(solution.distanceM, distanceUnit))} ${distanceUnit === 'yd' ? words.yd : words.m}`;
  // The sign becomes a word: -35 is told as "35 degrees down". An angle of zero would read as up,
  // but it is left out below.
  const angle = `, ${Math.abs(shotAngleDeg)} ${words.degrees} ${shotAngleDeg < 0 ? words.DOWN : words.UP}`;
  // The clicks themselves are said next.
  const changed = changes
    .map(({ input, now }) =>
      input === 'elevation' || input === 'wind' ? words[input] : `${words[input]} ${words.isNow} ${now}`,
    )
    .join('; ');
  // Takes the corrections as they came. Only the included ones change these numbers, and
  // besideResults keeps all of those, so the clicks agree with what is told behind them.
  const [elevation, wind] = (['elevation', 'wind'] as const).map((turret) =>
    told(largeClicks(turret, solution, corrections)),
  );
  // The Set works on finished texts: the same doubt twice is said once, while two ages of the
  // weather are both said. Empty parts must go before the full stops are added, or a lone stop
  // would be left for each.
  return [
    distance + (shotAngleDeg ? angle : ''),
    changed && `${words.changed}: ${changed}`,
    ...new Set(doubts.map(({ doubt, count }) => DOUBTS[doubt][isAfrikaans ? 1 : 0].replace('#', `${count}`))),
    `${words.elevation}: ${elevation}${corrected('elevation')}${learned('elevation')}`,
    `${words.wind}: ${wind}${corrected('wind')}${learned('wind')}`,
  ]
    .filter(Boolean)
    .map((sentence) => `${sentence}.`)
    .join(' ');
}
