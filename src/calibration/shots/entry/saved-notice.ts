import type { Notice } from '../../../core/asking';
import { HOW_IT_TRACKS, NO_ZERO_FROM_TRACKING } from '../../../targets/calibration/tracking-sheet';
import type { ShotResult } from '../../ledger/shot-results';
import { resultOrigin, resultReadback } from '../result-cards';

/** A result as it was just saved. */
export interface SavedShot extends ShotResult {
  isTurretTest: boolean;
  /** What it asks for at the zero. */
  toDo: string;
}

/** It is read at the firing line: first what to do next, then what the result says, and last which shot it went to. */
export function savedNotice(
  { shot, observation, isTurretTest, toDo }: SavedShot,
  next: readonly string[] = [],
  note = '',
): Notice {
  const steps = [toDo, ...next].filter(Boolean);
  const readback = resultReadback(shot, observation, isTurretTest || steps.length > 0);
  const ofTurret = isTurretTest ? [NO_ZERO_FROM_TRACKING, HOW_IT_TRACKS] : [];
  const texts = [...steps, readback, ...ofTurret, note, resultOrigin({ shot, observation })];
  return { title: 'Historical result saved', message: texts.filter(Boolean).join('\n\n') };
}
