import { leastMissRad } from '../../../ballistics/group-centre';
import { knownWind } from '../../../ballistics/misjudged-wind';
import type { LocalData } from '../../../document/local-data';
import { median, roundTo } from '../../../shared/numbers';
import { findShot } from '../../ledger/ledger-lookup';
import { flightLedger } from '../flight-ledger';
import { zeroedSidewaysAt } from '../zero/last-zeroed';
import { isBeyondWind, readSideways } from './read-sideways';
import { isNoGroup, resultsFor } from './told-miss';

/** Any wind may be misread once or twice, and a whole day by the same share. */
const [LEAST_GROUPS, LEAST_DAYS] = [5, 3];
/** Nobody reads a wind better than that. */
const LEAST_SHARE = 0.15;

/** That a shooter reads each wind too weak, or too strong, told once the latest groups up to this shot all say so: no clicks follow from that. */
export function misreadWindsText(document: LocalData, shotEventId: string): string {
  const ledger = flightLedger(document);
  const shot = findShot(ledger, shotEventId);
  if (!shot) return '';
  const { calculation, load } = shot.snapshot;
  const read = resultsFor(ledger, calculation, load, zeroedSidewaysAt(document, calculation))
    .filter((result) => !isNoGroup(result))
    .flatMap((result) => {
      const { snapshot, target } = result.shot;
      const { windageRadSigned } = snapshot.calculation;
      const sideways = readSideways(result);
      const isEntered = knownWind(snapshot.unmeasured, result.observation.wasCalm) === 'entered';
      // Beside a breeze, chance decides.
      const isTelling =
        Math.abs(windageRadSigned) > 2 * leastMissRad(result.observation.group, target.distanceM);
      if (!sideways || !isEntered || !isTelling || isBeyondWind(sideways)) return [];
      return { ...sideways, more: sideways.missedRad / windageRadSigned };
    });
  const side = Math.sign(read[0]?.more ?? 0);
  const end = read.findIndex(({ more }) => side * more < LEAST_SHARE);
  const alike = end < 0 ? read : read.slice(0, end);
  const days = new Set(alike.map(({ day }) => day));
  if (alike[0]?.shot.id !== shotEventId || alike.length < LEAST_GROUPS || days.size < LEAST_DAYS) return '';
  const share = roundTo(1 + median(alike.map(({ more }) => more)), 1);
  const { zeroDistanceM } = calculation.inputs;
  const told =
    share > 0 ? `was about ${share} times what you entered` : 'hardly blew, or came from the other side';
  return `In your last ${alike.length} groups in wind, it ${told}, if the scope hits at ${zeroDistanceM} m in calm air.`;
}
