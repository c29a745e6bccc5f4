import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import type { LocalData } from '../../../document/local-data';
import { enteredAt } from '../../../records/shot-time';
import { remembered } from '../../../shared/remembered';
import type { CalibrationLedger } from '../../ledger/ledger-types';
import type { ZeroedPair } from '../scope/sighting';

type Held = Pick<LocalData, 'loads' | 'calibration'>;
type Pair = Pick<ZeroedPair, 'rifleId' | 'loadId'>;

/** When a rifle was first shot with a load, and when the first of these shots was written down: an old one may be entered at any time. */
interface First {
  shotAt: string;
  enteredAt: string;
}

const keyOf = ({ rifleId, loadId }: Pair): string => `${rifleId} ${loadId}`;

const firstShots = remembered((shotEvents: CalibrationLedger['shotEvents']): ReadonlyMap<string, First> => {
  const firsts = new Map<string, First>();
  for (const shot of shotEvents) {
    const { rifle, load } = shot.snapshot;
    const key = keyOf({ rifleId: rifle.id, loadId: load.id });
    const first = firsts.get(key);
    firsts.set(key, {
      shotAt: [shot.usedAt, first?.shotAt ?? shot.usedAt].sort()[0]!,
      enteredAt: [enteredAt(shot), first?.enteredAt ?? enteredAt(shot)].sort()[0]!,
    });
  }
  return firsts;
});

const othersOf = ({ loads }: Held, { rifleId, loadId }: Pair) =>
  loads.filter((load) => load.rifleId === rifleId && load.id !== loadId && isPersonalItemVisible(load));

/**
 * Whether a rifle had no other load when it was first shot with this one: its scope is zeroed with that, whether anybody says so or not.
 * What came later can't be what it was zeroed with.
 */
export function wasOnlyLoad(document: Held, pair: Pair): boolean {
  const first = firstShots(document.calibration.shotEvents).get(keyOf(pair));
  return othersOf(document, pair).every(({ createdAt }) => !!first && createdAt > first.enteredAt);
}

/** Whether the rifle was shot with no other load before: it is likely to be zeroed with the one that its owner shoots. */
export function wasShotFirst(document: Held, pair: Pair): boolean {
  const firsts = firstShots(document.calibration.shotEvents);
  const first = firsts.get(keyOf(pair));
  return othersOf(document, pair).every(({ id }) => {
    const other = firsts.get(keyOf({ ...pair, loadId: id }));
    return !other || (!!first && first.shotAt < other.shotAt);
  });
}
