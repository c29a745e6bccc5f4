import { listDoubt } from '../../chronograph/velocity-doubts';
import type { Question } from '../../core/asking';
import type { RunContent } from './draft';
import { velocitiesKey } from './run-fields';

/** What looks like a slip among the velocities typed for a point, beside each other and those that it holds, in the unit of the list. */
export function velocityDoubt({ run, draft }: RunContent, resultId: string): string | undefined {
  const list = draft.velocities[resultId] ?? '';
  const { shots = [] } = run.results.find(({ id }) => id === resultId) ?? {};
  const recorded = shots.flatMap(({ velocityFps }) => velocityFps ?? []);
  return listDoubt(list, recorded);
}

export interface VelocityQuestion extends Question {
  /** The first field that it is about. */
  key: string;
}

/** Asked before velocities become shots, which nobody can mend. */
export function velocityQuestion(content: RunContent): VelocityQuestion | null {
  const doubts = content.run.results.flatMap(({ id }, i) => {
    const doubt = velocityDoubt(content, id);
    return doubt ? [{ key: velocitiesKey(id), message: `Point ${i + 1}: ${doubt}` }] : [];
  });
  if (!doubts[0]) return null;
  return {
    key: doubts[0].key,
    title: 'Are the velocities right?',
    message: doubts.map(({ message }) => message).join('\n\n'),
    confirm: 'SAVE AS TYPED',
    cancel: 'LOOK AGAIN',
    isCancelFirst: true,
  };
}
