import { memo, useMemo, useRef } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useSubject } from '../../core/core-context';
import type { LocalData } from '../../document/local-data';
import { recordStyles } from '../../records/screens/styles';
import { createTargets } from '../../targets/targets';
import { Button, buttonStyles } from '../../ui/Button';
import { useFormPage } from '../../ui/form/FormPage';
import { Section } from '../../ui/Section';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { createCalibration } from '../calibration';
import { type PlannedRowView, type RangeDayView, rangeDayView } from '../range-day/controls';
import type { RangeDayPlanRow } from '../range-day/draft';
import { pairWarning } from '../range-day/pair-warning';
import type { Outing, Pair } from '../range-day/start';
import { RangeDayPlannerView } from './RangeDayPlannerView';

interface RangeDaySectionProps {
  document: LocalData;
  pair: Pair;
  /** Leads to the form for the result of a fired row. */
  onEnterResult: (shotEventId: string) => void;
}

/** One Range Day from its plan to its end. */
export const RangeDaySection = memo(function RangeDaySection({
  document,
  pair,
  onEnterResult,
}: RangeDaySectionProps) {
  const { startPlannedRangeDay } = useSubject(createCalibration);
  const { paperSize } = useStore(useSubject(createTargets).inUse);
  const outing = { ...pair, paperSize };
  const view = rangeDayView(document.calibration);
  const place = useRef<View>(null);
  const page = useFormPage();

  function start(rows: readonly RangeDayPlanRow[]): boolean {
    const isStarted = startPlannedRangeDay(rows, outing);
    // The plan was longer than what takes its place.
    if (isStarted) requestAnimationFrame(() => place.current && page?.scrollTo(place.current));
    return isStarted;
  }

  return (
    <Section
      accent="orange"
      anchorRef={place}
      eyebrow="CALIBRATION RANGE DAY"
      title="Lock roles before firing"
    >
      <Text style={textStyles.cardBody}>
        Choose each distance, evidence role and target purpose before firing. The optional 300 / 400 / 500 m
        preset is only a shortcut; it is never forced. A calibration plan needs at least two FIT distances and
        one separate sealed BLIND HOLDOUT.
      </Text>
      <Text style={textStyles.smallMuted}>
        Fail-closed policy: this app never reuses an intact blind result as fitter training. A failed blind
        candidate must be rejected and validated with a new Range Day/blind set.
      </Text>
      {view ? (
        <RunningDay document={document} onEnterResult={onEnterResult} outing={outing} view={view} />
      ) : (
        <RangeDayPlannerView
          defaultDistanceM={document.environment.targetDistanceM}
          distanceUnit={document.settings.distanceUnit}
          onStart={start}
          paperSize={paperSize}
        />
      )}
    </Section>
  );
});

interface RunningDayProps extends Omit<RangeDaySectionProps, 'pair'> {
  view: RangeDayView;
  outing: Outing;
}

function RunningDay({ document, outing, onEnterResult, view }: RunningDayProps) {
  const { printPlannedRangeTarget, setNextRangeDayDistance, completeRangeDay, endRangeDayEarly } =
    useSubject(createCalibration);
  const { day, heading, rows, blindNote, canComplete, endEarly } = view;
  const warning = useMemo(() => pairWarning(document, day), [document, day]);
  return (
    <>
      <Text accessibilityRole="header" style={cardStyles.accepted}>
        {heading}
      </Text>
      {warning && <Text style={recordStyles.warning}>{warning}</Text>}
      {rows.map((row) => (
        <PlannedRow
          key={row.row.id}
          onEnterResult={onEnterResult}
          onPrint={() => printPlannedRangeTarget(day, row.row, outing)}
          {...row}
        />
      ))}
      <View style={buttonStyles.buttonRow}>
        <Button
          label="SET NEXT PLANNED DISTANCE"
          onPress={setNextRangeDayDistance}
          style={buttonStyles.buttonGrow}
        />
        {view.propose && <ProposeButton isEnabled={view.propose.isEnabled} />}
      </View>
      {blindNote && <Text style={cardStyles.accepted}>{blindNote}</Text>}
      <View style={buttonStyles.buttonRow}>
        <Button
          disabled={!canComplete}
          label="COMPLETE RANGE DAY"
          onPress={() => completeRangeDay(day.id)}
          style={buttonStyles.buttonGrow}
          variant="ghost"
        />
        {endEarly && (
          <Button
            label="END EARLY"
            onPress={() => endRangeDayEarly(day.id)}
            style={buttonStyles.buttonGrow}
            variant="ghost"
          />
        )}
      </View>
    </>
  );
}

interface PlannedRowProps extends PlannedRowView, Pick<RangeDaySectionProps, 'onEnterResult'> {
  onPrint: () => void;
}

function PlannedRow({ row, entry, shotEventId, title, detail, onPrint, onEnterResult }: PlannedRowProps) {
  const { targetActionBusy } = useStore(useSubject(createCalibration).sheet);
  const isPrinting = useStore(useSubject(createTargets).inUse).targetId === row.targetId && targetActionBusy;
  return (
    <View style={cardStyles.recordCard}>
      <Text style={textStyles.cardTitle}>{title}</Text>
      <Text style={textStyles.cardMeta}>{detail}</Text>
      {entry && shotEventId && (
        <Button
          accessibilityLabel={`${entry}, ${row.distanceM} m`}
          label={entry}
          onPress={() => onEnterResult(shotEventId)}
          variant={entry === 'ENTER RESULT' ? 'secondary' : 'ghost'}
        />
      )}
      <Button
        accessibilityLabel={`MAKE CURRENT + PRINT EXACT TARGET, ${row.distanceM} m`}
        disabled={targetActionBusy}
        label={isPrinting ? 'WORKING…' : 'MAKE CURRENT + PRINT EXACT TARGET'}
        onPress={onPrint}
        variant="ghost"
      />
    </View>
  );
}

function ProposeButton({ isEnabled }: { isEnabled: boolean }) {
  const { fit } = useSubject(createCalibration);
  const { progress } = useStore(fit);
  const label = progress === null ? 'PROPOSE + FREEZE CANDIDATE' : `FITTING… ${Math.round(progress * 100)} %`;
  return (
    <Button
      disabled={!isEnabled || progress !== null}
      label={label}
      onPress={() => void fit.proposeG7Calibration()}
      style={buttonStyles.buttonGrow}
      variant="secondary"
    />
  );
}
