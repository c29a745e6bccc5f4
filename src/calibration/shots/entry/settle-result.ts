import { ask } from '../../../core/asking';
import type { LocalData } from '../../../document/local-data';
import type { Dialogs } from '../../../platform/dialogs';
import type { InitialDial, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { turretTests } from '../turret-tests';
import { aimQuestion } from './aim-question';
import { enteredHit } from './entered-hit';
import { canBeMistake } from './mistake';
import { otherDial } from './other-dial';
import { areOthers } from './other-rounds';
import type { ResultEntries } from './result-entries';
import { windQuestion } from './side-wind';

/** What its shooter has answered beside a result. */
export interface SettledResult {
  /** Where the turrets stood, if not where the shot has them. */
  dial?: InitialDial;
  wasCalm?: boolean;
}

/** Asks before a result is saved what only its shooter knows. Each question knows the answers before it. */
export function settleResult(
  dialogs: Pick<Dialogs, 'show'>,
  document: LocalData,
  recorded: UsedSolutionShotEvent,
  entries: ResultEntries,
  save: (settled: SettledResult) => void,
): void {
  // Neither the turret that was tried nor another load's rounds tell of this one.
  if (turretTests(document).has(recorded.targetId) || areOthers(entries)) {
    save({});
    return;
  }
  const settle = (dial?: InitialDial) => {
    const shot = dial ? { ...recorded, actualInitialDial: dial } : recorded;
    const [aim, wind] = [aimQuestion(document, shot, entries), windQuestion(shot, entries)];
    const settleWind = () => {
      const keep = (wasCalm?: boolean) => () => save({ dial, wasCalm });
      if (wind) ask(dialogs, wind, keep(true), keep());
      else save({ dial });
    };
    if (aim) ask(dialogs, aim, settleWind);
    else settleWind();
  };
  const other = canBeMistake(document.calibration, recorded)
    ? otherDial(document, recorded, enteredHit(recorded, entries))
    : null;
  if (other) {
    ask(
      dialogs,
      other,
      () => settle(other.dial),
      () => settle(),
    );
  } else settle();
}
