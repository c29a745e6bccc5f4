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
import { findShot } from './ledger-lookup';
import type { CalibrationLedger, UsedSolutionShotEvent } from './ledger-types';
import { notedAnewIds } from './standing-shots';

// A shot keeps what the record of its box said when it was fired. A slip in that is corrected of all that came out of it.

const idsOfBoxes = remembered(({ shotEvents }: CalibrationLedger): readonly string[] => [
  ...new Set(shotEvents.flatMap(({ snapshot }) => snapshot.fromBox?.id ?? [])),
]);

const isKnownBox = (stored: unknown): stored is KnownBox => {
  const { id, name, loadId, loadedOn, bullet, powder, powderChargeGrains } = membersOf(stored);
  const texts = [id, name, loadId, loadedOn, bullet, powder];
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
  { calibration, firedBoxes }: Pick<LocalData, 'calibration' | 'firedBoxes'>,
  ledger: CalibrationLedger,
): CalibrationLedger => (firedBoxes.length > 0 ? knownBy(firedBoxes)(calibration)(ledger) : ledger);

/** From which box a shot was said to be before it was noted anew. */
const saidBefore = remembered(
  (ledger: CalibrationLedger): ReadonlyMap<string, string> =>
    new Map(
      [...notedAnewIds(ledger)].flatMap(([firstId, id]) => {
        const { fromBox } = findShot(ledger, firstId)!.snapshot;
        return fromBox ? [[id, fromBox.id]] : [];
      }),
    ),
);

const knownBy = remembered((boxes: readonly KnownBox[]) => {
  const byId = new Map(boxes.map((box) => [box.id, box]));
  return remembered((calibration: CalibrationLedger) => {
    const before = saidBefore(calibration);
    const boxOf = ({ id, snapshot: { fromBox, load } }: UsedSolutionShotEvent): KnownBox | undefined => {
      if (fromBox) return byId.get(fromBox.id);
      // Of two loads that are one, groups and boxes go to the other one in any order.
      const box = byId.get(before.get(id) ?? '');
      return box?.loadId === load.id ? box : undefined;
    };
    return remembered((ledger: CalibrationLedger): CalibrationLedger => {
      const shotEvents = ledger.shotEvents.map((shot) => {
        const box = boxOf(shot);
        return box && tellsOf(box, firedOn(shot)) ? withRoundsOf(box)(shot) : shot;
      });
      return preferStored(ledger, { ...ledger, shotEvents: preferStored(ledger.shotEvents, shotEvents) });
    });
  });
});

const withRoundsOf = remembered((box: KnownBox) =>
  remembered((shot: UsedSolutionShotEvent): UsedSolutionShotEvent => {
    const { snapshot } = shot;
    const load = withFormerRecipe(snapshot.load, box);
    const fromBox = { id: box.id, name: box.name };
    const isAsThen =
      isSameContent(drivenOf(load), drivenOf(snapshot.load)) && isSameContent(fromBox, snapshot.fromBox);
    return isAsThen ? shot : { ...shot, snapshot: { ...snapshot, load, fromBox } };
  }),
);
