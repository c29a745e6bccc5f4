import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import type { GenericTargetOutput } from '../library/generic-output';
import { TargetLibraryScreen } from './TargetLibraryScreen';

/**
 * Has to equal the chip's label letter for letter, as buttons are looked up by their full name.
 */
const PROMISE = 'I WILL PRINT AT 100% / ACTUAL SIZE AND VERIFY 20 mm';

/**
 * Each test gets new mocks and a new screen, so no calls or choices carry over.
 */
function open() {
  const output = {
    printGenericTargetDocument: vi.fn(async () => {}),
    exportGenericTargetPdfToFiles: vi.fn(async () => ({ status: 'cancelled', uri: null }) as const),
    shareGenericTargetPdf: vi.fn(async () => {
      throw new Error('Sharing is not available on this device.');
    }),
    saveGenericTargetPdf: vi.fn(),
  } satisfies GenericTargetOutput;
  const onBack = vi.fn();
  render(<TargetLibraryScreen onBack={onBack} output={output} />);
  return { output, onBack };
}

const button = (name: string) => screen.getByRole('button', { name });
const press = (name: string) => fireEvent.click(button(name));
/**
 * A button without the attribute counts as enabled, and a missing button throws instead of giving
 * false.
 */
const isDisabled = (name: string) => button(name).getAttribute('aria-disabled') === 'true';
const typeCopies = (value: string) =>
  fireEvent.change(screen.getByLabelText('Page copies (1–50)'), { target: { value } });

test('prints once the promise is given, and asks for it again for another size', async () => {
  const { output } = open();
  expect(screen.getByText(/^OPEN CIRCLE · 40 mm · 4-up A4 · 1 page/)).toBeTruthy();
  expect(isDisabled('PRINT TARGETS')).toBe(true);
  press(PROMISE);
  // The copies change after the promise was given, and printing still works: a new count does not
  // take the promise back.
  typeCopies('2');
  press('PRINT TARGETS');
  expect(await screen.findByText(/^Your browser has the PDF file/)).toBeTruthy();
  expect(output.printGenericTargetDocument).toHaveBeenCalledWith(
    { designId: 'open-circle', paperSize: 'a4', numberUp: 4, physicalSizeMm: 40, pageCopies: 2 },
    { actualSizeAcknowledged: true },
  );
  // A new size does take it back, although the print before it went well.
  press('50 mm');
  expect(isDisabled('PRINT TARGETS')).toBe(true);
});

test('shows what is being done, and does one thing at a time', async () => {
  const { output, onBack } = open();
  press('EXPORT PDF TO FILES');
  // Looked for without waiting: the mocked export answers only after the current code has run, so
  // the screen is still busy here.
  expect(screen.getByText('EXPORT PDF…')).toBeTruthy();
  // Both presses fall into the busy time and must have no effect, which the last two lines confirm
  // once the export has answered.
  press('SHARE PDF');
  press('← BACK');
  expect(await screen.findByText(/^Export cancelled\. The retained PDF remains/)).toBeTruthy();
  expect(output.shareGenericTargetPdf).not.toHaveBeenCalled();
  expect(onBack).not.toHaveBeenCalled();
});

test('a failure says why and keeps the choices', async () => {
  open();
  press('6-UP');
  press(PROMISE);
  press('SHARE PDF');
  expect(await screen.findByText('Sharing is not available on this device.')).toBeTruthy();
  expect(screen.getByText(/6-up A4/)).toBeTruthy();
  // The promise outlives the failure too, so printing is possible again at once.
  expect(isDisabled('PRINT TARGETS')).toBe(false);
});

test('nothing goes out without a whole count of copies', () => {
  open();
  press(PROMISE);
  // One above the limit. The promise has been given, so the count alone is what disables the
  // buttons.
  typeCopies('51');
  expect(screen.getByText('Enter a whole page-copy count from 1 to 50.')).toBeTruthy();
  expect(['PRINT TARGETS', 'EXPORT PDF TO FILES', 'SHARE PDF'].map(isDisabled)).toEqual([true, true, true]);
});
