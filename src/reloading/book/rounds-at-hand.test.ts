/*
 * Builds small in-memory documents around one load and one box of rounds, and checks when a box
 * above a published maximum is told to whoever is about to fire. A helper changes one fact of a
 * document, such as its lifecycle, its count or its rifle, and the result goes through
 * cautionsAtHand or, for the batches, through BATCHES. The later tests apply changes one after
 * another, so each stage starts from the document that the one before returned. Nothing is shared
 * between tests but constants, and the helpers return new documents.
 */
import { expect, test } from 'vitest';
import { exampleLoad } from '../../ballistics/testing/firing-solution-examples';
import type { LocalData } from '../../document/local-data';
import { normalizeData } from '../../document/normalize';
import { answerTo, withConfirmed } from '../../records/called-right';
import { endedWarnings, readBefore, saidOfEnded, seenAboveIn } from '../../records/charges/ended-warnings';
import { powderQuestion } from '../../records/charges/names/powder-question';
import { withMaximumOfBook } from '../../records/charges/published/entered-maximum';
import { withMaximumOfRifle } from '../../records/charges/published/maximum-of-rifle';
import { allAbove, NO_ROUNDS } from '../../records/charges/warned-rounds';
import { withFormer } from '../../records/names/former-records';
import { memoryDocuments } from '../../records/testing/memory-documents';
import { atOnce } from '../../shared/in-turns';
import { membersOf } from '../../shared/stored-values';
import { POWDER_CHARGE_KEY } from '../batch/flat-values';
import { setManualReloadRoundValue } from '../batch/manual-entry';
import { withRoundsSpent } from '../batch/spent-rounds';
import { findBatchRow, withRecordBatch } from '../batch/stored-batches';
import { askedAtBatch } from '../editor/batch-notices';
import { newBatch } from '../testing/batches';
import { createReloadWorksheetTemplate } from '../worksheet/template';
import { BATCHES, type BoxAtHand, cautionsAtHand } from './rounds-at-hand';

/**
 * At 42.8 gr the load stays below the 43 gr of PUBLISHED, so a message about exceeding 43 gr has
 * to come from the box and not from the load itself.
 */
const LOAD = { ...exampleLoad, powder: 'Harrier', powderChargeGrains: 42.8 };
const FORMER = { ...LOAD, id: 'former', name: 'Former' };
const { rifleId, cartridge, bullet, bulletWeightGrains, powder } = LOAD;
/**
 * The box and the maximum both take these four values. Unless a test overrides one of them, the
 * maximum is for what is in the box.
 */
const ROUNDS = { cartridge, bullet, bulletWeightGrains, powder };
const PUBLISHED = {
  ...{ planId: 'p', plan: 'Ladder', rifleId, ...ROUNDS },
  mostGrains: 43,
};
const putAway = (state: 'active' | 'archived' | 'trashed') => ({
  lifecycle: { state, changedAt: '2026-03-01' },
});

/**
 * The default box holds 45 gr, 2 gr above the maximum. The overrides are spread last, so a case
 * can replace any default, its load and powder included. A second argument replaces the list of
 * loads, which a box of another load needs.
 */
const recordWith = (box: object, loads = [LOAD]): LocalData =>
  memoryDocuments({
    loads,
    publishedCharges: [PUBLISHED],
    reloadBatches: [
      {
        id: 'box',
        loadId: LOAD.id,
        loadedAt: '2026-02-14',
        lot: 'Box',
        powderChargeGrains: 45,
        ...ROUNDS,
        ...box,
      },
    ],
  } as unknown as Partial<LocalData>).latest();

/** Each of its rounds was weighed. */
function weighedBox(...charges: string[]): LocalData {
  // The sheet has a row for each round, so one box can hold different charges. With 42.8 and 45,
  // likestRound moves the load's 42.8 into that range and gets 42.8, so the box may be the one
  // meant. With 44 and 45 it gets 44, which counts as another round.
  const template = createReloadWorksheetTemplate({
    layout: 'individual_rounds',
    builtInFieldKeys: [POWDER_CHARGE_KEY],
  });
  const batch = newBatch({ id: 'box', loadId: LOAD.id, template, intendedRoundCount: charges.length });
  const weighed = charges.reduce(
    (filled, charge, rowIndex) =>
      setManualReloadRoundValue(filled, { pageIndex: 1, rowIndex, fieldKey: POWDER_CHARGE_KEY }, charge),
    batch,
  );
  // The default box is taken out first. Otherwise its 45 gr would stand in the document beside the
  // weighed rounds.
  return withRecordBatch({ ...recordWith({}), reloadBatches: [] }, weighed, ROUNDS);
}

/**
 * The former record is made while the load is still listed, and the list is cut down after that.
 * The box's loadId then matches no load, and boxesAbove has to fall back on formerLoad.
 */
const deleted = (document: LocalData): LocalData => ({
  ...withFormer(document, { kind: 'load', id: FORMER.id }, '2026-03-01'),
  loads: [LOAD],
});

const spent = (document: LocalData): LocalData => withRoundsSpent(document, ['box']);
/**
 * The changes go into the flat row and into its recordV2 alike, so the two don't contradict each
 * other whichever is read. Every batch of the document gets them.
 */
const reloaded = (document: LocalData, as: object): LocalData => ({
  ...document,
  reloadBatches: document.reloadBatches.map((row) => ({
    ...row,
    ...as,
    recordV2: { ...(row.recordV2 as object), ...as },
  })),
});
/** Nobody has said how many rounds it has: only those are known that were measured. */
const measuredInto = (document: LocalData, measuredRoundCount: number): LocalData =>
  reloaded(document, { intendedRoundCount: null, aggregate: { measuredRoundCount } });
const sheetOf = (rounds: number): LocalData => measuredInto(recordWith({}), rounds);
/**
 * Keeps two members of what was said and drops whatever else was stored with them. Six rounds
 * measured after three bring the warning back in the full form, but not in this one.
 */
const saidBefore = (document: LocalData): LocalData =>
  reloaded(document, {
    saidOfRounds: { areSpent: true, of: membersOf(document.reloadBatches[0]!.saidOfRounds).of },
  });
/** Its owner has read that it is above the maximum, and moved it to Trash. */
const inTrash = (document: LocalData): LocalData =>
  withRoundsSpent(reloaded(document, putAway('trashed')), ['box'], { areSpent: true, inTrash: true });
function ofOtherRifle(cartridge: string, cartridgeAnswers: readonly object[] = []): LocalData {
  // The former load and the maximum move to the other rifle and cartridge together, so the box
  // stays above a maximum that is for it. Whether it is told then turns on whether the cartridge
  // fits the rifle in use.
  const other = { rifleId: 'another', cartridge };
  return {
    ...recordWith({ loadId: 'former', cartridge }, [LOAD, { ...FORMER, ...other }]),
    publishedCharges: [{ ...PUBLISHED, ...other }],
    rifles: [{ id: rifleId, cartridgeAnswers }] as never,
  };
}
/** Two phones had told of one box: the account that is right has less in it. */
function thrownAway(): LocalData {
  const document = recordWith({ ...putAway('trashed'), copyOf: 'right' });
  // Its 41 gr is below 43, so the right account raises no warning of its own. A warning here could
  // only come from the copy with 45 gr.
  const [right] = recordWith({ id: 'right', powderChargeGrains: 41 }).reloadBatches;
  return { ...document, reloadBatches: [...document.reloadBatches, right!] };
}
/** So many rounds on each day, which two chronographs have seen. */
const measured = (days: readonly number[]): LocalData => ({
  ...recordWith({ rounds: 50 }),
  chronographSessions: days.flatMap((count, day) =>
    [1, 2].map((device) => ({
      id: `${day} ${device}`,
      createdAt: '2026-05-09T10:00:00Z',
      fromBox: { id: 'box', name: 'Box' },
      facts: { firedOn: `2026-05-0${day + 1}` },
      rawVelocitiesFps: Array(count).fill(2700),
    })),
  ) as unknown as LocalData['chronographSessions'],
});

// With undefined, each box above the maximum that fits the rifle is told; with an id, that box is
// judged; with null, a box stays only if it is of this very load and holds nearly the same. So
// 43.1 gr is still told beside a load of 42.8, and 45 gr isn't. Two chronographs that saw the same
// day don't add up: days of 20 and 30 use up a box of 50, while 20 and 29 leave one round, and the
// box is still told.
test.each<[string, LocalData, BoxAtHand, boolean]>([
  ['nobody has said which rounds it is', recordWith({}), undefined, true],
  ['it is taken', recordWith({}), 'box', true],
  ['its shooter takes what the load has now', recordWith({}), null, false],
  ['it has nearly what the load has now', recordWith({ powderChargeGrains: 43.1 }), null, true],
  ['some of its rounds have what the load has now', weighedBox('42.8', '45'), null, true],
  ['none of its rounds has what the load has now', weighedBox('44', '45'), null, false],
  ['it holds no more than is published', recordWith({ powderChargeGrains: 43 }), undefined, false],
  ['it is archived', recordWith(putAway('archived')), undefined, true],
  ['only its record was cleared away', recordWith(putAway('trashed')), undefined, true],
  ['it was cleared away with its rounds', inTrash(recordWith({})), undefined, false],
  ['its record is back from Trash', reloaded(inTrash(recordWith({})), putAway('active')), undefined, true],
  ['it is the account of a box that its owner threw away', thrownAway(), undefined, false],
  [
    'its owner has said that none of its rounds are left',
    spent(recordWith({ rounds: 50 })),
    undefined,
    false,
  ],
  [
    'more was loaded into it since',
    reloaded(spent(recordWith({ rounds: 50 })), { intendedRoundCount: 80 }),
    undefined,
    true,
  ],
  ['more rounds were measured since', measuredInto(spent(sheetOf(3)), 6), undefined, true],
  ['as many rounds were measured since', measuredInto(spent(sheetOf(3)), 3), undefined, false],
  [
    'more rounds were measured since an earlier release kept that none are left',
    measuredInto(saidBefore(spent(sheetOf(3))), 6),
    undefined,
    false,
  ],
  [
    'it was filled again with as many',
    reloaded(spent(recordWith({ rounds: 50 })), { loadedAt: '2026-06-01' }),
    undefined,
    true,
  ],
  [
    'some of its rounds got more since',
    reloaded(spent(recordWith({ rounds: 50 })), { grainsOfSome: 46 }),
    undefined,
    true,
  ],
  [
    'it was filled again once all of its rounds were measured',
    reloaded(measured([20, 30]), { loadedAt: '2026-06-01' }),
    undefined,
    true,
  ],
  ['all of its rounds were measured', measured([20, 30]), undefined, false],
  ['some of its rounds were measured', measured([20, 29]), undefined, true],
  [
    'its own load is in Trash',
    recordWith({ loadId: 'former' }, [LOAD, { ...FORMER, ...putAway('trashed') } as typeof LOAD]),
    undefined,
    true,
  ],
  ['its own load is deleted', deleted(recordWith({ loadId: 'former' }, [LOAD, FORMER])), undefined, true],
  [
    'it is of another rifle’s load, and fits',
    recordWith({ loadId: 'former' }, [LOAD, { ...FORMER, rifleId: 'another' }]),
    undefined,
    true,
  ],
  [
    'the same lies there, and its shooter takes what the load in use has',
    recordWith({ loadId: 'former' }, [LOAD, FORMER]),
    null,
    false,
  ],
  [
    'its own load has another rifle and cartridge since, and it fits',
    recordWith({ loadId: 'former' }, [LOAD, { ...FORMER, rifleId: 'another', cartridge: '.22 LR' }]),
    undefined,
    true,
  ],
  [
    'it is of another rifle’s load, whose cartridge may be the same by another name',
    ofOtherRifle('Kräm'),
    undefined,
    true,
  ],
  [
    'the rifle’s owner has said that these names mean two cartridges',
    ofOtherRifle('Kräm', [{ names: ['Kräm', cartridge], isSame: false }]),
    undefined,
    false,
  ],
  ['it is of another cartridge', ofOtherRifle('.308 Winchester'), undefined, false],
  [
    'it is of another cartridge, which only its load says',
    reloaded(ofOtherRifle('.308 Winchester'), { cartridge: '' }),
    undefined,
    false,
  ],
])('a box above the maximum is told where %s', (_, document, box, isTold) => {
  const told = cautionsAtHand(LOAD, document, box).map(({ message }) => message);
  // Other cautions may stand in the list as well. Only a message that names the 43 gr counts as
  // telling of the box.
  expect(
    told.some((message) => /43 gr as the most|exceeds the published maximum of 43 gr/.test(message)),
  ).toBe(isTold);
});

test('a box of which only its owner knows whether a maximum is its own isn’t said to hold too much', () => {
  // Entered while its rifle was called another cartridge's.
  const publishedCharges = [{ ...PUBLISHED, cartridge: '.300 WSM' }];
  // The cautions of the load come first in the list and carry no batchId, so this finds the first
  // one that is about a box.
  const told = (powderChargeGrains: number) =>
    cautionsAtHand(
      LOAD,
      { ...recordWith({ powderChargeGrains }), publishedCharges } as LocalData,
      undefined,
    ).find(({ batchId }) => batchId);
  expect(told(42)).toMatchObject({
    title: expect.stringMatching(/^Whose maximum is it for/),
    message: expect.stringContaining('Which of the two names had you looked up?'),
  });
  // 45 gr is above the entered 43, so the question gives way to a plain warning. Several dangers
  // share this title, so it doesn't show which of them was found.
  expect(told(45)?.title).toMatch(/^Don’t fire/);
});

// The box holds 45 gr: too much for the old rifle, which is held to the book's 43, and within the
// 46 that was entered for the new one.
test('a box that was loaded for a rifle which takes more is told where another one may fire it', () => {
  const rifles = ['old', 'new'].map((id) => ({ id, name: id, caliber: cartridge }));
  const [old, modern] = rifles.map(({ id }) => ({ ...LOAD, id: `of ${id}`, rifleId: id })) as [
    typeof LOAD,
    typeof LOAD,
  ];
  const document = recordWith({ loadId: modern.id }, [old, modern]);
  // The default maximum is cleared out, so that the two entered here are the only ones that can
  // speak.
  const lined = normalizeData({
    ...withMaximumOfBook(old, 43)({ ...document, publishedCharges: [] }),
    rifles,
  });
  const both = normalizeData(withMaximumOfRifle(modern, 46)(lined));
  const told = (box: BoxAtHand) =>
    [old, modern].map((load) => cautionsAtHand(load, both, box).map(({ message }) => message));
  // Undefined searches all boxes, and an id judges the one box directly. Both ways have to give
  // the same answer: one message for the old rifle, none for the new.
  for (const box of [undefined, 'box'])
    expect(told(box)).toEqual([[expect.stringMatching(/43 gr .*, for all rifles but “new”\./)], []]);
});

test('who fills a jar with another powder is asked which one is in its former rounds', () => {
  // BATCHES leaves out open, which RoundsKept asks for, so an empty one is put in. Load
  // development has no rounds here.
  const warned = { batches: { ...BATCHES, open() {} }, runs: NO_ROUNDS };
  const seen = (document: LocalData): LocalData => ({
    ...document,
    seenAbove: atOnce(seenAboveIn(document, warned)),
  });
  const called = (at: number) => withConfirmed(powderQuestion('Jar 4', [ROUNDS]).answers[at]!.keeps);
  const begun = normalizeData({
    ...recordWith({ powder: 'Jar 4' }),
    rifles: [{ id: rifleId, name: 'Longbow', caliber: cartridge }],
  });
  const entered = withMaximumOfBook(LOAD, 43)(begun);
  const isOne = seen(normalizeData(called(0)(entered)));
  // The second answer is given on top of the first and takes its place: from here on the jar's
  // name and Harrier are two powders.
  const isTwo = seen(normalizeData(called(1)(isOne)));
  // The box has 45 gr, below the 49 entered for the jar's new powder. So its warning ends,
  // although its rounds may still hold the former powder, for which 43 is the most.
  const refilled = normalizeData(
    readBefore(withMaximumOfBook({ ...LOAD, powder: 'Jar 4' }, 49), warned)(isTwo),
  );
  const above = (document: LocalData) => allAbove(BATCHES, document).map(({ mostGrains }) => mostGrains);
  expect([isOne, refilled].map(above)).toEqual([[43], []]);
  const [ended] = endedWarnings(refilled, warned);
  const { question, answers } = saidOfEnded(ended!, refilled);
  expect(question).toMatch(/Jar 4 was Harrier then\. Which powder is in these rounds\?$/);
  // Each answer is applied to the same refilled document and not to the result of the other. The
  // first brings the 43 gr back, the second leaves the box without a warning.
  const answered = answers.map(({ change }) => seen(normalizeData(change(refilled))));
  expect(answered.map(above)).toEqual([[43], []]);
  // Either answer settles it: the ended warning must not be asked about again.
  for (const document of answered) expect(endedWarnings(document, warned)).toEqual([]);
});

test.each([
  ['two got 0.5 more', 'perhaps 43.3 gr'],
  ['de sista två låg på 43,3', 'perhaps 43.3 gr'],
  ['last two 43.3 gr', 'perhaps 43.3 gr'],
  ['used N 150 for two', 'perhaps N 150'],
])('notes on rounds are read again once a maximum is entered or lowered: %s', (notes, held) => {
  const load = { ...LOAD, powder: 'N 140' };
  const box = recordWith({ powder: 'N 140', powderChargeGrains: 42.8, notes }, [load]);
  const most = (mostGrains: number, powder: string) => ({ ...PUBLISHED, mostGrains, powder });
  const publishedCharges = [most(43, 'N 140'), most(42, 'N 150')] as never;
  // Joins what the shooter is told of boxes with what the list of batches says, in that order, so
  // both have to appear and vanish together.
  const told = (document: LocalData) => [
    ...cautionsAtHand(load, document, undefined).flatMap(({ batchId, line }) => (batchId ? line : [])),
    ...allAbove(BATCHES, document).map(({ line }) => line),
  ];
  // With 46 as the most for N 140 and no maximum for N 150, none of the notes points to too much.
  expect(told({ ...box, publishedCharges: [most(46, 'N 140')] as never })).toEqual([]);
  const lowered = { ...box, publishedCharges };
  expect(told(lowered)).toEqual([
    'More powder than the maximum may be in “Box”.',
    `The batch “Box”: ${held} (“${notes}”)`,
  ]);
  const asked = askedAtBatch(findBatchRow(lowered, 'box')!, lowered);
  expect(asked).toHaveLength(1);
  const answers = asked.map(({ message, words }) => answerTo(message, words));
  // Once the single question about the notes is answered and confirmed, neither place speaks of
  // the box any more.
  expect(told(withConfirmed(answers)(lowered))).toEqual([]);
});

test('a plan that went on to another powder says nothing against rounds with the one before', () => {
  const load = { ...LOAD, powder: 'Velor 44 lot B1' };
  const document = recordWith({ powder: load.powder, powderChargeGrains: 42.8 }, [load]);
  const now = { ...PUBLISHED, powder: 'Larkel 42', mostGrains: 41.5 };
  const held = (...publishedCharges: object[]) =>
    cautionsAtHand(load, { ...document, publishedCharges } as LocalData);
  // Alone, the plan's maximum of 41.5 for the other powder does raise a caution against 42.8 gr.
  // This shows that the empty result below comes from the added entry.
  expect(held(now)).not.toEqual([]);
  // The same plan also has a maximum for the powder before, matched although the load's name adds
  // a lot. 42.8 is within its 43, so the 41.5 for the later powder no longer counts against these
  // rounds.
  expect(held({ ...PUBLISHED, powder: 'Velor 44' }, now)).toEqual([]);
});
