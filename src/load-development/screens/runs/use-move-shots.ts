import { isConfirmed, type Question } from '../../../core/asking';
import { useCore } from '../../../core/core-context';
import { onTargetInChosenUnits } from '../../../shared/units-in-text';
import { takenBackShots } from '../../model/evidence/taken-back';
import type { DevelopmentShot } from '../../model/records/run-types';
import { groupLeftBy, groupLostWith } from '../../run-editor/moved-shots';
import { noteOfShot } from '../../run-editor/noted-charges';
import type { Places } from '../../workbench/place';
import { useWorkbench } from '../bench-context';
import { useChosenUnits } from '../chosen-units';
import { useWrittenWords } from '../written-words';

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

/** To another test point; with null, they were no shots. True once that is saved. */
export type Move = (
  shots: readonly DevelopmentShot[],
  testPointId: string | null,
  note?: string,
) => Promise<boolean>;

/** Moves shots of a run, once their owner has answered what goes with them. */
export function useMoveShots({ run, snapshot }: Pick<Places['run'], 'run' | 'snapshot'>): Move {
  const { do: bench } = useWorkbench();
  const { dialogs } = useCore().platform;
  const { mayStand } = useWrittenWords();
  const units = useChosenUnits();
  return async (shots, testPointId, note) => {
    const placed = testPointId
      ? shots.map((each) => ({ note: noteOfShot(snapshot.evidence, each), testPointId }))
      : [];
    if (!(await mayStand(placed))) return false;
    const move = [run, shots, testPointId, takenBackShots(snapshot.dispositions)] as const;
    const lost = groupLostWith(...move);
    if (lost && !(await isConfirmed(dialogs, withoutGroup(onTargetInChosenUnits(lost, units))))) return false;
    const left = testPointId === null ? '' : groupLeftBy(...move);
    if (left && !(await isConfirmed(dialogs, withGroupLeft(onTargetInChosenUnits(left, units)))))
      return false;
    return bench.moveShots(
      shots.map(({ id }) => id),
      testPointId,
      note,
    );
  };
}
