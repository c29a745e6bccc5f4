import type { DocumentStore } from '../document/document-store';
import type { LocalData } from '../document/local-data';
import type { Clock } from '../platform/clock';
import type { Dialogs } from '../platform/dialogs';
import type { CalibrationLedger } from './ledger-types';
import { type Actor, type Attempt, actorNow, type LedgerStep, type Question } from './step';

const DOUBLE_TAP_MS = 400;

interface StepPorts {
  documents: Pick<DocumentStore, 'latest' | 'update'>;
  dialogs: Dialogs;
  clock: Clock;
}

/** How the screens take the steps of a calibration: on the newest record, and told only once they are stored. */
export function createLedgerSteps({ documents, dialogs, clock }: StepPorts) {
  /** Gives the step that was stored; null when there is none, and the user was told why. */
  function take<Step extends LedgerStep>(
    step: (ledger: CalibrationLedger, actor: Actor) => Attempt<Step>,
    alsoChange: (document: LocalData, step: Step) => LocalData = (document) => document,
  ): Step | null {
    const before = documents.latest();
    const taken = step(before.calibration, actorNow(before));
    if (taken.refusal) {
      dialogs.show(taken.refusal);
      return null;
    }
    documents.update((document) => alsoChange({ ...document, calibration: taken.ledger }, taken));
    // A change that the document refused has told the user so itself.
    if (documents.latest() === before) return null;
    if (taken.notice) dialogs.show(taken.notice);
    return taken;
  }

  return {
    take,

    /** The same for buttons that take one another's place: a double tap must not press two of them. */
    takeTapByTap(): typeof take {
      let lastMs = Number.NEGATIVE_INFINITY;
      return (...step) => {
        const nowMs = clock.monotonicMs();
        if (nowMs - lastMs < DOUBLE_TAP_MS) return null;
        lastMs = nowMs;
        return take(...step);
      };
    },

    ask: (question: Question, onPress: () => void) => ask(dialogs, question, onPress),
  };
}

export function ask(dialogs: Dialogs, question: Question, onPress: () => void): void {
  const { title, message, confirm, isDestructive } = question;
  dialogs.show({
    title,
    message,
    buttons: [
      { label: 'CANCEL', look: 'cancel' },
      { label: confirm, look: isDestructive ? 'destructive' : undefined, onPress },
    ],
  });
}

export type LedgerSteps = ReturnType<typeof createLedgerSteps>;
