import { memo, useMemo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { FormInput } from '../../../ui/form/FormInput';
import { LdButton } from '../../../ui/strong/LdButton';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { tooLongForTargets } from '../../documents/targets/geometry';
import { saysOwnCharges } from '../../model/plans/plan-powders';
import { variedAt } from '../../model/plans/point-words';
import type { DevelopmentStep } from '../../model/records/plan-types';
import { aboveAtPoints } from '../../plan-editor/charge-doubts';
import { chargePlaceOf, pointsWithLimits } from '../../plan-editor/powder-places';
import { pointFields, powderFields } from '../../plan-editor/step-fields';
import { addPoint, findStep, removePoint } from '../../plan-editor/steps';
import { FieldPairs } from '../FieldPairs';
import { useOpenFor } from '../FormFold';
import { usePlanContent, usePlanEditor } from './plan-context';

/** The points of a step, one under the other: the keyboard's "next" goes from value to value. */
export function TestPoints({ step, isOff }: { step: DevelopmentStep; isOff: boolean }) {
  const { edit, seen } = usePlanEditor();
  const { id, variable, testPoints } = step;
  const hasCharge = saysOwnCharges(step);
  // What all of them get is told where it is entered.
  const above = usePlanContent((plan) =>
    chargePlaceOf(step) === 'recipe' ? '' : aboveAtPoints(seen(plan), step).join('\n'),
  ).split('\n');
  const withLimits = usePlanContent((plan) => (hasCharge ? pointsWithLimits(plan, step).join(' ') : ''));
  return (
    <>
      <Text style={common.subheading}>EXACT TEST POINTS</Text>
      {testPoints.map((point, i) => (
        <PointRow
          above={above[i] ?? ''}
          canBeRemoved={testPoints.length > 1}
          hasCharge={hasCharge}
          hasLimits={withLimits.includes(point.id)}
          isOff={isOff}
          key={point.id}
          place={i + 1}
          pointId={point.id}
          stepId={id}
          variable={variable}
        />
      ))}
      <LdButton disabled={isOff} label="ADD TEST POINT" onPress={() => edit(addPoint(id))} />
    </>
  );
}

interface PointRowProps {
  stepId: string;
  variable: DevelopmentStep['variable'];
  pointId: string;
  place: number;
  canBeRemoved: boolean;
  /** Whether it says how much powder its rounds get, beside its value. */
  hasCharge: boolean;
  /** Whether the limits of its powder are entered here. */
  hasLimits: boolean;
  /** Why nobody should load so much. */
  above: string;
  isOff: boolean;
}

/** Drawn again only when the point itself moves: its fields follow their own texts. */
const PointRow = memo(function PointRow({
  stepId,
  variable,
  pointId,
  place,
  canBeRemoved,
  hasCharge,
  hasLimits,
  above,
  isOff,
}: PointRowProps) {
  const { edit } = usePlanEditor();
  const fields = useMemo(
    () => pointFields({ id: stepId, variable }, pointId, place),
    [stepId, variable, pointId, place],
  );
  const { powder, limits } = useMemo(
    () => powderFields({ id: stepId, variable }, pointId, place),
    [stepId, variable, pointId, place],
  );
  const tooLong = usePlanContent((plan) => {
    const step = findStep(plan, stepId);
    const point = step?.targetExpected && step.testPoints.find(({ id }) => id === pointId);
    return point ? tooLongForTargets(variedAt(point).text) : '';
  });
  const [isOpen, setIsOpen] = useOpenFor((key) =>
    [fields.label, fields.unit, fields.notes].some((field) => field.key === key),
  );
  return (
    <View style={{ gap: 8 }}>
      <View style={styles.line}>
        <View style={styles.head}>
          <Text style={common.accent}>{`POINT ${place}`}</Text>
          <View style={common.row}>
            <LdButton label={isOpen ? 'LESS' : 'MORE'} onPress={() => setIsOpen(!isOpen)} />
          </View>
        </View>
        <View style={styles.value}>
          <FormInput field={fields.value} />
        </View>
        <View style={styles.shots}>
          <FormInput field={fields.shots} />
        </View>
      </View>
      {tooLong !== '' && (
        <Text aria-live="polite" style={common.accent}>
          {tooLong}
        </Text>
      )}
      {hasCharge && <FieldPairs fields={powder} />}
      {above !== '' && (
        <Text aria-live="polite" style={common.warning}>
          {above}
        </Text>
      )}
      {hasLimits && <FieldPairs fields={limits} />}
      {isOpen && (
        <>
          <FieldPairs fields={[fields.label, fields.unit]} />
          <FormInput field={fields.notes} />
          <LdButton
            compact
            danger
            disabled={isOff || !canBeRemoved}
            label="DELETE"
            onPress={() => edit(removePoint(stepId, pointId))}
          />
        </>
      )}
    </View>
  );
});

/** A point is one line: thirty of them are a long way for a thumb. */
const styles = StyleSheet.create({
  line: { flexDirection: 'row', gap: 8 },
  head: { gap: 8, width: 70 },
  value: { flex: 3 },
  shots: { flex: 2 },
});
