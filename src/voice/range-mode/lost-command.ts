import type { DocumentStore } from '../../document/document-store';
import type { CommandPorts } from '../command';

export interface LossPorts extends Pick<CommandPorts, 'state' | 'speaker'> {
  documents: Pick<DocumentStore, 'latest'>;
}

/** Tells that a command has come to nothing for good. It is said aloud, too: the phone may be in a pocket. */
export async function tellLoss({ state, documents, speaker }: LossPorts, reason: string): Promise<void> {
  state.show('error', reason);
  if (documents.latest().settings.audibleFeedback) await speaker.speakText(reason);
}
