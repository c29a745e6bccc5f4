/*
 * Draws a gallery of the app's widgets on one page, grouped by kind, to be looked at and tried by
 * hand. The groups share no state: each keeps in `useState` what its samples show and change.
 * Within a group, several widgets often hang on the same state, so that using one visibly moves
 * the others. Errors, progress and disabled looks are mostly fixed properties and don't answer to
 * what is typed. Nothing here is stored; dialogs and toasts are called through the platform
 * modules.
 */
import { type ReactNode, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { dialogs } from '../platform/dialogs';
import { toast } from '../platform/toast';
import { displayTemperature, storeTemperature } from '../shared/units';
import { AppLogo } from './AppLogo';
import { Button, type ButtonVariant, buttonStyles } from './Button';
import { ChoiceRow } from './ChoiceRow';
import { DisclosureSection } from './DisclosureSection';
import { DropdownField } from './DropdownField';
import { Empty } from './Empty';
import { Field } from './Field';
import { Form, useForm } from './form/Form';
import { FormFields } from './form/FormFields';
import { FormPage } from './form/FormPage';
import { type FormLine, formValues, mayBeBlank, numberField, textField } from './form/fields';
import { LockedField } from './LockedField';
import { NoticeLink } from './NoticeLink';
import { NumberField } from './NumberField';
import { OutputButtons } from './OutputButtons';
import { PageIntro } from './PageIntro';
import { PersistentRecordPane } from './PersistentRecordPane';
import { ProvenanceBadge } from './ProvenanceBadge';
import { Section } from './Section';
import { Stat, Stats } from './Stat';
import { LdButton } from './strong/LdButton';
import { LdChip } from './strong/LdChip';
import { LdInput } from './strong/LdInput';
import { LdOutcome } from './strong/LdOutcome';
import { LdCard, LdEmpty, LdNotice, LdSection } from './strong/panels';
import { loadDevelopmentCommonStyles as common } from './strong/styles';
import { pageStyles } from './styles/page';
import { ToggleLine } from './ToggleLine';
import { outdoorColors as colors } from './theme';

const variants: ButtonVariant[] = ['primary', 'secondary', 'success', 'danger', 'ghost'];
/**
 * `Buttons` passes the first entry as `working`, so the one that has a `meanwhile` text has to
 * stay first.
 */
const outputs = [
  { label: 'PRINT NOW', meanwhile: 'WORKING…', isPrimary: true },
  { label: 'EXPORT PDF TO FILES' },
  { label: 'SHARE PDF' },
];
const units = [
  { value: 'moa', label: 'MOA' },
  { value: 'mil', label: 'MRAD' },
  { value: 'inch', label: 'Inches at 100 yards' },
  { value: 'cm', label: 'Centimetres at 100 metres' },
];
/**
 * Values count from 0 and labels from 1: `rifle-0` is “Rifle 1”. Index 2 carries the long name in
 * place of “Rifle 3”, and `Choices` starts with it, so a label too long for its field is seen at
 * once.
 */
const rifles = Array.from({ length: 30 }, (_, index) => ({
  value: `rifle-${index}`,
  label: index === 2 ? 'Long-range rifle with the new barrel and the old scope' : `Rifle ${index + 1}`,
}));
const provenance = {
  badge: 'MEASURED / APPLIED · BENCH CHRONOGRAPH',
  detail: 'The mean of ten shots, applied on 3 May. Typing a new value makes it your own.',
};
/**
 * 200 lines, from “1. Record 1” to “200. Record 200”, give the dialog in `Dialogs` a message
 * longer than a screen.
 */
const longList = Array.from({ length: 200 }, (_, index) => `${index + 1}. Record ${index + 1}`).join('\n');

/** Every widget in every state; press and hold for the pressed looks. */
export function WidgetSamples() {
  return (
    <FormPage>
      <Logos />
      <Buttons />
      <Fields />
      <BatchForm />
      <Choices />
      <Sections />
      <Readings />
      <Panes />
      <DarkWidgets />
      <Dialogs />
    </FormPage>
  );
}

function Logos() {
  return (
    <View style={styles.dark}>
      <AppLogo />
      <AppLogo size="compact" />
    </View>
  );
}

/**
 * Every button here feeds one counter, which stands in the eyebrow. A disabled button that still
 * reacted would show there.
 */
function Buttons() {
  const [presses, setPresses] = useState(0);
  const press = () => setPresses(presses + 1);
  // A plain function that is called, not a component: a component defined in here would be a new
  // type at each render, and each press would mount its buttons anew. `state` is spread last, so
  // it wins over what stands before it.
  const each = (state: { compact?: boolean; disabled?: boolean }) => (
    <View style={buttonStyles.buttonRow}>
      {variants.map((variant) => (
        <Button
          key={variant}
          label={variant.toUpperCase()}
          onPress={press}
          style={buttonStyles.buttonGrow}
          variant={variant}
          {...state}
        />
      ))}
    </View>
  );
  return (
    <Section eyebrow={`PRESSED ${presses} TIMES`} title="Buttons">
      {each({})}
      {each({ disabled: true })}
      {each({ compact: true })}
      <Button label="USE THE RIFLE WITH THE NEW BARREL AND ALL OF ITS COMPATIBLE LOADS" onPress={press} />
      <View style={buttonStyles.buttonRow}>
        <Button compact label="EDIT" onPress={press} style={buttonStyles.buttonSmall} variant="ghost" />
        <Button compact label="ARCHIVE" onPress={press} style={buttonStyles.buttonSmall} variant="ghost" />
      </View>
      <OutputButtons buttons={outputs} onPress={press} />
      <OutputButtons buttons={outputs} disabled onPress={press} working={outputs[0]} />
    </Section>
  );
}

function Fields() {
  // Stands behind Name, E-mail and Password together: typing in one changes all three. The error
  // under E-mail is fixed and stays whatever is typed.
  const [text, setText] = useState('Long-range rifle');
  // Shared by Notes and Repeat, in the same way.
  const [notes, setNotes] = useState('');
  // Kept in Celsius, though the field shows and takes Fahrenheit: `display` and `store` convert on
  // the way out and in, and have to be each other's inverse. -4.5 °C is 23.9 °F. The locked field
  // below shows the state itself, or a dash when it is null, so the conversion can be checked by
  // eye.
  const [temperatureC, setTemperatureC] = useState<number | null>(-4.5);
  const [click, setClick] = useState<number | null>(0.25);
  return (
    <>
      <Section accent="blue" eyebrow="TEXT AND NUMBERS" title="Fields">
        <Field label="Name" onChangeText={setText} value={text} />
        <Field
          error="Enter an address such as you@example.org."
          keyboardType="email-address"
          label="E-mail"
          onChangeText={setText}
          value={text}
        />
        <View style={pageStyles.twoCol}>
          <View style={pageStyles.col}>
            <NumberField
              display={(celsius) => displayTemperature(celsius, 'f')}
              label="Temperature"
              onChangeValue={setTemperatureC}
              store={(fahrenheit) => storeTemperature(fahrenheit, 'f')}
              suffix="°F"
              value={temperatureC}
            />
          </View>
          <View style={pageStyles.col}>
            <NumberField label="Click value" onChangeValue={setClick} suffix="MOA" value={click} />
          </View>
        </View>
        <Field
          label="Notes"
          multiline
          onChangeText={setNotes}
          placeholder="Wind, light, mirage"
          value={notes}
        />
        <LockedField label="Stored temperature" value={`${temperatureC ?? '—'} °C`} />
      </Section>
      <View style={styles.dark}>
        <Field label="Password" onChangeText={setText} onStrong secureTextEntry value={text} />
        <Field error="Passwords differ." label="Repeat" onChangeText={setNotes} onStrong value={notes} />
      </View>
    </>
  );
}

/**
 * One table serves `useForm`, `FormFields` and `formValues`, which have to agree on the keys. An
 * entry is a field, an array of fields or a bare text. `satisfies` checks the table without
 * widening its type to `FormLine[]`. It stands outside the component, so it stays the same object
 * from render to render.
 */
const BATCH_LINES = [
  textField('lot', 'Lot', { missing: 'Enter a lot.', required: true }),
  [
    numberField('rounds', 'Rounds', { min: 1, whole: true, required: true }),
    {
      ...mayBeBlank(numberField('coal', 'COAL', { suffix: 'mm' }), null),
      // A length below 10 mm was probably meant in inches, so the converted one is offered: 2.8
      // gives 2.8 × 25.4 = “71.12”. 10 and more raise no doubt.
      doubt: (mm: number) =>
        mm < 10 ? { message: `${mm} mm? Inches?`, instead: (mm * 25.4).toFixed(2) } : undefined,
    },
  ],
  'How it was made',
  {
    ...textField('press', 'Press'),
    options: [
      { value: 'single', label: 'Single stage', hint: 'One die at a time' },
      { value: 'turret', label: 'Turret' },
    ],
  },
  textField('notes', 'Notes', { multiline: true }),
] satisfies FormLine[];

/** A whole form, as a subject describes it. */
function BatchForm() {
  // Starts with texts that give the form something to say: “5O” ends in the letter O and is no
  // number, and 2.8 is small enough for the doubt about inches. The state holds texts, not
  // numbers, so that an entry stays as it was typed.
  const [texts, setTexts] = useState({ press: 'single', rounds: '5O', coal: '2.8' });
  const form = useForm({
    name: 'batch',
    lines: BATCH_LINES,
    texts,
    // Copies the texts and replaces the one under `key`; the other fields keep theirs.
    onEnter: (key, text) => setTexts({ ...texts, [key]: text }),
  });
  // The values are read only after `check` has agreed, so the dialog never shows those of a
  // refused form. It shows them as JSON, so what the texts were turned into can be compared with
  // what was typed.
  const save = () =>
    form.check() && dialogs.show({ title: 'Saved', message: JSON.stringify(formValues(BATCH_LINES, texts)) });
  // `FormFields` gets the lines but not the form, so it has to stand inside the `Form` that does.
  return (
    <Form bar={{ save: { label: 'SAVE BATCH', onPress: save } }} form={form}>
      <Section eyebrow="ONE TABLE" title="Form">
        <FormFields lines={BATCH_LINES} />
      </Section>
    </Form>
  );
}

function Choices() {
  const [unit, setUnit] = useState('moa');
  // Both dropdowns write here, but only the first one shows it: a choice under “Spare rifle”
  // appears in the field above, while its own value is fixed.
  const [rifle, setRifle] = useState('rifle-2');
  return (
    <Section accent="orange" eyebrow="ONE OF SEVERAL" title="Choices">
      <ChoiceRow choices={units} label="Angular unit" onChange={setUnit} value={unit} />
      <DropdownField choices={rifles} label="Rifle" onChange={setRifle} value={rifle} />
      <DropdownField choices={rifles} label="Spare rifle" onChange={setRifle} value="" />
    </Section>
  );
}

function Sections() {
  // Opens and closes the first section, from its own heading as well as from the notice link. The
  // section marked CLOSED has a fixed `expanded`; pressing it moves the one above instead.
  const [open, setOpen] = useState(true);
  // Coriolis sets it and the locked line shows it too, so a disabled switch can be seen in both
  // positions without being pressed.
  const [on, setOn] = useState(true);
  return (
    <>
      <PageIntro
        body="A page begins with what it is for."
        eyebrow="PAGE INTRO"
        title="Equipment and standard settings"
      />
      <NoticeLink onPress={() => setOpen(!open)} text="COMPLETE PROFILE: Zero distance" />
      <DisclosureSection
        eyebrow="LIVE INPUTS"
        expanded={open}
        onToggle={() => setOpen(!open)}
        summary="600 m · 24 °C · 14 km/h from 12 o'clock"
        title="Range conditions"
      >
        <ToggleLine label="Coriolis" note="Uses latitude and azimuth." onChange={setOn} value={on} />
        <ToggleLine label="Spin drift" note="Always off here." onChange={setOn} value={!on} />
        <ToggleLine disabled label="Locked" note="Cannot be changed now." onChange={setOn} value={on} />
      </DisclosureSection>
      <DisclosureSection
        eyebrow="CLOSED"
        expanded={false}
        onToggle={() => setOpen(!open)}
        summary="A summary so long that it would fill the whole screen is cut after its second line, because a closed section should stay a glance and nothing more than that."
        title="A title that needs more than a single line"
      />
    </>
  );
}

/**
 * Holds no state. The middle tile has no note, which shows how tiles of unequal content stand in
 * one row; the third wraps below them. The same provenance is drawn whole and compact, for
 * comparison.
 */
function Readings() {
  return (
    <>
      <View style={styles.dark}>
        <Stats>
          <Stat label="ELEVATION" note="0.25 MOA turret" value="14.75 MOA" />
          <Stat label="WIND HOLD" value="2.50 MOA" />
          <Stat label="IMPACT SPEED" note="Supersonic / Mach 1.46" value="1637 fps" />
        </Stats>
      </View>
      <Section eyebrow="WHERE VALUES COME FROM" title="Provenance">
        <ProvenanceBadge provenance={provenance} />
        <ProvenanceBadge compact provenance={provenance} />
        <Empty text="No load of this rifle has been saved yet." />
      </Section>
    </>
  );
}

/**
 * Both panes stay mounted, and `shown` only decides which of them is active. A draft typed in the
 * first is still there after a visit to the second.
 */
function Panes() {
  const [shown, setShown] = useState('first');
  // The name is key, choice and test for `active` in one, so the lists below have to use the same
  // names. `renderContent` is a new function at each render, but the `Draft` it returns keeps its
  // type and place, and with them its state.
  const pane = (name: string): ReactNode => (
    <PersistentRecordPane active={shown === name} key={name} renderContent={() => <Draft name={name} />} />
  );
  return (
    <Section eyebrow="KEPT WHILE HIDDEN" title="Record panes">
      <ChoiceRow
        choices={['first', 'second'].map((name) => ({ value: name, label: name }))}
        label="Pane"
        onChange={setShown}
        value={shown}
      />
      {['first', 'second'].map(pane)}
    </Section>
  );
}

/**
 * The text has to be kept here and not in `Panes`: only state that dies with its component shows
 * whether a hidden pane is kept alive.
 */
function Draft({ name }: { name: string }) {
  const [draft, setDraft] = useState('');
  return <Field label={`Draft in the ${name} pane`} onChangeText={setDraft} value={draft} />;
}

const DARK_TEXTS = {
  notice: 'A notice tells what is good to know.',
  warning: 'A warning tells what could do harm.',
  empty: 'No run has been shot yet.',
};

/** Those of screens that are dark all over. */
function DarkWidgets() {
  // The two chips show it and its opposite, so exactly one of them is marked. The enabled buttons
  // and chips flip it, which moves the mark in the disabled row as well.
  const [chosen, setChosen] = useState(true);
  // Shared by the four inputs, the locked and the numeric one included. Typing in one shows how
  // the same text looks in the others.
  const [text, setText] = useState('Windy from the left');
  const press = () => setChosen(!chosen);
  // The first block is drawn twice, enabled and then disabled. The three outcomes at the end show
  // work under way, work with progress that can be cancelled, and a failure with nothing running.
  // The progress stands at 40 for good: its cancel only flips the chips.
  return (
    <LdSection eyebrow="ON DARK SCREENS" title="Dark widgets">
      {[false, true].map((disabled) => (
        <View key={String(disabled)} style={common.row}>
          <LdButton disabled={disabled} label="PRIMARY" onPress={press} primary />
          <LdButton disabled={disabled} label="SECONDARY" onPress={press} />
          <LdButton danger disabled={disabled} label="DANGER" onPress={press} />
          <LdButton compact disabled={disabled} label="COMPACT" onPress={press} />
          <LdChip disabled={disabled} label="CHOSEN" onPress={press} selected={chosen} />
          <LdChip disabled={disabled} label="NOT CHOSEN" onPress={press} selected={!chosen} />
        </View>
      ))}
      <LdInput label="Note" onChangeText={setText} value={text} />
      <LdInput disabled label="Locked note" onChangeText={setText} value={text} />
      <LdInput error="Enter a valid number." label="Charge" numeric onChangeText={setText} value={text} />
      <LdInput
        label="Long note"
        multiline
        note="Kept exactly as typed."
        onChangeText={setText}
        value={text}
      />
      <LdNotice>{DARK_TEXTS.notice}</LdNotice>
      <LdNotice warning>{DARK_TEXTS.warning}</LdNotice>
      <LdCard>
        <Text style={common.subheading}>A card</Text>
        <Text style={common.text}>It holds one item of a list.</Text>
        <Text style={common.muted}>12 rounds · 100 m</Text>
        <Text style={common.accent}>EXPLORATORY</Text>
        <Text style={common.warning}>Some settings were shot only once.</Text>
      </LdCard>
      <LdCard selected>
        <Text style={common.subheading}>The selected card</Text>
      </LdCard>
      <LdEmpty>{DARK_TEXTS.empty}</LdEmpty>
      <OutputButtons buttons={outputs} onPress={press} onStrong />
      <LdOutcome doing="Export PDF" hasFailed={false} text="" />
      <LdOutcome
        doing="Save results XLSX"
        hasFailed={false}
        progress={{ percent: 40, onCancel: press }}
        text=""
      />
      <LdOutcome doing={null} hasFailed text="Sharing is not available on this device." />
    </LdSection>
  );
}

/**
 * The first dialog only tells something; the second has a long message, three buttons and a way
 * out without an answer. None of those buttons carries a handler, so no record is touched
 * whichever is pressed.
 */
function Dialogs() {
  // Without `as const`, `look` would widen to any string once the object stands in a variable of
  // its own.
  const cancel = { label: 'CANCEL', look: 'cancel' } as const;
  return (
    <Section eyebrow="OVER EVERYTHING" title="Dialogs and toasts">
      <Button
        label="TELL"
        onPress={() => dialogs.show({ title: 'Rifle saved', message: 'It is ready to use.' })}
      />
      <Button
        label="ASK"
        onPress={() =>
          dialogs.show({
            title: 'Move 200 records to Trash?',
            message: longList,
            buttons: [cancel, { label: 'ARCHIVE INSTEAD' }, { label: 'MOVE TO TRASH', look: 'destructive' }],
            dismissable: true,
            // Tells that the dialog was left without an answer, which would otherwise pass unseen.
            onDismiss: () => toast.show('Nothing was changed.'),
          })
        }
      />
      <Button label="TOAST" onPress={() => toast.show('Press BACK again to close')} />
    </Section>
  );
}

/**
 * A dark ground for widgets whose text is light, such as the stats and the `onStrong` fields; on
 * the page itself they would be hard to read.
 */
const styles = StyleSheet.create({
  dark: { backgroundColor: colors.nav, borderRadius: 17, gap: 8, padding: 18 },
});
