import { useState } from 'react';
import { Text, View } from 'react-native';
import { useDocument, useSubject } from '../../core/core-context';
import { createUnsavedForms } from '../../core/unsaved-forms';
import { recordStyles } from '../../records/screens/styles';
import { membersOf, textOf } from '../../shared/stored-values';
import { Button } from '../../ui/Button';
import { Form, useForm } from '../../ui/form/Form';
import { FormFields } from '../../ui/form/FormFields';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { createChronograph } from '../chronograph';
import { listShownIn, listTypedIn } from '../velocity-lists';
import { NOTHING_WRITTEN, readWritten, type WrittenTexts, writtenLines } from '../written-velocities';
import { importStyles as styles } from './styles';

const NAME = 'written-velocities';

function begunTexts(kept: unknown): WrittenTexts | null {
  const { velocities, firedOn } = membersOf(kept);
  return kept ? { velocities: textOf(velocities), firedOn: textOf(firedOn) } : null;
}

/** For velocities that no file has. */
export function WrittenVelocities() {
  const unsaved = useSubject(createUnsavedForms);
  const [texts, setTexts] = useState(() => begunTexts(unsaved.read(NAME)));
  function enter(next: WrittenTexts | null) {
    setTexts(next);
    unsaved.keep(NAME, next && Object.values(next).some((text) => text.trim()) ? next : null);
  }
  return (
    <View style={cardStyles.recordCard}>
      <Text style={styles.brand}>WRITTEN DOWN BY HAND</Text>
      <Text style={textStyles.smallMuted}>
        Velocities from a notebook, or from a chronograph that leaves no file. A load that says the same
        velocity counts as measured.
      </Text>
      {texts ? (
        <WrittenForm onEnter={enter} texts={texts} />
      ) : (
        <Button label="ENTER VELOCITIES" onPress={() => enter(NOTHING_WRITTEN)} variant="secondary" />
      )}
    </View>
  );
}

interface WrittenFormProps {
  texts: WrittenTexts;
  onEnter: (texts: WrittenTexts | null) => void;
}

function WrittenForm({ texts: kept, onEnter }: WrittenFormProps) {
  const { reviewWritten } = useSubject(createChronograph);
  const unit = useDocument(({ settings }) => settings.velocityUnit);
  const lines = writtenLines(unit);
  const texts = { ...kept, velocities: listShownIn(kept.velocities, unit) };
  const form = useForm({
    name: NAME,
    lines,
    texts,
    onEnter: (key, text) =>
      onEnter({ ...kept, [key]: key === 'velocities' ? listTypedIn(text, unit) : text }),
  });
  function review() {
    if (!form.check()) return;
    reviewWritten(readWritten(texts, unit));
    onEnter(null);
  }
  return (
    <Form
      bar={{
        save: { label: 'REVIEW VELOCITIES', onPress: review },
        cancel: { label: 'CANCEL', onPress: () => onEnter(null) },
      }}
      form={form}
    >
      <View style={recordStyles.stack}>
        <FormFields lines={lines} />
      </View>
    </Form>
  );
}
