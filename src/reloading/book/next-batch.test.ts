import { expect, test } from 'vitest';
import type { DialogRequest } from '../../platform/dialogs';
import { ENTRY_HEADER, entryValueInput } from '../editor/entry-form';
import { valueInputs } from '../editor/inputs';
import { newBatch } from '../testing/batches';
import { isNextBatch, settleNextBatch } from './next-batch';

type Texts = Readonly<Record<string, string>>;

const INPUTS = [...ENTRY_HEADER, ...valueInputs(newBatch(), entryValueInput)];
const textsIn = (batch = newBatch()): Texts =>
  Object.fromEntries(INPUTS.map(({ key, load }) => [key, load(batch)]).filter(([, text]) => text));
const withTyped = (texts: Texts, before = newBatch()) => ({
  batch: INPUTS.reduce((batch, { key, enter }) => (key in texts ? enter(batch, texts[key]!) : batch), before),
  entered: new Set(Object.keys(texts)),
});

const FIRST: Texts = {
  lot: 'Liga 1',
  loadedAt: '2026-05-01',
  intendedRoundCount: '50',
  powderChargeGrains: '42.5',
  notes: 'Deep',
  '1.0 coal': '71',
  '1.1 coal': '71.2',
  '1.1 remark': 'tight',
  '1.2 coal': '71.3',
};
const { batch: SAVED } = withTyped(FIRST);

test.each<[what: string, typed: Texts, hasStayed: boolean, isNext: boolean]>([
  ['another name', { lot: 'Liga 2' }, false, false],
  ['another name, still there after a save', { lot: 'Liga 2' }, true, true],
  ['another name and the same count', { lot: 'Liga 2', intendedRoundCount: '50' }, false, true],
  ['another name and length', { lot: 'Liga 2', '1.0 coal': '71.3' }, false, true],
  ['another length and charge', { '1.0 coal': '71.3', powderChargeGrains: '42.9' }, false, false],
  ['both, still there after a save', { '1.0 coal': '71.3', powderChargeGrains: '42.9' }, true, true],
  ['what was missing', { '1.3 coal': '71.3', '1.4 coal': '71.2' }, true, false],
  ['all but the name', { loadedAt: '2026-05-08', intendedRoundCount: '30', notes: 'Deeper' }, false, true],
])('%s over a saved batch: another batch %s', (_, typed, hasStayed, isNext) => {
  expect(isNextBatch(SAVED, { ...withTyped(typed, SAVED), hasStayed })).toBe(isNext);
});

test.each<[answer: string, holding: Texts]>([
  ['YES, KEEP IT', { notes: 'Deep', '1.1 remark': 'tight' }],
  ['NO, LEAVE IT EMPTY', {}],
])(
  'the next batch has all that was typed for it, also the same again; what else holds, its owner says: %s',
  (answer, holding) => {
    const typed = { lot: 'Liga 2', loadedAt: '2026-05-01', '1.0 coal': '71', '1.1 coal': '71.4' };
    const asked: DialogRequest[] = [];
    const dialogs = { show: (request: DialogRequest) => void asked.push(request) };
    let next = SAVED;
    settleNextBatch(SAVED, { ...withTyped(typed, SAVED), hasStayed: false }, dialogs, (batch) => {
      next = batch;
    });
    asked[0]?.buttons?.find(({ label }) => label === answer)?.onPress?.();
    expect(textsIn(next)).toEqual({
      ...typed,
      intendedRoundCount: '50',
      powderChargeGrains: '42.5',
      ...holding,
    });
  },
);
