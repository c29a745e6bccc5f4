/*
 * Gives screens an asynchronous check to run on a test point's note: true lets the caller go on,
 * false sends the owner back to the note. The note goes through askedOfNote, and a charge found
 * there opens a dialog with three ways out: store that charge on the run, stand by the note as it
 * is written, or go back and change it.
 */
import { ask } from '../../../core/asking';
import { useCore } from '../../../core/core-context';
import { answerTo, withConfirmed } from '../../../records/called-right';
import { weighed } from '../../../shared/units';
import { updateDevelopmentRun } from '../../model/runs/runs';
import type { Places } from '../../workbench/place';
import { askedOfNote } from '../../workflow/run-words';
import { useWorkbench } from '../bench-context';
import { useTelling } from '../use-telling';

/**
 * Before a box counts as loaded: another charge in its note may be what its rounds really hold, and the run keeps that then. False where the
 * owner wants to change the note.
 */
export function useWeighedRounds(place: Places['run']) {
  const { documents, platform } = useCore();
  const { do: bench, isStoodBy, standBy } = useWorkbench();
  const telling = useTelling();
  const { step } = place;

  const keep = (testPointId: string, heldGrains: number) =>
    telling(
      bench.saveRun((run) => {
        // Every other result keeps its identity; the run is rebuilt from the one bench.saveRun
        // hands in, not from the place, which may be older.
        const results = run.results.map((result) =>
          result.testPointId === testPointId ? { ...result, heldGrains } : result,
        );
        return updateDevelopmentRun(run, { results });
      }),
    );

  return async (testPointId: string, note: string): Promise<boolean> => {
    // Without a step, or once the note has been stood by, nothing is asked and the answer is true
    // at once.
    const isOpen = step !== null && !isStoodBy(note);
    const asked = isOpen ? askedOfNote({ ...place, step }, note, testPointId) : undefined;
    if (!asked?.heldGrains) return true;
    const { doubt, heldGrains } = asked;
    return new Promise((answer) => {
      const another = {
        label: `THEY HOLD ${weighed(heldGrains).toUpperCase()}`,
        // Answering with the promise of the save makes the caller wait until it has ended and
        // takes over its result.
        onPress: () => answer(keep(testPointId, heldGrains)),
      };
      const question = {
        title: 'What do these rounds hold?',
        message: doubt.message,
        confirm: doubt.kept ?? 'KEEP THE NOTE',
        cancel: 'CHANGE THE NOTE',
        another,
      };
      const stand = () => {
        standBy(note);
        documents.update(withConfirmed([answerTo(doubt.message, note.trim())]));
        answer(true);
      };
      ask(platform.dialogs, question, stand, () => answer(false));
    });
  };
}
