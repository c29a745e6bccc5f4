import {
  typedVelocities,
  unitOfList,
  velocityListProblem,
  withOtherUnit,
} from '../../chronograph/velocity-lists';
import type { Question } from '../../core/asking';
import { createDefaultSettings } from '../../document/settings';
import { stringDoubt } from '../../records/plausible/plausible-string';
import { inChosenUnits } from '../../shared/units';
import type { RunContent } from './draft';
import { velocitiesKey } from './run-fields';

/** What looks like a slip among the velocities typed for a point, beside each other and those that it holds, in the unit of the list. */
export function velocityDoubt({ run, draft }: RunContent, resultId: string): string | undefined {
  const list = draft.velocities[resultId] ?? '';
  const { shots = [] } = run.results.find(({ id }) => id === resultId) ?? {};
  const recorded = shots.flatMap(({ velocityFps }) => velocityFps ?? []);
  const message = stringDoubt(typedVelocities(list), recorded)?.message;
  return message && inChosenUnits(message, { ...createDefaultSettings(), velocityUnit: unitOfList(list) });
}

/** Nothing in it is refused, and nothing asked about. */
const isSoundList = (list: string): boolean => {
  const velocities = typedVelocities(list);
  return velocities.length > 0 && !velocityListProblem(list) && !stringDoubt(velocities);
};

/** The same list in the other unit for velocities, where nothing else makes sense of it. */
export function inOtherUnit({ draft }: RunContent, resultId: string): string | undefined {
  const text = draft.velocities[resultId] ?? '';
  const list = withOtherUnit(text);
  return !isSoundList(text) && isSoundList(list) ? list : undefined;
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
