import { workingBcG7 } from '../ballistics/firing-solution-inputs';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { Notice } from '../core/asking';
import type { LocalData } from '../document/local-data';
import { answerTo, isCalledRight } from '../records/called-right';
import type { FormRequest } from '../records/form-requests';
import { otherClickNotice } from '../records/forms/rifle-saving';
import { factOf } from '../records/plausible/left-over';
import { doubtOf, sightHeightDoubt } from '../records/plausible/plausible';
import { clickDoubt, scopeUnitDoubt, turretDoubt } from '../records/plausible/plausible-click';
import { g7Doubt, publishedG7Doubt, valuesOfLoad, velocityDoubt } from '../records/plausible/plausible-load';
import { tumblingDoubt, twistFor } from '../records/plausible/plausible-spin';
import type { LoadProfile } from '../records/record-types';
import { scopeAdjustmentSource } from '../records/rifle/scope-click';
import { firingContext } from './firing-context';

/** What is asked before clicks are calculated with a rifle or load that can hardly be so. */
interface ProfileQuestion extends Notice {
  /** What is kept once the shooter has called all of it right. */
  answers: readonly string[];
  /** The form that has the first doubtful value, at its field. */
  form: FormRequest;
}

/** What speaks against the values of a load by which its bullets fly. */
function flightDoubts(load: LoadProfile) {
  const values = valuesOfLoad({ ...load });
  const g7 = workingBcG7(load);
  return [
    load.bcG7 > 0
      ? (['bc', g7Doubt(g7, values)] as const)
      : (['publishedBc', publishedG7Doubt(g7, values)] as const),
    ['velocity', velocityDoubt(load.muzzleVelocityFps, values)],
  ] as const;
}

/** Why the clicks can hardly be right, though the owner of rifle and load has kept the value: with the way to its field. */
interface KeptDoubt {
  text: string;
  form: FormRequest;
}

/** They are asked about once, and count in all clicks from then on. */
export function keptDoubts(
  { rifles, loads }: Pick<LocalData, 'rifles' | 'loads'>,
  { rifleId, loadId, inputs }: Pick<BallisticSolution, 'rifleId' | 'loadId' | 'inputs'>,
): KeptDoubt[] {
  const rifle = rifles.find(({ id }) => id === rifleId);
  const load = loads.find(({ id }) => id === loadId);
  if (!rifle || !load) return [];
  const judged = [
    ...flightDoubts(load).map(([doubtful, doubt]) => {
      const isOfVelocity = doubtful === 'velocity';
      // A calibrated value may have taken its place.
      const isUsed = isOfVelocity
        ? inputs.muzzleVelocityFps === load.muzzleVelocityFps
        : inputs.bcG7 === workingBcG7(load);
      return {
        value: isOfVelocity ? 'a velocity' : 'a G7',
        doubt: isUsed ? doubt : undefined,
        form: { kind: 'load', id: loadId, doubtful } as const,
      };
    }),
    {
      value: 'a sight height',
      doubt: doubtOf('sightHeightMm', rifle.sightHeightMm),
      form: { kind: 'rifle', id: rifleId, doubtful: 'sight' } as const,
    },
  ];
  return judged.flatMap(({ value, doubt, form }) =>
    doubt && !doubt.isPossible
      ? { text: `These clicks count with ${value} that you kept: ${factOf(doubt)}`, form }
      : [],
  );
}

/**
 * The forms ask, too, but files, other phones and older releases bring what no form has asked about. Null once the shooter
 * has called it right.
 */
export function profileQuestion(document: LocalData): ProfileQuestion | null {
  const { activeRifle, activeLoad } = firingContext(document);
  if (!activeRifle || !activeLoad) return null;
  const values = valuesOfLoad({ ...activeLoad });
  const { clickUnit, clickValue, scope } = activeRifle;
  const twist = twistFor(activeLoad, [activeRifle]);
  const isOwnClick = scopeAdjustmentSource(activeRifle) === 'manual';
  const otherClick = otherClickNotice(activeRifle, document);
  const inLoad = { kind: 'load', ...activeLoad } as const;
  const inRifle = { kind: 'rifle', ...activeRifle } as const;
  const judged = [
    ...flightDoubts(activeLoad).map(([field, doubt]) => [inLoad, field, doubt] as const),
    [inLoad, 'length', tumblingDoubt(activeLoad.bulletLengthInches ?? 0, values, twist)],
    [inRifle, 'sight', sightHeightDoubt(activeRifle.sightHeightMm, scope)],
    [inRifle, 'zero', doubtOf('zeroDistanceM', activeRifle.zeroDistanceM)],
    isOwnClick
      ? ([inRifle, 'manualClickValue', clickDoubt(clickValue, clickUnit)] as const)
      : ([inRifle, 'scope', turretDoubt(clickValue, clickUnit)] as const),
    [inRifle, 'scope', isOwnClick ? scopeUnitDoubt(scope, clickValue, clickUnit) : undefined],
    [inRifle, isOwnClick ? 'manualClickValue' : 'scope', otherClick ? { message: otherClick } : undefined],
  ] as const;
  const open = judged.flatMap(([{ kind, id, name }, doubtful, doubt]) => {
    if (!doubt || isCalledRight(factOf(doubt), id, document.confirmedChanges)) return [];
    return {
      answer: answerTo(doubt.message, id),
      told: `${name}: ${doubt.message}`,
      form: { kind, id, doubtful },
    };
  });
  const message = open.map(({ told }) => told).join('\n\n');
  const [first] = open;
  // An older release kept the answer to all of them as one.
  if (!first || document.confirmedChanges.includes(message)) return null;
  const answers = open.map(({ answer }) => answer);
  return { title: 'Are rifle and load right?', message, answers, form: first.form };
}
