/*
 * Tells why a correction from the zero is out of date, by the first reason that applies. Words and
 * signs about the scope since the shot come first, then other rounds in the load, then a changed
 * sight, zero or click of the rifle, and last a later result at the zero. The order matters, as a
 * later check takes for granted that the earlier ones found nothing.
 */
import type { LocalData } from '../../../document/local-data';
import { isSameClick } from '../../../records/rifle/sight';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { formerRoundsNote } from '../entry/other-rounds';
import { flightLedger } from '../flight-ledger';
import { isSameSighting, sightingOf, sightingThen } from '../scope/sighting';
import { isSaidByWrong, lastZeroResult, wordSince, zeroAgain } from './said-by-result';
import { knownZeroings, type Zeroed } from './shown-zeroings';

/** Why the clicks that a shot asked for at the zero are none to dial any more; empty while they are. */
export function settledAtZero(
  document: Zeroed & Pick<LocalData, 'loads'>,
  shot: UsedSolutionShotEvent,
): string {
  const { calibration, rifles, loads } = document;
  const { rifle, load, calculation } = shot.snapshot;
  const zeroings = knownZeroings(document);
  const last = lastZeroResult(flightLedger(document), zeroings, shot);
  // A sign that a shot at the zero gives bears the time of that very shot. If a miss is followed
  // by a hit there, both times are equal, the sign is dropped, and the return at the end points to
  // the new result instead.
  const said = wordSince(zeroings, shot);
  // What only that result shows, it tells itself.
  const word = last && last.shot.usedAt === said?.at ? undefined : said;
  // A zeroing with shownBy was concluded from shots and not told by the owner, hence the careful
  // wording. It also has isNew set, so further down it would wrongly read as done.
  if (word?.shownBy) {
    return `The scope may have been turned since: shoot ${calculation.inputs.zeroDistanceM} m again before you dial this.`;
  }
  if (word && word.rifleId !== rifle.id) {
    return 'The scope was on another rifle since: this correction is none to dial.';
  }
  // A word that rests on a result corrected since settles nothing, so this has to come before the
  // texts that say it is done.
  if (word && isSaidByWrong(calibration, word)) return zeroAgain(word.zeroDistanceM);
  if (word && word.loadId !== load.id) {
    return 'The scope was set anew since, but not with this load: go by the clicks on the SOLUTION tab.';
  }
  if (word)
    return word.isNew ? 'Done: the scope was zeroed since.' : 'Done: this load hits at the zero by now.';
  // No word stands in the way from here on, so what the shot was fired with is compared with what
  // is recorded now. A load that was deleted is passed on as undefined.
  const otherRounds = formerRoundsNote(
    shot.snapshot,
    loads.find(({ id }) => id === load.id),
  );
  if (otherRounds) return otherRounds;
  const inputs = rifles.find(({ id }) => id === rifle.id);
  const then = sightingThen(shot.snapshot);
  // A rifle that is no longer in the document skips this comparison and the next one.
  if (inputs && !isSameSighting(then, sightingOf(document, { rifleId: rifle.id, inputs }))) {
    return 'The rifle’s sight or zero was changed since: this correction is none to dial.';
  }
  if (inputs && !isSameClick(calculation.inputs, inputs)) {
    return 'The rifle’s click was corrected since: go by the clicks on the SOLUTION tab.';
  }
  // The last result may be that of this shot itself. Its time is then equal and not later, and the
  // correction stands.
  return last && last.shot.usedAt > shot.usedAt
    ? 'This load was shot at the zero again since: go by that result.'
    : '';
}
