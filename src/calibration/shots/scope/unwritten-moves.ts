import { itemsById } from '../../../document/items/items';
import type { LocalData } from '../../../document/local-data';
import type { RifleProfile } from '../../../records/record-types';
import { isScopeShared, ownScopeOf, scopePartOf } from '../../../records/rifle/mounted';
import { asFired } from '../../../records/rifle/mounted-then';
import { justBefore } from '../../../shared/times';
import { isMistake } from '../../ledger/standing-shots';
import type { KnownZeroing, Zeroing } from '../zero/zeroing';

type Held = Pick<LocalData, 'rifles' | 'calibration'>;

/** Where a saved scope was, by a shot or a word on its zero. */
type Seen = Pick<Zeroing, 'rifleId' | 'scopePart' | 'at' | 'zeroDistanceM'> & {
  /** It was turned or put on then, by what is known anyway. */
  isNew?: boolean;
  /** The owner says that a load still hits. */
  isConfirmed?: boolean;
};

/**
 * Two rifles may both have a scope by their records, and nobody writes down each time that it goes from one to the other. Whoever shoots
 * with it there has put it on, and the zero of the other one has ended.
 */
export function unwrittenMoves({ rifles, calibration }: Held, told: readonly KnownZeroing[]): KnownZeroing[] {
  const sharing = new Set(rifles.flatMap((rifle) => (isScopeShared(rifles, rifle) ? rifle.id : [])));
  if (sharing.size === 0) return [];
  const shots = calibration.shotEvents.flatMap((shot): Seen[] => {
    const { id } = shot.snapshot.rifle;
    const now = itemsById(rifles).get(id) as RifleProfile | undefined;
    if (!now || !sharing.has(id) || isMistake(calibration, shot.id)) return [];
    const { rifle } = asFired(shot, now).snapshot;
    const scopePart = scopePartOf({ ...rifle, ownScope: ownScopeOf(now) });
    return scopePart ? [{ rifleId: id, scopePart, at: shot.usedAt, zeroDistanceM: now.zeroDistanceM }] : [];
  });
  const words = told.flatMap((word) =>
    word.scopePart && (word.isNew || word.loadId) ? { ...word, isConfirmed: !word.isNew } : [],
  );
  const places = new Map<string, { rifleId: string; alike: readonly string[] }>();
  return [...words, ...shots]
    .sort((one, other) => (one.at < other.at ? -1 : 1))
    .flatMap(({ rifleId, scopePart = '', at, zeroDistanceM, isNew, isConfirmed }): KnownZeroing[] => {
      const { rifleId: before, alike } = places.get(scopePart) ?? { rifleId, alike: [] };
      // Whoever says that it still hits after it was elsewhere has one zero for both, or two scopes.
      const nowAlike = isNew ? [] : isConfirmed && before !== rifleId ? [...alike, before, rifleId] : alike;
      places.set(scopePart, { rifleId, alike: nowAlike });
      const isKnown = isNew || before === rifleId || [before, rifleId].every((id) => nowAlike.includes(id));
      if (isKnown) return [];
      const putOn = { rifleId, loadId: '', scopePart, zeroDistanceM, at: justBefore(at) };
      return [{ ...putOn, isNew: true, isPutOn: true, isSeen: true }];
    });
}
