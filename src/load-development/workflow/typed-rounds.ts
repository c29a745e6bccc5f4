import type { DevelopmentBatch, DevelopmentPointResult } from '../model/records/run-types';
import { type BatchField, batchText, readRounds } from '../run-editor/batch-draft';
import { isBoxUnconfirmed, openedContent, type RunContent, withEntries } from '../run-editor/draft';
import { isHeldTyped } from '../run-editor/points';
import { boxesQuestion } from './box-questions';
import { type AtRun, openNoteAt } from './run-words';

// What is typed of rounds waits on this phone until it is confirmed or saved, and somebody may fire them meanwhile.

/** What will be asked of the rounds of a test point by what is typed of them: nothing that what is saved leaves open as well. */
export function askedOfTyped(place: AtRun, content: RunContent, result: DevelopmentPointResult): string[] {
  const { run, batches } = content;
  const box = batches.find(({ testPointId }) => testPointId === result.testPointId);
  if (!(box && isBoxUnconfirmed(content, box)) && !isHeldTyped(content, result.id)) return [];
  const ofSaved = askedAt(place, openedContent(run, batches, null), result, box);
  return askedAt(place, content, result, box).filter((message) => !ofSaved.includes(message));
}

function askedAt(
  place: AtRun,
  content: RunContent,
  { testPointId }: DevelopmentPointResult,
  box?: DevelopmentBatch,
): string[] {
  const asTyped = { ...place, run: withEntries(content) };
  const typed = (field: BatchField) => (box ? batchText(content.batchDraft, box.id, field) : '');
  // Rounds that nobody has counted may lie there all the same.
  const rounds = readRounds(typed('actualRoundsLoaded')) ?? 1;
  const loaded = { box: box ?? { testPointId }, rounds, lot: typed('powderLot') };
  return [
    openNoteAt(asTyped, typed('notes'), testPointId)?.doubt.message ?? [],
    boxesQuestion(asTyped, [loaded])?.question.message ?? [],
  ].flat();
}
