import { useState } from 'react';
import { Text, View } from 'react-native';
import { useSubject } from '../../../core/core-context';
import { createUnsavedForms } from '../../../core/unsaved-forms';
import { aboveSomeMaximum } from '../../../records/known-charge';
import type { LoadProfile } from '../../../records/record-types';
import { membersOf } from '../../../shared/stored-values';
import { Form, useForm } from '../../../ui/form/Form';
import { FormFields } from '../../../ui/form/FormFields';
import { cardStyles } from '../../../ui/styles/card';
import { textStyles } from '../../../ui/styles/text';
import {
  emptyForm,
  knownOfQuick,
  QUICK_LINES,
  type QuickForm,
  quickBatchRefusal,
} from '../../book/quick-batch';
import { createReloading } from '../../reloading';
import { useKnownForBatch } from '../use-known-for-batch';

const NAME = 'reload-quick-batch';

/** A few values for a whole batch of this load, without a form of its own. What was typed outlives a look elsewhere. */
export function QuickBatchForm({ load }: { load: LoadProfile }) {
  const { saveManualBatch } = useSubject(createReloading);
  const unsaved = useSubject(createUnsavedForms);
  // A charge that was typed for one load must never be saved for another.
  const draftName = `${NAME} ${load.id}`;
  const [typed, setTyped] = useState<Partial<QuickForm>>(() => {
    const kept = unsaved.read(draftName);
    return membersOf(kept);
  });
  const blank = emptyForm(load);
  const texts = { ...blank, ...typed };
  const ofLoad = useKnownForBatch({ loadId: load.id });
  const known = useKnownForBatch({ loadId: load.id, powder: texts.powder });
  // A load may hold more than is published: whoever loads more of it is asked once more.
  const isTooMuch = aboveSomeMaximum(load.powderChargeGrains, ofLoad) !== '';
  const form = useForm({
    name: NAME,
    lines: QUICK_LINES,
    texts,
    known: isTooMuch ? { ...blank, charge: '' } : blank,
    subject: knownOfQuick(known, texts),
    knownSubject: ofLoad,
    onEnter(key, text) {
      const entered = { ...typed, [key]: text };
      setTyped(entered);
      unsaved.keep(draftName, entered);
    },
  });
  function save() {
    // What can't stand is refused below; what may stand is asked about beside its field.
    if (!quickBatchRefusal(texts, load) && !form.check()) return;
    if (!saveManualBatch(texts, () => void form.check())) return;
    setTyped({});
    unsaved.keep(draftName, null);
  }
  return (
    <Form bar={{ save: { label: 'SAVE QUICK BASIC BATCH', onPress: save } }} form={form}>
      <View style={cardStyles.recordCard}>
        <Text accessibilityRole="header" style={textStyles.cardTitle}>
          Quick BASIC BATCH — ENTER IN APP
        </Text>
        <Text style={textStyles.cardBody}>
          This fixed quick form saves typed values as manual evidence. To choose your own measurements, select
          BASIC BATCH above and tap ENTER IN APP.
        </Text>
        <FormFields lines={QUICK_LINES} />
      </View>
    </Form>
  );
}
