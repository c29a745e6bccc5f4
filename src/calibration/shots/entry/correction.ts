import { ownNote } from '../../../records/app-notes';
import { roundTo } from '../../../shared/numbers';
import type { KnownGroup } from '../../../targets/photos/evidence/known-group';
import { sidedTextOf } from '../../../ui/form/sides';
import type { DialledAxis, DopeObservation, ObservedGroup } from '../../ledger/ledger-types';
import { roundsEntries } from './other-rounds';
import { FIRST_ENTRIES, type ResultEntries, tellsOfHit } from './result-entries';

/** A saved result as it would be entered now, for the one field that was wrong. */
export function entriesOf(result: DopeObservation): ResultEntries {
  const { rawEvidence, group, confidence, notes } = result;
  const entries = {
    ...FIRST_ENTRIES,
    ...roundsEntries(result),
    confidence: confidence.level,
    notes: ownNote(notes),
  };
  switch (rawEvidence.method) {
    case 'not_inspected':
      // A mistake stays one while nobody says what was seen.
      return { ...entries, notes, inspectionState: 'not_inspected' };
    case 'dialled_to_centre': {
      const { elevation, wind } = rawEvidence;
      return {
        ...entries,
        ...groupEntries(group),
        method: 'dialled',
        elevationChange: changeText(elevation),
        finalElevationDial: finalDial(elevation),
        windChange: changeText(wind),
        finalWindDial: finalDial(wind),
      };
    }
    case 'measured_impact': {
      const { inspectionState, canonicalImpact: impact, vertical } = rawEvidence;
      const impactUnit = vertical?.unit ?? FIRST_ENTRIES.impactUnit;
      const inUnit = (mm: number) => sidedTextOf(impactUnit === 'mm' ? photoText(mm) : text(mm / 10));
      const { centre } = group;
      const isCentreOfItsOwn =
        centre?.verticalMm !== impact.verticalMm || centre.horizontalMm !== impact.horizontalMm;
      return {
        ...entries,
        ...groupEntries({ ...group, centre: isCentreOfItsOwn ? centre : null }),
        inspectionState,
        impactUnit,
        impactVertical: inUnit(impact.verticalMm),
        impactHorizontal: inUnit(impact.horizontalMm),
      };
    }
  }
}

/** A correction with what was entered last. Once a real result takes the place of a mistake, it is called none any more. */
export function correctedBy(corrected: ResultEntries, entered: Partial<ResultEntries>): ResultEntries {
  const isSeen = entered.inspectionState && entered.inspectionState !== 'not_inspected';
  return { ...corrected, ...(isSeen && { notes: ownNote(corrected.notes) }), ...entered };
}

/** What a photo says of a group, as it would be entered for its shot. */
export const entriesOnPhoto = ({
  shotCount,
  centre,
  size,
  confidence,
}: KnownGroup): Partial<ResultEntries> => ({
  confidence,
  inspectionState: 'observed',
  method: 'measured',
  impactUnit: 'mm',
  shotCount: text(shotCount),
  extremeSpread: photoText(size?.extremeSpreadMm),
  meanRadius: photoText(size?.meanRadiusMm),
  ...(centre && {
    impactVertical: sidedTextOf(photoText(centre.verticalHighMm)),
    impactHorizontal: sidedTextOf(photoText(centre.horizontalRightMm)),
    centreVertical: '',
    centreHorizontal: '',
  }),
});

/** What was typed for a shot while it got a result elsewhere, as a correction of that. Where nothing tells of the hit, that stays as it is. */
export function addedTo(saved: ResultEntries, typed: ResultEntries): ResultEntries {
  const notes = [saved.notes, typed.notes].filter(Boolean).join('\n');
  const shotCount = typed.shotCount || saved.shotCount;
  return { ...(tellsOfHit(typed) ? typed : saved), shotCount, notes };
}

const text = (value: number | null | undefined): string => (value == null ? '' : String(roundTo(value, 6)));

/** A photo is measured in hundredths of a millimetre. */
const photoText = (mm: number | null | undefined): string => (mm == null ? '' : text(roundTo(mm, 2)));

const finalDial = ({ finalClicks, finalWasEntered }: DialledAxis<unknown>): string =>
  finalWasEntered ? sidedTextOf(text(finalClicks)) : '';

const changeText = ({ change, signedChangeClicks }: DialledAxis<unknown>): string =>
  change ? sidedTextOf(text(signedChangeClicks)) : '';

function groupEntries({ shotCount, centre, size }: ObservedGroup) {
  const sizeText = size?.source === 'photo_confirmed' ? photoText : text;
  return {
    shotCount: text(shotCount),
    centreVertical: sidedTextOf(text(centre?.verticalMm)),
    centreHorizontal: sidedTextOf(text(centre?.horizontalMm)),
    extremeSpread: sizeText(size?.extremeSpreadMm),
    meanRadius: sizeText(size?.meanRadiusMm),
  };
}
