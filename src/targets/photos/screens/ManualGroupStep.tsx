import { useState } from 'react';
import { View } from 'react-native';
import { ask } from '../../../core/asking';
import { useCore, useDocument, useSubject } from '../../../core/core-context';
import { unitOnTarget } from '../../../shared/units';
import { onTargetInChosenUnits } from '../../../shared/units-in-text';
import { Button, buttonStyles } from '../../../ui/Button';
import { createSeenTexts } from '../../../ui/form/chosen-units';
import {
  entriesOf,
  firstGroupEntries,
  type GroupEntries,
  groupQuestion,
  MEASURED_IN,
  measurementOf,
} from '../group-entries';
import { markedGroup, type OpenReview } from '../open-review';
import { createTargetPhotos } from '../target-photos';
import { Entries } from './Entries';
import { Step } from './Step';

const fieldsIn = (unit: string) =>
  [
    ['shotCount', 'Shot count', 'numeric'],
    ['extremeSpread', `Extreme spread ${unit}`, 'decimal-pad'],
    ['centreRight', `Centre +RIGHT / −LEFT ${unit}`, 'default'],
    ['centreHigh', `Centre +HIGH / −LOW ${unit}`, 'default'],
    ['meanRadius', `Mean radius ${unit}`, 'decimal-pad'],
  ] as const;

interface ManualGroupStepProps {
  open: OpenReview;
  /** What was typed and isn't confirmed. */
  typed: Partial<GroupEntries>;
  onType: (entries: Partial<GroupEntries>) => void;
}

export function ManualGroupStep({ open, typed, onType }: ManualGroupStepProps) {
  const { draft } = open;
  const confirmed = draft.manualGroupMeasurement;
  /** In millimetres, whichever unit is chosen before they are confirmed. */
  const measured = confirmed ? entriesOf(confirmed) : typed;
  const entries = { ...firstGroupEntries(draft.confirmedShotMarkers.length), ...measured };
  const [seenTexts] = useState(() => createSeenTexts());
  const { dialogs } = useCore().platform;
  const { review } = useSubject(createTargetPhotos);
  const settings = useDocument((document) => document.settings);
  const chosen = unitOnTarget(MEASURED_IN, settings);
  const unit = chosen?.name ?? MEASURED_IN;
  const seenAs = (field: keyof GroupEntries) =>
    field === 'shotCount' ? { unitName: undefined } : { unit: chosen, unitName: unit };

  function enter(field: keyof GroupEntries, text: string) {
    onType({ ...measured, [field]: seenTexts.entered(seenAs(field), field, text) });
    if (confirmed) review({ type: 'clear_manual_group' });
  }

  function confirm() {
    const measurement = measurementOf(entries);
    if (measurement) {
      const take = () => review({ type: 'set_manual_group', measurement });
      const question = groupQuestion(measurement, markedGroup(open));
      const told = question && { ...question, message: onTargetInChosenUnits(question.message, settings) };
      if (told) ask(dialogs, told, take);
      else take();
    } else {
      dialogs.show({
        title: 'Complete group centre',
        message: 'Enter both RIGHT-positive and HIGH-positive centre values, or leave both blank.',
      });
    }
  }

  return (
    <Step
      text="Use only when you measured the paper manually. Leaving centre blank preserves size-only precision evidence and cannot alter trajectory."
      title="OPTIONAL · PHYSICALLY MEASURED GROUP OVERRIDE"
    >
      <Entries
        fields={fieldsIn(unit)}
        onEnter={enter}
        textOf={(field) => seenTexts.shown(seenAs(field), field, entries[field])}
        unit={unit}
      />
      <View style={buttonStyles.buttonRow}>
        <Button
          label="CONFIRM MANUAL MEASUREMENT"
          onPress={confirm}
          style={buttonStyles.buttonGrow}
          variant="secondary"
        />
        {confirmed && (
          <Button
            label="CLEAR OVERRIDE"
            onPress={() => {
              onType({});
              review({ type: 'clear_manual_group' });
            }}
            style={buttonStyles.buttonGrow}
            variant="danger"
          />
        )}
      </View>
    </Step>
  );
}
