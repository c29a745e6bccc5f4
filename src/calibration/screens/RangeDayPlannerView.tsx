import { useState } from 'react';
import { Text, View } from 'react-native';
import { useSubject } from '../../core/core-context';
import { createUnsavedForms } from '../../core/unsaved-forms';
import type { DocumentSettings } from '../../document/local-data';
import { recordStyles } from '../../records/screens/styles';
import { chosenUnit } from '../../shared/units';
import { withChosenUnits } from '../../shared/units-in-text';
import type { TargetPaperSize } from '../../targets/page-specs';
import { Button } from '../../ui/Button';
import { Field } from '../../ui/Field';
import { ChoiceGroup } from '../../ui/form/ChoiceGroup';
import { createSeenTexts } from '../../ui/form/chosen-units';
import { DoubtAnswers } from '../../ui/form/DoubtAnswers';
import { readingNote, readPlainNumber, withoutThousandsComma } from '../../ui/form/typed-number';
import { inUnit, unitNote } from '../../ui/form/typed-unit';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import type { PlanOutlook } from '../proposals/plan-outlook';
import {
  defaultDraftRow,
  draftStatus,
  keptRangeDayDraft,
  lockedRowWarning,
  moveRangeDayDraftRow,
  PURPOSE_CHOICES,
  type RangeDayDraftRow,
  type RangeDayPlanRow,
  ROLE_CHOICES,
  standardRangeDayPreset,
  validateRangeDayDraft,
} from '../range-day/draft';
import { calibrationStyles as own } from './styles';

interface RangeDayPlannerViewProps {
  /** Where a new row begins. */
  defaultDistanceM: number;
  /** A new row begins at a whole number of the unit that the user thinks in. */
  settings: DocumentSettings;
  /** The paper that the targets will be printed on. */
  paperSize: TargetPaperSize;
  disabled?: boolean;
  /** What speaks against firing the load: no plan is ready with that. */
  cautions?: readonly string[];
  /** What a day with these rows can find out, and what it can't. */
  outlookOf?: (rows: readonly RangeDayPlanRow[]) => PlanOutlook;
  /** `then` follows once the day has started. */
  onStart: (rows: readonly RangeDayPlanRow[], then: () => void) => void;
}

const FORM = 'range-day-plan';

/** Plans any distances in any order; nothing counts before the start. */
export function RangeDayPlannerView(props: RangeDayPlannerViewProps) {
  const {
    defaultDistanceM,
    settings,
    paperSize,
    disabled = false,
    cautions = [],
    outlookOf,
    onStart,
  } = props;
  const { distanceUnit } = settings;
  const unsavedForms = useSubject(createUnsavedForms);
  const nextRow = () => defaultDraftRow(defaultDistanceM, distanceUnit);
  const [draft, showDraft] = useState(() => keptRangeDayDraft(unsavedForms.read(FORM)) ?? [nextRow()]);
  // Another phone's day takes the planner's place until it ends.
  function setDraft(rows: RangeDayDraftRow[]): void {
    showDraft(rows);
    unsavedForms.keep(FORM, rows);
  }
  const validation = validateRangeDayDraft(draft);
  const locked = lockedRowWarning(validation);
  const { doubts = [], finds = '' } = (validation.valid && outlookOf?.(validation.rows)) || {};
  const warnings = [...(validation.valid ? cautions : []), ...(locked ? [locked] : []), ...doubts];
  return (
    <View style={own.planner} testID="range-day-planner">
      <Text accessibilityRole="header" style={textStyles.cardTitle}>
        Plan your own distances
      </Text>
      <Text style={textStyles.cardBody}>
        Add, remove and reorder rows before Start. Starting freezes the exact distances, roles, target
        identities and {paperSize.toUpperCase()} geometry.
      </Text>
      <Button
        label="LOAD OPTIONAL 300 / 400 / 500 PRESET"
        onPress={() => setDraft(standardRangeDayPreset(distanceUnit))}
        variant="secondary"
      />
      {draft.map((row, index) => (
        <DraftRow
          isLast={index === draft.length - 1}
          key={row.id}
          onChange={(change) =>
            setDraft(draft.map((other) => (other === row ? { ...row, ...change } : other)))
          }
          onMove={(offset) => setDraft(moveRangeDayDraftRow(draft, row.id, offset))}
          onRemove={() => setDraft(draft.filter((other) => other !== row))}
          settings={settings}
          position={index + 1}
          row={row}
        />
      ))}
      <Button label="+ ADD DISTANCE" onPress={() => setDraft([...draft, nextRow()])} variant="ghost" />
      {warnings.length > 0 ? (
        <Text aria-live="polite" style={recordStyles.warning}>
          {withChosenUnits(warnings.join('\n\n'), settings)}
        </Text>
      ) : (
        <View aria-live="polite" style={validation.valid ? cardStyles.accepted : cardStyles.rejected}>
          {draftStatus(validation).map((line) => (
            <Text key={line} style={validation.valid ? own.accepted : own.rejected}>
              {validation.valid ? line : `• ${withChosenUnits(line, settings)}`}
            </Text>
          ))}
        </View>
      )}
      {finds !== '' && <Text style={textStyles.cardBody}>{finds}</Text>}
      <Button
        disabled={disabled || !validation.valid}
        label="START + FREEZE RANGE DAY"
        onPress={() => validation.valid && onStart(validation.rows, () => unsavedForms.keep(FORM, null))}
      />
    </View>
  );
}

interface DraftRowProps {
  settings: DocumentSettings;
  row: RangeDayDraftRow;
  /** From 1. */
  position: number;
  isLast: boolean;
  onChange: (change: Partial<RangeDayDraftRow>) => void;
  onMove: (offset: number) => void;
  onRemove: () => void;
}

function DraftRow({ row, settings, position, isLast, onChange, onMove, onRemove }: DraftRowProps) {
  const [texts] = useState(() => createSeenTexts(readPlainNumber));
  const unit = chosenUnit('m', settings);
  const seen = { unit, unitName: unit?.name ?? 'm' };
  const shown = texts.shown(seen, row.id, row.distanceText);
  const enter = (text: string) => onChange({ distanceText: texts.entered(seen, row.id, text) });
  const note = unitNote(shown, seen.unitName) ?? readingNote(shown, readPlainNumber);
  const thousands = withoutThousandsComma(inUnit(shown, seen.unitName));
  return (
    <View style={cardStyles.recordCard} testID={`range-day-draft-${position}`}>
      <View style={own.rowHeading}>
        <Text accessibilityRole="header" style={[textStyles.cardTitle, own.rowTitle]}>
          ROW {position}
        </Text>
        <View style={own.rowActions}>
          <Button
            accessibilityLabel={`Move row ${position} up`}
            disabled={position === 1}
            label="UP"
            onPress={() => onMove(-1)}
            style={own.rowAction}
            variant="ghost"
          />
          <Button
            accessibilityLabel={`Move row ${position} down`}
            disabled={isLast}
            label="DOWN"
            onPress={() => onMove(1)}
            style={own.rowAction}
            variant="ghost"
          />
          <Button
            accessibilityLabel={`Remove row ${position}`}
            label="REMOVE"
            onPress={onRemove}
            style={own.rowAction}
            variant="danger"
          />
        </View>
      </View>
      <Field
        accessibilityLabel={`Row ${position} distance in ${unit ? 'yards' : 'metres'}`}
        keyboardType="numeric"
        label="DISTANCE"
        note={note}
        onChangeText={enter}
        suffix={seen.unitName}
        value={shown}
      />
      {thousands && (
        <DoubtAnswers
          name={`row ${position} distance`}
          onChange={enter}
          onConfirm={() => {}}
          problem={{ key: row.id, message: note ?? '', instead: thousands }}
          text={shown}
        />
      )}
      <ChoiceGroup
        label="ROLE"
        onChange={(evidenceRole) =>
          onChange({ evidenceRole: evidenceRole as RangeDayDraftRow['evidenceRole'] })
        }
        options={ROLE_CHOICES}
        value={row.evidenceRole}
      />
      <ChoiceGroup
        label="TARGET PURPOSE"
        onChange={(purpose) => onChange({ purpose: purpose as RangeDayDraftRow['purpose'] })}
        options={PURPOSE_CHOICES}
        value={row.purpose}
      />
    </View>
  );
}
