import { memo, useMemo, useState } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useDocument, useSubject } from '../../core/core-context';
import type { LocalData } from '../../document/local-data';
import { OtherPair } from '../../records/screens/OtherPair';
import { useDevelopedVelocity } from '../../records/screens/RetoldVelocity';
import { recordStyles } from '../../records/screens/styles';
import { distanceFirst } from '../../shared/units';
import { inChosenUnits, withChosenUnits } from '../../shared/units-in-text';
import { createTargets } from '../../targets/targets';
import { Button, buttonStyles } from '../../ui/Button';
import { Pressable } from '../../ui/Pressable';
import { QuietLine } from '../../ui/QuietLine';
import { Section } from '../../ui/Section';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { createCalibration } from '../calibration';
import { effectiveResult } from '../ledger/shot-results';
import { openBeforeShots } from '../proposals/before-fit';
import { nextPlannedDistance, type PlannedRowView, type RangeDayView } from '../range-day/controls';
import { ROLES_IN_WORDS } from '../range-day/draft';
import { pairWarning } from '../range-day/pair-warning';
import { isInspected } from '../range-day/results';
import type { Outing } from '../range-day/start';
import { isLeftOpen } from '../shots/entry/before-it-counts';
import { hitText } from '../shots/result-texts';
import { BegunCorrection } from './PendingResults';
import { rangeDayPolicy } from './RangeDayPlan';
import { calibrationStyles as own } from './styles';
import { useSoughtPart } from './use-sought-part';

interface RunningRangeDayProps {
  document: LocalData;
  view: RangeDayView;
  outing: Outing;
  /** Leads to the form for the result of a fired row. */
  onEnterResult: (shotEventId: string) => void;
  /** The ids of the shots whose correction was begun. */
  begunCorrections: string;
}

/** The day that is being shot: the next step first, then what became of each row. */
export const RunningRangeDay = memo(function RunningRangeDay({
  document,
  view,
  outing,
  onEnterResult,
  begunCorrections,
}: RunningRangeDayProps) {
  const { printPlannedRangeTarget, setNextRangeDayDistance, completeRangeDay, endRangeDayEarly } =
    useSubject(createCalibration);
  const { day, heading, waiting, rows, blindNote, fitNote, canComplete, endEarly, propose } = view;
  const warning = useMemo(() => pairWarning(document, day), [document, day]);
  const developed = useDevelopedVelocity(day.loadId);
  const next = nextPlannedDistance(document.calibration, document.rangeDayId);
  const { place } = useSoughtPart('range day');
  const canShootOn = !next.refusal || next.insteadM !== undefined;
  return (
    <Section
      accent="orange"
      anchorRef={place}
      eyebrow="CALIBRATION RANGE DAY"
      title="Lock roles before firing"
    >
      {warning ? (
        <Text style={recordStyles.warning}>{warning}</Text>
      ) : (
        <OtherPair loadId={day.loadId} rifleId={day.rifleId} what="This Range Day" />
      )}
      <Text accessibilityRole="header" style={cardStyles.accepted}>
        {inChosenUnits(heading, document.settings)}
      </Text>
      {waiting && <Text style={recordStyles.warning}>{waiting}</Text>}
      {isLeftOpen(document.calibration, day) && (
        <Text style={recordStyles.warning}>
          Nothing was shot on this Range Day today. If it is over, end it: then today’s can be planned.
        </Text>
      )}
      {openBeforeShots(document, day, developed).map((text) => (
        <Text key={text} style={recordStyles.warning}>
          {withChosenUnits(text, document.settings)}
        </Text>
      ))}
      {rows.some(({ state }) => state === 'awaiting_solution') && (
        <Button
          label="SET NEXT PLANNED DISTANCE"
          onPress={setNextRangeDayDistance}
          variant={canShootOn && !warning ? 'primary' : 'ghost'}
        />
      )}
      {rows.map((row) => (
        <PlannedRow
          isCorrectionBegun={!!row.shotEventId && begunCorrections.includes(row.shotEventId)}
          isPrintingDue={!row.shotEventId}
          key={row.row.id}
          onEnterResult={onEnterResult}
          onPrint={() => printPlannedRangeTarget(day, row.row, outing)}
          {...row}
        />
      ))}
      {blindNote && <Text style={cardStyles.accepted}>{blindNote}</Text>}
      {fitNote && <Text style={textStyles.cardBody}>{withChosenUnits(fitNote, document.settings)}</Text>}
      {propose && <ProposeButton isDue={!canShootOn} isEnabled={propose.isEnabled} />}
      <View style={buttonStyles.buttonRow}>
        <Button
          disabled={!canComplete}
          label="COMPLETE RANGE DAY"
          onPress={() => completeRangeDay(day.id)}
          style={buttonStyles.buttonGrow}
          variant={canComplete && !propose?.isEnabled ? 'primary' : 'ghost'}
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
      <QuietLine lines={3} texts={[...ROLES_IN_WORDS, ...rangeDayPolicy(document.settings)]} />
    </Section>
  );
});

interface PlannedRowProps extends PlannedRowView, Pick<RunningRangeDayProps, 'onEnterResult'> {
  /** A row that wasn’t shot yet may still want its sheet. */
  isPrintingDue: boolean;
  isCorrectionBegun: boolean;
  onPrint: () => void;
}

function PlannedRow(props: PlannedRowProps) {
  const {
    row,
    entry,
    shotEventId,
    observationId,
    title: titleInMetres,
    detail,
    isDisputed,
    waitsFor,
    isPrintingDue,
    isCorrectionBegun,
    onPrint,
    onEnterResult,
  } = props;
  const { targetActionBusy } = useStore(useSubject(createCalibration).sheet);
  const isPrinting = useStore(useSubject(createTargets).inUse).targetId === row.targetId && targetActionBusy;
  const settings = useDocument((document) => document.settings);
  const title = inChosenUnits(titleInMetres, settings);
  const distance = distanceFirst(`${row.distanceM} m`, row.distanceM, settings);
  // Beside the others, a slip shows while it can be corrected.
  const hit = useDocument(({ calibration, settings }) => {
    const result =
      shotEventId && observationId && effectiveResult(calibration, { shotEventId, observationId });
    return result && isInspected(result.observation)
      ? withChosenUnits(hitText(result, true), settings)
      : null;
  });
  const [opened, setOpened] = useState<boolean | null>(null);
  const isOpen = opened ?? isPrintingDue;
  return (
    <View style={cardStyles.recordCard}>
      <View style={own.plannedRow}>
        <Pressable
          accessibilityLabel={`${isOpen ? 'Hide' : 'Show'} ${title}`}
          accessibilityRole="button"
          aria-expanded={isOpen}
          onPress={() => setOpened(!isOpen)}
          style={own.plannedRowCopy}
        >
          <Text style={textStyles.cardTitle}>{title}</Text>
          {hit && <Text style={textStyles.cardBody}>{hit}</Text>}
          <Text numberOfLines={isOpen ? undefined : 1} style={textStyles.cardMeta}>
            {detail}
          </Text>
        </Pressable>
        {entry && shotEventId && (
          <Button
            accessibilityLabel={`${entry}, ${distance}`}
            label={entry}
            onPress={() => onEnterResult(shotEventId)}
            style={own.plannedRowEntry}
            variant={entry === 'ENTER RESULT' ? 'secondary' : 'ghost'}
          />
        )}
      </View>
      {waitsFor && <Text style={textStyles.cardBody}>{withChosenUnits(waitsFor, settings)}</Text>}
      {isCorrectionBegun && <BegunCorrection />}
      {isDisputed && (
        <Text style={recordStyles.warning}>
          Two phones entered different results of this shot. Compare them under IMMUTABLE DOPE HISTORY.
        </Text>
      )}
      {isOpen && (
        <Button
          accessibilityLabel={`MAKE CURRENT + PRINT EXACT TARGET, ${distance}`}
          disabled={targetActionBusy}
          label={isPrinting ? 'WORKING…' : 'MAKE CURRENT + PRINT EXACT TARGET'}
          onPress={onPrint}
          variant="ghost"
        />
      )}
    </View>
  );
}

function ProposeButton({ isEnabled, isDue }: { isEnabled: boolean; isDue: boolean }) {
  const { fit } = useSubject(createCalibration);
  const { progress } = useStore(fit);
  const label = progress === null ? 'PROPOSE + FREEZE CANDIDATE' : `FITTING… ${Math.round(progress * 100)} %`;
  return (
    <Button
      disabled={!isEnabled || progress !== null}
      label={label}
      onPress={() => void fit.proposeG7Calibration()}
      variant={isDue ? 'primary' : 'secondary'}
    />
  );
}
