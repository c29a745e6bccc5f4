/*
 * Lays out the number fields for the air, the wind and the angles, and passes what is typed either
 * to the environment or to the record of unreadable entries. `ConditionFields` picks an entry for
 * each condition, and the one for pressure can be switched to altitude. Each field takes its
 * label, units and limits from the settings, its reader from the condition, and its doubts from
 * what is known of the other values. A typed number goes out through `onEdit`; text without one
 * leaves the environment as it was and is kept in `unreadable`, from which the field is filled
 * again when it is drawn anew.
 */
import { type Ref, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useStore } from 'zustand';
import { CLOCK_FACE, conditionField, readClockHour } from '../../ballistics/condition-fields';
import type { Environment } from '../../ballistics/environment/environment';
import { CONDITION_LIMITS, type Condition, isRefused } from '../../ballistics/firing-solution-inputs';
import { useSubject } from '../../core/core-context';
import { createUnsavedForms } from '../../core/unsaved-forms';
import type { DocumentSettings } from '../../document/local-data';
import { numberOrNull } from '../../shared/stored-values';
import type { Focusable } from '../../ui/Field';
import type { Doubt } from '../../ui/form/fields';
import { SidedNumberField } from '../../ui/form/SidedNumberField';
import { readPlainNumber, readTypedCount, type readTypedNumber } from '../../ui/form/typed-number';
import { NumberField } from '../../ui/NumberField';
import { Pressable } from '../../ui/Pressable';
import { pageStyles } from '../../ui/styles/page';
import { strong } from '../../ui/styles/type';
import { outdoorColors as colors } from '../../ui/theme';
import { altitudeField } from '../altitude-typed';
import { conditionDoubt, type KnownConditions } from '../condition-doubts';
import { otherMeasure } from '../other-measure';
import { createSolution } from '../solution';
import { isNeeded, type UnreadableConditions } from '../unreadable-conditions';

/**
 * The fields are drawn in the order of this list.
 */
export const RANGE_CONDITIONS: readonly Condition[] = [
  'targetDistanceM',
  'temperatureC',
  'pressureHpa',
  'humidityPct',
  'windSpeedKmh',
  'windFromClock',
];

export const TRAJECTORY_REFINEMENTS: readonly Condition[] = ['shotAngleDeg', 'azimuthDeg', 'latitudeDeg'];

export interface ConditionsProps extends KnownConditions {
  settings: DocumentSettings;
  onEdit: (patch: Partial<Environment>) => void;
  /** The keyboard's own key was pressed. */
  onCalculate: () => void;
  unreadable: UnreadableConditions;
}

/**
 * Undefined means that no reader of its own is passed, so the number field falls back to what it
 * does without one. For pressure that depends on the unit: hPa is read as a count, other units are
 * not.
 */
function readerOf(
  condition: Condition,
  { pressureUnit }: DocumentSettings,
): typeof readTypedNumber | undefined {
  switch (condition) {
    // 1.2 yards in place of 1,200 would give hundreds of clicks.
    case 'targetDistanceM':
      return readPlainNumber;
    case 'windFromClock':
      return readClockHour;
    // Weather pages write "1,013 hPa" or "1.013". Inches of mercury have three decimals, too.
    case 'pressureHpa':
      return pressureUnit === 'hpa' ? readTypedCount : undefined;
    default:
      return undefined;
  }
}

interface ConditionFieldsProps extends ConditionsProps {
  conditions: readonly Condition[];
  /** The one that somebody may be led to. */
  wanted: Condition;
  /**
   * Goes to the field of `wanted` alone; the others get no ref. If `wanted` is not among
   * `conditions`, nothing is attached to it.
   */
  field: Ref<Focusable>;
}

/** Number fields in two columns. */
export function ConditionFields({ conditions, wanted, field, ...props }: ConditionFieldsProps) {
  return (
    <View style={pageStyles.twoCol}>
      {conditions.map((condition) => {
        const Entry = condition === 'pressureHpa' ? PressureField : ConditionField;
        return (
          <View
            key={condition}
            style={conditionField(condition, props.settings).sides ? styles.whole : pageStyles.col}
          >
            <Entry condition={condition} control={condition === wanted ? field : undefined} {...props} />
          </View>
        );
      })}
    </View>
  );
}

/** The field is drawn anew whenever its card is opened: how its side was named outlives that, and the app's end. */
function useSidePressed(condition: Condition) {
  // An empty object stands for a pressed side, since `Boolean({})` is true, and null for one that
  // is not. The name contains the condition, so that two sided fields do not share their mark.
  const unsaved = useSubject(createUnsavedForms);
  const name = `pressed side of ${condition}`;
  const [isSidePressed, setPressed] = useState(() => Boolean(unsaved.read(name)));
  function onSidePressed(isPressed: boolean) {
    setPressed(isPressed);
    unsaved.remember(name, isPressed ? {} : null);
  }
  return { isSidePressed, onSidePressed };
}

interface ConditionFieldProps extends ConditionsProps {
  condition: Condition;
  control?: Ref<Focusable>;
  /** Tells the pressure by how high the range lies. */
  isByAltitude?: boolean;
}

/** Weather pages tell the pressure for sea level: whoever has no other one knows how high they are. */
function PressureField(props: ConditionFieldProps) {
  const { conditionsCard, enterPressure } = useSubject(createSolution);
  const isByAltitude = useStore(conditionsCard, (card) => card.isByAltitude);
  // The key changes with the way of entering, so React builds a new field at each switch. Without
  // it, text typed as a pressure could stay in the field and be taken for an altitude.
  return (
    <>
      <ConditionField {...props} isByAltitude={isByAltitude} key={`${isByAltitude}`} />
      <Pressable accessibilityRole="button" onPress={() => enterPressure(!isByAltitude)}>
        <Text style={styles.otherWay}>
          {`${isByAltitude ? 'ENTER THE PRESSURE' : 'ENTER THE ALTITUDE'}\u00a0›`}
        </Text>
      </Pressable>
    </>
  );
}

function ConditionField({
  condition,
  control,
  environment,
  provenance,
  lastSolution,
  settings,
  onEdit,
  onCalculate,
  unreadable,
  isByAltitude = false,
}: ConditionFieldProps) {
  const value = numberOrNull(environment[condition]);
  // Later entries win: by altitude, whatever `altitudeField` names replaces the same part of the
  // pressure field, while the condition stays `pressureHpa`. Spreading `false` adds nothing.
  const field = { ...conditionField(condition, settings), ...(isByAltitude && altitudeField(settings)) };
  const { label, suffix, sides, display, store } = field;

  // Called for fields without sides too, because a hook may not depend on a condition; its result
  // is used only where there are sides.
  const pressed = useSidePressed(condition);

  // Who shoots level has no angle to enter.
  const isZeroIfEmpty = condition === 'shotAngleDeg';

  function enter(number: number | null, typed: string) {
    // An emptied shot angle passes this test and becomes zero. An emptied temperature stops here,
    // and so does text without a number in any field, the shot angle included.
    if (number === null && (typed || !isZeroIfEmpty)) {
      unreadable.enter(condition, label, typed.trim());
      return;
    }
    // The mark must go once there is a number, or the field would go on showing null as its value.
    unreadable.mend(condition);
    // Only the emptied shot angle arrives here with null. Zero is put through `store`, as it is
    // meant in the unit shown.
    onEdit({ [condition]: number ?? store(0) });
  }

  function fault(value: number): Doubt | undefined {
    // By altitude the lower pressure limit is shown as the greater height, so the two ends are put
    // in order after the conversion. They are compared as numbers: a plain `sort` compares text
    // and would put 1000 before 300.
    const { min, max } = CONDITION_LIMITS[condition];
    // The air weighs most where it is lowest.
    const [from, to] = [display(min), display(max)].sort((one, other) => one - other);
    // With sides, the side is named apart from the number, so only the upper end is told.
    const range = sides ? `at most ${to}` : `from ${from} to ${to}`;
    const face = condition === 'windFromClock' ? ` ${CLOCK_FACE}` : '';
    const limits = `${label} must be ${range} ${suffix}.${face}`;
    const known = { environment, provenance, lastSolution };
    const doubt = isByAltitude ? undefined : conditionDoubt(condition, value, settings, known);
    // A doubt that knows more of the value is told first; the bare limits appear only where there
    // is none and the value is refused. By altitude no such doubt is looked for, so the limits are
    // all that can be told.
    return doubt ?? (isRefused(condition, value) ? { message: limits } : undefined);
  }

  // Shared by both kinds of field. While the text has no number, `value` is null, because the
  // environment still holds the number from before and showing that would hide what was typed;
  // `typedBefore` brings the text back.
  const entry = {
    ...field,
    doubt: fault,
    onChangeValue: enter,
    onSubmit: onCalculate,
    otherMeasure: (typed: string) => (isByAltitude ? undefined : otherMeasure(condition, typed, settings)),
    missing: isNeeded(condition, environment) ? `${label} is empty.` : undefined,
    placeholder: isZeroIfEmpty ? '0' : undefined,
    ref: control,
    typedBefore: unreadable.textIn(condition),
    value: unreadable.isWithoutNumber(condition) ? null : value,
  };
  // Only the plain field is given a reader. By altitude it is the one for counts, whatever unit
  // the pressure is set to.
  return sides ? (
    <SidedNumberField {...entry} {...pressed} sides={sides} />
  ) : (
    <NumberField {...entry} read={isByAltitude ? readTypedCount : readerOf(condition, settings)} />
  );
}

const styles = StyleSheet.create({
  whole: { flexBasis: '100%' },
  /** High enough for a finger. */
  otherWay: { ...strong(13, 0, '700'), color: colors.action, paddingVertical: 13 },
});
