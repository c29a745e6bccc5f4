/*
 * Pins down when two names mean one powder, and what the account then asks, remembers and warns
 * of. The first table puts pairs of names straight to whichPowder; the tests after it mostly build
 * a small account with plan, loadOf and account, and read it through askedIn in the form, at the
 * card and in a file. Answers travel in a circle: a question's answers carry texts to keep,
 * answered turns those into confirmedChanges, and a second account with these shows what the
 * answer changed. Charges are picked to lie between two maxima, so that an empty or a matching
 * message tells which of them was used.
 */
import { expect, test } from 'vitest';
import { normalizeData } from '../../../document/normalize';
import { answerTo, withConfirmed } from '../../called-right';
import { besideLoadDoubt, chargeCaution } from '../charge-doubts';
import { knownCharge } from '../known-charge';
import { comparisonOf, withCompared } from '../load-notices';
import type { PublishedCharge } from '../published/published-charges';
import { saidToBeOther } from '../said-to-be-one';
import { powderQuestion, saidOfNames } from './powder-question';
import { namesNothing, whichPowder } from './which-powder';

// Each verdict is one test with all of its pairs, so a new pair belongs in the list of its verdict
// and needs no test of its own. Order within a pair doesn't matter, as both are asked.
test.each<[verdict: 'same' | 'maybe' | 'other', pairs: [string, string][]]>([
  [
    'same',
    [
      ['VV165', 'Vihtavuori N165'],
      ['Vihtavuori 165', 'N165'],
      ['Vihtavuori 555', 'N555'],
      ['Vit N140', 'N-140, lot 12'],
      ['Viht N135', 'VV N135'],
      ['Vitavuori N135', 'N135'],
      ['Alliant Reloder 16', 'RL16'],
      ['Reloader 16', 'RL-16'],
      ['Alliant 16', 'Reloder 16'],
      ['IMR 4064', '4064'],
      ['IMR-4350', 'Hodgdon IMR 4350'],
      // Several makers have a 4350: the lowest maximum of them holds.
      ['4350', 'H4350'],
      ['4350', 'IMR 4350'],
      ['AA4350', 'Accurate 4350'],
      ['Hodgdon Varget', 'Varget, old can'],
      ['CFE223', 'Hodgdon CFE 223'],
      ['Lovex S060', 'S-060'],
      ['Lovex D073.5', 'D073-05'],
      ['Reload Swiss 60', 'RS60'],
      ['Norma 203B', '203-B'],
      ['MRP', 'Norma MRP'],
      ['Norma MRP II', 'MRP-2'],
      ['Somchem S365', 'S365'],
      // A new tin, in whichever language.
      ['N133 nova kutija', 'Vihtavuori N133'],
      ['Varget, nouvelle boîte', 'Hodgdon Varget'],
      ['S321 nuwe blik 2027', 'Somchem S321'],
    ],
  ],
  [
    'maybe',
    [
      ['Hodgdon 4350', 'H4350'],
      ['Hodgdon 4350', 'IMR 4350'],
      ['H4350 1 lb', 'IMR 4350'],
      // One can, two labels.
      ['AR2208', 'Varget'],
      ['W760', 'H414'],
      // Slips.
      ['Vargat', 'Varget'],
      ['VGT', 'Varget'],
      ['N510', 'N150'],
      ['N105', 'N150'],
      ['N15', 'N150'],
      ['N14O', 'N140'],
      ['VV155', 'N150'],
      ['N155', 'RS60'],
      ['H4360', 'H4350'],
      ['S060', 'RS60'],
      ['RL15', 'RL15.5'],
      ['Norma MRP II', 'Norma MRP'],
      ['Varget II', 'Varget'],
      // Whoever writes two names may mean either.
      ['N140 or N150', 'Vihtavuori N150'],
      // Works and sellers with several labels.
      ['Shooters World Tactical', 'Lovex D063'],
      ['Hodgdon Enduron', 'IMR 4451'],
      // Nobody but their owner knows what these are.
      ['the red can', 'Varget'],
      ['Oma', 'N140'],
      ['T2', 'N140'],
      ['A1', 'N140'],
      ['H43', 'H4350'],
      ['H50', 'Varget'],
      ['Boks 2', 'N140'],
      ['normal one', 'H4350'],
      ['Winchester tin', 'N140'],
      // No maker that is known here sells these.
      ['Korvid 65', 'Tessin 8'],
      ['Tolm 5', 'N140'],
      ['Can 12', 'N150'],
      ['the 2nd can', 'Tolm 5'],
      ['Oma, 2027', 'Tolm 5'],
      ['Oma Jan 12/26', 'Tolm 5'],
      ['Opa’s 2. Dose', 'Tolm 5'],
      ['Glas 2', 'Tolm 5'],
      // One wrong key, or one too few.
      ['Korvid 65', 'Korvid 66'],
      ['Korvid 6', 'Korvid 66'],
    ],
  ],
  [
    'other',
    [
      ['N150', 'N160'],
      ['RL15', 'Viht N135'],
      ['Varget', 'Vitavuori N135'],
      ['A2520', 'N135'],
      ['Vihtavuori 550', 'N555'],
      ['N160', 'RS60'],
      ['RL15', 'N150'],
      ['RL15', 'RL16'],
      ['H4895', 'RS60'],
      ['H4350', 'IMR 4350'],
      ['Varget', 'H4895'],
      ['Varget', 'Vihtavuori N140'],
      ['Vectan SP9', 'Vihtavuori N140'],
      ['Tubal 7000', 'Varget'],
      ['Ramshot TAC', 'CFE 223'],
      ['Lovex S060', 'RS60'],
      ['Norma URP', 'MRP'],
      ['S355', 'Somchem S365'],
      ['my old H4350', 'N140'],
      ['Lovex S060', 'Varget, ny burk'],
    ],
  ],
])('as a careful reloader would say, these names mean one powder: %s', (verdict, pairs) => {
  const said = (name: string, powder: string) => {
    // No answers are handed over here, so the names alone decide.
    const meant = whichPowder(name)({ powder });
    // A name that resembles the powder's and one that tells nothing are two verdicts in the code,
    // but both leave the owner to be asked, so the table counts them as one.
    return meant === 'alike' || meant === 'unheard' ? 'maybe' : meant;
  };
  // Asked both ways round: either name may be the load's and the other the plan's, and a verdict
  // that changed with the side would hold a load to a maximum in one account and not in the other.
  const told = pairs.map(([one, other]) => [one, other, said(one, other), said(other, one)]);
  // The whole list is compared at once, so a failure shows every pair that went astray and in
  // which direction, and not just the first.
  expect(told).toEqual(pairs.map((pair) => [...pair, verdict, verdict]));
});

/**
 * Fixed, because the last test builds the key of an overruled entry from this very time.
 */
const TIMES = { createdAt: '2026-05-01T06:07:08.000Z', updatedAt: '2026-05-01T06:07:08.000Z' };
/**
 * Plans and loads share these, so a plan speaks for a load unless a test gives it another rifle,
 * cartridge or bullet.
 */
const ROUNDS = { rifleId: 'ridge', cartridge: '.308 Winchester', bullet: 'Sitka 168 MatchKing' };

/**
 * The powder's name is also the plan's id. Two plans of one name in an account therefore need a
 * planId of their own, as "own", "copy" and "b" are below. What is passed as members comes last
 * and wins.
 */
const plan = (
  powder: string,
  mostGrains: number,
  members: Partial<PublishedCharge> = {},
): PublishedCharge => ({
  ...{ ...ROUNDS, planId: powder, plan: powder, bulletWeightGrains: 168, powder, mostGrains },
  ...members,
});

/**
 * The id comes from powder and charge, so the same load built twice has the same id. The test that
 * marks a load as compared relies on this: it takes the id from one account and uses it in
 * another.
 */
const loadOf = (powder: string, powderChargeGrains: number, members: object = {}) => ({
  ...{ ...ROUNDS, ...TIMES, id: `${powder} ${powderChargeGrains}`, name: 'Winter', bulletWeightGrains: 168 },
  ...{ powder, powderChargeGrains, ...members },
});

/**
 * Everything goes through normalizeData, as the tests are about what is left of answers and
 * entries after that. Members come last, and add confirmedChanges, components or statedMaxima.
 */
const account = (publishedCharges: PublishedCharge[], load: object, members: object = {}) =>
  normalizeData({
    rifles: [{ id: 'ridge', name: 'Ridge', caliber: '.308 Winchester', ...TIMES }],
    ...{ loads: [load], publishedCharges, ...members },
  });

/** What is asked in the load's form, at its card, and where it comes in a file. */
function askedIn({ loads, publishedCharges, confirmedChanges: answers }: ReturnType<typeof account>) {
  // The accounts here hold exactly one load, which the cast tells the compiler.
  const [load] = loads as [(typeof loads)[0]];
  const grains = load.powderChargeGrains;
  const known = { ...knownCharge(load, publishedCharges), ofLoad: 0, answers };
  // No comparison becomes an empty text, so that silence at the card can be checked like silence
  // in a file. The form has undefined for it instead.
  const atCard = comparisonOf(load, publishedCharges)?.message ?? '';
  return { inForm: besideLoadDoubt(grains, known), atCard, inFile: chargeCaution(grains, known) };
}

test.each(['N165', 'VV165', 'VV N-165', 'Vihtavuori 165', 'Vit N165 lot 3'])(
  '%s is held to the lowest maximum of its powder, whichever names stand beside it in the account',
  (name) => {
    // All four are spellings of one powder. Each takes the lower maximum and the higher one in
    // turn, 16 pairs for each name of the load.
    const names = ['N165', 'VV165', 'Vihtavuori 165', 'Vihtavuori N165'];
    for (const lower of names)
      for (const own of names) {
        // 45 gr lies under the 50 of one spelling and over the 43 of the other, so looking up only
        // the load's own spelling would miss it. The 41 belongs to another powder: a message with
        // that number would mean that the two were mixed up.
        const plans = [plan(lower, 43), plan(own, 50, { planId: 'own' }), plan('RS60', 41)];
        expect(askedIn(account(plans, loadOf(name, 45))).inFile).toMatch(/maximum of 43 gr/);
      }
  },
);

/** The account after its owner has pressed the button that begins so. */
const answered = (asked: ReturnType<typeof askedIn>, label: string) => {
  // A label needs only its beginning, and the first answer that fits is taken. With several
  // powders to choose from, "NO" alone would thus pick whichever is offered first.
  const { keeps = [] } = asked.inForm?.answers?.find((answer) => answer.label.startsWith(label)) ?? {};
  // Without this, a label that no longer exists would give an account without answers, and tests
  // that expect silence might pass for the wrong reason.
  expect(keeps).not.toEqual([]);
  // The 43 is kept whatever the load weighs. Later tests use the same answer at 44.5 or 47 gr, so
  // it has to hold for the name and not for one charge.
  return { confirmedChanges: keeps.map((each) => answerTo(each, '43')) };
};

test.each([
  'K Harrier',
  'K. Harrier',
  'Kest Harrier',
  'Harrirr',
  'Harier',
  'HRR',
  'old Harrier',
  'Harrier new lot',
])('which powder “%s” means is asked until its owner has said so', (name) => {
  // 43 gr is over the 41.5 of the powder that the name resembles, and under the 45 of the other.
  const plans = [plan('Kestrel Harrier', 41.5), plan('Norvik 560', 45)];
  const asked = askedIn(account(plans, loadOf(name, 43)));
  const question = `Is “${name}” another powder than “Kestrel Harrier”?`;
  for (const told of [asked.inForm?.message, asked.atCard, asked.inFile]) expect(told).toContain(question);

  // That may be a new tin all the same: until it has a maximum of its own, its first charges are compared with this one.
  const said = answered(asked, 'YES, ANOTHER POWDER');
  const apart = account(plans, loadOf(name, 44.5), said);
  const told = `You called ${name} another powder, and no maximum is known for that. Compare 44.5 gr with`;
  // The form's part is an object and the other two are texts; as JSON, all three can be searched
  // alike.
  for (const each of Object.values(askedIn(apart))) expect(JSON.stringify(each)).toContain(told);
  // A maximum for another rifle and cartridge is none for this load, however high: with 65 gr
  // entered there, 44.5 gr is still to be compared.
  const inMagnum = plan(name, 65, { rifleId: 'long', cartridge: '.300 Winchester Magnum' });
  expect(askedIn(account([...plans, inMagnum], loadOf(name, 44.5), said)).inFile).toContain(told);
  // Plans copy that maximum, and whoever has compared their charge with it has done so with a higher one.
  const inPlans = [...plans, plan('Kestrel Harrier', 42, { planId: 'copy' })];
  // The load was compared while 41.5 was the maximum. A copy of it at 42 is no stricter, so the
  // card stays quiet.
  const compared = withCompared(apart.loads[0]!.id)(account(inPlans, loadOf(name, 44.5), said));
  expect(askedIn(compared).atCard).toBe('');
  // Now the name has its own 45 for these rounds. 44.5 is within that, and nothing is left to say
  // anywhere.
  const known = askedIn(account([...plans, plan(name, 45)], loadOf(name, 44.5), said));
  expect(known).toEqual({ inForm: undefined, atCard: '', inFile: '' });
  // The other answer makes it the same powder, so 43 gr is no longer a question but too much.
  const same = askedIn(account(plans, loadOf(name, 43), answered(asked, 'NO, IT IS KESTREL HARRIER')));
  expect(same.inFile).toMatch(/^43 gr exceeds the published maximum of 41\.5 gr/);
});

test('what is called after another powder’s tin is held to that one’s maximum until its owner has said so', () => {
  const plans = [plan('Kestrel 15', 42), plan('Brimley 7', 40)];
  // 41.8 gr is within the 42 of the first name and over the 40 of the second, so only the second
  // can cause a doubt.
  const load = loadOf('Kestrel 15 lot Brimley 7', 41.8);
  const asked = askedIn(account(plans, load));
  for (const told of [asked.inForm?.message, asked.atCard, asked.inFile])
    expect(told).toContain('gives 40 gr as the most for Brimley 7');
  // Each answer goes into a fresh account, so that the two don't meet as a contradiction.
  const saidSo = (label: string) => askedIn(account(plans, load, answered(asked, label))).inFile;
  expect(saidSo('YES, ANOTHER POWDER')).toBe('');
  expect(saidSo('NO, IT IS BRIMLEY 7')).toMatch(/^41\.8 gr exceeds the published maximum of 40 gr/);
  // What was said of that tin says nothing of the powder that its load had before.
  const other = account(plans, loadOf('Kestrel 15', 41.8), answered(asked, 'NO, IT IS BRIMLEY 7'));
  // The kept answer is about the long name. Under the short one, 41.8 gr is measured against 42
  // and passes.
  expect(askedIn(other).inFile).toBe('');
});

test('a nickname is asked about once, whatever is loaded of it later, or planned for the same powders', () => {
  const plans = [plan('Harrier', 41.5), plan('Norvik 560', 44), plan('N 140', 45)];
  const asked = askedIn(account(plans, loadOf('Oma', 43)));
  // Only 41.5 is below the 43 gr, yet all three powders are counted: the nickname could mean any
  // of them.
  expect(asked.inForm?.message).toMatch(/Is “Oma” another powder than “Harrier” and 2 others here\?$/);
  const later = (label: string, grains: number, more: PublishedCharge[] = []) =>
    askedIn(account([...plans, ...more], loadOf('Oma', grains), answered(asked, label))).inFile;
  // The added plan is another spelling of a powder that the answer covered already, so even 47 gr,
  // above every maximum here, raises no new question.
  expect(later('YES', 47, [plan('VV N140', 44)])).toBe('');
  // This powder wasn't there when the owner answered, so the question comes back, but for it
  // alone.
  expect(later('YES', 47, [plan('Osprey', 44)])).toMatch(/Is “Oma” another powder than “Osprey”\?$/);
  expect(later('NO, IT IS N 140', 44.5)).toBe('');
  expect(later('NO, IT IS N 140', 45.5)).toMatch(/^45\.5 gr exceeds the published maximum of 45 gr/);
  // Once the nickname means N 140, the other spelling's 44 counts as well, and the lower of 44 and
  // 45 holds. The 40 is another powder's and must not show up.
  expect(later('NO, IT IS N 140', 44.5, [plan('VV N140', 44), plan('N160', 40)])).toMatch(
    /^44\.5 gr exceeds the published maximum of 44 gr/,
  );
});

test.each([
  ['its own bullet', {}],
  ['a lighter one', { bullet: 'Sitka 155 Palma', bulletWeightGrains: 155 }],
  ['a heavier one', { bullet: 'Sitka 175 MatchKing', bulletWeightGrains: 175 }],
])('what somebody enters for a nickname, behind %s, says nothing of what it means', (_, members) => {
  // 43 gr is within the 44 entered under the nickname itself, and the question has to come all the
  // same.
  const plans = [plan('H4350', 41.5), plan('gold tin', 44, members)];
  const asked = askedIn(account(plans, loadOf('gold tin', 43)));
  for (const told of [asked.inForm?.message, asked.atCard, asked.inFile])
    expect(told).toContain('Is “gold tin” another powder than “H4350”?');
  const same = answered(asked, 'NO, IT IS H4350');
  expect(askedIn(account(plans, loadOf('gold tin', 43), same)).inFile).toMatch(/maximum of 41\.5 gr/);
  // Once it is known, no other tin is asked about.
  const beside = [...plans, plan('red tin', 40)];
  // 41 gr is within the 41.5 of the powder that was named, though over the 40 of the other tin.
  expect(askedIn(account(beside, loadOf('gold tin', 41), same)).inFile).toBe('');
});

test('whoever called a nickname another powder reads that beside a new charge, and can take it back', () => {
  const plans = [plan('H4350', 41.5), plan('N160', 40), plan('the blue one', 44)];
  const asked = askedIn(account(plans, loadOf('the blue one', 43)));
  const told = ({ loads, publishedCharges, confirmedChanges }: ReturnType<typeof account>, grains: number) =>
    saidToBeOther(grains, { ...knownCharge(loads[0], publishedCharges), answers: confirmedChanges });
  const apart = account(plans, loadOf('the blue one', 43), answered(asked, 'YES'));
  // A charge of exactly 40 gr doesn't exceed the lowest maximum, so there is nothing to remind of.
  expect(told(apart, 40)).toEqual([]);
  const [said] = told(apart, 43);
  // 43 gr is over both 41.5 and 40; the reminder names the powder with the lower one.
  expect(said?.message).toMatch(/^You said that the blue one is another powder than N160\. .* gives 40 gr/);
  // Taking it back adds the opposite answer to an account that still has the first. The load is
  // then held to 40 gr, so the new answer must win over the old.
  const back = normalizeData(withConfirmed(said!.answer.keeps)(apart));
  expect(askedIn(back).inFile).toMatch(/^43 gr exceeds the published maximum of 40 gr/);
});

test('nobody reads that they called two powders two, once each has a maximum of its own', () => {
  const plans = [plan('Torrente 40', 41.5), plan('Nervion 5', 39.5)];
  // Asked while only the other powder has a maximum, since the question is needed to get an answer
  // to keep. 41.4 gr is over that 39.5, but within the 41.5 that is added afterwards.
  const asked = askedIn(account([plans[1]!], loadOf('Torrente 40', 41.4)));
  const { loads, publishedCharges, confirmedChanges } = account(
    plans,
    loadOf('Torrente 40', 41.4),
    answered(asked, 'YES'),
  );
  const known = { ...knownCharge(loads[0], publishedCharges), answers: confirmedChanges };
  // The second half proves that the answer is still kept. An empty list would say nothing if
  // normalizing had dropped it.
  expect([saidToBeOther(41.4, known), confirmedChanges.length > 0]).toEqual([[], true]);
});

test('a powder is offered once, whatever else its owner has called it', () => {
  const plans = [plan('red tin', 41), plan('H4350', 41.5), plan('N160', 42)];
  // The first answer is the one that says both are the same, so from here on "red tin" is a second
  // name for H4350 and must not be offered as a third powder.
  const { keeps } = powderQuestion('red tin', [{ powder: 'H4350' }]).answers[0]!;
  const told = { confirmedChanges: keeps.map((each) => answerTo(each, '43')) };
  const asked = askedIn(account(plans, loadOf('white jar', 43), told));
  expect(asked.inForm?.answers?.map(({ label }) => label)).toEqual([
    'NO, IT IS H4350',
    'NO, IT IS N160',
    'YES, ANOTHER POWDER',
  ]);
  const { confirmedChanges } = answered(asked, 'YES');
  // Both answers are needed: the earlier one ties the red tin to a powder that the later one rules
  // out. With 43 gr over all three maxima, silence shows that the red tin is covered, too.
  const apart = { confirmedChanges: [...told.confirmedChanges, ...confirmedChanges] };
  expect(askedIn(account(plans, loadOf('white jar', 43), apart)).inFile).toBe('');
});

test('where two phones were told otherwise of one name, its owner is asked again', () => {
  const plans = [plan('Harrier', 41.5)];
  const asked = askedIn(account(plans, loadOf('Oma', 43)));
  // Both answers are put side by side, as no step here drops the older one. They are tried in both
  // orders, so that neither wins by its place in the list.
  const kept = ['NO', 'YES'].flatMap((label) => answered(asked, label).confirmedChanges);
  for (const confirmedChanges of [kept, [...kept].reverse()])
    expect(askedIn(account(plans, loadOf('Oma', 43), { confirmedChanges })).inFile).toContain(
      'Is “Oma” another powder than “Harrier”?',
    );
});

test.each(['', '?', 'same', 'the usual', 'new tin', 'the other one'])(
  '“%s” names no powder, and each such load is asked for it',
  (name) => {
    // What was entered for it then says nothing of today’s.
    const asked = askedIn(account([plan('Harrier', 40), plan(name, 45)], loadOf(name, 41)));
    for (const told of [asked.inForm?.message, asked.atCard, asked.inFile])
      expect(told).toMatch(/No powder is named for 41 gr/);
  },
);

test.each([
  ['its own number, and its maker’s initial', 'H4831', 46, {}],
  ['its own maximum behind another bullet', 'N560', 46, {}],
  ['its bullet’s initials', 'Varget', 44, { bullet: '168 SMK' }],
])('a powder that is known by %s is held to no other one’s maximum', (_, powder, grains, members) => {
  // Every charge is over a maximum that must not count: 46 gr over 44.5 and 44, and 44 gr over the
  // 43 that belongs to another bullet. Only finding the right plan, with 47, 46 or 44.6, keeps the
  // file silent.
  const plans = [
    ...[plan('H4831', 47), plan('IMR 4831', 44.5)],
    ...[plan('N560', 46, { bullet: 'Karoo Solid', bulletWeightGrains: 180 })],
    plan('Oma', 44),
    ...[plan('Varget', 44.6), plan('Varget', 43, { planId: 'b', bullet: 'Bracken 168 TTSX' })],
  ];
  expect(askedIn(account(plans, loadOf(powder, grains, members))).inFile).toBe('');
});

test('the answer for a powder whose own name has a question mark is known again', () => {
  const plans = [plan('Norma 203B?', 55)];
  const { inForm } = askedIn(account(plans, loadOf('Nroma 203B', 60)));
  expect(inForm?.message).toContain('Is “Nroma 203B” another powder than “Norma 203B?”?');
  // Older releases kept the whole question.
  const confirmedChanges = [answerTo(inForm!.message, '60')];
  expect(askedIn(account(plans, loadOf('Nroma 203B', 60), { confirmedChanges })).inForm?.message).toContain(
    'You called Nroma 203B another powder',
  );
});

test.each([
  ['“green pot”', 'Norma 203B'],
  ['green pot', '“Oma”'],
  ['"green pot"', '„Oma“'],
])('the answer is known again for names in quotes: %s and %s', (name, powder) => {
  // Each answer is read back on its own from the texts that it keeps. The first has to come out as
  // the same powder and the second as another, though the names bring quotes of their own into
  // those texts.
  const kin = powderQuestion(name, [{ powder }]).answers.map(({ keeps }) =>
    whichPowder(name)({ powder, saidOfNames: saidOfNames({ powder }, keeps) }),
  );
  expect(kin).toEqual(['same', 'other']);
});

test.each([
  ...[
    '?',
    'unknown',
    'unbekannt',
    'weiß nicht',
    'keine Ahnung',
    'Dose ohne Etikett',
    'no label',
    'I don’t know',
  ],
  ...['onbekend', 'okänt', 'vet ikke', 'inconnue', 'boîte sans étiquette', 'no lo sé', 'sconosciuta'],
])('whoever calls a powder “%s” has named none', (name) => expect(namesNothing(name)).toBe(true));

// The counterpart to the list above: short names, nicknames and one that begins with "No" must
// still count as names, or their loads would be asked for a powder that they have.
test.each(['Kestrel', 'No 7', 'Oma', 'N 140', 'Ne 15'])('“%s” is a name', (name) =>
  expect(namesNothing(name)).toBe(false),
);

test('a powder whose name was put right is asked about beside none of its own maxima', () => {
  // The part lists its earlier spelling beside the present one, which is what ties the entry under
  // "Krov 5" to the load's "Korv 5".
  const part = { ...TIMES, id: 'tin', categoryCode: 'powder', name: 'Korv 5', names: ['Krov 5', 'Korv 5'] };
  const entered = { ...ROUNDS, id: 'book', powder: 'Krov 5', bulletWeightGrains: 168, mostGrains: 37.5 };
  // The plan overrules that entry by its id and time together, so both have to match the entry
  // below.
  const confirmed = plan('Korv 5', 40, { overrules: [`book ${TIMES.updatedAt}`] });
  const asked = askedIn(
    account([confirmed], loadOf('Korv 5', 38), {
      components: [{ ...part, values: [] }],
      statedMaxima: [{ ...entered, updatedAt: TIMES.updatedAt }],
    }),
  );
  // 38 gr is over the overruled 37.5 and within the confirmed 40. Any message would mean that the
  // old entry still counts, or that the old spelling is taken for another powder.
  expect(asked).toEqual({ inForm: undefined, atCard: '', inFile: '' });
});
