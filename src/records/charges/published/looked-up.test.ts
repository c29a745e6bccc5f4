import { expect, test } from 'vitest';
import type { LocalData } from '../../../document/local-data';
import { normalizeData } from '../../../document/normalize';
import { withConfirmed } from '../../called-right';
import { withPartCalled } from '../../parts/renamed-part';
import { personalProfileExport } from '../../profiles/profile-export';
import { settleLoads } from '../../rifle/settle-loads';
import { besideLoadDoubt } from '../charge-doubts';
import { knownCharge } from '../known-charge';
import { comparisonOf, loadNotice } from '../load-notices';
import { maximumOfBook, withMaximumOfBook } from './entered-maximum';

const TIMES = { createdAt: '2026-05-01T06:07:08.000Z', updatedAt: '2026-05-01T06:07:08.000Z' };

/** A rifle whose owner has entered a maximum, and then corrects its cartridge. */
function corrected([from, to]: [string, string], mostGrains: number, correct: typeof byForm) {
  const rifle = { id: 'r', name: 'Longbow', caliber: from, ...TIMES };
  const load = {
    ...{ id: 'l', name: 'Raven', rifleId: 'r', cartridge: from, ...TIMES },
    ...{ bullet: 'Raven', bulletWeightGrains: 180, powder: 'Tarrok 9', powderChargeGrains: 40 },
  };
  const entered = normalizeData({ rifles: [rifle], loads: [load] });
  return normalizeData(correct(withMaximumOfBook(entered.loads[0]!, mostGrains)(entered), to));
}

/** Its owner says twice that it never fired the other one. */
function byForm(document: LocalData, caliber: string): LocalData {
  let after = document;
  const show = ({ buttons = [] }: { buttons?: { label: string; onPress?: () => void }[] }) =>
    buttons.find(({ label }) => label.startsWith('IT ALWAYS FIRED'))?.onPress?.();
  settleLoads({ show }, document, { id: 'r', caliber }, (settled) => {
    after = settled(document);
  });
  return byFile(after, caliber);
}

/** Only the names have changed: nobody was asked, or an older release has asked. */
const byFile = (document: LocalData, caliber: string): LocalData => ({
  ...document,
  rifles: document.rifles.map((rifle) => ({ ...rifle, caliber })),
  loads: document.loads.map((load) => ({ ...load, cartridge: caliber })),
});

/** What is said of so much powder at the load and in its form, and what is known to be the most. */
function saidOf(grains: number, document: LocalData) {
  const { publishedCharges } = document;
  const load = { ...document.loads[0]!, powderChargeGrains: grains };
  return {
    atCard: comparisonOf(load, publishedCharges),
    inForm: besideLoadDoubt(grains, { ...knownCharge(load, publishedCharges), ofLoad: 0 }),
    notice: loadNotice(load, publishedCharges),
    ofBook: maximumOfBook(load, publishedCharges),
  };
}

const answered = (document: LocalData, label: string): LocalData => {
  const answer = saidOf(40, document).atCard?.answers?.find((each) => each.label === label);
  return normalizeData(withConfirmed(answer!.keeps)(document));
};

const QUESTION =
  'Your book gives 56 gr as the most for Tarrok 9 behind 180 gr Raven in .300 WSM. These rounds are for .308 Win. For which of the two was that looked up?';

test.each([
  ['its form', byForm],
  ['a file or another phone', byFile],
])(
  'no charge is safe by a maximum that was entered before its rifle’s cartridge was corrected in %s',
  (_, correct) => {
    const document = corrected(['.300 WSM', '.308 Win'], 56, correct);
    for (const grains of [54, 45]) {
      const { atCard, inForm, ofBook } = saidOf(grains, document);
      expect([atCard?.message, inForm?.message, ofBook]).toEqual([QUESTION, QUESTION, undefined]);
    }

    const ofFormer = answered(document, 'LOOKED UP FOR .300 WSM');
    expect(saidOf(42, ofFormer)).toMatchObject({ atCard: undefined, ofBook: undefined });
    expect(saidOf(54, ofFormer).atCard?.message).toContain('A smaller case takes less powder. Compare 54 gr');

    // Only the rifle was named wrongly: its owner had looked up the right line.
    const ofThese = answered(document, 'LOOKED UP FOR .308 WIN');
    expect(saidOf(55, ofThese)).toMatchObject({ atCard: undefined, inForm: undefined, ofBook: 56 });
    expect(saidOf(57, ofThese).notice).toMatch(/^57 gr exceeds the published maximum of 56 gr/);
    const raised = normalizeData(withMaximumOfBook(ofThese.loads[0]!, 57)(ofThese));
    expect(saidOf(57, raised)).toMatchObject({ atCard: undefined, notice: '', ofBook: 57 });
  },
);

test('a maximum of the smaller case holds the rounds of the larger one until its owner has said that it is none of theirs', () => {
  const document = corrected(['.308 Win', '.300 WSM'], 43, byForm);
  expect(saidOf(64, document)).toMatchObject({
    notice: expect.stringMatching(/^64 gr exceeds the published maximum of 43 gr/),
    atCard: { answers: [{ label: 'LOOKED UP FOR .308 WIN' }, { label: 'LOOKED UP FOR .300 WSM' }] },
  });
  expect(saidOf(64, answered(document, 'LOOKED UP FOR .308 WIN')).notice).toBe('');
});

test('nobody is asked of a maximum that doesn’t even go into the case: it was looked up for the former cartridge', () => {
  const document = corrected(['.300 WSM', '.308 Win'], 66, byForm);
  expect(saidOf(45, document)).toMatchObject({ atCard: undefined, inForm: undefined, ofBook: undefined });
  expect(saidOf(54, document).atCard?.message).toContain('A smaller case takes less powder. Compare 54 gr');
});

test('where two phones were told otherwise, a maximum counts for the cartridge alone that it was entered for', () => {
  const document = corrected(['.300 WSM', '.308 Win'], 56, byForm);
  const both = ['LOOKED UP FOR .300 WSM', 'LOOKED UP FOR .308 WIN'].flatMap(
    (label) => answered(document, label).confirmedChanges,
  );
  expect(saidOf(45, normalizeData({ ...document, confirmedChanges: both })).ofBook).toBeUndefined();
});

test('what came with an accepted load whose plan isn’t here was published for the cartridge that the load had then', () => {
  const acceptedLoadProvenance = {
    planId: 'p',
    publishedMaxGrains: 56,
    recipe: { powder: { label: 'Tarrok 9' } },
  };
  const document = corrected(['.300 WSM', '.308 Win'], 0, (before, caliber) =>
    byForm(
      { ...before, loads: before.loads.map((load) => ({ ...load, acceptedLoadProvenance }) as never) },
      caliber,
    ),
  );
  expect(saidOf(54, document).atCard?.message).toMatch(
    /gives 56 gr .* in \.300 WSM\. These rounds are for \.308 Win\./,
  );
});

test('no charge of a powder is safe by a maximum that was entered while its tin was taken for another one that is sold', () => {
  const entered = corrected(['.308 Win', '.308 Win'], 46, (document) => {
    const part = { id: 'tin', categoryCode: 'powder', name: 'N 150', values: [], ...TIMES } as never;
    const loads = document.loads.map((load) => ({ ...load, powder: 'N 150' }));
    const before = normalizeData({ ...document, components: [part], loads });
    return withMaximumOfBook({ ...loads[0]!, bullet: 'Heron' }, 47)(withMaximumOfBook(loads[0]!, 45)(before));
  });
  const calledAs = (name: string) => normalizeData(withPartCalled('tin', name)(entered));
  // Nobody can look up what a tin is called only here.
  expect([entered, calledAs('The red tin')].map((each) => saidOf(44, each))).toMatchObject([
    { atCard: undefined, ofBook: 45 },
    { atCard: undefined, ofBook: 45 },
  ]);
  const document = calledAs('N 140');
  const { atCard, ofBook } = saidOf(44, document);
  expect([atCard?.message, ofBook]).toEqual([
    'Your book gives 45 gr as the most for N 140 behind 180 gr Raven. With it stand 47 gr for N 140 behind 180 gr Heron. N 140 was called “N 150” then. For which of the two were they looked up?',
    undefined,
  ]);
  expect(saidOf(44, answered(document, 'LOOKED UP FOR N 140'))).toMatchObject({
    atCard: undefined,
    ofBook: 45,
  });
  expect(saidOf(44, answered(document, 'LOOKED UP FOR N 150')).ofBook).toBeUndefined();
  // So is whoever gets the load.
  const sent = personalProfileExport({ ...document, activeRifleId: 'r', activeLoadId: 'l' });
  const friends = normalizeData({ rifles: [sent.rifle], loads: [sent.load] });
  expect(saidOf(44, friends).atCard?.message).toContain('N 140 was called “N 150” then.');
  expect(saidOf(44, answered(friends, 'LOOKED UP FOR N 140')).atCard).toBeUndefined();
  // Whoever enters it anew reads it for what the tin is called today.
  const anew = normalizeData(withMaximumOfBook(document.loads[0]!, 43)(document));
  expect(saidOf(42, anew)).toMatchObject({ atCard: undefined, ofBook: 43 });
});
