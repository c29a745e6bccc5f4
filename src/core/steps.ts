import type { DocumentStore } from '../document/document-store';
import type { LocalData } from '../document/local-data';
import type { DialogRequest, Dialogs } from '../platform/dialogs';
import type { Notice } from './asking';

/** What a step leaves to be saved, and what is said once it is. */
export interface Step {
  document: LocalData;
  notice?: Notice & Pick<DialogRequest, 'buttons'>;
}

/** A step that can be taken, or why it can't. */
export type Attempt<Taken> = (Taken & { refusal?: undefined }) | { refusal: Notice };

export interface StepPorts {
  documents: Pick<DocumentStore, 'latest' | 'commit'>;
  dialogs: Pick<Dialogs, 'show'>;
}

/**
 * Takes a step on the newest document. Nobody hears of a success before the phone's storage holds it: gives the step
 * then, and null when the user was told why there is none.
 */
export function takeStep<Taken extends Step>(
  { documents, dialogs }: StepPorts,
  step: (latest: LocalData) => Attempt<Taken>,
): Taken | null {
  const taken = step(documents.latest());
  if (taken.refusal) {
    dialogs.show(taken.refusal);
    return null;
  }
  if (!documents.commit(() => taken.document)) return null;
  if (taken.notice) dialogs.show(taken.notice);
  return taken;
}
