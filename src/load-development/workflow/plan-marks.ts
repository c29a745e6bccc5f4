import { remembered } from '../../shared/remembered';
import { isSound } from '../kinds/record-members';
import type { DevelopmentPlan } from '../model/records/plan-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import type { Records } from './loaded-boxes';
import { oldSheets } from './old-sheets';
import type { Plans } from './plan-words';
import { allBoxesAbove } from './shelf';
import { noticeOfCharges } from './still-published';

type Snapshot = Plans & Records & Pick<LoadDevelopmentSnapshot, 'artifacts'>;

const marksIn = remembered((records: Snapshot) => {
  // What is damaged says so on its own page, and leaves the way to the others.
  const snapshot = { ...records, revisions: records.revisions.filter(isSound) };
  const allBoxes = allBoxesAbove(snapshot);
  return remembered((plan: DevelopmentPlan): string[] => {
    const boxes = allBoxes.flatMap(({ loadedBy, lines }) => (loadedBy.id === plan.id ? lines : []));
    const revision = snapshot.revisions.find(({ id }) => id === plan.activeRevisionId);
    const isAbove =
      revision && plan.status !== 'abandoned' && noticeOfCharges({ plan, revision, snapshot }) !== '';
    return [
      boxes.length > 0 && `Don’t fire what is in ${boxes.length} of its boxes.`,
      oldSheets({ plan, snapshot }).length > 0 && 'What was printed of it doesn’t count any more.',
      isAbove && 'Read the warning at its charges before you load by it.',
    ].filter((mark) => mark !== false && mark !== undefined);
  });
});

/** What its own page warns of, for whoever only sees a plan in a list: its boxes and sheets may be at hand. */
export const planMarks = (plan: DevelopmentPlan, snapshot: Snapshot): readonly string[] =>
  marksIn(snapshot)(plan);
