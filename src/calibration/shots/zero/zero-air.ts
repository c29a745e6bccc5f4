import { isSameWeather } from '../../../ballistics/environment/provenance';
import type { ZeroAtmosphere } from '../../../ballistics/firing-solution-types';
import { zeroedInAir } from '../../../ballistics/zero-air';
import type { LoadProfile, RifleProfile } from '../../../records/record-types';
import { firedAt } from '../../../records/shot-time';
import { remembered, rememberedBeside } from '../../../shared/remembered';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { flightLedger, OF_SHOTS } from '../flight-ledger';
import { isAirMeasured, lastInMeasuredAir } from '../measured-air';
import { sightingOf, type ZeroedPair } from '../scope/sighting';
import { heldSince } from './last-zeroed';
import type { Zeroed } from './shown-zeroings';
import { lastZeroResult } from './zero-results';

/**
 * The air in which a rifle hits at its zero distance with the scales at 0: in thinner air it then hits high there, and the more, the farther
 * out it is zeroed. What was last shot there tells it, else whatever was shot with the rifle while it was zeroed. Undefined where nobody
 * has measured it.
 */
export const zeroAirOf = (
  document: Zeroed,
  rifle: RifleProfile,
  load: LoadProfile,
): ZeroAtmosphere | undefined => airOfPair(document, pairOf(rifle)(load));

const pairOf = remembered((rifle: RifleProfile) =>
  remembered((load: LoadProfile): ZeroedPair => ({ rifleId: rifle.id, loadId: load.id, inputs: rifle })),
);

const airOfPair = rememberedBeside<Zeroed, ZeroedPair, ZeroAtmosphere | undefined>(
  OF_SHOTS,
  (document, pair) => {
    const { rifleId, loadId } = pair;
    const since = heldSince(document, pair);
    const lastOf = (isMeant: (shot: UsedSolutionShotEvent) => boolean) =>
      lastZeroResult(
        flightLedger(document),
        rifleId,
        sightingOf(document, pair),
        (shot) => shot.usedAt > since && isMeant(shot),
      );
    const result = lastOf(({ snapshot }) => snapshot.load.id === loadId) ?? lastOf(() => true);
    // A shot that was solved for the air of an earlier one at this zero confirms that.
    if (result) return zeroedInAir(result.shot.snapshot.calculation) ?? airOfShot(result.shot);
    // Whoever enters a rifle, or gets it in a file, says nothing of the day on which it was zeroed.
    if (document.rifles.some(({ id, createdAt }) => id === rifleId && createdAt === since)) return undefined;
    const whileZeroed = lastInMeasuredAir(
      document.calibration,
      (at, { snapshot }) => snapshot.rifle.id === rifleId && isSameWeather(since, at),
    );
    return whileZeroed && airOfShot(whileZeroed);
  },
);

function airOfShot(shot: UsedSolutionShotEvent): ZeroAtmosphere | undefined {
  const { environment } = shot.snapshot;
  if (!isAirMeasured(shot.snapshot)) return undefined;
  return {
    capturedAt: firedAt(shot),
    temperatureC: environment.temperatureC,
    stationPressureHpa: environment.pressureHpa,
    relativeHumidityPercent: environment.humidityPct,
  };
}
