import { useState } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { useCore, useDocument } from '../../core/core-context';
import type { LocalData } from '../../document/local-data';
import { recordStyles } from '../../records/screens/styles';
import { withTemperatureEntered } from '../../records/velocity/measured-warmth';
import { VELOCITY_TEMPERATURE } from '../../records/velocity/velocity-temperature';
import { withChosenUnits } from '../../shared/units-in-text';
import { Form, useForm } from '../../ui/form/Form';
import { FormFields } from '../../ui/form/FormFields';
import { formValues } from '../../ui/form/fields';
import { useOpenedPart } from '../../ui/form/use-opened-part';
import { textStyles } from '../../ui/styles/text';
import { isCheckedByGroup } from '../checked-by-group';
import type { FiringContext } from '../firing-context';
import { unsureVelocity } from '../temperature-notices';
import { CautionLine } from './CautionLine';

interface VelocityTemperatureProps {
  solution: BallisticSolution;
  context: FiringContext;
}

/** Who still knows how warm it was when the velocity was measured says so here, and needn't measure it again. */
export function VelocityTemperature({ solution, context }: VelocityTemperatureProps) {
  const { documents } = useCore();
  // What sessions tell of the velocity is told once they are read.
  useStore(documents, ({ isRead }) => isRead);
  const [openFor, open] = useState('');
  const opened = useOpenedPart();
  const units = useDocument(({ settings }) => settings);
  const isChecked = useDocument((document) => isCheckedByGroup(document, solution));
  const unsure = unsureVelocity(solution, context, isChecked);
  const load = context.calibratedLoad;
  if (!unsure || !load) return null;
  const { aloud, action = 'ENTER IT' } = unsure;
  const text = withChosenUnits(unsure.text, units);
  // Another velocity was measured in other air.
  const velocity = `${load.id}/${load.muzzleVelocityFps}`;
  if (openFor !== velocity) {
    const openForm = () => {
      open(velocity);
      opened.show();
    };
    return <CautionLine action={action} isQuiet={!aloud} onPress={openForm} onStrong text={text} />;
  }
  const save = (temperatureC: number) =>
    documents.commit((document: LocalData) => withTemperatureEntered(document, load, temperatureC));
  return (
    <View ref={opened.part} style={recordStyles.stack}>
      <Text style={textStyles.smallMutedOnDark}>{text}</Text>
      <TemperatureForm onCancel={() => open('')} onSave={save} />
    </View>
  );
}

const LINES = [{ ...VELOCITY_TEMPERATURE, label: 'Temperature when it was measured' }] as const;

interface TemperatureFormProps {
  onSave: (temperatureC: number) => void;
  onCancel: () => void;
}

function TemperatureForm({ onSave, onCancel }: TemperatureFormProps) {
  const units = useDocument(({ settings }) => settings);
  const [temperatureC, enter] = useState('');
  const texts = { temperatureC };
  const form = useForm({
    name: 'velocity-temperature',
    lines: LINES,
    texts,
    units,
    onStrong: true,
    onEnter: (_, text) => enter(text),
  });
  const save = () => form.check() && onSave(formValues(LINES, texts).temperatureC);
  return (
    <Form
      bar={{
        save: { label: 'SAVE TEMPERATURE', onPress: save },
        cancel: { label: 'CANCEL', onPress: onCancel },
      }}
      form={form}
    >
      <FormFields lines={LINES} />
    </Form>
  );
}
