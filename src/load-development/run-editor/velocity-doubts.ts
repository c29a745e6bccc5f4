import { listDoubt } from '../../chronograph/velocity-doubts';
import { typedVelocities } from '../../chronograph/velocity-lists';
import type { Question } from '../../core/asking';
import { counted } from '../../shared/words';
import { type RunContent, withEntries } from './draft';
import { shotsFired } from './points';
import { pointFields, velocitiesKey } from './run-fields';

/** What looks like a slip among the velocities typed for a point, beside each other and those that it holds, in the unit of the list. */
export function velocityDoubt({ run, draft }: RunContent, resultId: string): string | undefined {
  const list = draft.velocities[resultId] ?? '';
  const { shots = [] } = run.results.find(({ id }) => id === resultId) ?? {};
  const recorded = shots.flatMap(({ velocityFps }) => velocityFps ?? []);
  return listDoubt(list, recorded);
}

/** Each shot that is noted counts: whoever has counted fewer hears that before their number gives way. */
function countDoubt(content: RunContent, resultId: string, key: string): string | undefined {
  const { draft, takenBack } = content;
  if (!draft.entries[key]?.text.trim()) return undefined;
  const result = withEntries(content).results.find(({ id }) => id === resultId)!;
  const noted = shotsFired(result, typedVelocities(draft.velocities[resultId]).length, takenBack);
  return noted === result.actualShotsFired
    ? undefined
    : `You have typed ${counted(result.actualShotsFired, 'shot')} fired, and ${noted} are noted here. Saved so, ${noted} count: take out first what was no shot of this point.`;
}

export interface VelocityQuestion extends Question {
  /** The first field that it is about. */
  key: string;
}

/** Asked before velocities become shots, which nobody can mend. */
export function velocityQuestion(content: RunContent): VelocityQuestion | null {
  const doubts = content.run.results.flatMap(({ id }, i) => {
    const { key } = pointFields(id, i + 1).shots;
    const ofPoint = [
      { key: velocitiesKey(id), isCount: false, doubt: velocityDoubt(content, id) },
      { key, isCount: true, doubt: countDoubt(content, id, key) },
    ];
    return ofPoint.flatMap(({ doubt, ...at }) =>
      doubt ? { ...at, message: `Point ${i + 1}: ${doubt}` } : [],
    );
  });
  if (!doubts[0]) return null;
  const isMiscounted = doubts.some(({ isCount }) => isCount);
  return {
    key: doubts[0].key,
    title: isMiscounted ? 'Are the shots right?' : 'Are the velocities right?',
    message: doubts.map(({ message }) => message).join('\n\n'),
    confirm: isMiscounted ? 'SAVE ALL THE SAME' : 'SAVE AS TYPED',
    cancel: 'LOOK AGAIN',
    isCancelFirst: true,
  };
}
