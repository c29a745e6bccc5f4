/*
 * Checks when entering a published maximum makes the app ask whether the number is right, and what
 * a yes then overrules. Small builders make revisions that differ in powder, maximum, bullet or
 * cartridge, and `questions` sets them beside other plans, loads and lines brought from elsewhere.
 * Most tests look at the title and the number that speaks against the entry. Others follow an
 * answer further, through `overruledBy` into the published charges, to see which lower maxima stop
 * counting and which go on to hold.
 */
import { expect, test } from 'vitest';
import { knownCharge } from '../../records/charges/known-charge';
import { broughtByLoads, type PublishedCharge } from '../../records/charges/published/published-charges';
import type { LoadProfile } from '../../records/record-types';
import { roundCharges } from '../model/plans/round-charge';
import { charge, createReadyPlan, ladder } from '../model/testing/plan-fixture';
import { grainsOf } from '../model/values/quantity';
import { latestLimits } from './limits';
import { maximumQuestion } from './maximum-questions';
import { publishedChargesIn } from './published-by-plans';
import { overruledBy } from './published-for-plans';

const ready = createReadyPlan();
const { revision, profile } = ready;
type Revision = typeof revision;

/**
 * `members` is spread last, so a `fixedRecipe` given there replaces the one built from
 * `powderName`; callers who do that pass an empty name. Without it the recipe keeps the maker of
 * the prepared revision, which is why “N 150” is asked about as “Kestrel N 150”.
 */
const withMaximum = (maximum: string, powderName = 'N 150', members: Partial<Revision> = {}): Revision => ({
  ...revision,
  fixedRecipe: { ...revision.fixedRecipe, powderName },
  safetyEnvelope: { ...revision.safetyEnvelope, publishedMaxCharge: charge(maximum) },
  ...members,
});

/** A plan that compares powders, each with its own maximum. */
const comparing = (...published: [name: string, maximum: string][]): Revision => {
  // The ladder makes one test point for each name, in the same order, so the index below finds the
  // maximum that belongs to a point.
  const { testPoints, ...step } = ladder(
    published.map(([name]) => name),
    { variable: 'powder' },
  );
  const withPowders = testPoints.map((point, i) => {
    const [name, maximum] = published[i]!;
    const limits = { publishedStartCharge: null, publishedMaxCharge: charge(maximum) };
    return { ...point, powder: { name, charge: null, ...limits } };
  });
  return { ...revision, steps: [{ ...step, testPoints: withPowders }] };
};

/** Another plan, in a workspace of its own. */
const another = (said: Revision, own = profile) => ({
  profile: { ...own, id: `profile of ${said.title}` },
  plan: { ...ready.plan, id: said.title, rifleProjectileProfileId: `profile of ${said.title}` },
  revision: { ...said, id: said.title, planId: said.title, parentRevisionId: null },
});

/**
 * What a question can depend on besides the entered revision. If left out, the plan keeps the
 * prepared profile and its saved revision of 42.5 gr, nothing else stands beside it, and the
 * maximum counts as just entered.
 */
interface Beside {
  others?: ReturnType<typeof another>[];
  own?: typeof profile;
  before?: Revision;
  brought?: PublishedCharge[];
  hasEntered?: boolean;
  loads?: LoadProfile[];
}

/**
 * Gives a list with one question or none. The entered `content` stays out of the snapshot: there
 * the plan still has `before`, as it does while its owner is typing.
 */
function questions(
  content: Revision,
  { others = [], own = profile, before = revision, brought = [], hasEntered = true, ...cabinet }: Beside = {},
) {
  const snapshot = {
    plans: [ready.plan, ...others.map(({ plan }) => plan)],
    profiles: [own, ...others.map((other) => other.profile)],
    revisions: [before, ...others.map((other) => other.revision)],
  };
  // The plan’s own saved maximum is among these charges, too. That is how raising 42.5 gr to 45.2
  // gr gets asked about with no other plan around.
  const known = { ...cabinet, publishedCharges: [...publishedChargesIn(snapshot), ...brought] };
  const asked = maximumQuestion({ plan: ready.plan, snapshot }, before, content, known, hasEntered);
  return asked ? [asked.question] : [];
}

/**
 * Cuts a question down to its title and the number that speaks against it, such as “43 gr”. The
 * second is undefined where the message doesn’t say “gives … as the most”.
 */
const asked = (...entered: Parameters<typeof questions>) =>
  questions(...entered).map(({ title, message }) => [title, /gives (.*) as the most/.exec(message)?.[1]]);

/**
 * As `before`, it has neither a powder nor a maximum, so the plan itself brings nothing to compare
 * and whatever is asked comes from the other plans, loads or lines.
 */
const EMPTY: Revision = {
  ...revision,
  fixedRecipe: { ...revision.fixedRecipe, powderManufacturer: '', powderName: '' },
  safetyEnvelope: { ...revision.safetyEnvelope, publishedMaxCharge: null },
};
const rifle = { ...profile.rifle, calibre: '.308 Winchester' };
const projectile = { ...profile.projectile, model: 'Fielding 175 HPBT', weightGrains: 175 };
const OF_308 = { ...profile, rifle, projectile };
const N7 = { fixedRecipe: { ...EMPTY.fixedRecipe, powderName: 'Kestrel N7' } };
/**
 * The lower maximum for the next test: 43 gr of Kestrel N7 behind a 175 gr bullet in .308
 * Winchester. The empty name is replaced by the recipe in `N7`.
 */
const M_A = another(withMaximum('43', '', { ...N7, title: 'M A' }), OF_308);

// Each row departs from that plan in some detail: another way to write the cartridge, a slip in
// the cartridge, bullet or powder, or a weight of 165 gr. None of these may hide the lower
// maximum.
test.each<[cartridge: string, bullet: string, grains: number, powder: string]>([
  ...['7,62x51', '7,62x51 NAVO', '7,62 NAVO', '.308 Winchester (7,62x51)', '.308 Win. Match'].map(
    (name): [string, string, number, string] => [name, 'Fielding 175 HPBT', 175, 'Kestrel N7'],
  ),
  ['308 Winchester Tikka', 'Fielding 175 HPBT', 175, 'Kestrel N7'],
  ['308 Winchester Tikka', 'Fielding 175 HPBT', 175, 'KN7'],
  ['.308 Winchster', 'Fielding 175 HPBT', 175, 'Kestrel N7'],
  ['.308 Winchester', 'Feilding 175 HPBT', 175, 'Kestrel N7'],
  ['.308 Winchester', 'Fielding 175 HPTB', 175, 'Kestrel N7'],
  ['.308 Winchester', 'Fielding 175 HPBT', 165, 'Kestrel N7'],
  ['.308 Winchester', 'Fielding 175 HPBT', 175, 'Kestral N7'],
  ['.308 Winchester', 'Fielding 175 HPBT', 175, 'Kestrul N7'],
  ['.308 Winchester', 'Fielding 175 HPBT', 175, 'Kestrel N07'],
])(
  'a higher maximum for %s, %s of %d gr and %s is asked about once',
  (calibre, model, weightGrains, powderName) => {
    // The rifle gets an id of its own, so the two plans can’t be matched by their rifle, only by
    // what they say of cartridge, bullet and powder.
    const own = {
      ...profile,
      rifle: { ...rifle, id: 'rifle-2', calibre },
      projectile: { ...projectile, model, weightGrains },
    };
    const fixedRecipe = { ...EMPTY.fixedRecipe, powderName };
    const entered = (maximum: string) => withMaximum(maximum, '', { fixedRecipe });
    const beside = { own, others: [M_A] };
    expect(asked(entered('46.5'), { ...beside, before: EMPTY })).toEqual([
      [`Is 46.5 gr published for ${powderName}?`, '43 gr'],
    ]);
    // The same number as in the other plan contradicts nothing.
    expect(asked(entered('43'), { ...beside, before: EMPTY })).toEqual([]);
    // Its owner has said yes.
    expect(asked(entered('46.5'), { ...beside, before: entered('46.5'), hasEntered: false })).toEqual([]);
  },
);

// A yes is tied to the number it was given for. Here 43 gr is confirmed over another plan’s 41 gr,
// and then becomes 41.8 gr.
test('what was said of one number is asked anew of the next, and until then the lower maximum counts again', () => {
  const lower = another({ ...withMaximum('41'), title: 'Plan B' });
  const snapshotWith = (own: Revision, ...before: Revision[]) => ({
    plans: [{ ...ready.plan, activeRevisionId: own.id }, lower.plan],
    profiles: [profile, lower.profile],
    revisions: [own, ...before, lower.revision],
  });
  const slip = withMaximum('43');
  const entered = { powder: slip.fixedRecipe, maximum: charge('43')! };
  // Gives the charges that the confirmed 43 gr sets aside; stored on the revision as `overrules`,
  // they stand for the owner’s yes.
  const overrules = overruledBy({ plan: ready.plan, snapshot: snapshotWith(slip) }, [entered]);
  const answered = { ...slip, overrules };
  const beside = { before: answered, others: [lower] };
  expect(asked(withMaximum('43'), beside)).toEqual([]);
  // Lower than the confirmed 43 gr, but still above 41 gr, so the earlier yes doesn’t cover it.
  expect(asked(withMaximum('41.8'), beside)).toEqual([['Is 41.8 gr published for Kestrel N 150?', '41 gr']]);
  const overruledIn = (...revisions: Parameters<typeof snapshotWith>) =>
    publishedChargesIn(snapshotWith(...revisions)).flatMap((said) => said.overrules ?? []);
  // Makes the revision a child of the answered one, so that the answer can be found through its
  // history.
  const next = { id: 'next', parentRevisionId: slip.id, revisionNumber: slip.revisionNumber + 1 };
  // The child holds no `overrules` of its own. It still overrules one charge, because its maximum
  // is the one that was confirmed.
  expect(overruledIn(withMaximum('43', 'N 150', next), answered)).toHaveLength(1);
  expect(overruledIn(withMaximum('41.8', 'N 150', next), answered)).toEqual([]);
});

// The last column lists the plans, by index, that a yes sets aside. A bullet with another name
// isn’t ended along with those of the same name, even where its maximum is the lowest, as with 40
// gr in the first row. Equal numbers are written once on the button but all end: 43.52 gr stands
// there once for plans 0 and 2. Three different numbers become “THE LOWER ONES”.
test.each<[said: [bullet: string, maximum: string][], answer: string, ended: string[]]>([
  [
    [
      ['', '41'],
      ['The blue ones', '40'],
    ],
    '45 GR COUNTS, NOT 41 GR',
    ['0'],
  ],
  [
    [
      ['', '41'],
      ['The blue ones', '41.5'],
    ],
    '45 GR COUNTS, NOT 41 GR',
    ['0'],
  ],
  [
    [
      ['', '43.52'],
      ['', '43.8'],
      ['', '43.52'],
    ],
    '45 GR COUNTS, NOT 43.52 GR OR 43.8 GR',
    ['0', '1', '2'],
  ],
  [
    [
      ['', '43'],
      ['', '43.5'],
      ['', '44'],
    ],
    '45 GR COUNTS, NOT THE LOWER ONES',
    ['0', '1', '2'],
  ],
  [
    [
      ['The blue ones', '41'],
      ['The red ones', '42'],
    ],
    '45 GR IS PUBLISHED',
    ['0'],
  ],
])('beside %j, “%s” ends only what the question names', (said, answer, ended) => {
  // The index is the title, and `another` makes the title the plan’s id; the test relies on that
  // to get from an ended charge back to its row.
  const others = said.map(([model, maximum], at) =>
    another(
      { ...withMaximum(maximum), title: `${at}` },
      model ? { ...profile, projectile: { ...profile.projectile, model } } : profile,
    ),
  );
  const snapshot = {
    plans: [ready.plan, ...others.map(({ plan }) => plan)],
    profiles: [profile, ...others.map((other) => other.profile)],
    revisions: [EMPTY, ...others.map((other) => other.revision)],
  };
  const place = { plan: ready.plan, snapshot };
  const cabinet = { publishedCharges: publishedChargesIn(snapshot) };
  const { question, maxima } = maximumQuestion(place, EMPTY, withMaximum('45'), cabinet, true)!;
  expect(question.confirm).toBe(answer);
  // An id of an ended charge begins with that of its plan, followed by a space, so the first word
  // is the index.
  const endedBy = overruledBy(place, maxima).map((id) => id.split(' ')[0]!);
  expect(endedBy).toEqual(ended);
  // Whoever says yes must have read each number that the yes sets aside.
  for (const at of endedBy) expect(question.message).toContain(`gives ${said[Number(at)]![1]} gr`);
});

// The bare number is compared with both makers’ powders, but a yes to it says nothing of rounds
// whose label names the maker’s powder in full.
test('“4831” may mean two makers’ powders: its maximum is compared with both, and ends neither for rounds of those', () => {
  const withPowder = (maximum: string, powderName: string, members: Partial<Revision> = {}) =>
    withMaximum(maximum, powderName, {
      fixedRecipe: { ...revision.fixedRecipe, powderManufacturer: '', powderName },
      ...members,
    });
  const own = withPowder('44', '4831');
  const others = ['H4831', 'IMR 4831'].map((name, i) =>
    another(withPowder(`${42 + i}`, name, { title: `Plan ${name}` })),
  );
  const [question] = questions(own, { others, before: EMPTY });
  expect(question?.title).toBe('Is 44 gr published for 4831?');
  // The lower one is told first, each on a line of its own; the `s` flag lets the pattern run
  // across the line break.
  expect(question?.message).toMatch(
    /gives 42 gr as the most for H4831 .*\n.*gives 43 gr as the most for IMR 4831 /s,
  );

  const snapshot = (before: Revision) => ({
    plans: [ready.plan, ...others.map(({ plan }) => plan)],
    profiles: [profile, ...others.map((other) => other.profile)],
    revisions: [before, ...others.map((other) => other.revision)],
  });
  const entered = { powder: own.fixedRecipe, maximum: charge('44')! };
  const overrules = overruledBy({ plan: ready.plan, snapshot: snapshot(own) }, [entered]);
  const after = snapshot({ ...own, overrules });
  const { projectile: ownBullet } = profile;
  // Asks as a load of that powder would, with the same rifle, cartridge and bullet, so that the
  // name of the powder alone makes the difference. The charge is zero because just the maximum is
  // read from the result.
  const mostOf = (powder: string) =>
    knownCharge(
      {
        ...{ rifleId: profile.rifle.id, cartridge: profile.rifle.calibre!, powder, powderChargeGrains: 0 },
        ...{ bullet: ownBullet.model, bulletWeightGrains: ownBullet.weightGrains },
      },
      publishedChargesIn(after),
    ).published?.mostGrains;
  // The yes frees “4831” up to 44 gr. H4831 keeps 42 gr, with or without its maker’s name, and IMR
  // 4831 keeps 43 gr.
  expect(['4831', 'H4831', 'Hodgdon H4831', 'IMR 4831'].map(mostOf)).toEqual([44, 42, 42, 43]);
  // The same must hold in the plans themselves: each is asked for the limits at its first charge,
  // and the 44 gr may not leak into the other two.
  const ofPlans = after.plans.map((plan) => {
    const current = after.revisions.find((each) => each.planId === plan.id)!;
    const latest = latestLimits({ plan, revision: current, snapshot: after });
    const [step] = current.steps;
    return grainsOf(latest(step!, roundCharges(current, step!)[0]!)!.safetyEnvelope.publishedMaxCharge!);
  });
  expect(ofPlans).toEqual([44, 42, 43]);
});

// The line travels inside a load, with 38 gr instead of the 43 gr of the plan it was made from, so
// the number in the question shows where it came from. The load has another rifle and writes the
// cartridge “.308 Win”.
test('a maximum that came with a load from elsewhere is compared, too', () => {
  const load = { id: 'load', rifleId: 'rifle-9', cartridge: '.308 Win', bullet: 'Fielding 175 HPBT' };
  const publishedCharge = {
    ...publishedChargesIn({
      ...M_A,
      plans: [M_A.plan],
      profiles: [M_A.profile],
      revisions: [M_A.revision],
    })[0]!,
    mostGrains: 38,
  };
  const brought = broughtByLoads([{ ...load, bulletWeightGrains: 175, publishedCharge } as LoadProfile], []);
  const questions = asked(withMaximum('43', '', N7), { own: OF_308, before: EMPTY, brought });
  expect(questions).toEqual([['Is 43 gr published for Kestrel N7?', '38 gr']]);
});

test.each<[string, Revision, isAsked: boolean]>([
  ['raised', withMaximum('45.2'), true],
  ['lowered', withMaximum('41.2'), false],
  ['left alone', withMaximum('42.50'), false],
  ['that of another powder', withMaximum('45.2', 'N 160'), false],
  ['that of a lot of the powder', withMaximum('45.2', 'N150, lot 7'), true],
  ['that of a powder whose label was misread', withMaximum('45.2', 'N I5O'), true],
])('a published maximum that is %s', (_, changed, isAsked) => {
  // The title repeats the powder as it was entered, which differs by row, so it is checked only up
  // to the name.
  const expected = [[expect.stringMatching(/^Is 45\.2 gr published for/), '42.5 gr']];
  expect(asked(changed)).toEqual(isAsked ? expected : []);
});

// Sharing some digits doesn’t make two powders one: N160 and RS60 are told apart. VV165 and N165
// may be one, as may two spellings a letter apart, and there 46.5 gr is asked about beside 43 gr.
test.each([
  ['N160', 'RS60', 0],
  ['RL15', 'N150', 0],
  ['VV165', 'N165', 1],
  ['Vargat', 'Varget', 1],
])('a plan’s maximum for %s beside a lower one for %s: asked %i times', (powderName, other, times) => {
  const of = (name: string) => ({ fixedRecipe: { ...EMPTY.fixedRecipe, powderName: name } });
  const others = [another(withMaximum('43', '', { ...of(other), title: 'Summer' }))];
  const questions = asked(withMaximum('46.5', '', of(powderName)), { before: EMPTY, others });
  expect(questions).toHaveLength(times);
});

// Without a name there is nothing to compare with. The question must come with the name, even
// though `hasEntered` is false because the number itself wasn’t touched.
test('a maximum is compared as soon as its powder has a name, though it stood there before', () => {
  const nameless = withMaximum('45.2', '');
  expect(asked(nameless)).toEqual([]);
  const beside = { before: nameless, others: [another(withMaximum('42.5'))], hasEntered: false };
  expect(asked(withMaximum('45.2'), beside)).toEqual([
    ['Is 45.2 gr published for Kestrel N 150?', '42.5 gr'],
  ]);
});

test('whoever compares powders is asked of those that may be one, and once of all that another plan speaks against', () => {
  // Clears the recipe and the limits of the revision, so that the maxima of the compared powders
  // are the only ones in it.
  const compared = (...published: Parameters<typeof comparing>) => {
    const { fixedRecipe, safetyEnvelope } = EMPTY;
    return { ...comparing(...published), fixedRecipe, safetyEnvelope };
  };
  const beside = { before: EMPTY, others: [another({ ...withMaximum('42.5'), title: 'Winter' })] };
  const powders = compared(
    ['Kestrel N 140', '41'],
    ['Kestrel N 160', '45.4'],
    ['Bushveld', '44'],
    ['Harrier', '45'],
  );
  // None of the four is taken for another or for Winter’s N 150, so their different maxima are no
  // contradiction.
  expect([asked(powders, { before: EMPTY }), asked(powders, beside)]).toEqual([[], []]);
  // Both names may stand for N 150, so both are set against Winter’s 42.5 gr, in one question that
  // names them together.
  expect(asked(compared(['KV 150', '44'], ['Harrier 510', '45']), beside)).toEqual([
    ['Is 44 gr published for KV 150 and 45 gr for Harrier 510?', '42.5 gr'],
  ]);
  // Names that surely mean one powder share the lower maximum, which the plan's form says.
  const oneTwice = compared(['Kestrel N7', '40.2'], ['Kestral N7', '44'], ['Kestrel N07', '45']);
  // “Kestral” may be a slip or another name, so its 44 gr is asked about beside 40.2 gr. N07 with
  // 45 gr isn’t mentioned.
  expect(asked(oneTwice, { before: EMPTY })).toEqual([['Is 44 gr published for Kestral N7?', '40.2 gr']]);
});

// Names that are plainly different raise no question. A slip, an abbreviation, or words that name
// no powder at all might mean the same tin, so 45 gr is asked about beside 42.5 gr.
test.each([
  ['Osprey Magnum', false],
  ['Harrier', false],
  ['Feilding', true],
  ['FLD', true],
  ['the usual', true],
])('beside a lower maximum for Fielding, one for %s is asked about: %s', (powderName, isAsked) => {
  const of = (maximum: string, name: string) =>
    withMaximum(maximum, '', { fixedRecipe: { ...EMPTY.fixedRecipe, powderName: name }, title: name });
  const others = [another(of('42.5', 'Fielding'))];
  expect(asked(of('45', powderName), { before: EMPTY, others })).toHaveLength(isAsked ? 1 : 0);
});

// N 150 is contradicted by Winter and N 160 by Summer. The owner gets one dialog with a paragraph
// for each, divided by an empty line, so one answer covers both.
test('maxima against which different things speak are one question, too', () => {
  const { fixedRecipe, safetyEnvelope } = EMPTY;
  const content = { ...comparing(['N 150', '44'], ['Kestrel N 160', '47']), fixedRecipe, safetyEnvelope };
  const others = [
    another({ ...withMaximum('42.5'), title: 'Winter' }),
    another({ ...withMaximum('45.5', 'N 160'), title: 'Summer' }),
  ];
  const told = questions(content, { before: EMPTY, others });
  expect(told).toHaveLength(1);
  expect(told[0]?.message).toMatch(
    /^44 gr for N 150: .+ gives 42\.5 gr .+\n\n47 gr for Kestrel N 160: .+ gives 45\.5 gr /,
  );
});

// The plan keeps its 42.5 gr, while another plan has 41.2 gr. That matters if it is for the same
// powder, but not if it is for N 160.
test('a maximum that stays is compared only with what would hold in its place', () => {
  const winter = (maximum: string, powder?: string) => [
    another({ ...withMaximum(maximum, powder), title: 'Winter' }),
  ];
  const question = [['Is 42.5 gr published for Kestrel N 150?', '41.2 gr']];
  expect(asked(revision, { others: winter('41.2') })).toEqual(question);
  expect(asked(revision, { others: winter('41.2', 'N 160') })).toEqual([]);
  // Whoever only gives the plan another title compares no numbers.
  expect(asked(revision, { others: winter('41.2'), hasEntered: false })).toEqual([]);
});

// A number copied from a lighter bullet is suspicious: 42.5 gr for 208 gr is asked about, 42.4 gr
// isn’t. For a lighter bullet of 150 gr the same or a somewhat lower number passes, and the
// question begins somewhere between 38.5 gr and 37 gr. At 175 gr the weights are too close for the
// shared number to matter.
test.each<[bulletGrains: number, maximum: string, isAsked: boolean]>([
  [208, '42.5', true],
  [208, '42.4', false],
  [208, '39', false],
  [150, '38.5', false],
  [150, '37', true],
  [175, '42.5', false],
  [150, '42.5', false],
])('a maximum taken over from a 168 gr bullet for one of %d gr, %s gr', (weightGrains, maximum, isAsked) => {
  const of168 = { ...OF_308, projectile: { ...projectile, model: 'Fielding 168', weightGrains: 168 } };
  const own = {
    ...OF_308,
    projectile: { ...projectile, model: `Harding ${weightGrains} Hybrid`, weightGrains },
  };
  const beside = {
    own,
    before: EMPTY,
    others: [another({ ...withMaximum('42.5'), title: 'Winter' }, of168)],
  };
  expect(asked(withMaximum(maximum), beside)).toEqual(
    isAsked ? [[`Is ${maximum} gr published for Kestrel N 150?`, '42.5 gr']] : [],
  );
});

// The reason depends on the weights. A heavier bullet shouldn’t reach the 57 gr of the lighter
// one, and a lighter one shouldn’t fall far below it: 56.5 gr passes, 52 gr doesn’t. For the same
// bullet, a higher entry is asked about and a lower one never is.
test.each<[bulletGrains: number, cartridge: string, maximum: string, reason: string | null]>([
  [150, '.270 Winchester', '55', null],
  [150, '.270 Winchester', '57', 'A heavier bullet takes less powder.'],
  [110, '.270 Winchester', '58', null],
  [110, '.270 Winchester', '56.5', null],
  [110, '.270 Winchester', '52', 'A lighter bullet takes more powder, so one of the two is wrong.'],
  [130, '.270 Winchester', '58', 'That is less for the same powder and bullet.'],
  [130, '.270 Winchester', '52', null],
])(
  'beside 57 gr for a 130 gr bullet, one of %d gr in %s has %s gr published',
  (weightGrains, calibre, maximum, reason) => {
    const of = (weight: number) => ({
      ...profile,
      rifle: { ...rifle, calibre },
      projectile: { ...projectile, model: `Fielding ${weight} Hunter`, weightGrains: weight },
    });
    const beside = { before: EMPTY, others: [another({ ...withMaximum('57'), title: 'Light' }, of(130))] };
    const told = questions(withMaximum(maximum), { ...beside, own: of(weightGrains) });
    expect(told.map(({ message }) => message)).toEqual(reason ? [expect.stringContaining(reason)] : []);
  },
);

// A .30-06 case holds more powder than a .308, so 50 gr beside 44 gr is expected and 55 gr is
// asked about. The .300 Blackout holds far less, so the same 44 gr is doubtful there.
test.each<[cartridge: string, maximum: string, isAsked: boolean]>([
  ['.30-06 Springfield', '50', false],
  ['.30-06 Springfield', '55', true],
  ['.300 Blackout', '44', true],
  ['.300 Blackout', '40', false],
])('a maximum for %s of %s gr beside 44 gr in .308', (calibre, maximum, isAsked) => {
  const own = { ...OF_308, rifle: { ...rifle, id: 'rifle-2', calibre } };
  const others = [another({ ...withMaximum('44'), title: 'Winter' }, OF_308)];
  expect(asked(withMaximum(maximum), { own, others, before: EMPTY })).toHaveLength(isAsked ? 1 : 0);
});

// With no published line to compare, the loads are the only hint. The heaviest one counts: with
// 24.6 gr among them, 25.1 gr raises no question. A gap of one grain isn’t enough by itself, since
// 44 gr beside 43 gr passes. In 42.1 beside 41.2, and 45.1 beside 41.5, the same digits stand in
// another order.
test.each<[maximum: string, charges: number[], isAsked: boolean]>([
  ['25.1', [24.1, 23.5], true],
  ['25.1', [24.1, 24.6], false],
  ['42.1', [41.2], true],
  ['45.1', [41.5], true],
  ['44', [43], false],
  ['24.5', [24.1], false],
  ['24.1', [25.1], false],
])('%s gr as the first maximum of a powder, of which loads have %j gr', (maximum, charges, isAsked) => {
  // These are the rifle and bullet of the prepared plan and hide the .308 ones of the same names
  // above.
  const { rifle, projectile } = profile;
  const loads = charges.map((powderChargeGrains, i) => ({
    ...{
      id: `load-${i}`,
      name: `Load ${i + 1}`,
      rifleId: rifle.id,
      cartridge: rifle.calibre,
      powder: 'N 150',
    },
    ...{ bullet: projectile.model, bulletWeightGrains: projectile.weightGrains, powderChargeGrains },
  })) as LoadProfile[];
  const told = questions(withMaximum(maximum), { before: EMPTY, loads }).map(({ message }) => message);
  expect(told).toEqual(
    isAsked
      ? [expect.stringMatching(`^Your load “Load 1” has ${charges[0]} gr, .* Compare ${maximum} gr`)]
      : [],
  );
  // Another plan with the same maximum bears it out, so the loads no longer raise a question.
  const others = [another({ ...withMaximum(maximum), title: 'Winter' })];
  expect(questions(withMaximum(maximum), { before: EMPTY, loads, others })).toEqual([]);
});

// 3.44 g is about 53.09 gr. Rounded to a hundredth of a gram, it can stand for roughly 53.01 to
// 53.16 gr, so 53.1 gr is the same printed line and 53.4 gr isn’t.
test('a printed line that another plan has in grams is not asked about', () => {
  const limits = { ...revision.safetyEnvelope, publishedMaxCharge: charge('3.44', 'g') };
  const others = [another({ ...revision, safetyEnvelope: limits, title: 'In grams' })];
  const beside = { before: EMPTY, others };
  expect([asked(withMaximum('53.1'), beside), asked(withMaximum('53.4'), beside)]).toEqual([
    [],
    [['Is 53.4 gr published for Kestrel N 150?', '53.09 gr']],
  ]);
});

test('what a book gives is told once, whatever its powder was called when that was entered', () => {
  const names = ['N 160', 'N 150', 'Fina korn'];
  const { rifle, projectile: bullet } = profile;
  // One line of a book under three names of the same powder, each entry carrying the full list of
  // names. They differ in nothing else but their ids.
  const elsewhere = names.map((powder) => ({
    ...{ planId: `book ${powder}`, plan: '', rifleId: rifle.id, cartridge: rifle.calibre!, powder, names },
    ...{ bullet: bullet.model, bulletWeightGrains: bullet.weightGrains, mostGrains: 55 },
  }));
  const snapshot = {
    plans: [ready.plan],
    profiles: [profile],
    revisions: [EMPTY],
    elsewhere,
    powders: [names],
  };
  const at = { plan: ready.plan, snapshot };
  const { question } = maximumQuestion(
    at,
    EMPTY,
    withMaximum('57', 'N 160'),
    { publishedCharges: elsewhere },
    true,
  )!;
  expect(question.message).toMatch(
    /gives 55 gr as the most for N 160 behind 140 gr Match\. That is less for the same powder and bullet\. Compare/,
  );
  // Splitting at the phrase gives two pieces exactly when it occurs once.
  expect(question.message.split('gives 55 gr')).toHaveLength(2);
});

test('a lower maximum of a plan for another rifle goes on to hold there', () => {
  const old = { ...profile, rifle: { ...profile.rifle, id: 'old', name: 'Old' } };
  // The other plan shares cartridge, bullet and powder but has a rifle of its own, so its 41 gr is
  // compared and yet not set aside there. The button therefore names the rifle for which 43 gr
  // counts.
  const [question] = questions(withMaximum('43'), { others: [another(withMaximum('41'), old)] });
  expect(question?.confirm).toBe(`43 GR COUNTS FOR ${profile.rifle.name.toUpperCase()}`);
});
