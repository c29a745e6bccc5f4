/*
 * Edits the list of velocities of one test point as plain text in the draft of the run. Each
 * change goes through `field.enter` to the editor and comes back through `field.load`, so the text
 * isn't kept here a second time. Problems, doubts, a possible change of unit and the parsed
 * statistics are all derived from that content.
 */
import { useMemo, useState } from 'react';
import { Text, View } from 'react-native';
import { inOtherUnit } from '../../../chronograph/velocity-doubts';
import { typedVelocities, velocityListProblem } from '../../../chronograph/velocity-lists';
import { withChosenUnits } from '../../../shared/units-in-text';
import { afterPress } from '../../../ui/after-press';
import { Field, KEYBOARDS } from '../../../ui/Field';
import { useFormState } from '../../../ui/form/Form';
import { useFormPlace } from '../../../ui/form/use-form-place';
import { LdButton } from '../../../ui/strong/LdButton';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import type { EditorField } from '../../run-editor/fields';
import { velocityStatistics } from '../../run-editor/velocities';
import { velocityDoubt } from '../../run-editor/velocity-doubts';
import { useChosenUnits } from '../chosen-units';
import { useRunContent, useRunEditor } from './run-context';

/** Takes what a chronograph shows, one after the other: the number keys have no blank, so "next" sets it. */
export function VelocityInput({ field, resultId }: { field: EditorField; resultId: string }) {
  const { edit } = useRunEditor();
  // The list as the draft holds it, empty where nothing was entered yet. The checks and statistics
  // read this one, while the input shows `text`.
  const saved = useRunContent(({ draft }) => draft.velocities[resultId] ?? '');
  const meant = useMemo(() => inOtherUnit(saved), [saved]);
  const { readOnly } = useFormState();
  // "Next" cuts blanks off the end before it adds one, so "2710" and "2710 " both become "2710 "
  // and repeated presses don't pile up blanks.
  const text = useRunContent(field.load);
  const doubt = useRunContent((content) => velocityDoubt(content, resultId));
  const units = useChosenUnits();
  // True from the first change until the input is left. Meanwhile the doubt and the button for the
  // other unit are held back, as a half typed number could set them off.
  const [isTyping, setIsTyping] = useState(false);
  const { view, control } = useFormPlace(field.key, text);
  return (
    <View ref={view} style={{ gap: 8 }}>
      <Field
        accessibilityLabel={field.fullName}
        error={velocityListProblem(saved, isTyping)}
        isNumber={false}
        keyboardType={KEYBOARDS.decimal}
        label={field.label}
        multiline
        note={isTyping || !doubt ? undefined : withChosenUnits(doubt, units)}
        onBlur={() => afterPress(() => setIsTyping(false))}
        onChangeText={(typed) => {
          setIsTyping(true);
          edit(field.enter(typed));
        }}
        onNext={() => edit(field.enter(`${text.trimEnd()} `))}
        onStrong
        readOnly={readOnly}
        ref={control}
        value={text}
      />
      {meant && !isTyping && <LdButton label={meant.label} onPress={() => edit(field.enter(meant.enters))} />}
      <Text aria-live="polite" style={common.accent}>
        {`Parsed ${velocityStatistics(typedVelocities(saved), units)}`}
      </Text>
    </View>
  );
}
