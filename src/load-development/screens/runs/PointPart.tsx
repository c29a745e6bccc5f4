import { memo, useEffect, useMemo, useRef } from 'react';
import { Text, View } from 'react-native';
import { useFormState } from '../../../ui/form/Form';
import { FormInput } from '../../../ui/form/FormInput';
import { useFormPage } from '../../../ui/form/FormPage';
import { LdButton } from '../../../ui/strong/LdButton';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import type { DevelopmentPointResult } from '../../model/records/run-types';
import { ofRun, shotsField, velocitiesField, velocitiesKey } from '../../run-editor/fields';
import { pointLabel, pointSummary } from '../../run-editor/points';
import { pointFields } from '../../run-editor/run-fields';
import { Fold, FoldedPart } from '../Fold';
import { PlanFields } from '../plans/PlanFields';
import { FunctionCycles } from './FunctionCycles';
import { useRunContent } from './run-context';
import { VelocityInput } from './VelocityInput';

interface PointPartProps {
  result: DevelopmentPointResult;
  /** From 1. */
  place: number;
  hasCycles: boolean;
  isOpen: boolean;
  nextId: string | undefined;
  onOpen: (id: string) => void;
}

/** One test point: a line with what is known of it, until somebody writes there. */
export const PointPart = memo(function PointPart(props: PointPartProps) {
  const { result, place, isOpen, onOpen } = props;
  const { id } = result;
  const size = useMemo(() => ofRun(pointFields(id, place).groupSize), [id, place]);
  const typed = useRunContent(({ draft }) => draft.velocities[id] ?? '');
  const groupSize = useRunContent(size.shown);
  const summary = useMemo(() => pointSummary(result, typed, groupSize), [result, typed, groupSize]);

  // The one that was open above made room: the page follows to where the next one begins.
  const page = useFormPage();
  const view = useRef<View>(null);
  const wasOpen = useRef(isOpen);
  useEffect(() => {
    if (isOpen && !wasOpen.current && view.current) page?.scrollTo(view.current, false);
    wasOpen.current = isOpen;
  }, [isOpen, page]);
  return (
    <View ref={view}>
      <FoldedPart
        isOpen={isOpen}
        onToggle={() => onOpen(id)}
        summary={summary || 'No results yet'}
        title={`POINT ${place} · ${pointLabel(result)}`}
      >
        {isOpen && <PointFields {...props} />}
      </FoldedPart>
    </View>
  );
});

function PointFields({ result, place, hasCycles, nextId, onOpen }: PointPartProps) {
  const { id, shots } = result;
  const { guide } = useFormState();
  const fields = useMemo(() => {
    const { groupSize, group, device, notes } = pointFields(id, place);
    return {
      counts: [shotsField(id, place), ofRun(groupSize)],
      velocities: velocitiesField(id, place),
      group: group.map(ofRun),
      device: device.map(ofRun),
      notes: ofRun(notes),
    };
  }, [id, place]);
  const recorded = shots.flatMap(({ velocityFps, velocitySource, source }) =>
    velocityFps === null ? [] : `${velocityFps} (${velocitySource || source})`,
  );

  /** With the keyboard up: the next shot may be on the display already. */
  function goOn() {
    if (!nextId) return;
    onOpen(nextId);
    guide.goTo(velocitiesKey(nextId));
  }

  return (
    <>
      {recorded.length > 0 && (
        <Text style={common.muted}>{`RECORDED RAW VELOCITIES: ${recorded.join(', ')}`}</Text>
      )}
      <VelocityInput field={fields.velocities} />
      <PlanFields fields={fields.counts} />
      {nextId && <LdButton label="NEXT POINT" onPress={goOn} />}
      {hasCycles && <FunctionCycles result={result} />}
      <Fold summary="MOA, mean radius and centre" title="MORE OF THE GROUP">
        <PlanFields fields={fields.group} />
      </Fold>
      <Fold summary="Where single velocities are not available" title="CHRONOGRAPH SUMMARY">
        <Text style={common.muted}>
          If individual values are unavailable, enter the device summary below. Summary-derived evidence
          remains visibly distinct.
        </Text>
        <PlanFields fields={fields.device} />
      </Fold>
      <FormInput field={fields.notes} />
    </>
  );
}
