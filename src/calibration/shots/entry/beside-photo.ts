/*
 * Compares what was typed by hand for a shot with what its photo shows, and makes questions of the
 * contradictions before the photo gives the result. `differences` writes a line for each
 * contradiction, `otherThanPhotoQuestion` turns the lines into the chosen units and wraps them in
 * one question, and `questionsBesidePhoto` adds the one about doubtful notes. Nothing is saved
 * here: an empty list means that there is nothing to ask.
 */
import type { Question } from '../../../core/asking';
import type { LocalData } from '../../../document/local-data';
import type { Maxima } from '../../../records/charges/known-charge';
import { keepQuestion } from '../../../records/charges/written-charges';
import { roundTo } from '../../../shared/numbers';
import type { AllUnits } from '../../../shared/units';
import { onTargetInChosenUnits } from '../../../shared/units-in-text';
import { inWords } from '../../../shared/words';
import type { KnownGroup } from '../../../targets/photos/evidence/known-group';
import { type Sides, sidedTextOf, toldWithSide } from '../../../ui/form/sides';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { NOTES } from './other-rounds';
import {
  FIRST_ENTRIES,
  HORIZONTAL_SIDES,
  type ResultEntries,
  SAME_PLACE_MM,
  tellsOfHit,
  typedLength,
  VERTICAL_SIDES,
} from './result-entries';

/**
 * Taken from the keys of `ResultEntries`, so that a field renamed there no longer compiles in
 * `MEASURES`.
 */
type Measure = Extract<
  keyof ResultEntries,
  `impact${'Vertical' | 'Horizontal'}` | `centre${string}` | 'extremeSpread' | 'meanRadius'
>;

/**
 * Either part may be missing; what it would have told is then "unknown" in the question.
 */
type SeenOnPhoto = Pick<KnownGroup, 'centre' | 'size'>;

const NO_SIDES: Sides = ['', ''];

/** What can be measured by hand as well as on a photo, and what the photo says of it. */
const MEASURES: readonly [
  key: Measure,
  name: string,
  sides: Sides,
  onPhoto: (group: SeenOnPhoto) => number | null | undefined,
][] = [
  ['impactVertical', 'Impact vertical', VERTICAL_SIDES, ({ centre }) => centre?.verticalHighMm],
  ['impactHorizontal', 'Impact horizontal', HORIZONTAL_SIDES, ({ centre }) => centre?.horizontalRightMm],
  ['centreVertical', 'Group centre vertical', VERTICAL_SIDES, ({ centre }) => centre?.verticalHighMm],
  [
    'centreHorizontal',
    'Group centre horizontal',
    HORIZONTAL_SIDES,
    ({ centre }) => centre?.horizontalRightMm,
  ],
  ['extremeSpread', 'Extreme spread', NO_SIDES, ({ size }) => size?.extremeSpreadMm],
  ['meanRadius', 'Mean radius', NO_SIDES, ({ size }) => size?.meanRadiusMm],
];

/**
 * Puts the unit between number and side: what is told as "5 HIGH" becomes "5 cm HIGH" with cm, and
 * a size without a side ends with its unit.
 */
const told = (text: string, unit: string, sides: Sides): string => {
  const [size, side] = toldWithSide(text, sides).split(' ');
  return [size, unit, side].filter(Boolean).join(' ');
};

/** Where the photo says something else than was typed: "Extreme spread: 80 mm, on the photo 42 mm". */
function differences(typed: ResultEntries, group: SeenOnPhoto): string[] {
  const { inspectionState, method } = typed;
  // The photo contradicts the state itself, so no single measure is compared.
  if (inspectionState === 'not_inspected') return [`Inspection state: ${inWords(inspectionState)}`];
  const isMeasured = inspectionState === 'observed' && method === 'measured';
  const isCentred = inspectionState === 'dead_centre';
  const dialled = isMeasured || isCentred ? [] : ['DOPE method: DIALLED TO CENTRE'];
  const measured = MEASURES.flatMap(([key, name, sides, onPhoto]) => {
    const isImpact = key === 'impactVertical' || key === 'impactHorizontal';
    // An impact counts only if it was measured or called dead centre; the other measures are
    // optional and are skipped while empty.
    if (isImpact ? !isMeasured && !isCentred : typed[key] === '') return [];
    // Nobody has typed the zero that stands there from the beginning.
    if (isImpact && isMeasured && typed[key] === FIRST_ENTRIES[key]) return [];
    const unit = isImpact ? typed.impactUnit : 'mm';
    // Dead centre means 0 on both axes, whatever the impact fields still hold: a photo with its
    // centre 30 mm high contradicts it.
    const { text, mm } = typedLength(isImpact && isCentred ? '0' : typed[key], unit);
    const photoMm = onPhoto(group) ?? null;
    // Both are compared in millimetres and unrounded, and a difference of exactly `SAME_PLACE_MM`
    // still agrees. Where either side has no number, the line stays, so that the shooter sees what
    // would be replaced.
    if (mm !== null && photoMm !== null && Math.abs(mm - photoMm) <= SAME_PLACE_MM) return [];
    const photo = photoMm === null ? 'unknown' : told(sidedTextOf(roundTo(photoMm, 1)), 'mm', sides);
    return [`${name}: ${told(text, unit, sides)}, on the photo ${photo}`];
  });
  return [...dialled, ...measured];
}

/** Asked where something else was typed for a shot than its photo says; null where nothing was. */
export function otherThanPhotoQuestion(
  typed: ResultEntries,
  group: SeenOnPhoto,
  units: AllUnits,
): Question | null {
  // Entries that tell of no hit can’t contradict the photo, so they give no lines and no question.
  const lines = (tellsOfHit(typed) ? differences(typed, group) : []).map((line) =>
    onTargetInChosenUnits(line, units),
  );
  return lines.length > 0 ? otherQuestion(lines, typed.notes.trim() !== '') : null;
}

/** All that is asked before the photo of a shot gives its result, for which something was typed by hand. */
export function questionsBesidePhoto(
  typed: ResultEntries,
  { snapshot }: Pick<UsedSolutionShotEvent, 'snapshot'>,
  group: SeenOnPhoto,
  document: Maxima & Pick<LocalData, 'settings'>,
): Question[] {
  const other = otherThanPhotoQuestion(typed, group, document.settings);
  // The notes are judged with the load as the shot’s snapshot has it, not as it may have been
  // edited since.
  const doubt = NOTES.doubt(typed.notes, {
    ...typed,
    about: { load: snapshot.load, title: '' },
    maxima: document,
  });
  // The two are independent, so there may be none, one or both; the one about the photo comes
  // first.
  return [
    ...(other ? [other] : []),
    ...(doubt ? [keepQuestion({ text: typed.notes, doubt: doubt.message, kept: doubt.kept })] : []),
  ];
}

/**
 * The notes are the one typed thing that the message promises to keep, and it does so only if they
 * hold more than blanks.
 */
const otherQuestion = (lines: readonly string[], hasNotes: boolean): Question => ({
  title: 'Does the photo count?',
  message: `You typed something else for this shot:\n\n${lines.join('\n')}\n\nThe result will be what the photo shows${hasNotes ? ', with your notes' : ''}.`,
  confirm: 'YES, THE PHOTO',
  cancel: 'LOOK AGAIN',
  isCancelFirst: true,
});
