import type { World } from '../../../account/record-sync/testing/world';
import { timeOfNextEntry } from '../../../calibration/ledger/ledger-time';
import type { UsedSolutionShotEvent } from '../../../calibration/ledger/ledger-types';
import { dialQuestion } from '../../../calibration/shots/entry/dial-question';
import { enteredHit } from '../../../calibration/shots/entry/entered-hit';
import { noteWithResult } from '../../../calibration/shots/entry/noted-anew';
import type { ResultEntries } from '../../../calibration/shots/entry/result-entries';
import { withSavedResult } from '../../../calibration/shots/entry/save-result';
import { taken } from '../../../calibration/testing/outing';
import type { Phones } from './phones';
import type { Angles } from './physics';

/** Turrets that are turned to what their shooter says, unless that is forgotten. Both are in clicks. */
export function createTurrets(
  { chance }: World,
  { document, change }: Pick<Phones, 'document' | 'change'>,
  isForgetful: boolean,
) {
  let at: Angles = { elevation: 0, wind: 0 };

  /** Notes the shot with the dial that was set; gives its new id. */
  function noteDial({ id, actualInitialDial }: UsedSolutionShotEvent, stood: Angles): string {
    const dial = { ...actualInitialDial, elevationClicks: stood.elevation, windClicks: stood.wind };
    const now = document();
    const noted = taken(
      noteWithResult(now.calibration, id, { actualInitialDial: dial }, timeOfNextEntry(now)),
    );
    const saved = [noted, noted.result ?? []].flat();
    change((current) => ({
      ...current,
      calibration: noted.ledger,
      dopeRecords: saved.reduce(withSavedResult, current.dopeRecords),
    }));
    return noted.shotEventId;
  }

  return {
    noteDial,
    /** Where they stand, once somebody means to have turned them there. */
    turnTo(dial: Angles): Angles {
      if (isForgetful && chance(0.3)) return at;
      at = dial;
      return at;
    },
    /** Whether the phone asks about the turrets, and offers what is true. */
    isAsked(shot: UsedSolutionShotEvent, entries: ResultEntries, stood: Angles): boolean {
      const { dial } = dialQuestion(document(), shot, enteredHit(shot, entries)) ?? {};
      return dial?.elevationClicks === stood.elevation && dial.windClicks === stood.wind;
    },
  };
}

export type Turrets = ReturnType<typeof createTurrets>;
