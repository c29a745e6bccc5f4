import { type Attempt, type StepPorts, takeStep } from '../../core/steps';
import type { LocalData } from '../../document/local-data';
import type { Clock } from '../../platform/clock';
import type { CalibrationLedger } from './ledger-types';
import { type Actor, type LedgerStep, nextActor } from './step';

const DOUBLE_TAP_MS = 400;

/** How the screens take the steps of a calibration: on the newest record, and told only once they are stored. */
export function createLedgerSteps({ clock, ...ports }: StepPorts & { clock: Clock }) {
  /** Gives the step that was stored; null when there is none, and the user was told why. */
  const take = <Taken extends LedgerStep>(
    step: (ledger: CalibrationLedger, actor: Actor) => Attempt<Taken>,
    alsoChange: (document: LocalData, step: Taken) => LocalData = (document) => document,
  ): Taken | null =>
    takeStep(ports, (latest): Attempt<Taken & { document: LocalData }> => {
      const taken = step(latest.calibration, nextActor(latest));
      if (taken.refusal) return taken;
      return { ...taken, document: alsoChange({ ...latest, calibration: taken.ledger }, taken) };
    });

  let lastTapMs = Number.NEGATIVE_INFINITY;
  /** For buttons that take one another's place: a double tap must not press two of them. */
  const isSecondTap = (): boolean => {
    const nowMs = clock.monotonicMs();
    if (nowMs - lastTapMs < DOUBLE_TAP_MS) return true;
    lastTapMs = nowMs;
    return false;
  };
  const takeTapByTap: typeof take = (...step) => (isSecondTap() ? null : take(...step));

  return { take, takeTapByTap, isSecondTap };
}

export type LedgerSteps = ReturnType<typeof createLedgerSteps>;
