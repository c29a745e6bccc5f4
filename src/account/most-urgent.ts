import { CALCULATOR_NAMES } from '../calibration/profiles/calculator-values';
import { findItem } from '../document/items/items';
import type { PersonalItemRef } from '../document/items/kinds';
import {
  type Double,
  isUnsent,
  type OverruledEdit,
  type PairedValues,
  type ReplacedValues,
} from '../document/join/overruled-edits';
import type { LocalData } from '../document/local-data';
import { hasNotice, recordNotice } from '../records/record-words';

/** What decides where a shot hits, or how much powder drives it. */
const MATTERS = new Set([
  ...Object.keys(CALCULATOR_NAMES),
  'publishedBcG7',
  'cartridge',
  'bullet',
  'bulletWeightGrains',
  'powder',
  'powderChargeGrains',
]);

type Told = PersonalItemRef &
  Partial<Pick<ReplacedValues, 'values'> & Pick<PairedValues, 'paired'> & Pick<Double, 'differIn'>>;

function recordsIn(edit: OverruledEdit): readonly Told[] {
  if (typeof edit === 'string') return [];
  if ('doubles' in edit) return edit.doubles;
  return 'unsent' in edit ? edit.unsent : [edit];
}

const isWarnedOf = ({ kind, id }: Told, document: LocalData): boolean => {
  const item = findItem(document, { kind, id });
  return item !== undefined && hasNotice(kind) && recordNotice(kind, item, document) !== '';
};

const tellsWhatMatters = ({ values, paired, differIn = [] }: Told): boolean =>
  [...Object.keys({ ...values, ...paired }), ...differIn].some((member) => MATTERS.has(member));

const isInUse = ({ id }: Told, { activeRifleId, activeLoadId }: LocalData): boolean =>
  id === activeRifleId || id === activeLoadId;

const tellingOf =
  (holds: (told: Told, document: LocalData) => boolean) => (edit: OverruledEdit, document: LocalData) =>
    recordsIn(edit).some((told) => holds(told, document));

/** Why one is read before the others, the most urgent reason first. */
const REASONS: readonly ((edit: OverruledEdit, document: LocalData) => boolean)[] = [
  tellingOf(isWarnedOf),
  // Nothing reaches the other phones before it is read.
  isUnsent,
  tellingOf((told, document) => isInUse(told, document) && tellsWhatMatters(told)),
  tellingOf(tellsWhatMatters),
  tellingOf(isInUse),
];

/** Of all that waits to be read; of those that are alike, the one that came first. */
export function mostUrgent(document: LocalData): OverruledEdit | undefined {
  const { overruledEdits } = document;
  for (const holds of REASONS) {
    const found = overruledEdits.find((edit) => holds(edit, document));
    if (found !== undefined) return found;
  }
  return overruledEdits[0];
}
