/*
 * Builds the controls that turn start, increment, count and end into the points of one step. What
 * is typed is kept in the plan's content as a pending progression, apart from the points, until it
 * is applied or reset. While it is pending, it is checked and any problem is shown, with buttons
 * for the ends that can be reached exactly. The unit can be changed in either state, but by a
 * different edit in each.
 */
import { useMemo } from 'react';
import { Text, View } from 'react-native';
import { isConfirmed, type Question } from '../../../core/asking';
import { useCore } from '../../../core/core-context';
import { useAnswered, useFormState } from '../../../ui/form/Form';
import { QuietLine } from '../../../ui/QuietLine';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdChip } from '../../../ui/strong/LdChip';
import { LdNotice } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { mostIn } from '../../model/plans/plan-powders';
import { mayBeLadder, progressionUnitOptions } from '../../model/plans/units';
import type { DevelopmentStep } from '../../model/records/plan-types';
import { limitsOfRecipe } from '../../plan-editor/charge-doubts';
import {
  applyProgression,
  enterProgression,
  enterUnit,
  isProgressionPending,
  progressionOf,
  progressionProblem,
  resetProgression,
} from '../../plan-editor/progression';
import { progressionFields } from '../../plan-editor/step-fields';
import { FieldPairs } from '../FieldPairs';
import { usePlanContent, usePlanEditor } from './plan-context';

const HELP = [
  "Quickly create the user's exact start, increment, count and rounds per point. Every point remains editable afterward.",
  'Editing End derives the inclusive point count. Editing Number of points derives End. Start and Increment recalculate the currently authoritative field without rounding.',
];

/**
 * Says the same numbers with both units, so that it is plain that only the label changes: 10 and
 * 11 stay 10 and 11 in the new unit.
 */
const unitQuestion = (numbers: readonly (string | number)[], from: string, to: string): Question => ({
  title: `Are these numbers in ${to}?`,
  message: `The points say ${numbers.join(', ')} ${from}. Numbers are never converted: they will say ${numbers.join(', ')} ${to}.`,
  confirm: `YES, IN ${to}`,
  cancel: `NO, IN ${from}`,
});

/** Fills a step's points with an even ladder. */
export function ProgressionPanel({ step, isOff }: { step: DevelopmentStep; isOff: boolean }) {
  const { edit, seen } = usePlanEditor();
  const { id, variable } = step;
  // Depends on the id and the variable alone, so the field objects stay the same while the step's
  // points are edited.
  const fields = useMemo(() => progressionFields({ id, variable }), [id, variable]);
  // Only the two parts of the content that progressionOf reads are selected, each on its own,
  // rather than building a new object inside a selector.
  const progressionByStepId = usePlanContent((content) => content.progressionByStepId);
  const unappliedInputKeys = usePlanContent((content) => content.unappliedInputKeys);
  const controls = progressionOf({ progressionByStepId, unappliedInputKeys }, step);
  const isPending = isProgressionPending({ unappliedInputKeys }, id);
  // An upper limit exists only for powder charges. For other variables it is undefined, and
  // progressionProblem gets no maximum to hold the ladder against.
  const mostGrains = usePlanContent((plan) =>
    variable === 'powder_charge_grains' ? mostIn(limitsOfRecipe(seen(plan))) : undefined,
  );
  // Checked only while something is unapplied. Points that were applied, or edited by hand
  // afterwards, raise no ladder problem here.
  const problem = isPending ? progressionProblem(controls, mostGrains) : null;
  const { dialogs } = useCore().platform;
  // The form's check of these fields comes before applying, and a falsy result stops there,
  // leaving the points untouched.
  const form = useFormState();
  // A slip in the ladder would be one in each of its points.
  const apply = useAnswered({ onPress: () => form.check(fields) && edit(applyProgression(id)) }, form);
  // Points without a value vanish, but a zero stays, since ?? replaces only null and undefined:
  // 10, null, 0 becomes 10, 0.
  const numbers = step.testPoints.flatMap(({ value }) => value ?? []);
  // Takes one of three ways: the unit already in use does nothing, a pending ladder just notes the
  // new unit, and otherwise the step's own unit changes, after a question if points have numbers.
  async function chooseUnit(unit: string) {
    if (unit === controls.unit) return;
    // A ladder that is still being typed takes its unit along once it is applied.
    if (isPending) return edit(enterProgression(id, 'unit', unit));
    // An empty step has nothing to misread, so it isn't asked about. When the question is
    // declined, no edit is made and the old unit stays selected.
    if (numbers.length === 0 || (await isConfirmed(dialogs, unitQuestion(numbers, controls.unit, unit)))) {
      edit(enterUnit(id, unit));
    }
  }
  // What was begun there before they were names can still be taken back.
  if (!mayBeLadder(step) && !isPending) return null;
  // The unit in use is added even if the variable's options lack it, so the selected chip can't be
  // missing. The Set removes the duplicate, the filter an empty unit.
  const units = [...new Set([...progressionUnitOptions(variable), controls.unit])].filter(Boolean);
  return (
    <>
      <Text style={common.subheading}>PROGRESSION BUILDER</Text>
      <FieldPairs fields={fields} />
      <QuietLine onStrong texts={HELP} />
      <Text style={common.accent}>UNIT · SELECT ONLY; VALUES ARE NEVER CONVERTED</Text>
      <View style={common.row}>
        {units.map((unit) => (
          <LdChip
            disabled={isOff}
            key={unit}
            label={unit}
            onPress={() => void chooseUnit(unit)}
            selected={unit === controls.unit}
          />
        ))}
      </View>
      {problem && <LdNotice warning>{problem.message}</LdNotice>}
      {problem && problem.ends.length > 0 && (
        <>
          <Text style={common.warning}>END IS BETWEEN EXACT REACHABLE VALUES · CHOOSE EXPLICITLY</Text>
          <View style={common.row}>
            {problem.ends.map(({ end, count }) => (
              <LdButton
                disabled={isOff}
                key={end}
                label={`USE END ${end} · ${count} POINTS`}
                onPress={() => edit(enterProgression(id, 'end', end))}
              />
            ))}
          </View>
        </>
      )}
      <View style={common.row}>
        <LdButton
          disabled={isOff}
          label="APPLY PROGRESSION TO THIS STEP"
          onPress={apply}
          primary={isPending}
        />
        {isPending && (
          <LdButton
            disabled={isOff}
            label="LEAVE THE POINTS AS THEY ARE"
            onPress={() => edit(resetProgression(id))}
          />
        )}
      </View>
    </>
  );
}
