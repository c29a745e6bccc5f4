import { ask } from '../../../core/asking';
import type { LocalData } from '../../../document/local-data';
import type { DialogButton, Dialogs } from '../../../platform/dialogs';
import { isSameContent } from '../../../shared/same-content';
import { findShot } from '../../ledger/ledger-lookup';
import type { DopeObservation, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { effectiveObservationForShot } from '../../ledger/shot-results';
import { countedFrom } from '../scope/scope-then';
import { turretTests } from '../turret-tests';
import { aimQuestion } from './aim-question';
import { dialQuestion, type OtherDial } from './dial-question';
import { enteredHit, type SeenHit } from './entered-hit';
import { canBeMistake } from './mistake';
import type { OtherAir } from './other-air';
import { areOthers } from './other-rounds';
import { pressureQuestion } from './pressure-question';
import type { ResultEntries } from './result-entries';
import { windQuestion } from './side-wind';
import { windSideQuestion } from './wind-side-question';
import { type OtherZero, zeroQuestion } from './zero-question';

type Asker = Pick<Dialogs, 'show'>;

/** What was otherwise than the records say. */
interface SettledShot {
  /** The shot as it is noted anew: with the turrets where they stood, or in the air and wind of that place. */
  fired?: UsedSolutionShotEvent;
  /** Where the scope is zeroed. */
  zeroDistanceM?: number;
}

export interface SettledResult extends SettledShot {
  wasCalm?: boolean;
}

/** Asks what only the shooter knows of turret, air and scope, where a hit speaks against what is recorded of them; `leftOpen`: what else may be pressed. */
export function settleShot(
  dialogs: Asker,
  document: LocalData,
  shot: UsedSolutionShotEvent,
  hit: SeenHit | null,
  leftOpen: DialogButton,
  goOn: (settled: SettledShot) => void,
): void {
  const settle = (question: OtherDial | OtherAir | OtherZero, settled: SettledShot) => {
    const asRecorded = () => goOn({});
    const another = { label: question.asRecorded, look: 'cancel', onPress: asRecorded } as const;
    ask(dialogs, { ...question, cancel: leftOpen.label, another }, () => goOn(settled), leftOpen.onPress);
  };
  const canBeOther = canBeMistake(document.calibration, shot);
  const otherDial = canBeOther ? dialQuestion(document, shot, hit) : null;
  const otherAir =
    canBeOther && !otherDial
      ? (pressureQuestion(document, shot, hit) ?? windSideQuestion(document, shot, hit))
      : null;
  const otherZero = otherDial || otherAir ? null : zeroQuestion(document, shot, hit);
  if (otherDial) settle(otherDial, { fired: { ...shot, actualInitialDial: otherDial.dial } });
  else if (otherAir) settle(otherAir, { fired: otherAir.fired });
  else if (otherZero) settle(otherZero, { zeroDistanceM: otherZero.zeroDistanceM });
  else goOn({});
}

/**
 * The saved result, where this one tells of the same hit: whoever adds a note has answered all of that. Beside a photo, they may have said that
 * they aren't sure.
 */
function answeredBefore(
  { calibration }: LocalData,
  shot: UsedSolutionShotEvent,
  hit: SeenHit | null,
): DopeObservation | null {
  const saved = effectiveObservationForShot(calibration, shot.id);
  const isSame =
    !!saved?.observedCorrection &&
    findShot(calibration, shot.id) === shot &&
    saved.group.size?.source !== 'photo_confirmed' &&
    saved.group.shotCount === hit?.group?.shotCount &&
    isSameContent(saved.observedCorrection, hit?.observedCorrection);
  return isSame ? saved : null;
}

/** Asks before a result is saved what only its shooter knows. Each question knows the answers before it. */
export function settleResult(
  dialogs: Asker,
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
  const hit = enteredHit(recorded, entries);
  const answered = answeredBefore(document, recorded, hit);
  if (answered) {
    save({ wasCalm: answered.wasCalm });
    return;
  }
  settleShot(dialogs, document, recorded, hit, { label: 'CHANGE THE RESULT' }, (settled) => {
    const { fired = recorded, zeroDistanceM } = settled;
    const shot = zeroDistanceM ? countedFrom(fired)(zeroDistanceM) : fired;
    const [aim, wind] = [aimQuestion(document, shot, entries), windQuestion(shot, entries)];
    const settleWind = () => {
      const keep = (wasCalm?: boolean) => () => save({ ...settled, wasCalm });
      if (wind) ask(dialogs, wind, keep(true), keep());
      else save(settled);
    };
    if (aim) ask(dialogs, aim, settleWind);
    else settleWind();
  });
}
