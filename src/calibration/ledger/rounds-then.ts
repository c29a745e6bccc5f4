import type { PhonePart } from '../../document/document-part';
import type { LocalData } from '../../document/local-data';
import { drivenOf, withFormerRecipe } from '../../records/rounds/former-recipes';
import { firedOn } from '../../records/shot-time';
import { boxByNow, type KnownBox, tellsOf } from '../../reloading/book/boxes';
import { preferStored, soundEntries } from '../../shared/prefer-stored';
import { isReadLater } from '../../shared/read-later';
import { remembered, rememberedBeside } from '../../shared/remembered';
import { isSameContent } from '../../shared/same-content';
import { membersOf } from '../../shared/stored-values';
import type { CalibrationLedger, UsedSolutionShotEvent } from './ledger-types';

// A shot keeps what the record of its box said when it was fired. A slip in that is corrected of all that came out of it.

const idsOfBoxes = remembered(({ shotEvents }: CalibrationLedger): readonly string[] => [
  ...new Set(shotEvents.flatMap(({ snapshot }) => snapshot.fromBox?.id ?? [])),
]);

const isKnownBox = (stored: unknown): stored is KnownBox => {
  const { id, name, loadedOn, bullet, powder, powderChargeGrains } = membersOf(stored);
  const texts = [id, name, loadedOn, bullet, powder];
  return texts.every((text) => typeof text === 'string') && typeof powderChargeGrains === 'number';
};

const boxesByNow = rememberedBeside<LocalData, KnownBox[], KnownBox[]>(
  ['calibration', 'reloadBatches', 'loads', 'settings'],
  (document, kept) => {
    const known = idsOfBoxes(document.calibration).flatMap((id) => {
      const before = kept.find((box) => box.id === id);
      const now = boxByNow(id, document) ?? before;
      return (isSameContent(now, before) ? before : now) ?? [];
    });
    return preferStored(kept, known);
  },
);

/**
 * The boxes that shots came from. The first screen tells clicks without reading years of batches, and a box that was deleted held the
 * same rounds.
 */
export const firedBoxes: PhonePart<KnownBox[]> = {
  belongsTo: 'phone',
  empty: () => [],
  repair(stored, document) {
    const kept = soundEntries(stored, isKnownBox);
    return isReadLater(document.reloadBatches) ? kept : boxesByNow(document, kept);
  },
};

/** The shots with what is known by now of the rounds in the box that each came from. */
export const withRoundsAsKnown = (
  { firedBoxes }: Pick<LocalData, 'firedBoxes'>,
  ledger: CalibrationLedger,
): CalibrationLedger => (firedBoxes.length > 0 ? knownBy(firedBoxes)(ledger) : ledger);

const knownBy = remembered((boxes: readonly KnownBox[]) => {
  const byId = new Map(boxes.map((box) => [box.id, box]));
  const asKnown = remembered((shot: UsedSolutionShotEvent) => {
    const box = byId.get(shot.snapshot.fromBox?.id ?? '');
    return box && tellsOf(box, firedOn(shot)) ? withRoundsOf(box, shot) : shot;
  });
  return remembered((ledger: CalibrationLedger): CalibrationLedger => {
    const shotEvents = preferStored(ledger.shotEvents, ledger.shotEvents.map(asKnown));
    return preferStored(ledger, { ...ledger, shotEvents });
  });
});

function withRoundsOf(box: KnownBox, shot: UsedSolutionShotEvent): UsedSolutionShotEvent {
  const { snapshot } = shot;
  const load = withFormerRecipe(snapshot.load, box);
  const fromBox = { id: box.id, name: box.name };
  const isAsThen =
    isSameContent(drivenOf(load), drivenOf(snapshot.load)) && isSameContent(fromBox, snapshot.fromBox);
  return isAsThen ? shot : { ...shot, snapshot: { ...snapshot, load, fromBox } };
}
