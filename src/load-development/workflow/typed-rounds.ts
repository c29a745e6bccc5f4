import type { DevelopmentPointResult } from '../model/records/run-types';
import { type BatchField, batchText, readRounds } from '../run-editor/batch-draft';
import { isBoxUnconfirmed, openedContent, type RunContent, withEntries } from '../run-editor/draft';
import { isHeldTyped } from '../run-editor/points';
import { boxesQuestion } from './box-questions';
import { type AtRun, openNoteAt } from './run-words';

// What is typed of rounds waits on this phone until it is confirmed or saved, and somebody may fire them meanwhile.

/**
 * What will be asked of the rounds of a test point by what is typed of them: nothing that what is saved leaves open as well. Of a note at their
 * box, the question says “here”.
 */
export function askedOfTyped(
  place: AtRun,
  content: RunContent,
  { id, testPointId }: DevelopmentPointResult,
  isAtBox: boolean,
): string[] {
  const { run, batches } = content;
  const box = batches.find((each) => each.testPointId === testPointId);
  if (!(box && isBoxUnconfirmed(content, box)) && !isHeldTyped(content, id)) return [];

  function askedBy(typed: RunContent): string[] {
    const asTyped = { ...place, run: withEntries(typed) };
    const textOf = (field: BatchField) => (box ? batchText(typed.batchDraft, box.id, field) : '');
    // Rounds that nobody has counted may lie there all the same.
    const rounds = readRounds(textOf('actualRoundsLoaded')) ?? 1;
    const loaded = { box: box ?? { testPointId }, rounds, lot: textOf('powderLot') };
    const ofNote = openNoteAt(asTyped, textOf('notes'), testPointId)?.doubt.message;
    return [
      ofNote ? (isAtBox ? ofNote : `At their box: ${ofNote}`) : [],
      boxesQuestion(asTyped, [loaded])?.question.message ?? [],
    ].flat();
  }
  const ofSaved = askedBy(openedContent(run, batches, null));
  return askedBy(content).filter((message) => !ofSaved.includes(message));
}
