/*
 * Checks when typing over a saved batch counts as the next one, and what then goes along with it.
 * Texts keyed by form input are entered into a batch, and the result is read back through the same
 * inputs. Questions to the owner are answered from a list, in the order in which they are asked.
 */
import { expect, test } from 'vitest';
import { createDefaultData } from '../../document/defaults';
import type { DialogRequest } from '../../platform/dialogs';
import type { LoadProfile } from '../../records/record-types';
import { storedBatchFromRecord } from '../batch/batch-row';
import { ENTRY_HEADER, entryValueInput } from '../editor/entry-form';
import { valueInputs } from '../editor/inputs';
import { newBatch } from '../testing/batches';
import { isNextBatch, settleNextBatch } from './next-batch';

type Texts = Readonly<Record<string, string>>;

const INPUTS = [...ENTRY_HEADER, ...valueInputs(newBatch(), entryValueInput)];
/**
 * Empty inputs are left out, so an exact comparison also proves that nothing else was filled.
 */
const textsIn = (batch = newBatch()): Texts =>
  Object.fromEntries(INPUTS.map(({ key, load }) => [key, load(batch)]).filter(([, text]) => text));
/**
 * Texts are entered in the order of INPUTS, not in their own. Each key counts as entered even if
 * its text equals what stood there, which is how the same count typed again is noticed.
 */
const withTyped = (texts: Texts, before = newBatch()) => ({
  batch: INPUTS.reduce((batch, { key, enter }) => (key in texts ? enter(batch, texts[key]!) : batch), before),
  entered: new Set(Object.keys(texts)),
  hasStayed: false,
  held: null,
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

// With the name unchanged, replaced header values count singly and all measured ones together as
// one. Length and charge make 2, which passes only the limit of 1 after a save. Filling empty
// places replaces nothing, while date, count and notes make 3, above the usual limit of 2.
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

const LOAD = { id: 'load-1', name: 'Match', powder: 'Harrier', powderChargeGrains: 41 } as LoadProfile;

/** The next batch, once its owner has given these answers, and the powder in it. */
function settled(typed: Texts, powder: string, answers: string[]) {
  const row = { ...storedBatchFromRecord(SAVED), powder };
  const document = { ...createDefaultData(), loads: [LOAD] };
  const dialogs = {
    show({ buttons }: DialogRequest) {
      const answer = answers.shift();
      // A label that is not on offer throws here, and so does a question for which no answer is
      // left, so an unexpected dialog fails the test.
      buttons!.find(({ label }) => label === answer)!.onPress?.();
    },
  };
  // Stays empty unless settleNextBatch goes on, which is how a cancelled move shows.
  let next = {};
  settleNextBatch(row, withTyped(typed, SAVED), { document, dialogs }, (batch, rounds) => {
    next = { ...textsIn(batch), powder: rounds.powder };
  });
  return next;
}

// The length 71.3 of round 1.2 is missing under both answers: nothing was typed for that round, so
// it is neither asked about nor kept. The remark of 1.1 is asked about because a length was typed
// beside it.
test.each<[answer: string, holding: Texts]>([
  ['YES, KEEP IT', { notes: 'Deep', '1.1 remark': 'tight' }],
  ['NO, LEAVE IT EMPTY', {}],
])(
  'the next batch has all that was typed for it, also the same again; what else holds, its owner says: %s',
  (answer, holding) => {
    const typed = { lot: 'Liga 2', loadedAt: '2026-05-01', '1.0 coal': '71', '1.1 coal': '71.4' };
    const seen = { intendedRoundCount: '50', powderChargeGrains: '42.5', powder: 'Harrier' };
    expect(settled(typed, 'Harrier', [answer])).toEqual({ ...typed, ...seen, ...holding });
  },
);

// Taking the load's recipe also takes its charge of 41, unless one was typed: 41.1 then stays.
// With the saved rounds, 42.5 goes along.
test.each<[answer: string, typed: Texts, rounds: Texts]>([
  ['THE SAME AS IN LIGA 1', {}, { powder: 'Kestrel', powderChargeGrains: '42.5' }],
  ['WHAT THE LOAD SAYS', {}, { powder: 'Harrier', powderChargeGrains: '41' }],
  ['WHAT THE LOAD SAYS', { powderChargeGrains: '41.1' }, { powder: 'Harrier', powderChargeGrains: '41.1' }],
])('where the load has another powder by now, the next batch gets %s %o', (answer, typed, rounds) => {
  // The second answer drops the old date and notes. The new batch then has today's date, so only
  // the rounds are matched.
  expect(settled({ lot: 'Liga 2', ...typed }, 'Kestrel', [answer, 'NO, LEAVE IT EMPTY'])).toMatchObject(
    rounds,
  );
});

// 43.5 is judged against what is known of the load's Harrier, not of Kestrel. Cancelling that
// question ends everything before the one about the remaining values.
test('a charge that was typed beside the former powder is judged beside the next one', () => {
  const typed = { lot: 'Liga 2', powderChargeGrains: '43.5' };
  expect(settled(typed, 'Kestrel', ['WHAT THE LOAD SAYS', 'CANCEL'])).toEqual({});
});
