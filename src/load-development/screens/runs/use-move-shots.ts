/*
 * Moves shots to another test point of their run, or takes them back when no point is given.
 * Before anything is moved, the owner is asked about notes that may not fit and about a group that
 * would be lost or left behind; one refusal ends it with false. After a move to another point, a
 * second round of questions settles what the emptied boxes hold.
 */
import { isConfirmed, type Question } from '../../../core/asking';
import { useCore } from '../../../core/core-context';
import { onTargetInChosenUnits } from '../../../shared/units-in-text';
import { takenBackShots } from '../../model/evidence/taken-back';
import type { DevelopmentShot } from '../../model/records/run-types';
import { withHeld } from '../../model/runs/held-charge';
import { groupLeftBy, groupLostWith, otherBoxesLeft } from '../../run-editor/moved-shots';
import { noteOfShot } from '../../run-editor/noted-charges';
import type { Places } from '../../workbench/place';
import { useWorkbench } from '../bench-context';
import { useChosenUnits } from '../chosen-units';
import { useWrittenWords } from '../written-words';
import { NONE_OTHERWISE } from './use-held-rounds';

const withoutGroup = (group: string): Question => ({
  title: 'Its group goes, too',
  message: `No shot is left at this test point, and ${group} is entered there. It can’t go along, so it will count nowhere. Write it down at the test point where it was shot.`,
  confirm: 'GO ON',
  cancel: 'LEAVE ALL HERE',
});

const withGroupLeft = (group: string): Question => ({
  title: 'Its group stays',
  message: `These rounds held another charge than planned, and ${group} stays at the test point that they leave. If it was shot with them, write it down, and enter it where they go. Then correct the group and the powder here.`,
  confirm: 'GO ON',
  cancel: 'LEAVE ALL HERE',
});

const anyLeft = (point: number): Question => ({
  title: `Are rounds left in the box of point ${point}?`,
  message:
    'All of its shots stand elsewhere now. Its rounds were found to hold another charge than planned, and those that are left still do.',
  confirm: 'NONE ARE LEFT',
  cancel: 'SOME ARE LEFT',
  isCancelFirst: true,
});

/** To another test point; with null, they were no shots. True once that is saved. */
export type Move = (
  shots: readonly DevelopmentShot[],
  testPointId: string | null,
  note?: string,
) => Promise<boolean>;

/** Moves shots of a run, once their owner has answered what goes with them. */
export function useMoveShots({ run, snapshot }: Pick<Places['run'], 'run' | 'snapshot'>): Move {
  const { do: bench, place } = useWorkbench();
  const { dialogs } = useCore().platform;
  const { mayStand } = useWrittenWords();
  const units = useChosenUnits();

  /** Shots that come to a test point whose own rounds are all fired held what was planned there. */
  async function settleBoxes(shots: readonly DevelopmentShot[]): Promise<void> {
    // Read afresh through `place()`, because the run and snapshot that the hook was called with
    // date from before the move.
    const { run: moved, snapshot } = place();
    if (!moved) return;
    const points = moved.results.map(({ testPointId }) => testPointId);
    // One question at a time, each awaited. SOME ARE LEFT keeps what was found of that box and
    // goes on to the next; NONE ARE LEFT puts it back to what was planned.
    for (const left of otherBoxesLeft(moved, shots, takenBackShots(snapshot.dispositions))) {
      if (await isConfirmed(dialogs, anyLeft(points.indexOf(left) + 1)))
        await bench.saveRun((stored) => withHeld(stored, [left], NONE_OTHERWISE));
    }
  }

  return async (shots, testPointId, note) => {
    // Pairs each shot's note with the point it would go to. Shots that are taken back go nowhere,
    // so there is nothing to pair.
    const placed = testPointId
      ? shots.map((each) => ({ note: noteOfShot(snapshot.evidence, each), testPointId }))
      : [];
    if (!(await mayStand(placed))) return false;
    // Both checks of the group get the same state from before the move, including the shots
    // already taken back.
    const move = [run, shots, testPointId, takenBackShots(snapshot.dispositions)] as const;
    const lost = groupLostWith(...move);
    if (lost && !(await isConfirmed(dialogs, withoutGroup(onTargetInChosenUnits(lost, units))))) return false;
    // Not asked for shots that are taken back: the question is about rounds that go to another
    // point.
    const left = testPointId === null ? '' : groupLeftBy(...move);
    if (left && !(await isConfirmed(dialogs, withGroupLeft(onTargetInChosenUnits(left, units)))))
      return false;
    const ids = shots.map(({ id }) => id);
    const isMoved = await bench.moveShots(ids, testPointId, note);
    // Only once the move has succeeded, as the boxes are judged by the run after it. The answers
    // don't change the result: the shots have moved either way.
    if (isMoved && testPointId !== null) await settleBoxes(shots);
    return isMoved;
  };
}
