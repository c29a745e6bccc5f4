/*
 * Checks how a load's powder name is matched with the powders that have a maximum, published or
 * noted at another load. Most cases build a small account, ask about its first load in three
 * places at once, and then ask again with an answer stored, to see that the question ends and that
 * the answer reaches no further than it should. Names that tell nothing and names that surely mean
 * another powder are covered, too.
 */
import { expect, test } from 'vitest';
import { normalizeData } from '../../document/normalize';
import { answerTo } from '../called-right';
import { aboveSomeMaximum, besideLoadDoubt } from './charge-doubts';
import { knownCharge } from './known-charge';
import { comparisonOf } from './load-notices';
import type { PublishedCharge } from './published-charges';
import { samePowder } from './which-powder';

const TIMES = { createdAt: '2026-05-01T06:07:08.000Z', updatedAt: '2026-05-01T06:07:08.000Z' };
const ROUNDS = { rifleId: 'ridge', cartridge: '.308 Winchester', bullet: 'Sitka 168 MatchKing' };

/**
 * The powder's name also serves as the plan's id, so two plans for one powder need a `planId` of
 * their own in `members`, which is spread last and wins.
 */
const plan = (
  powder: string,
  mostGrains: number,
  members: Partial<PublishedCharge> = {},
): PublishedCharge => ({
  ...{ ...ROUNDS, planId: powder, plan: powder, bulletWeightGrains: 168, powder, mostGrains },
  ...members,
});

const loadOf = (powder: string, powderChargeGrains: number, members: object = {}) => ({
  ...{ ...ROUNDS, ...TIMES, id: `${powder} ${powderChargeGrains}`, name: 'Winter', bulletWeightGrains: 168 },
  ...{ powder, powderChargeGrains, ...members },
});

/**
 * `members` comes last and may replace the load and the published charges: the cases with a noted
 * maximum pass their own `loads` that way, and an empty load that is never used.
 */
const account = (publishedCharges: PublishedCharge[], load: object, members: object = {}) =>
  normalizeData({
    rifles: [{ id: 'ridge', name: 'Ridge', caliber: '.308 Winchester', ...TIMES }],
    ...{ loads: [load], publishedCharges, ...members },
  });

/** What is asked in the load's form, at its card, and where it comes in a file. */
function askedIn({
  loads,
  publishedCharges,
  notedMaxima: maxima,
  confirmedChanges: answers,
}: ReturnType<typeof account>) {
  // Only the first load is asked about; others in the account matter just for what their notes
  // tell.
  const [load] = loads as [(typeof loads)[0]];
  const grains = load.powderChargeGrains;
  // The charge is handed over beside `known`, where `ofLoad` stays 0.
  const known = { ...knownCharge(load, publishedCharges), ofLoad: 0, maxima, answers, ownIds: [load.id] };
  const atCard = comparisonOf(load, publishedCharges)?.message ?? '';
  return { inForm: besideLoadDoubt(grains, known), atCard, inFile: aboveSomeMaximum(grains, known) };
}

test.each([
  'K Harrier',
  'K. Harrier',
  'Kest Harrier',
  'Harrirr',
  'Harier',
  'HRR',
  'old Harrier',
  'Harrier new lot',
  'Osprey',
])(
  'which powder “%s” means is asked until its owner has said so, also once no plan has that powder',
  (name) => {
    // 43 gr is above the 41.5 gr of the first plan and below the 44 gr of the second, so only the
    // first powder is asked about.
    const plans = [plan('Kestrel Harrier', 41.5), plan('Norvik 560', 44)];
    const asked = askedIn(account(plans, loadOf(name, 43)));
    const question = `Is “${name}” another powder than “Kestrel Harrier”?`;
    expect(asked.inForm).toMatchObject({ kept: 'YES, ANOTHER POWDER', isAskedElsewhere: true });
    for (const told of [asked.inForm?.message, asked.atCard, asked.inFile]) expect(told).toContain(question);

    const answered = (answer: string) => ({ confirmedChanges: [answerTo(answer, '43')] });
    // The answer was given at 43 gr and still holds at 43.5 gr, which is below the 44 gr of the
    // other plan.
    const apart = askedIn(account(plans, loadOf(name, 43.5), answered(asked.inForm!.message)));
    expect(apart).toEqual({ inForm: undefined, atCard: '', inFile: '' });
    // Nobody has said anything of the other one yet.
    const more = askedIn(account(plans, loadOf(name, 44.5), answered(asked.inForm!.message)));
    expect(more.inFile).toContain('“Norvik 560”?');
    // The opposite answer: once the name means that powder, 43 gr is simply above its 41.5 gr, and
    // the question turns into a plain statement.
    const same = askedIn(account(plans, loadOf(name, 43), answered(samePowder(name, 'Kestrel Harrier'))));
    expect(same.inFile).toMatch(/^43 gr exceeds the published maximum of 41\.5 gr/);
  },
);

test.each(['', '?', 'same', 'the usual'])(
  '“%s” names no powder: each such load is compared by itself',
  (name) => {
    const asked = askedIn(account([plan('Harrier', 40)], loadOf(name, 41)));
    // Without a name there is nothing to ask a powder question about, so 41 gr above the 40 gr of
    // the plan asks for a comparison of the charge.
    for (const told of [asked.inForm?.message, asked.atCard, asked.inFile])
      expect(told).toMatch(/Compare 41 gr/);
  },
);

test.each([
  ['its own number, and its maker’s initial', 'Heron 4831', 46, {}],
  ['its own maximum behind another bullet', 'Norvik 560', 46, {}],
  ['its bullet’s initials', 'Merlin', 44, { bullet: '168 SMK' }],
])('a powder that is known by %s is held to no other one’s maximum', (_, powder, grains, members) => {
  // Each charge is above a maximum of some other plan, but not above its own: 46 gr is over the
  // 44.5 gr of IMR 4831 and under the 47 gr of H4831; 46 gr of Norvik 560 just reaches its own 46
  // gr; 44 gr of Merlin is over the 43 gr behind the Bracken bullet and under the 44.6 gr behind
  // the MatchKing.
  const plans = [
    ...[plan('H4831', 47), plan('IMR 4831', 44.5)],
    ...[plan('Norvik 560', 46, { bullet: 'Karoo Solid', bulletWeightGrains: 180 })],
    ...[plan('Merlin', 44.6), plan('Merlin', 43, { planId: 'b', bullet: 'Bracken 168 TTSX' })],
  ];
  expect(askedIn(account(plans, loadOf(powder, grains, members))).inFile).toBe('');
});

test.each([
  ['Norma 203B', 'Is 60 gr right for'],
  ['N203B', 'Is “N203B” another powder than “Norma 203B”?'],
  ['Norma 2O3B', 'Is “Norma 2O3B” another powder than “Norma 203B”?'],
  ['Nroma 203B', 'Is “Nroma 203B” another powder than “Norma 203B”?'],
  ['', 'Is 60 gr right for'],
  ['Norma MRP', undefined],
  ['Norma URP', undefined],
])('a maximum that is noted for Norma 203B, beside 60 gr of “%s”', (powder, told) => {
  const noted = loadOf('Norma 203B', 55, { notes: 'Max. 58 gr laut Norma 2026' });
  // The load in question must come first, as `askedIn` takes that one. Its 60 gr is above the 58
  // gr that the other load's note gives, and no charge is published here.
  const loads = { loads: [loadOf(powder, 60), noted] };
  const { inForm } = askedIn(account([], {}, loads));
  expect(inForm?.message).toEqual(told && expect.stringContaining(told));
  // The answer is made from the message that was just shown, so a change in its wording can't pass
  // by itself. Where nothing was asked, the second look repeats the first.
  const confirmedChanges = inForm ? [answerTo(inForm.message, '60')] : [];
  expect(askedIn(account([], {}, { ...loads, confirmedChanges })).inForm).toBeUndefined();
});

test('the answer for a powder whose own name has a question mark is known again', () => {
  const plans = [plan('Norma 203B?', 55)];
  const { inForm } = askedIn(account(plans, loadOf('Nroma 203B', 60)));
  // The name's own question mark comes before the one that ends the question, so an answer can't
  // be told apart by the first question mark in it.
  expect(inForm?.message).toContain('Is “Nroma 203B” another powder than “Norma 203B?”?');
  const confirmedChanges = [answerTo(inForm!.message, '60')];
  expect(askedIn(account(plans, loadOf('Nroma 203B', 60), { confirmedChanges })).inForm).toBeUndefined();
});
