import type { LocalData } from '../../document/local-data';
import { nowIso } from '../../shared/times';
import type { LoadProfile } from '../record-types';
import { type Driven, historyOf, withFormerRecipe } from '../rounds/former-recipes';
import { type OtherMean, otherMean } from './measured-velocity';

type Measured = Pick<LocalData, 'chronographSessions' | 'rifles'>;

/**
 * What was measured of other rounds than a load has now, such as those with the next tin of its powder. Undefined where nothing was, or only
 * what the load says already.
 */
export function measuredWith(
  load: LoadProfile,
  rounds: Driven,
  { chronographSessions, rifles }: Measured,
): OtherMean | undefined {
  const remade = withFormerRecipe(load, rounds);
  const rifle = rifles.find(({ id }) => id === load.rifleId);
  const measured = otherMean({ ...remade, ...historyOf(load, remade, nowIso()) }, chronographSessions, rifle);
  return measured?.isTakenBack || measured?.openWhy ? undefined : measured;
}
