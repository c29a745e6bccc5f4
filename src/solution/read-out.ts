import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { DocumentStore } from '../document/document-store';
import { buildSolutionAnnouncement } from './announcement';
import { changesSinceSeen, clicksOf, clicksWereSeen } from './seen-clicks';
import type { SpeechResult } from './speech-playback';

export interface ReadOutPorts {
  documents: Pick<DocumentStore, 'latest' | 'update'>;
  speakText(text: string): Promise<Pick<SpeechResult, 'status'>>;
}

/** Says the clicks aloud. Whoever has heard them to their end knows what they were worked out for. */
export async function readOut(
  { documents, speakText }: ReadOutPorts,
  solution: BallisticSolution,
): Promise<void> {
  const document = documents.latest();
  const { settings, seenClicks } = document;
  const changes = changesSinceSeen(seenClicks, clicksOf(document, solution), settings);
  const { status } = await speakText(buildSolutionAnnouncement(solution, settings, changes));
  if (status === 'completed') clicksWereSeen(documents, solution);
}
