import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { onceDrawn } from '../once-drawn';
import { PersistentRecordPane } from '../PersistentRecordPane';
import { Form, useForm } from './Form';
import { FormFields } from './FormFields';
import { FormInput } from './FormInput';
import { FormPage } from './FormPage';
import { type FormField, formValues, mayBeBlank, numberField, textField } from './fields';
import { withSides } from './sides';

const LINES = [
  textField('lot', 'Lot'),
  [numberField('rounds', 'Rounds'), mayBeBlank(numberField('coal', 'COAL', { suffix: 'mm' }), null)],
  textField('notes', 'Notes', { multiline: true }),
] as const;

function Batch({ name, onSave }: { name: string; onSave: (values: object) => void }) {
  const [texts, setTexts] = useState({ lot: '', rounds: '', coal: '', notes: '' });
  const form = useForm({
    name,
    lines: LINES,
    texts,
    onEnter: (key, text) => setTexts((current) => ({ ...current, [key]: text })),
  });
  const save = () => form.check() && onSave(formValues(LINES, texts));
  return (
    <Form bar={{ save: { label: `SAVE ${name}`, onPress: save } }} form={form}>
      <FormFields lines={LINES} />
    </Form>
  );
}

const input = (label: string) => screen.getByLabelText<HTMLInputElement>(label);
const type = (label: string, text: string) => fireEvent.change(input(label), { target: { value: text } });
const save = () => fireEvent.click(screen.getByRole('button', { name: 'SAVE batch' }));

test('is saved only when every field can be read, and goes to the first that can’t', async () => {
  const onSave = vi.fn();
  render(<Batch name="batch" onSave={onSave} />);
  type('Rounds', '5O');
  type('COAL', '2.8 gr');
  save();
  screen.getByText('Rounds must be a valid number.');
  screen.getByText('COAL must be a number in mm.');
  await waitFor(() => expect(document.activeElement).toBe(input('Rounds')));
  expect(input('Rounds').value).toBe('5O');
  expect(onSave).not.toHaveBeenCalled();

  type('Rounds', '50');
  expect(screen.queryByText(/^Rounds must/)).toBeNull();
  type('COAL', '71,1 mm');
  expect(input('COAL').value).toBe('71,1 mm');
  save();
  expect(onSave).toHaveBeenCalledExactlyOnceWith({ lot: '', rounds: 50, coal: 71.1, notes: '' });
});

test('takes nobody out of the field that they touched meanwhile: their number would end in another', async () => {
  render(<Batch name="batch" onSave={() => {}} />);
  type('Rounds', '5O');
  save();
  fireEvent.mouseDown(input('Lot'));
  act(() => input('Lot').focus());
  fireEvent.mouseUp(input('Lot'));
  await act(() => new Promise<void>(onceDrawn));
  expect(document.activeElement).toBe(input('Lot'));
});

test('a press on a button arrives before the page moves for what is wrong with the field that it left', async () => {
  render(<Batch name="batch" onSave={() => {}} />);
  const button = screen.getByRole('button', { name: 'SAVE batch' });
  fireEvent.focus(input('Rounds'));
  type('Rounds', '5O');
  fireEvent.mouseDown(button);
  fireEvent.blur(input('Rounds'));
  expect(screen.queryByRole('alert')).toBeNull();
  fireEvent.mouseUp(button);
  await screen.findByRole('alert');
});

test('a field that was emptied says what is missing after the save, though the press was the way out of it', async () => {
  render(<Batch name="batch" onSave={() => {}} />);
  const button = screen.getByRole('button', { name: 'SAVE batch' });
  act(() => input('Rounds').focus());
  type('Rounds', '50');
  type('Rounds', '');
  fireEvent.mouseDown(button);
  act(() => input('Rounds').blur());
  expect(screen.queryByRole('alert')).toBeNull();
  fireEvent.mouseUp(button);
  fireEvent.click(button);
  await act(() => new Promise<void>(onceDrawn));
  screen.getByText('Rounds must be a valid number.');
});

test('tells a mistyped number once its field is left, not while it is typed', () => {
  render(<Batch name="batch" onSave={() => {}} />);
  fireEvent.focus(input('Rounds'));
  type('Rounds', '-');
  expect(screen.queryByRole('alert')).toBeNull();
  fireEvent.blur(input('Rounds'));
  expect(screen.getByRole('alert').textContent).toBe('Rounds must be a valid number.');
});

function Dope({ onEnter }: { onEnter: (text: string) => void }) {
  const [texts, setTexts] = useState({ elevation: '2.7501974074606275' });
  const form = useForm({
    name: 'dope',
    lines: [],
    texts,
    known: { elevation: '2.7501974074606275' },
    onEnter(_, elevation) {
      setTexts({ elevation });
      onEnter(elevation);
    },
  });
  return (
    <Form bar={{ save: { label: 'SAVE', onPress() {} } }} form={form}>
      <FormInput field={numberField('elevation', 'Elevation', { unit: 'MOA' })} />
    </Form>
  );
}

test('a calculated value is shown with the decimals that it is worth, and keeps the others until it is changed', () => {
  const onEnter = vi.fn();
  render(<Dope onEnter={onEnter} />);
  expect(input('Elevation').value).toBe('2.75');
  type('Elevation', '2.7');
  type('Elevation', '2.75');
  expect(onEnter.mock.calls).toEqual([['2.7'], ['2.7501974074606275']]);
});

const LOAD = [
  {
    ...numberField('velocity', 'Velocity'),
    doubt: (fps: number) =>
      fps < 900 ? { message: `${fps} fps? Metres per second?`, instead: String(fps * 3) } : undefined,
  },
];

interface LoadProps {
  known: string;
  onSave: (values: object) => void;
  lines?: readonly FormField[];
}

function Load({ known, onSave, lines = LOAD }: LoadProps) {
  const [texts, setTexts] = useState({ velocity: known });
  const form = useForm({
    name: 'load',
    lines,
    texts,
    known: { velocity: known },
    onEnter: (key, text) => setTexts((current) => ({ ...current, [key]: text })),
  });
  const save = () => form.check() && onSave(formValues(lines, texts));
  const bar = { save: { label: 'SAVE batch', onPress: save } };
  return (
    <Form bar={bar} form={form}>
      <FormFields lines={lines} />
    </Form>
  );
}

test('a value that looks like a slip counts once it is confirmed or changed, and what was there is not asked about', () => {
  const onSave = vi.fn();
  const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
  render(<Load known="800" onSave={onSave} />);
  save();
  expect(onSave).toHaveBeenLastCalledWith({ velocity: 800 });

  type('Velocity', '835');
  expect(screen.queryByRole('alert')).toBeNull();
  save();
  expect(onSave).toHaveBeenCalledTimes(1);
  expect(screen.getByRole('alert').textContent).toBe('835 fps? Metres per second?');
  press('Keep 835 as Velocity');
  fireEvent.blur(input('Velocity'));
  expect(screen.queryByRole('alert')).toBeNull();
  save();
  expect(onSave).toHaveBeenLastCalledWith({ velocity: 835 });

  type('Velocity', '2,650');
  fireEvent.blur(input('Velocity'));
  // Nobody keeps 2.65 for a number that reads like thousands.
  expect(screen.queryByRole('button', { name: /^Keep/ })).toBeNull();
  press('Change Velocity to 2650');

  type('Velocity', '840');
  fireEvent.blur(input('Velocity'));
  press('Change Velocity to 2520');
  save();
  expect(onSave).toHaveBeenLastCalledWith({ velocity: 2520 });
});

test('a save goes on once its question is answered, unless something was typed since', () => {
  const onSave = vi.fn();
  const keep = () => fireEvent.click(screen.getByRole('button', { name: /^Keep/ }));
  render(<Load known="" onSave={onSave} />);
  type('Velocity', '835');
  save();
  keep();
  expect(onSave).toHaveBeenCalledExactlyOnceWith({ velocity: 835 });

  type('Velocity', '840');
  save();
  type('Velocity', '845');
  fireEvent.blur(input('Velocity'));
  keep();
  expect(onSave).toHaveBeenCalledTimes(1);
});

test('an answer leads to the next question of the save, which may stand out of sight', async () => {
  const onSave = vi.fn();
  const keep = (name: string) => fireEvent.click(screen.getByRole('button', { name: `Keep ${name}` }));
  const drawn = () => act(() => new Promise<void>(onceDrawn));
  const [velocity] = LOAD;
  const lines = [velocity!, { ...velocity!, key: 'slowest', label: 'Slowest' }] as FormField[];
  render(<Load known="" lines={lines} onSave={onSave} />);
  type('Velocity', '835');
  type('Slowest', '825');
  save();
  await drawn();
  keep('835 as Velocity');
  await drawn();
  expect(document.activeElement).toBe(input('Slowest'));
  keep('825 as Slowest');
  expect(onSave).toHaveBeenCalledExactlyOnceWith({ velocity: 835, slowest: 825 });

  type('Velocity', '840');
  type('Slowest', '830');
  save();
  type('Slowest', '820');
  fireEvent.blur(input('Slowest'));
  act(() => input('Velocity').focus());
  keep('840 as Velocity');
  await drawn();
  // Whoever types goes their own way.
  expect(document.activeElement).toBe(input('Velocity'));
});

test('the enter key goes on to the next field, whose number is selected', () => {
  render(<Batch name="batch" onSave={() => {}} />);
  type('Rounds', '600');
  act(() => input('Lot').focus());
  fireEvent.keyDown(input('Lot'), { key: 'Enter' });
  expect(document.activeElement).toBe(input('Rounds'));
  expect([input('Rounds').selectionStart, input('Rounds').selectionEnd]).toEqual([0, 3]);
});

test('a page docks the save button of the form that is shown', () => {
  const page = (shown: string) => (
    <FormPage>
      {['first', 'second'].map((name) => (
        <PersistentRecordPane
          active={name === shown}
          key={name}
          renderContent={() => <Batch name={name} onSave={() => {}} />}
        />
      ))}
    </FormPage>
  );
  const { rerender } = render(page('first'));
  const docked = () => screen.getAllByRole('button').map(({ textContent }) => textContent);
  expect(docked()).toEqual(['SAVE first']);
  rerender(page('second'));
  expect(docked()).toEqual(['SAVE second']);
});

const CHARGE = {
  ...numberField('charge', 'Charge'),
  doubt: (grains: number, most: number) =>
    grains > most ? { message: `${grains} gr, though ${most} gr is the most?` } : undefined,
};

function Recipe({ most, onSave }: { most: number; onSave: () => void }) {
  const texts = { charge: '42' };
  const beside = { subject: most, knownSubject: 45 };
  const form = useForm({
    name: 'recipe',
    lines: [CHARGE],
    texts,
    known: texts,
    ...beside,
    onEnter: () => {},
  });
  return (
    <Form bar={{ save: { label: 'SAVE batch', onPress: () => form.check() && onSave() } }} form={form}>
      <FormFields lines={[CHARGE]} />
    </Form>
  );
}

test('what was there, or was confirmed, is asked about again once it is judged beside another value', () => {
  const onSave = vi.fn();
  const { rerender } = render(<Recipe most={45} onSave={onSave} />);
  save();
  expect(onSave).toHaveBeenCalledTimes(1);
  for (const most of [41, 40]) {
    rerender(<Recipe most={most} onSave={onSave} />);
    save();
    expect(screen.getByRole('alert').textContent).toBe(`42 gr, though ${most} gr is the most?`);
    fireEvent.click(screen.getByRole('button', { name: 'Keep 42 as Charge' }));
  }
  expect(onSave).toHaveBeenCalledTimes(3);
});

function Notes() {
  const texts = { charge: '42' };
  const form = useForm({ name: 'notes', lines: [CHARGE], texts, subject: 41, onEnter: () => {} });
  return (
    <Form bar={{ save: { label: 'SAVE batch', onPress: () => form.check() } }} form={form}>
      <FormInput field={numberField('charge', 'Charge')} />
    </Form>
  );
}

test('what keeps a field from being saved stays told there, however the page draws it', async () => {
  render(<Notes />);
  save();
  fireEvent.blur(input('Charge'));
  await act(() => new Promise((done) => setTimeout(done, 300)));
  expect(screen.getByRole('button', { name: 'Keep 42 as Charge' })).toBeTruthy();
});

const GROUP = [
  numberField('distance', 'Distance'),
  {
    ...numberField('size', 'Group size'),
    doubt: (_: number, { distance }: { distance: string }) =>
      distance ? undefined : { message: 'The distance is missing. Leave it so?' },
  },
];

function Group() {
  const [texts, setTexts] = useState({ distance: '', size: '' });
  const onEnter = (key: string, text: string) => setTexts((current) => ({ ...current, [key]: text }));
  const form = useForm({ name: 'group', lines: GROUP, texts, onEnter });
  return (
    <Form bar={{ save: { label: 'SAVE batch', onPress: () => form.check() } }} form={form}>
      <FormFields lines={GROUP} />
    </Form>
  );
}

test('a doubt ends with what raised it, wherever that was typed', async () => {
  render(<Group />);
  type('Group size', '0.8');
  fireEvent.blur(input('Group size'));
  await screen.findByText('The distance is missing. Leave it so?');
  type('Distance', '100');
  fireEvent.blur(input('Distance'));
  await waitFor(() => expect(screen.queryByRole('alert')).toBeNull());
});

const POWDER = [
  textField('powder', 'Powder'),
  {
    ...numberField('charge', 'Charge'),
    doubt: (grains: number, { powder }: { powder: string }) =>
      powder === 'Fast' && grains > 38 ? { message: 'Too much of this powder?' } : undefined,
  },
];

function Rounds({ most = 50 }: { most?: number }) {
  const [texts, setTexts] = useState({ powder: 'Slow', charge: '39' });
  const onEnter = (key: string, text: string) => setTexts((current) => ({ ...current, [key]: text }));
  const subject = { ...texts, powder: most < 39 ? 'Fast' : texts.powder };
  const form = useForm({ name: 'rounds', lines: POWDER, texts, subject, onEnter });
  return (
    <Form bar={{ save: { label: 'SAVE batch', onPress: () => form.check() } }} form={form}>
      <FormFields lines={POWDER} />
    </Form>
  );
}

test('what a field says follows from the others, and from the records around it, before anybody saves', () => {
  const { rerender } = render(<Rounds />);
  const doubt = () => screen.queryByText('Too much of this powder?');
  type('Powder', 'Fast');
  expect(doubt()).toBeNull();
  fireEvent.blur(input('Powder'));
  expect(doubt()).toBeTruthy();
  type('Powder', 'Slow');
  fireEvent.blur(input('Powder'));
  expect(doubt()).toBeNull();
  rerender(<Rounds most={38} />);
  expect(doubt()).toBeTruthy();
});

const BULLET = [
  {
    ...numberField('diameter', 'Diameter'),
    doubt: (inches: number) => (inches > 1 ? { message: 'Millimetres?', instead: '0.308' } : undefined),
  },
  {
    ...numberField('g7', 'G7'),
    doubt: (_: number, { diameter }: { diameter: string }) =>
      Number(diameter) > 1 ? { message: 'Too much for this diameter?' } : undefined,
  },
];

function Bullet() {
  const [texts, setTexts] = useState({ diameter: '7.82', g7: '0.218' });
  const onEnter = (key: string, text: string) => setTexts((current) => ({ ...current, [key]: text }));
  const form = useForm({ name: 'bullet', lines: BULLET, texts, onEnter });
  return (
    <Form bar={{ save: { label: 'SAVE batch', onPress: () => form.check() } }} form={form}>
      <FormFields lines={BULLET} />
    </Form>
  );
}

test('a doubt ends with what raised it, also where that was changed by a press', () => {
  render(<Bullet />);
  save();
  screen.getByText('Too much for this diameter?');
  fireEvent.click(screen.getByRole('button', { name: 'Change Diameter to 0.308' }));
  expect(screen.queryByRole('alert')).toBeNull();
});

const SO_LITTLE = { message: 'So little? Grams?', instead: '45.5', needsUnit: 'grains' };
const WEIGHED = [
  {
    ...numberField('charge', 'Charge', { suffix: 'gr' }),
    doubt: (grains: number) => (grains < 5 ? SO_LITTLE : undefined),
  },
];

function Charge({ onSave }: { onSave: (charge: string) => void }) {
  const [texts, setTexts] = useState({ charge: '' });
  const form = useForm({
    name: 'batch',
    lines: WEIGHED,
    texts,
    onEnter: (_, charge) => setTexts({ charge }),
  });
  return (
    <Form
      bar={{ save: { label: 'SAVE batch', onPress: () => form.check() && onSave(texts.charge) } }}
      form={form}
    >
      <FormFields lines={WEIGHED} />
    </Form>
  );
}

test('what would be dangerous if it was meant in another unit counts only with its own, and no button keeps it', () => {
  const onSave = vi.fn();
  render(<Charge onSave={onSave} />);
  for (const typed of ['2.95', '2.95 gr']) {
    type('Charge', typed);
    save();
    screen.getByText('So little? Grams? If not, write “2.95 grains”.');
    expect(screen.getAllByRole('button').map(({ textContent }) => textContent)).toEqual([
      'CHANGE TO 45.5',
      'SAVE batch',
    ]);
  }
  type('Charge', '2.95 grains');
  save();
  fireEvent.click(screen.getByRole('button', { name: /^Keep/ }));
  expect(onSave).toHaveBeenCalledExactlyOnceWith('2.95');
});

const HEIGHT = withSides(mayBeBlank(numberField('height', 'Height', { min: 0 }), null), ['HIGH', 'LOW']);

function Impact({ onText }: { onText: (text: string) => void }) {
  const [texts, setTexts] = useState({ height: '' });
  const onEnter = (_: string, height: string) => {
    onText(height);
    setTexts({ height });
  };
  const form = useForm({ name: 'impact', lines: [HEIGHT], texts, onEnter });
  return (
    <Form bar={{ save: { label: 'SAVE', onPress: () => form.check() } }} form={form}>
      <FormFields lines={[HEIGHT]} />
    </Form>
  );
}

test('a pressed side stays for the next number, and a typed minus goes with its own', () => {
  const onText = vi.fn();
  render(<Impact onText={onText} />);
  const after = (text: string) => {
    type('Height', text);
    return [onText.mock.lastCall?.[0], input('Height').value];
  };
  const press = (side: string) =>
    fireEvent.click(screen.getByRole('radio', { name: `Height direction: ${side}` }));
  expect(after('6')).toEqual(['6', '6']);
  press('LOW');
  expect(after('7')).toEqual(['-7', '7']);
  expect(after('-4')).toEqual(['-4', '-4']);
  expect(after('5')).toEqual(['5', '5']);
  fireEvent.click(screen.getByRole('button', { name: 'SAVE' }));
  screen.getByText('Choose HIGH or LOW.');
  press('HIGH');
  expect(after('8')).toEqual(['+8', '8']);
  // Pressed back, it is the same text as was typed.
  after('-4');
  press('HIGH');
  press('LOW');
  expect(after('9')).toEqual(['-9', '9']);
});
