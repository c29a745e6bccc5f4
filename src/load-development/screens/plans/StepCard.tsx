/*
 * Edits one step of a plan inside a fold: its name, points, powder, depth, method, firing order
 * and rules. Controls here pass changes made by the step functions to the editor's edit call, and
 * the changed step comes back as a prop. The order in which the points would be saved is worked
 * out on each render and compared with the order on the screen, so that the owner sees a move
 * before it happens. The panels inside get the same step and the same off switch.
 */
import { memo, useMemo } from 'react';
import { Text, View } from 'react-native';
import { ask } from '../../../core/asking';
import { useCore } from '../../../core/core-context';
import { counted, spaced } from '../../../shared/words';
import { FormInput } from '../../../ui/form/FormInput';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdChip } from '../../../ui/strong/LdChip';
import { LdChoices } from '../../../ui/strong/LdChoices';
import { LdNotice } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { inFiringOrder, orderNotice } from '../../model/plans/firing-order';
import { variedText } from '../../model/plans/point-words';
import { type DevelopmentStep, FIRING_ORDERS, STEP_KINDS } from '../../model/records/plan-types';
import { DEVELOPMENT_VARIABLES } from '../../model/values/quantity';
import { stepFields } from '../../plan-editor/step-fields';
import {
  changeStep,
  chooseFiringOrder,
  chooseVariable,
  holdsEntries,
  moveStep,
  removeStep,
} from '../../plan-editor/steps';
import { FormFold } from '../FormFold';
import { RuleNeeds } from '../RuleNeeds';
import { LadderStrip } from './LadderStrip';
import { ProgressionPanel } from './ProgressionPanel';
import { usePlanEditor } from './plan-context';
import { RulePanel } from './RulePanel';
import { StepCharge } from './StepCharge';
import { StepDepth } from './StepDepth';
import { TestPoints } from './TestPoints';

/**
 * The first entry of each pair is the name of a boolean member of the step. It is read for the
 * selected state and used as the key of the change, so it has to match the record exactly.
 */
const EXPECTATIONS = [
  ['targetExpected', 'TARGET'],
  ['chronographExpected', 'CHRONOGRAPH'],
  ['optional', 'OPTIONAL STEP'],
] as const;

/**
 * Asks for the points alone, so the outcome of the ordering can be passed in without a whole step.
 */
const firedText = ({ testPoints }: Pick<DevelopmentStep, 'testPoints'>) =>
  `Once you save, the points stand as they are loaded and fired: ${testPoints.map(variedText).join(', ')}.`;

/**
 * Place and isLast decide which arrows work; the card itself doesn't know its neighbours.
 */
interface StepCardProps {
  step: DevelopmentStep;
  /** From 0. */
  place: number;
  isLast: boolean;
  isOff: boolean;
  startsOpen: boolean;
}

/**
 * Memoised, so a card is drawn again for its parent only when one of its props changes. That helps
 * as long as an edit to one step leaves the objects of the others as they were.
 */
export const StepCard = memo(function StepCard({ step, place, isLast, isOff, startsOpen }: StepCardProps) {
  const { edit } = usePlanEditor();
  const { dialogs } = useCore().platform;
  const { id, name, variable, testPoints } = step;
  // Kept per step id, so the inputs get the same field objects while the step is being changed.
  const fields = useMemo(() => stepFields(id), [id]);
  const saved = inFiringOrder(step);
  // Compares the arrays by identity, not by content. This relies on the ordering giving back the
  // same array when no point has to move; a fresh copy would make the hint appear for points
  // already in place.
  const isMoving = !isOff && saved.testPoints !== testPoints;
  // While points are about to move, the warning is about the order they will have after saving,
  // otherwise about the step as it stands.
  const warning = orderNotice(isMoving ? saved : step);
  const shots = testPoints.reduce((sum, { shotsPlanned }) => sum + shotsPlanned, 0);

  // Tells the fold which form keys lie inside it. The closing dot matters: “step.s1.” matches
  // “step.s1.name” but not “step.s10.name”. Keys of points carry the id of the point instead of
  // the step, so each point is checked as well.
  const holds = (key: string) =>
    key.startsWith(`step.${id}.`) || testPoints.some((point) => key.startsWith(`point.${point.id}.`));

  function remove() {
    // A step in which nothing was entered goes at once; only entries that would be lost are worth
    // a question.
    if (!holdsEntries(step)) {
      edit(removeStep(id));
      return;
    }
    const question = {
      title: `Remove “${name}”?`,
      message: 'The step and all that was entered in it leave this plan. Revisions that are saved keep it.',
      confirm: 'REMOVE STEP',
      isDestructive: true,
    };
    // The removal is handed over as a callback, so nothing is edited until the question has been
    // answered with the confirming button.
    ask(dialogs, question, () => edit(removeStep(id)));
  }

  // The place counts from 0, so the step at place 0 is titled “1.”. The inner fold claims only its
  // own two text fields, and its summary shows the firing order as it will be saved.
  return (
    <FormFold
      holds={holds}
      notice={<LadderStrip step={step} />}
      startsOpen={startsOpen}
      summary={`${counted(testPoints.length, 'point')} · ${counted(shots, 'shot')}`}
      title={`${place + 1}. ${name}`}
    >
      <View style={common.row}>
        <LdButton compact disabled={isOff || place === 0} label="↑" onPress={() => edit(moveStep(id, -1))} />
        <LdButton compact disabled={isOff || isLast} label="↓" onPress={() => edit(moveStep(id, 1))} />
        <LdButton compact danger disabled={isOff} label="REMOVE" onPress={remove} />
      </View>
      <FormInput field={fields.name} />
      <RuleNeeds step={step} />
      <ProgressionPanel isOff={isOff} step={step} />
      <TestPoints isOff={isOff} step={step} />
      {isMoving && (
        <>
          <Text style={common.text}>{firedText(saved)}</Text>
          <LdButton
            disabled={isOff}
            label="PUT THEM IN THIS ORDER"
            onPress={() => edit(changeStep(id, inFiringOrder))}
          />
        </>
      )}
      {warning !== '' && <LdNotice warning>{warning}</LdNotice>}
      <StepCharge isOff={isOff} step={step} />
      <StepDepth isOff={isOff} step={step} />
      <FormFold
        holds={(key) => key === fields.customVariable.key || key === fields.instructions.key}
        summary={[spaced(step.kind), spaced(variable), spaced(saved.firingOrder)].join(' · ')}
        title="METHOD AND FIRING ORDER"
      >
        <LdChoices
          caption="METHOD"
          disabled={isOff}
          onChoose={(kind) => edit(changeStep(id, () => ({ kind })))}
          options={STEP_KINDS}
          value={step.kind}
        />
        <LdChoices
          caption="VARIABLE BEING CHANGED"
          disabled={isOff}
          onChoose={(chosen) => edit(chooseVariable(id, chosen))}
          options={DEVELOPMENT_VARIABLES}
          value={variable}
        />
        {variable === 'custom' && <FormInput field={fields.customVariable} />}
        <LdChoices
          caption="FIRING ORDER"
          disabled={isOff}
          onChoose={(order) => edit(chooseFiringOrder(id, order))}
          options={FIRING_ORDERS}
          value={saved.firingOrder}
        />
        {/* The points that it has moved, and what is said of them there, are out of sight by now. */}
        {warning !== '' && <LdNotice warning>{warning}</LdNotice>}
        <View style={common.row}>
          {EXPECTATIONS.map(([member, label]) => (
            <LdChip
              disabled={isOff}
              key={member}
              label={label}
              onPress={() => edit(changeStep(id, (before) => ({ [member]: !before[member] })))}
              selected={step[member]}
            />
          ))}
        </View>
        <FormInput field={fields.instructions} />
      </FormFold>
      <RulePanel isOff={isOff} step={step} />
    </FormFold>
  );
});
