/*
 * Lets the user choose layout, measurements, name and number of copies, and hands the result on to
 * be filled in, printed or shared. Layout, name and fields live together in one selection that
 * every control changes, while the copies are kept apart as text. All three ways out pass through
 * the same step, which asks about doubtful wording first and only then builds the template.
 * Nothing is stored here; the parent's callbacks decide what becomes of the result.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { isConfirmed } from '../../../core/asking';
import { useCore, useDocument } from '../../../core/core-context';
import { maximaIn } from '../../../records/charges/known-charge';
import { keepQuestion, writtenDoubt } from '../../../records/charges/written-charges';
import { Field } from '../../../ui/Field';
import { QuietLine } from '../../../ui/QuietLine';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdDisclosure } from '../../../ui/strong/LdDisclosure';
import { LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import {
  copiesNote,
  initialWorksheetSelection,
  readCopies,
  reloadTemplateFromBuilderSelection,
  type WorksheetBuilderResult,
  withCustomField,
  withLayout,
} from '../../worksheet/builder';
import {
  MOST_RELOAD_FIELDS,
  RELOAD_WORKSHEET_ROWS_PER_PAGE,
  type ReloadWorksheetLayout,
  type ReloadWorksheetTemplate,
} from '../../worksheet/template';
import { CustomMeasurement } from './CustomMeasurement';
import { MeasurementCatalogue, PrintOrder } from './Measurements';

type Act = (result: WorksheetBuilderResult) => void;

interface ReloadWorksheetBuilderProps {
  /** What the form begins as; another one needs a new builder. */
  initialTemplate: ReloadWorksheetTemplate;
  /** All forms that were ever put together, the latest last. */
  known: readonly ReloadWorksheetTemplate[];
  disabled: boolean;
  onCreateBatch: Act;
  onPrint: Act;
  onSharePdf: Act;
}

/**
 * Keyed by the layout type, so a layout added there won't compile until it has a label and a hint
 * here. The order of the entries is also the order of the buttons.
 */
const LAYOUTS: Readonly<Record<ReloadWorksheetLayout, { label: string; hint: string }>> = {
  basic_summary: {
    label: 'BASIC BATCH',
    hint: 'One directly fillable batch summary with metadata, quantity and every selected field.',
  },
  individual_rounds: {
    label: 'INDIVIDUAL ROUNDS',
    hint: `Directly fill each round in the app and add more ${RELOAD_WORKSHEET_ROWS_PER_PAGE}-row pages whenever needed.`,
  },
};

const LAYOUT_NAMES = Object.keys(LAYOUTS) as ReloadWorksheetLayout[];

const WHAT_IT_IS =
  'Choose only what you measure. Both layouts can be filled directly in TallowVane. Printing a PDF and scanning a completed form remain optional.';

const WHAT_THE_CODE_SAYS =
  'The QR identifies the reusable form and its columns only. It never contains your batch, rifle, load, or component information.';

/** Puts a record sheet together, for paper or for the screen. */
export function ReloadWorksheetBuilder({
  initialTemplate,
  known,
  disabled,
  ...actions
}: ReloadWorksheetBuilderProps) {
  const [selection, setSelection] = useState(() => initialWorksheetSelection(initialTemplate));
  // Selections as they were just before each change of layout, the latest last, kept only as long
  // as this builder is mounted.
  const [left, setLeft] = useState<readonly (typeof selection)[]>([]);
  // Kept as text so that the field can be empty while somebody types. Its handler strips all but
  // digits, so "1-0" becomes "10"; it is read as a number only when an action runs.
  const [copies, setCopies] = useState('1');
  const { layout, name, fields } = selection;
  // Builds on the selection of the current render, so two calls in one handler would lose the
  // first change. Whatever changes together must go in one call.
  const change = (changes: Partial<typeof selection>) => setSelection({ ...selection, ...changes });
  function changeLayout(to: ReloadWorksheetLayout) {
    setLeft([...left, selection]);
    // The forms left earlier come after the known ones, keeping the latest last. The list is still
    // the one from before the line above, so the selection being left is not in it, but goes in as
    // the first argument.
    setSelection(withLayout(selection, to, [...known, ...left]));
  }
  const changeFields = (changed: typeof fields) => change({ fields: changed });
  const maxima = useDocument(maximaIn);
  /** What is printed on a form stands beside every charge that is written there. */
  const doubtOn = (words: string) => writtenDoubt(words, { title: '' }, maxima)?.message;
  const isFull = fields.length >= MOST_RELOAD_FIELDS;

  const { dialogs } = useCore().platform;
  // Texts the user has already stood by. The set is changed in place and never replaced, since
  // nothing on the screen depends on it; it is forgotten when the builder unmounts.
  const [stoodBy] = useState(() => new Set<string>());
  // Makes the press handler for one action. It works with the selection and copies of the render
  // it was made in, so what is passed on after the question is exactly what was judged before it.
  const act = (action: Act) => async () => {
    // Label and unit are judged as one text, as in "Length mm"; without a unit the label keeps a
    // trailing space. The same text is the key in the set, so a changed label or unit is judged
    // anew.
    const words = [name, ...fields.map(({ label, unit }) => `${label} ${unit ?? ''}`)];
    const doubted = words.flatMap((text) => {
      const doubt = stoodBy.has(text) ? undefined : doubtOn(text);
      return doubt ? { text, doubt } : [];
    });
    // All doubts go into a single question. Declining ends here: no action runs and nothing is
    // remembered, so the next press asks again.
    if (doubted.length > 0 && !(await isConfirmed(dialogs, keepQuestion(...doubted)))) return;
    // Remembered only after a yes, so printing and then sharing the same form asks once.
    for (const { text } of doubted) stoodBy.add(text);
    action({ template: reloadTemplateFromBuilderSelection(selection), copies: readCopies(copies) });
  };
  // A form needs at least one measurement, but no name.
  const cannotAct = disabled || fields.length === 0;
  return (
    <LdSection eyebrow="RELOAD WORKSHEET" title="Build a record sheet">
      <QuietLine onStrong texts={[WHAT_IT_IS]} />
      <View style={common.row}>
        {LAYOUT_NAMES.map((value) => (
          <LdButton
            disabled={disabled}
            key={value}
            label={LAYOUTS[value].label}
            onPress={() => changeLayout(value)}
            primary={value === layout}
          />
        ))}
      </View>
      <Text style={common.text}>{LAYOUTS[layout].hint}</Text>
      <LdDisclosure
        spoken={(isOpen) => `${isOpen ? 'Hide' : 'Show'} the measurements of the form`}
        text={() => `MEASUREMENTS (${fields.length}/${MOST_RELOAD_FIELDS})`}
      >
        <Text style={common.text}>
          Tap an item to include or remove it. The order below becomes the printed column order.
        </Text>
        <MeasurementCatalogue disabled={disabled} fields={fields} isFull={isFull} onChange={changeFields} />
        {fields.length > 0 && <PrintOrder disabled={disabled} fields={fields} onChange={changeFields} />}
        <CustomMeasurement
          disabled={disabled}
          doubtOn={doubtOn}
          isFull={isFull}
          onAdd={(custom) => {
            const added = withCustomField(fields, custom);
            // Getting the very same array back means that nothing was added, so the check is by
            // identity and not by content. The result tells the caller whether its entry was
            // taken.
            if (added !== fields) changeFields(added);
            return added !== fields;
          }}
        />
        <Field
          error={doubtOn(name)}
          label="Worksheet name (optional)"
          onChangeText={(text) => change({ name: text })}
          onStrong
          placeholder="e.g. 6.5 CM load development"
          readOnly={disabled}
          value={name}
        />
      </LdDisclosure>
      {fields.length > 0 ? (
        <Text style={common.muted}>{fields.map(({ label }) => label).join(' · ')}</Text>
      ) : (
        <Text accessibilityRole="alert" style={common.warning}>
          Select at least one measurement before printing or creating a batch.
        </Text>
      )}
      <LdButton
        disabled={cannotAct}
        label={`ENTER IN APP — ${LAYOUTS[layout].label}`}
        onPress={act(actions.onCreateBatch)}
        primary
      />

      <Field
        error={copiesNote(copies)}
        keyboardType="number-pad"
        label="Number of stock copies (1-50)"
        onChangeText={(text) => setCopies(text.replace(/\D/g, ''))}
        onStrong
        readOnly={disabled}
        value={copies}
      />
      <View style={common.row}>
        <LdButton disabled={cannotAct} label="PRINT FORM" onPress={act(actions.onPrint)} />
        <LdButton disabled={cannotAct} label="SHARE PDF" onPress={act(actions.onSharePdf)} />
      </View>
      <QuietLine onStrong texts={[WHAT_THE_CODE_SAYS]} />
    </LdSection>
  );
}
