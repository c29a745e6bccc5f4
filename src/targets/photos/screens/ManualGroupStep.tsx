import { useState } from 'react';
import { View } from 'react-native';
import { ask } from '../../../core/asking';
import { useCore, useSubject } from '../../../core/core-context';
import { Button, buttonStyles } from '../../../ui/Button';
import { firstGroupEntries, type GroupEntries, groupQuestion, measurementOf } from '../group-entries';
import { markedGroup, type OpenReview } from '../open-review';
import { createTargetPhotos } from '../target-photos';
import { Entries } from './Entries';
import { Step } from './Step';

const FIELDS = [
  ['shotCount', 'Shot count', 'numeric'],
  ['extremeSpread', 'Extreme spread mm', 'decimal-pad'],
  ['centreRight', 'Centre +RIGHT / −LEFT mm', 'default'],
  ['centreHigh', 'Centre +HIGH / −LOW mm', 'default'],
  ['meanRadius', 'Mean radius mm', 'decimal-pad'],
] as const;

export function ManualGroupStep({ open }: { open: OpenReview }) {
  const { draft } = open;
  const [typed, setTyped] = useState<Partial<GroupEntries>>({});
  const entries = { ...firstGroupEntries(draft.confirmedShotMarkers.length), ...typed };
  const { dialogs } = useCore().platform;
  const { review } = useSubject(createTargetPhotos);

  function confirm() {
    const measurement = measurementOf(entries);
    if (measurement) {
      const take = () => review({ type: 'set_manual_group', measurement });
      const question = groupQuestion(measurement, markedGroup(open));
      if (question) ask(dialogs, question, take);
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
        fields={FIELDS}
        onEnter={(field, text) => setTyped({ ...typed, [field]: text })}
        texts={entries}
      />
      <View style={buttonStyles.buttonRow}>
        <Button
          label="CONFIRM MANUAL MEASUREMENT"
          onPress={confirm}
          style={buttonStyles.buttonGrow}
          variant="secondary"
        />
        {draft.manualGroupMeasurement && (
          <Button
            label="CLEAR OVERRIDE"
            onPress={() => review({ type: 'clear_manual_group' })}
            style={buttonStyles.buttonGrow}
            variant="danger"
          />
        )}
      </View>
    </Step>
  );
}
