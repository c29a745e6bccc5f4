/*
 * Shows a caution about the velocity of the calibrated load and, once it is pressed, puts a short
 * form in its place. What unsureVelocity makes of the solution, the context and the groups seen
 * decides whether anything shows and whether the velocity itself is asked for beside the
 * temperature. Saving commits the typed values to the document by withMeasuredVelocity and makes
 * no call to close the form: it goes when there is nothing unsure left, or when the load or its
 * velocity is another.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { useCore, useDocument } from '../../core/core-context';
import type { LocalData } from '../../document/local-data';
import type { LoadProfile } from '../../records/record-types';
import { recordStyles } from '../../records/screens/styles';
import { withMeasuredVelocity } from '../../records/velocity/measured-warmth';
import { MEASURED_VELOCITY, VELOCITY_TEMPERATURE } from '../../records/velocity/velocity-temperature';
import { withChosenUnits } from '../../shared/units-in-text';
import { Form, useForm } from '../../ui/form/Form';
import { FormFields } from '../../ui/form/FormFields';
import { formValues } from '../../ui/form/fields';
import { useOpenedPart } from '../../ui/form/use-opened-part';
import { textStyles } from '../../ui/styles/text';
import type { FiringContext } from '../firing-context';
import { seenByGroup } from '../seen-by-group';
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
  // Holds the load and velocity that the form was opened for instead of a yes or no. The empty
  // string means closed: a real key has a slash in it, so it can't match.
  const [openFor, open] = useState('');
  const opened = useOpenedPart();
  const units = useDocument(({ settings }) => settings);
  const seen = useDocument((document) => seenByGroup(document, solution));
  const unsure = unsureVelocity(solution, context, seen);
  const load = context.calibratedLoad;
  // Every hook stands above this return, as React needs the same hooks in the same order on each
  // render.
  if (!unsure || !load) return null;
  const { aloud, isOnlyTyped } = unsure;
  const action = isOnlyTyped ? 'I MEASURED IT' : 'ENTER IT';
  const text = withChosenUnits(unsure.text, units);
  // Another velocity was measured in other air.
  const velocity = `${load.id}/${load.muzzleVelocityFps}`;
  // Compared on each render, so no effect has to close the form: opened for "load-1/3000", it
  // gives way to the caution as soon as the load says 2950.
  if (openFor !== velocity) {
    const openForm = () => {
      open(velocity);
      opened.show();
    };
    return <CautionLine action={action} isQuiet={!aloud} onPress={openForm} onStrong text={text} />;
  }
  return (
    <View ref={opened.part} style={recordStyles.stack}>
      <Text style={textStyles.smallMutedOnDark}>{text}</Text>
      <MeasuredForm load={load} isOnlyTyped={!!isOnlyTyped} onCancel={() => open('')} />
    </View>
  );
}

/**
 * Differs from the shared line in its label alone, so the key that save reads stays the same.
 */
const TEMPERATURE = { ...VELOCITY_TEMPERATURE, label: 'Temperature when it was measured' };

interface MeasuredFormProps {
  load: LoadProfile;
  /** A number off a box: whoever has measured says which one they found. */
  isOnlyTyped: boolean;
  onCancel: () => void;
}

function MeasuredForm({ load, isOnlyTyped, onCancel }: MeasuredFormProps) {
  const { documents } = useCore();
  const units = useDocument(({ settings }) => settings);
  const [texts, enter] = useState({ velocityFps: '', temperatureC: '' });
  // The form checks just these lines, so a velocity that isn't asked for can't hold up the saving.
  const lines = isOnlyTyped ? [MEASURED_VELOCITY, TEMPERATURE] : [TEMPERATURE];
  const form = useForm({
    name: 'velocity-temperature',
    lines,
    texts,
    subject: load,
    units,
    onStrong: true,
    onEnter: (key, text) => enter((now) => ({ ...now, [key]: text })),
  });
  const save = () => {
    if (!form.check()) return;
    const { temperatureC } = formValues([TEMPERATURE], texts);
    // Without a typed velocity this stays empty, and the spread below then hands on the
    // temperature alone.
    const measured = isOnlyTyped ? formValues([MEASURED_VELOCITY], texts) : {};
    documents.commit((document: LocalData) =>
      withMeasuredVelocity(document, load, { ...measured, temperatureC }),
    );
  };
  return (
    <Form
      bar={{
        save: { label: isOnlyTyped ? 'SAVE VELOCITY' : 'SAVE TEMPERATURE', onPress: save },
        cancel: { label: 'CANCEL', onPress: onCancel },
      }}
      form={form}
    >
      <View style={recordStyles.stack}>
        <FormFields lines={lines} />
      </View>
    </Form>
  );
}
