import { ask, type Question } from '../../../core/asking';
import type { LocalData } from '../../../document/local-data';
import type { Dialogs } from '../../../platform/dialogs';
import { isSameMounted, mountedOn, scopePartOf } from '../../../records/rifle/mounted';
import { dayFiredText } from '../../../records/shot-time';
import { grouped } from '../../../shared/grouped';
import { justBefore } from '../../../shared/times';
import { counted } from '../../../shared/words';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { flightLedger } from '../flight-ledger';
import { dayShotText } from '../result-texts';
import { sightingOf, type ZeroedPair } from '../scope/sighting';
import { missToldAtZero, zeroOfLoad } from './zero-of-load';
import { zeroResults } from './zero-results';
import { toldZeroings } from './zeroing';

/** What was shot on one day, and may count from a zero that somebody tells of later. */
interface Outing {
  /** Just before the first of these shots. */
  before: string;
  shots: readonly UsedSolutionShotEvent[];
}

/**
 * A scope is zeroed at the range, and its owner may say so days later. Before these outings, the latest first, that may have been:
 * after all that was said or seen of the zero before it. Farther away, a load that isn't zeroed looks like one that drops more.
 */
export function outingsSinceZero(document: LocalData, solution: ZeroedPair): readonly Outing[] {
  const { rifleId } = solution;
  const sighting = sightingOf(document, solution);
  const rifle = document.rifles.find(({ id }) => id === rifleId);
  const ledger = flightLedger(document);
  const zero = zeroOfLoad(document, solution);
  // Whoever turns a scope that other loads were seen to hit with ends that.
  const seen =
    zero?.state === 'misses' ? missToldAtZero(zero) : zeroResults(ledger, rifleId, sighting).at(-1);
  const said = toldZeroings(document).flatMap(({ rifleId: ofRifle, scopePart, takesBack, at }) => {
    const isOfThis = ofRifle === rifleId || (!!scopePart && !!rifle && scopePart === scopePartOf(rifle));
    return isOfThis && !takesBack ? at : [];
  });
  const last = [...said, seen?.shot.usedAt ?? ''].sort().at(-1)!;
  const shots = ledger.shotEvents
    .filter(
      ({ snapshot }) => snapshot.rifle.id === rifleId && isSameMounted(mountedOn(snapshot.rifle), sighting),
    )
    .sort((a, b) => (a.usedAt < b.usedAt ? -1 : 1));
  return [...grouped(shots, dayFiredText).values()]
    .flatMap((ofDay) => {
      const since = ofDay.filter(({ usedAt }) => usedAt > last);
      const before = since[0] && justBefore(since[0].usedAt);
      return before && before > last ? [{ before, shots: since }] : [];
    })
    .reverse();
}

/** The answer that leads there. Scales that were never turned read 0, too: it says what was done. */
export const TURNED_SINCE = 'TURNED SINCE, SCALES SET TO 0';

/**
 * Asks since when the scales read 0 at the zero, where that changes what was shot: what its owner says today counts from the day when
 * it was done. `then` hears of no time where that is now.
 */
export function askZeroedSince(
  dialogs: Pick<Dialogs, 'show'>,
  document: LocalData,
  solution: ZeroedPair,
  then: (since?: string) => void,
): void {
  const askOf = ([outing, ...earlier]: readonly Outing[], since?: string): void => {
    if (!outing) then(since);
    else {
      ask(
        dialogs,
        questionOf(document, outing, solution),
        () => askOf(earlier, outing.before),
        () => then(since),
      );
    }
  };
  askOf(outingsSinceZero(document, solution));
}

/** More would hide the question. The first ones are asked about. */
const MOST_NAMED = 3;

/** The scope may have been turned between two groups of one day: each is told by its time and hit. */
function questionOf(document: LocalData, { shots }: Outing, { inputs }: ZeroedPair): Question {
  const ledger = flightLedger(document);
  const named = shots.slice(0, MOST_NAMED).map((shot) => dayShotText(ledger, shot, document.settings));
  const others = shots.length - named.length;
  return {
    title: 'Zeroed before these shots?',
    message: [
      ...named,
      ...(others > 0 ? [`The same goes for ${counted(others, 'later shot')} of that day.`] : []),
      `\nIf the scales read 0 at ${inputs.zeroDistanceM} m before you fired them, they count for this zero.`,
    ].join('\n'),
    confirm: 'ZEROED BEFORE',
    cancel: 'ZEROED LATER',
    isCancelFirst: true,
  };
}
