import { clickRadians } from '../../../ballistics/angles';
import { mountedOn } from '../../../records/rifle/mounted';
import type { ShotResult } from '../../ledger/shot-results';
import { flightLedger } from '../flight-ledger';
import { isSameLoad } from '../learned/same-round';
import type { Zeroed } from './shown-zeroings';
import { isApartAtZero, lastZeroResult, type ZeroResult } from './zero-results';

type Turret = 'elevation' | 'wind';

/**
 * Whether a load misses at the zero as it must once the scope was turned to the wrong side for its miss before: a turret is off by as much
 * again as that asked for, and the other one is where it was turned to, or off so, too.
 */
export function wasTurnedWrongWay(document: Zeroed, { shot }: ShotResult): boolean {
  const { rifle, calculation } = shot.snapshot;
  const sighting = { ...calculation.inputs, ...mountedOn(rifle) };
  const ledger = flightLedger(document);
  const miss = lastZeroResult(ledger, rifle.id, sighting, ({ id }) => id === shot.id);
  const before = lastZeroResult(
    ledger,
    rifle.id,
    sighting,
    (earlier) => earlier.usedAt < shot.usedAt && isSameLoad(earlier, shot),
  );
  if (!miss || !before) return false;
  const turretsAfter = (['elevation', 'wind'] as const).map((turret) => turnedWhere(turret, before, miss));
  return turretsAfter.includes('wrong way') && !turretsAfter.includes('elsewhere');
}

function turnedWhere(turret: Turret, before: ZeroResult, miss: ZeroResult) {
  const wasRad = before.missingClicks.exactRad[turret];
  const isRad = miss.missingClicks.exactRad[turret];
  const turnedRad = before.missingClicks[turret] * clickRadians(before.click);
  const isAt = (rad: number) => !isApartAtZero(turret, besideRad(miss, isRad - rad));
  // Nearer to twice the miss than to the one that was there before anybody turned.
  const isFarther = (isRad - wasRad) * turnedRad > turnedRad ** 2 / 2;
  if (isFarther && isAt(wasRad + turnedRad)) return 'wrong way';
  return isAt(wasRad - turnedRad) ? 'right way' : 'elsewhere';
}

const besideRad = (miss: ZeroResult, rad: number): ZeroResult => ({
  ...miss,
  missingClicks: { ...miss.missingClicks, exactRad: { elevation: rad, wind: rad } },
});
