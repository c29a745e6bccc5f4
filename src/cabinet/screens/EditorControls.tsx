/*
 * Draws the controls of an edit form from their descriptions: a text field, or radio options when
 * the description has some. The controls hold no state. They show the `value` they are given and
 * report a change as key and text through `onEnter`, so the form's owner must pass the new value
 * back for it to appear.
 */
import { Pressable, Text, TextInput, View } from 'react-native';
import type { FormControl } from '../edit/edit-form';
import { editorStyles as styles } from './editor-styles';

interface ControlProps {
  control: FormControl;
  /**
   * Text for number fields too; nothing is parsed or checked here.
   */
  value: string;
  readOnly: boolean;
  onEnter: (key: string, entered: string) => void;
}

/**
 * The presence of `options` decides, not their number: an empty array is truthy and gives a group
 * without choices.
 */
export function EditorControl(props: ControlProps) {
  return props.control.options ? <Choice {...props} /> : <Field {...props} />;
}

// The phone's decimal pad has no minus key, and it freezes in places where people shoot.
const KEYBOARDS = { decimal: 'numeric', digits: 'number-pad' } as const;

/**
 * `keyboard` steers more than the keys. With one set, capitals and autocorrection are off and
 * focus selects the old text, so that typing replaces a number. Without one, the field is treated
 * as prose. The star of a required field is spoken as "required".
 */
function Field({ control, value, readOnly, onEnter }: ControlProps) {
  const { key, label, hint, required, keyboard, multiline } = control;
  return (
    <View style={styles.field}>
      <Text style={styles.label}>{required ? `${label} *` : label}</Text>
      {hint && <Text style={styles.hint}>{hint}</Text>}
      <TextInput
        accessibilityHint={hint}
        accessibilityLabel={required ? `${label}, required` : label}
        autoCapitalize={keyboard ? 'none' : 'sentences'}
        autoCorrect={!keyboard}
        editable={!readOnly}
        keyboardType={keyboard ? KEYBOARDS[keyboard] : 'default'}
        multiline={multiline}
        onChangeText={(text) => onEnter(key, text)}
        selectTextOnFocus={keyboard !== undefined}
        style={[styles.input, multiline && styles.inputMultiline, readOnly && styles.inputReadOnly]}
        testID={`personal-editor-${key}`}
        value={value}
      />
    </View>
  );
}

function Choice({ control: { key, label, options = [] }, value, readOnly, onEnter }: ControlProps) {
  return (
    <View style={styles.field}>
      <Text style={styles.label}>{label}</Text>
      <View
        accessibilityLabel={label}
        role="radiogroup"
        style={styles.options}
        testID={`personal-editor-${key}`}
      >
        {options.map((option) => {
          // Compared by the stored value, not the label. A value that matches no option leaves all
          // of them unselected.
          const selected = option.value === value;
          return (
            <Pressable
              accessibilityLabel={`${label}: ${option.label}`}
              accessibilityRole="radio"
              aria-checked={selected}
              aria-disabled={readOnly}
              disabled={readOnly}
              key={option.value}
              onPress={() => onEnter(key, option.value)}
              style={({ pressed }) => [
                styles.option,
                selected && styles.optionSelected,
                pressed && styles.optionPressed,
              ]}
              testID={`personal-editor-${key}-${option.value}`}
            >
              <Text style={[styles.optionText, selected && styles.optionTextSelected]}>{option.label}</Text>
              {option.hint ? <Text style={styles.hint}>{option.hint}</Text> : null}
            </Pressable>
          );
        })}
      </View>
    </View>
  );
}

/** A link that editing leaves as it is. */
export function ReadOnlyContext({ label, value }: { label: string; value: string }) {
  // `accessible` joins the texts into one element, announced by its own label as "label: value".
  return (
    <View accessibilityLabel={`${label}: ${value}`} accessible style={styles.context}>
      <Text style={styles.label}>{label}</Text>
      <Text selectable style={styles.contextValue}>
        {value}
      </Text>
      <Text style={styles.hint}>This link is preserved when you edit this record.</Text>
    </View>
  );
}
