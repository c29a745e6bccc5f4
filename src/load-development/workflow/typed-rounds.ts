import type { DevelopmentPointResult } from '../model/records/run-types';
import { type BatchField, batchText, readRounds } from '../run-editor/batch-draft';
import { isBoxUnconfirmed, openedContent, type RunContent, withEntries } from '../run-editor/draft';
import { isHeldTyped } from '../run-editor/points';
import { boxesQuestion } from './box-questions';
import type { AtRun } from './run-words';

// What is typed of rounds waits on this phone until it is confirmed or saved, and somebody may fire them meanwhile.

/** What their box will ask by the lot or charge that is typed of them, and doesn't ask by what is saved; empty where that is nothing. */
export function askedOfTyped(
  place: AtRun,
  content: RunContent,
  { id, testPointId }: DevelopmentPointResult,
): string {
  const { run, batches } = content;
  const box = batches.find((each) => each.testPointId === testPointId);
  if (!(box && isBoxUnconfirmed(content, box)) && !isHeldTyped(content, id)) return '';
  function askedBy(typed: RunContent): string {
    const textOf = (field: BatchField) => (box ? batchText(typed.batchDraft, box.id, field) : '');
    // Rounds that nobody has counted may lie there all the same.
    const rounds = readRounds(textOf('actualRoundsLoaded')) ?? 1;
    const loaded = { box: box ?? { testPointId }, rounds, lot: textOf('powderLot') };
    return boxesQuestion({ ...place, run: withEntries(typed) }, [loaded])?.question.message ?? '';
  }
  const asked = askedBy(content);
  return asked === askedBy(openedContent(run, batches, null)) ? '' : asked;
}
