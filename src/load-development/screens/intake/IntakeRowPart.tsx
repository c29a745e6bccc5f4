import { type ReactNode, useMemo } from 'react';
import { Text, View } from 'react-native';
import { roundTo } from '../../../shared/numbers';
import { withChosenUnits } from '../../../shared/units-in-text';
import { useFormState } from '../../../ui/form/Form';
import { FormInput } from '../../../ui/form/FormInput';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdChoices } from '../../../ui/strong/LdChoices';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { intakeFields } from '../../intake/fields';
import { misreadText } from '../../intake/misread';
import type { IntakeRow } from '../../model/records/intake-types';
import type { DevelopmentPointResult } from '../../model/records/run-types';
import { velocityStatistics } from '../../run-editor/velocities';
import { useChosenUnits } from '../chosen-units';
import { FieldPairs } from '../FieldPairs';
import { MeasuredInput } from '../MeasuredInput';
import { usePointName } from '../point-name';
import { ListedPart } from '../runs/ListedPart';

const CLOSED =
  'This row is in the run. To leave a shot out, or to move it to another test point, open the run and use SHOT DISPOSITIONS.';

const knownText = (run: string) =>
  `“${run}” holds these velocities already, or some of them. If they are the same shots, take them out of this row, or reject it.`;

interface IntakeRowPartProps {
  row: IntakeRow;
  /** Of its test point. */
  label: string;
  /** From 1. */
  place: number;
  isInRun: boolean;
  /** What is settled of its rounds without it, and whether that is all of them. */
  settled: string;
  isSettled: boolean;
  /** Velocities that won't count. */
  misreadFps: readonly number[];
  /** The run that has its velocities already, or some of them. */
  heldBy?: string;
  isOpen: boolean;
  onToggle: () => void;
  onApprove: () => void;
  onReject: () => void;
  /** All that the row may belong to. */
  points: readonly DevelopmentPointResult[];
  onMove: (testPointId: string) => void;
  /** What the owner copies the values from. */
  children: ReactNode;
}

/** One proposed row: the owner approves it, corrects it or refuses it. */
export function IntakeRowPart(props: IntakeRowPartProps) {
  const {
    row,
    points,
    onMove,
    label,
    place,
    isInRun,
    settled,
    isSettled,
    misreadFps,
    heldBy,
    children,
    isOpen,
    onToggle,
    onApprove,
    onReject,
  } = props;
  const { readOnly } = useFormState();
  const units = useChosenUnits();
  const nameOf = usePointName();
  const { id, review, confidence, proposed, warnings } = row;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the fields look their row up by its id.
  const [sizeMm, sizeMoa, velocities, notes] = useMemo(
    () => intakeFields(row, place, units.velocityUnit),
    [id, place, units.velocityUnit],
  );
  const { groupSizeMm, groupSizeMoa, velocitiesFps } = proposed;
  const isBlank =
    groupSizeMm === null && groupSizeMoa === null && velocitiesFps.length + proposed.notes.length === 0;
  const certainty = confidence === null ? '-' : `${roundTo(confidence * 100, 0)}%`;
  const state = isInRun
    ? 'IN THE RUN'
    : isSettled
      ? 'NOTHING TO ADD'
      : `Review: ${review.toUpperCase()} · confidence ${certainty}`;
  const shots = velocitiesFps.length > 0 ? velocityStatistics(velocitiesFps, units) : '';
  return (
    <ListedPart
      isOpen={isOpen}
      onToggle={onToggle}
      summary={[state, shots].filter(Boolean).join('\n')}
      title={`${place} · ${label}`}
    >
      {isInRun || isSettled ? (
        <Text style={common.text}>{isInRun ? CLOSED : settled}</Text>
      ) : (
        <>
          {[
            ...(heldBy !== undefined ? [knownText(heldBy)] : []),
            ...(settled ? [settled] : []),
            ...(misreadFps.length > 0 ? [withChosenUnits(misreadText(misreadFps), units)] : []),
            ...warnings,
          ].map((warning) => (
            <Text key={warning} style={common.warning}>
              {warning}
            </Text>
          ))}
          {children}
          {points.length > 1 && !row.targetAssignmentId && (
            <LdChoices
              caption="BELONGS TO"
              disabled={readOnly ?? false}
              labelOf={(id) => {
                const point = points.find(({ testPointId }) => testPointId === id);
                return point ? nameOf(point) : id;
              }}
              onChoose={onMove}
              options={points.map(({ testPointId }) => testPointId)}
              value={row.testPointId}
            />
          )}
          <MeasuredInput field={velocities!} />
          <FieldPairs fields={[sizeMm!, sizeMoa!]} />
          <FormInput field={notes!} />
          <View style={common.row}>
            <LdButton danger disabled={readOnly} label="REJECT ROW" onPress={onReject} />
            <LdButton
              disabled={readOnly || isBlank}
              label="APPROVE / KEEP CORRECTION"
              onPress={onApprove}
              primary
            />
          </View>
        </>
      )}
    </ListedPart>
  );
}
