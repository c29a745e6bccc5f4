import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import type { LocalData } from '../../../document/local-data';
import type { LoadProfile } from '../../../records/record-types';
import { shotsByRifle } from '../scope/shown-scope';
import type { ZeroedPair } from '../scope/sighting';

type Held = Pick<LocalData, 'loads' | 'calibration'>;
type Pair = Pick<ZeroedPair, 'rifleId' | 'loadId'>;

/**
 * Whether a rifle had no other load when it was first shot with this one: its scope is zeroed with that, whether anybody says so or not.
 * What came later can't be what it was zeroed with.
 */
export const wasOnlyLoad = (document: Held, pair: Pair): boolean =>
  othersUntilShot(document, pair, ({ createdAt }) => createdAt).length === 0;

/** Whether the rifle was shot with no other load before: it is likely to be zeroed with the one that its owner shoots. */
export const wasShotFirst = (document: Held, pair: Pair): boolean =>
  othersUntilShot(document, pair, ({ id }) => firstShotAt(document, { ...pair, loadId: id })).length === 0;

const firstShotAt = ({ calibration }: Held, { rifleId, loadId }: Pair): string | undefined =>
  shotsByRifle(calibration.shotEvents)
    .get(rifleId)
    ?.find(({ snapshot }) => snapshot.load.id === loadId)?.usedAt;

/** The rifle’s other loads of which `since` was before the first shot with this one. */
function othersUntilShot(
  document: Held,
  pair: Pair,
  since: (load: LoadProfile) => string | undefined,
): readonly LoadProfile[] {
  const shotAt = firstShotAt(document, pair);
  return document.loads.filter((load) => {
    const isOther = load.rifleId === pair.rifleId && load.id !== pair.loadId && isPersonalItemVisible(load);
    const at = isOther ? since(load) : undefined;
    return at !== undefined && (shotAt === undefined || at < shotAt);
  });
}
