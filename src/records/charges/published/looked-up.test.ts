/*
 * Checks what becomes of a charge maximum once the names it was entered under change, be it the
 * cartridge, the powder or the bullet. A test builds a document, enters a maximum, renames
 * something, and reads what the load is told; where a question comes up, it confirms one answer
 * and reads again. No helper alters the document it is given: what it hands back has to be passed
 * on. Entering writes to statedMaxima, while the readers look at publishedCharges, so
 * normalizeData has to run between the two. Expected numbers are chosen so that a maximum wrongly
 * kept, lost or lent to other rounds would show.
 */
import { expect, test } from 'vitest';
import type { LocalData } from '../../../document/local-data';
import { normalizeData } from '../../../document/normalize';
import { withConfirmed } from '../../called-right';
import { componentSaving } from '../../forms/component-form';
import { withLoadMade } from '../../forms/load-parts';
import { loadSaving } from '../../forms/load-saving';
import { renamedPart } from '../../parts/part-questions';
import type { LoadProfile } from '../../record-types';
import { settleLoads } from '../../rifle/settle-loads';
import { besideLoadDoubt } from '../charge-doubts';
import { knownCharge } from '../known-charge';
import { comparisonOf, loadNotice } from '../load-notices';
import { asSameBullet } from '../names/bullet-question';
import { powderQuestion } from '../names/powder-question';
import { saidToBeOne } from '../said-to-be-one';
import { maximumDoubt, maximumOfBook, withMaximumOfBook } from './entered-maximum';
import { answersLookedUp } from './looked-up';
import { lineOf, statementOf } from './statement-of';

const TIMES = { createdAt: '2026-05-01T06:07:08.000Z', updatedAt: '2026-05-01T06:07:08.000Z' };

/** A rifle whose owner has entered a maximum, and then corrects its cartridge. */
function corrected([from, to]: [string, string], mostGrains: number, correct: typeof byForm) {
  const rifle = { id: 'r', name: 'Longbow', caliber: from, ...TIMES };
  const load = {
    ...{ id: 'l', name: 'Raven', rifleId: 'r', cartridge: from, ...TIMES },
    ...{ bullet: 'Raven', bulletWeightGrains: 180, powder: 'Tarrok 9', powderChargeGrains: 40 },
  };
  // Normalized before the maximum is entered, so that withMaximumOfBook gets the load as the
  // document holds it.
  const entered = normalizeData({ rifles: [rifle], loads: [load] });
  // The maximum is entered while the load still has the first cartridge, and only then is that
  // corrected; the other way round it would simply be of the new one. With 0 for mostGrains
  // nothing is added, as a new line needs more than 0, and the document then has no maximum of a
  // book.
  return normalizeData(correct(withMaximumOfBook(entered.loads[0]!, mostGrains)(entered), to));
}

/** Its owner says twice that it never fired the other one. */
function byForm(document: LocalData, caliber: string): LocalData {
  // Stays the unchanged document if no dialog offers the expected button; the names are then
  // changed all the same, as by a file.
  let after = document;
  // Stands in for the dialog: it presses the matching button at once, and ignores a dialog without
  // one. Buttons may open a further dialog through the same function, which is how the owner can
  // say it twice.
  const show = ({ buttons = [] }: { buttons?: { label: string; onPress?: () => void }[] }) =>
    buttons.find(({ label }) => label.startsWith('IT ALWAYS FIRED'))?.onPress?.();
  // Nothing waits here: the callback must have run by the time settleLoads returns, or its result
  // would be lost.
  settleLoads({ show }, document, { id: 'r', caliber }, (settled) => {
    after = settled(document);
  });
  // What the owner's word has changed is kept, and the new names are then written over it in the
  // rifle and its loads.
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
  // Only a copy of the load gets the charge, so one document can be asked about several charges in
  // turn.
  const load = { ...document.loads[0]!, powderChargeGrains: grains };
  return {
    atCard: comparisonOf(load, publishedCharges),
    inForm: besideLoadDoubt(grains, { ...knownCharge(load, publishedCharges), ofLoad: 0 }),
    notice: loadNotice(load, publishedCharges),
    ofBook: maximumOfBook(load, publishedCharges),
  };
}

const answered = (document: LocalData, label: string): LocalData => {
  // The label has to match exactly. If no such answer is offered, reading its keeps throws, and
  // the test stops there instead of going on with an unanswered document. 40 gr is merely a charge
  // at which the questions of these tests come up.
  const answer = saidOf(40, document).atCard?.answers?.find((each) => each.label === label);
  return normalizeData(withConfirmed(answer!.keeps)(document));
};

/**
 * One wording for card and form: both are compared with it, so the two places can't drift apart.
 */
const QUESTION =
  'Your book gives 56 gr as the most for Tarrok 9 behind 180 gr Raven in .300 WSM. These rounds are for .308 Win. Which of the two names had you looked up?';

test.each([
  ['its form', byForm],
  ['a file or another phone', byFile],
])(
  'no charge is safe by a maximum that was entered before its rifle’s cartridge was corrected in %s',
  (_, correct) => {
    // 56 gr was entered for the roomier .300 WSM, and the rounds turn out to be .308 Win. Both 54
    // and 45 gr are below 56, so a maximum that simply went along with the new name would let them
    // pass in silence.
    const document = corrected(['.300 WSM', '.308 Win'], 56, correct);
    for (const grains of [54, 45]) {
      const { atCard, inForm, ofBook } = saidOf(grains, document);
      expect([atCard?.message, inForm?.message, ofBook]).toEqual([QUESTION, QUESTION, undefined]);
    }

    // As a maximum of the other cartridge, 56 gr still tells something: a smaller case is left
    // less than the full number. So 42 gr passes without a word, while 54 gr is compared, though
    // it is less than 56. The book has no maximum for these rounds, hence ofBook stays undefined.
    const ofFormer = answered(document, 'LOOKED UP FOR .300 WSM');
    expect(saidOf(42, ofFormer)).toMatchObject({ atCard: undefined, ofBook: undefined });
    expect(saidOf(54, ofFormer).atCard?.message).toContain('A smaller case takes less powder. Compare 54 gr');

    // Only the rifle was named wrongly: its owner had looked up the right line.
    const ofThese = answered(document, 'LOOKED UP FOR .308 WIN');
    expect(saidOf(55, ofThese)).toMatchObject({ atCard: undefined, inForm: undefined, ofBook: 56 });
    expect(saidOf(57, ofThese).notice).toMatch(/^57 gr exceeds the published maximum of 56 gr/);
    // 57 has to take the place of 56 and not stand beside it: of several maxima the lowest holds,
    // and 56 would go on to stop a charge of 57 gr.
    const raised = normalizeData(withMaximumOfBook(ofThese.loads[0]!, 57)(ofThese));
    expect(saidOf(57, raised)).toMatchObject({ atCard: undefined, notice: '', ofBook: 57 });
  },
);

test('a maximum of the smaller case holds the rounds of the larger one until its owner has said that it is none of theirs', () => {
  // The opposite direction: 43 gr from the smaller case permits nothing excessive in the larger
  // one. So it goes on to hold while the question is open, and 64 gr exceeds it, whereas the 56 gr
  // of the roomier case counted for nothing until answered.
  const document = corrected(['.308 Win', '.300 WSM'], 43, byForm);
  expect(saidOf(64, document)).toMatchObject({
    notice: expect.stringMatching(/^64 gr exceeds the published maximum of 43 gr/),
    atCard: { answers: [{ label: 'LOOKED UP FOR .308 WIN' }, { label: 'LOOKED UP FOR .300 WSM' }] },
  });
  expect(saidOf(64, answered(document, 'LOOKED UP FOR .308 WIN')).notice).toBe('');
});

test('nobody is asked of a maximum that doesn’t even go into the case: it was looked up for the former cartridge', () => {
  // 66 gr can't have been meant for the smaller case, so the answer is settled without the owner.
  // What is left of it for that case still counts: 45 gr passes, 54 gr is compared.
  const document = corrected(['.300 WSM', '.308 Win'], 66, byForm);
  expect(saidOf(45, document)).toMatchObject({ atCard: undefined, inForm: undefined, ofBook: undefined });
  expect(saidOf(54, document).atCard?.message).toContain('A smaller case takes less powder. Compare 54 gr');
});

test('where two phones were told otherwise, the owner is asked again', () => {
  const document = corrected(['.300 WSM', '.308 Win'], 56, byForm);
  // Both answers are given to the same unanswered document, each without knowledge of the other.
  // Only their confirmedChanges are gathered, as when two phones bring their data together.
  const both = ['LOOKED UP FOR .300 WSM', 'LOOKED UP FOR .308 WIN'].flatMap(
    (label) => answered(document, label).confirmedChanges,
  );
  // The later entry in the list doesn't win. Two answers that contradict each other leave things
  // as they were before either: no maximum of the book, and the same question.
  expect(saidOf(45, normalizeData({ ...document, confirmedChanges: both }))).toMatchObject({
    ofBook: undefined,
    atCard: { message: QUESTION },
  });
});

test('what came with an accepted load whose plan isn’t here was published for the cartridge that the load had then', () => {
  const acceptedLoadProvenance = {
    planId: 'p',
    publishedMaxGrains: 56,
    recipe: { powder: { label: 'Tarrok 9' } },
  };
  // 0 enters nothing, so the 56 gr can come only from the accepted load. The provenance is put in
  // before byForm changes the cartridge; added afterwards, it would belong to a load that already
  // has the new name, and there would be nothing to tell apart.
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

/** One load each, with a record of its powder and bullet. */
function shelf(...loads: { id: string; powder?: string; bullet?: string }[]): LocalData {
  const rifles = [{ id: 'r', name: 'Longbow', caliber: '.308 Win', ...TIMES }];
  // Loads are made one after another, each on the normalized result of the one before, so that
  // later ones find the parts already on the shelf. What a test gives comes last and replaces the
  // defaults: 40 gr of Tarrok 9 behind a 168 gr Raven in .308 Win. Without loads, only the rifle
  // is there.
  return loads.reduce(
    (document, made) =>
      normalizeData(
        withLoadMade(document, {
          ...{ name: made.id, rifleId: 'r', cartridge: '.308 Win', bullet: 'Raven', powder: 'Tarrok 9' },
          ...{ bulletWeightGrains: 168, powderChargeGrains: 40, primer: '', brass: '', notes: '' },
          ...{ componentAttachments: [], ...TIMES },
          ...made,
        } as unknown as LoadProfile),
      ),
    normalizeData({ rifles }),
  );
}

const loadIn = ({ loads }: LocalData, id: string) => loads.find((load) => load.id === id)!;

/**
 * The maximum goes to the load's names as they are in this document, so it matters whether a part
 * is renamed before or after. Where a line for these rounds exists, it is corrected; otherwise one
 * is added. 0 takes it back.
 */
const entered = (document: LocalData, id: string, mostGrains: number): LocalData =>
  normalizeData(withMaximumOfBook(loadIn(document, id), mostGrains)(document));

/** A plan gives a maximum for the rounds of this load. */
function withPlan(document: LocalData, id: string, mostGrains: number): LocalData {
  // The load lends its names and weight to the published charge. It isn't marked as of the book,
  // so bookAt doesn't see it, while questionAt does.
  const said = { ...loadIn(document, id), planId: 'p', plan: 'Winter', mostGrains };
  return normalizeData({ ...document, publishedCharges: [...document.publishedCharges, said] });
}

/** Its owner says that it is the same part, whose record was wrong. */
function calledSo(document: LocalData, partId: string, name: string): LocalData {
  // The record is found by its id and keeps it, so an id taken before a renaming can be used again
  // for the next one.
  const part = document.components.find(({ id }) => id === partId)!;
  return normalizeData(
    componentSaving.change({ ...componentSaving.formOf(part), name }, partId, () => true)(document),
  );
}

/**
 * Attachments call a bullet 'projectile', unlike the recipe, which has 'bullet'. Asking for the
 * wrong kind finds nothing and throws.
 */
const partOf = (document: LocalData, id: string, kind: string) =>
  loadIn(document, id).componentAttachments.find(({ role }) => role === kind)!.componentId;

/**
 * Asks with the load's own charge, which is 40 gr unless the test gives another. Maxima are
 * therefore set close to 40: one of 39 is exceeded, one of 41 is not.
 */
const questionAt = (document: LocalData, id: string) =>
  comparisonOf(loadIn(document, id), document.publishedCharges);
/**
 * Reads only what was entered from the book. Undefined means that the book permits nothing for
 * these rounds, though a plan may still hold them.
 */
const bookAt = (document: LocalData, id: string) =>
  maximumOfBook(loadIn(document, id), document.publishedCharges);
const told = (document: LocalData, id: string, label: string): LocalData =>
  normalizeData(
    withConfirmed(questionAt(document, id)!.answers!.find((each) => each.label === label)!.keeps)(document),
  );

test('a can that turns out to hold another powder has no maximum until its owner says for which of the two they had looked it up', () => {
  const before = entered(shelf({ id: 'old', powder: 'N165' }), 'old', 41);
  const renamed = calledSo(before, partOf(before, 'old', 'powder'), 'N160');
  expect(questionAt(renamed, 'old')?.message).toBe(
    'Your book gives 41 gr as the most for N165 behind 168 gr Raven. These rounds have N160. Which of the two names had you looked up?',
  );
  expect(bookAt(renamed, 'old')).toBeUndefined();
  expect(bookAt(told(renamed, 'old', 'LOOKED UP FOR N160'), 'old')).toBe(41);

  const ofFormer = told(renamed, 'old', 'LOOKED UP FOR N165');
  expect([questionAt(ofFormer, 'old')?.answers?.length ?? 0, bookAt(ofFormer, 'old')]).toEqual([
    0,
    undefined,
  ]);

  // A real can of the other one comes onto the shelf: each has a line of its own in the book, whichever is corrected.
  const form = { ...loadSaving.formOf(loadIn(ofFormer, 'old')), name: 'new', powder: 'N165' };
  const bought = normalizeData(loadSaving.change(form, 'new', () => true)(ofFormer));
  // The two loads now have N160 and N165. 39 is entered for the first and becomes a new line, as
  // the line at hand is of N165. 42 for the second then corrects that line from 41: had 41 stayed
  // beside it, the lower number would have been read for the new load.
  const both = entered(bought, 'old', 39);
  const corrected = entered(both, 'new', 42);
  expect([bookAt(corrected, 'old'), bookAt(corrected, 'new')]).toEqual([39, 42]);
});

test('two bullets whose boxes were confused are each held to their own line of the book', () => {
  const both = shelf({ id: 'match', bullet: 'Rype Match' }, { id: 'solid', bullet: 'Rype Solid' });
  const before = entered(entered(both, 'match', 43), 'solid', 40);
  const [match, solid] = ['match', 'solid'].map((id) => partOf(before, id, 'projectile')) as [string, string];
  // Both parts swap names, so the load called match now has Rype Solid and the one called solid
  // has Rype Match. The lines of the book go by the names: the results therefore cross over, 40
  // for the first and 43 for the second.
  const exchanged = calledSo(calledSo(before, solid, 'Rype Match'), match, 'Rype Solid');
  expect(questionAt(exchanged, 'solid')?.message).toContain(
    'gives 40 gr as the most for Tarrok 9 behind 168 gr Rype Solid.',
  );
  const settled = told(exchanged, 'solid', 'THEY ARE TWO, AND IT IS FOR RYPE SOLID');
  expect([bookAt(settled, 'match'), bookAt(settled, 'solid')]).toEqual([40, 43]);
});

test('what was said of a powder’s wrong name ends with that name', () => {
  const all = shelf(
    { id: 'a', powder: 'Rana 20' },
    { id: 'b', powder: 'Rana N20' },
    { id: 'c', powder: 'Rana 30' },
  );
  // The first answer is the one that calls both names one powder. Elsewhere the last one is taken
  // to say that they are two.
  const same = powderQuestion('Rana N20', [{ powder: 'Rana 20' }]).answers[0]!.keeps;
  const before = normalizeData(withConfirmed(same)(entered(entered(all, 'a', 23.5), 'c', 25)));
  const renamed = calledSo(before, partOf(before, 'b', 'powder'), 'Rana 30');
  // Part b was said to be Rana 20 and is now Rana 30. If that word had moved along with the part,
  // Rana 20 and Rana 30 would count as one, and the lower 23.4 would hold load c in place of its
  // own 25.
  const corrected = entered(renamed, 'a', 23.4);
  expect([bookAt(corrected, 'a'), bookAt(corrected, 'c')]).toEqual([23.4, 25]);
});

test('that one rifle always fired another cartridge says nothing of the two cartridges', () => {
  const document = corrected(['6.5 Ridge', '6.5x47 Nordal'], 41.5, byForm);
  expect(saidOf(40, document).ofBook).toBeUndefined();
  const ofThese = answered(document, 'THEY ARE TWO, AND IT IS FOR 6.5 RIDGE');
  const own = normalizeData(withMaximumOfBook(ofThese.loads[0]!, 38)(ofThese));
  // Another rifle, which really fires 6.5 Ridge. It must get the 41.5 that was looked up for that
  // cartridge, and not the 38 entered for the corrected rifle; taking the two cartridges for one
  // would give it the lower number.
  const other = { ...own.loads[0]!, id: 'm', rifleId: 'other', cartridge: '6.5 Ridge' };
  expect(maximumOfBook(other, own.publishedCharges)).toBe(41.5);
  expect(maximumOfBook(own.loads[0]!, own.publishedCharges)).toBe(38);
});

test('what is one by two names has one maximum', () => {
  const before = entered(shelf({ id: 'a', powder: 'Varget' }), 'a', 43);
  const renamed = calledSo(before, partOf(before, 'a', 'powder'), 'Varget Short');
  const one = told(renamed, 'a', 'ONE POWDER BY TWO NAMES');
  expect([questionAt(one, 'a'), bookAt(one, 'a')]).toEqual([undefined, 43]);
  // Whoever corrects it has read it by the name of today.
  const corrected = entered(one, 'a', 42);
  expect([questionAt(corrected, 'a'), bookAt(corrected, 'a')]).toEqual([undefined, 42]);
  // More takes the place of that, whichever name it is told by: nothing of it goes on to hold.
  for (const document of [one, corrected]) {
    // For 43.5 gr, maximumDoubt has to recognize the former number as the owner's own line under
    // either name. It then says what was the most until now; taken for somebody else's, the number
    // would be said to go on to hold. Once 43.5 is entered, a remnant of 43 or 42 under the other
    // name would still win as the lowest.
    const doubt = maximumDoubt(43.5, document.loads[0]!, document);
    expect(doubt?.message).toMatch(/^Until now, 4[23] gr was the most\./);
    expect(bookAt(entered(document, 'a', 43.5), 'a')).toBe(43.5);
  }
});

test('the lowest maximum of one powder holds by each name of which its owner has said that it means the same', () => {
  const before = entered(shelf({ id: 'a', powder: 'Azul 300' }, { id: 'b', powder: 'PV-2' }), 'b', 43);
  // A copy of the book's line turned into one of a plan: id and isOfBook are cleared, and it gets
  // the other powder and 42 gr.
  const planned = {
    ...before.publishedCharges.find(({ isOfBook }) => isOfBook)!,
    ...{
      planId: 'plan',
      plan: 'Escalera',
      powder: 'Azul 300',
      mostGrains: 42,
      id: undefined,
      isOfBook: undefined,
    },
  };
  const beside = normalizeData({ ...before, publishedCharges: [...before.publishedCharges, planned] });
  const [one] = answersLookedUp([lineOf(planned)], ['Azul 300', 'PV-2'], 'POWDER');
  const after = normalizeData(withConfirmed(one!.keeps)(beside));
  const mostOf = (document: LocalData, id: string) =>
    knownCharge(loadIn(document, id), document.publishedCharges).published?.mostGrains;
  // Rows are before and after the answer, columns the loads a and b. Apart, PV-2 has its own 43;
  // once both names mean one powder, the plan's 42 reaches it as the lower one. Load a has 42
  // either way.
  expect([beside, after].map((document) => ['a', 'b'].map((id) => mostOf(document, id)))).toEqual([
    [42, 43],
    [42, 42],
  ]);
});

test('what a friend has confirmed beside a maximum says nothing of one’s own book, also once the load comes back', () => {
  const own = entered(shelf({ id: 'a' }), 'a', 44);
  const [said] = own.publishedCharges;
  // The friend's 46 names the statement of the owner's 44 as overruled. If that counted here, 44
  // would be set aside and the load that comes back would be allowed 46.
  const publishedCharge = {
    ...{ ...said, id: 'friend', planId: 'friend', mostGrains: 46 },
    overrules: [statementOf(said!)],
  };
  const back = normalizeData({
    ...own,
    loads: [...own.loads, { ...loadIn(own, 'a'), id: 'back', publishedCharge }],
  });
  expect(knownCharge(loadIn(back, 'back'), back.publishedCharges).published?.mostGrains).toBe(44);
});

test('a lead bullet’s maximum is no permission for what turns out to be a copper one', () => {
  const before = entered(shelf({ id: 'a', bullet: 'Rype Match' }), 'a', 43.5);
  const renamed = calledSo(before, partOf(before, 'a', 'projectile'), 'Larkel Copper');
  expect(bookAt(renamed, 'a')).toBeUndefined();
  expect(questionAt(renamed, 'a')?.answers?.map(({ label }) => label)).toEqual([
    'ONE BULLET BY TWO NAMES',
    'THEY ARE TWO, AND IT IS FOR RYPE MATCH',
    'THEY ARE TWO, AND IT IS FOR LARKEL COPPER',
  ]);
});

test('a load that came in a file keeps what it knows of its powder’s names when that is renamed here', () => {
  // The load has no attached parts, only a pair of names that links its N140 to N150. The maximum
  // is of N150, so that pair is all that ties it to these rounds, and it has to outlast the
  // renaming to N135.
  const load = {
    ...loadIn(shelf({ id: 'a', powder: 'N140' }), 'a'),
    ...{ componentAttachments: [], partNames: [['N150', 'N140']] },
    ...{ powderChargeGrains: 43, cartridge: '.308 Win' },
  };
  const rounds = { rifleId: 'r', cartridge: '.308 Win', bullet: 'Raven', bulletWeightGrains: 168 };
  const publishedCharge = { ...rounds, planId: 'p', plan: 'Theirs', powder: 'N150', mostGrains: 41 };
  const heard = normalizeData(withLoadMade(shelf(), { ...load, publishedCharge } as unknown as LoadProfile));
  const renamed = calledSo(heard, partOf(heard, 'a', 'powder'), 'N135');
  const question = questionAt(renamed, 'a');
  expect(question?.message).toContain('gives 41 gr as the most for N150');
  // Nobody here knows what somebody else had looked up.
  expect(question?.answers?.map(({ label }) => label)).toEqual(['I GO BY MY OWN BOOK']);
  const own = told(renamed, 'a', 'I GO BY MY OWN BOOK');
  expect([questionAt(own, 'a'), knownCharge(loadIn(own, 'a'), own.publishedCharges).published]).toEqual([
    undefined,
    undefined,
  ]);
});

test('what was looked up for another powder is called that, and asks nothing of this one', () => {
  const before = entered(shelf({ id: 'a', powder: 'N150' }), 'a', 40.5);
  const renamed = calledSo(before, partOf(before, 'a', 'powder'), 'N160');
  const ofFormer = told(renamed, 'a', 'LOOKED UP FOR N150');
  const { publishedCharges } = ofFormer;
  const asked = besideLoadDoubt(42, { ...knownCharge(loadIn(ofFormer, 'a'), publishedCharges), ofLoad: 0 });
  // Load a now has N160, and its former name N150 is known, too. The text must not come out as a
  // question whether N160 is another powder than N160. No question at all is fine as well, hence
  // the empty text.
  expect(asked?.message ?? '').not.toMatch(/N160” another powder than “N160/);
});

test('a maximum that is entered for one name raises none of another, though a slip made them one', () => {
  const all = shelf({ id: 'a', powder: 'Tessin 8' }, { id: 'b', powder: 'Korvid 65' });
  const same = powderQuestion('Korvid 65', [{ powder: 'Tessin 8' }]).answers[0]!.keeps;
  const before = normalizeData(withConfirmed(same)(entered(all, 'a', 38)));
  // Said to be one with Tessin 8, Korvid 65 is held to its 38. Entering 41 for Korvid 65 doesn't
  // correct that line, as linesFor accepts only names that are surely one powder. It adds a line
  // of its own, and 38 stays for both.
  expect([bookAt(before, 'b'), bookAt(entered(before, 'b', 41), 'a')]).toEqual([38, 38]);
});

test('whoever has said that two names mean one bullet isn’t asked for which of them its maximum was looked up', () => {
  const both = entered(shelf({ id: 'a', bullet: 'Larkel Match' }, { id: 'b', bullet: 'ELX' }), 'a', 43);
  const [own, other] = ['b', 'a'].map((id) => loadIn(both, id)) as [LoadProfile, LoadProfile];
  const one = normalizeData(withConfirmed(asSameBullet(own, other)!.keeps)(both));
  expect(questionAt(one, 'b')).toBeUndefined();
  expect(knownCharge(loadIn(one, 'b'), one.publishedCharges).published?.mostGrains).toBe(43);
});

test.each([
  ['powder', 'Norrsken 204', 'Norrsken 204 Sport', 'POWDERS'],
  ['bullet', 'Osprey HPBT', 'Osprey SMK HPBT', 'BULLETS'],
] as const)(
  'whoever has said that two names mean one %s is asked no more of it once that gets the other name, and told once',
  (part, before, now, both) => {
    const one = entered(shelf({ id: 'a', [part]: before }), 'a', 39);
    const load = loadIn(one, 'a');
    const keeps =
      part === 'powder'
        ? powderQuestion(now, [{ powder: before }]).answers[0]!.keeps
        : asSameBullet({ ...load, bullet: now }, load)!.keeps;
    const id = partOf(one, 'a', part === 'powder' ? 'powder' : 'projectile');
    // The two names are confirmed as one before the part is renamed, so the new name is known
    // already and nothing needs to be asked.
    const renamed = calledSo(normalizeData(withConfirmed(keeps)(one)), id, now);
    const { publishedCharges, confirmedChanges: answers } = renamed;
    expect([questionAt(renamed, 'a'), bookAt(renamed, 'a')]).toEqual([undefined, 39]);
    // The comparison also requires a list of exactly one entry: told twice, once by each name, it
    // would fail.
    const said = saidToBeOne({ ...knownCharge(loadIn(renamed, 'a'), publishedCharges), answers });
    expect(said).toMatchObject([
      { message: `You said that ${now} is ${before}.`, answer: { label: `THEY ARE TWO ${both}` } },
    ]);
    // Taking the word back also takes the permission: 39 was looked up for the former name, and is
    // no maximum for what is now another part.
    const apart = normalizeData(withConfirmed(said[0]!.answer.keeps)(renamed));
    expect(questionAt(apart, 'a')?.message ?? '').not.toMatch(/looked up/);
    expect(bookAt(apart, 'a')).toBeUndefined();
  },
);

test('whoever has called a powder another one by a slip can say that it is the same', () => {
  const both = entered(
    shelf({ id: 'a', powder: 'Norrsken 204' }, { id: 'b', powder: 'Norsken 204' }),
    'a',
    39,
  );
  const slip = powderQuestion('Norsken 204', [{ powder: 'Norrsken 204' }]).answers.at(-1)!.keeps;
  const apart = normalizeData(withConfirmed(slip)(both));
  const question = questionAt(apart, 'b');
  const back = question?.answers?.find(({ label }) => label === 'IT IS NORRSKEN 204 AFTER ALL');
  const one = normalizeData(withConfirmed(back!.keeps)(apart));
  expect(loadNotice(loadIn(one, 'b'), one.publishedCharges)).toContain(
    'exceeds the published maximum of 39 gr',
  );
});

test('that two names mean one outlives a correction of their maximum, and can be taken back', () => {
  const both = entered(shelf({ id: 'a', powder: 'Varget' }), 'a', 43);
  const renamed = calledSo(both, partOf(both, 'a', 'powder'), 'Varget Short');
  const one = entered(told(renamed, 'a', 'ONE POWDER BY TWO NAMES'), 'a', 42);
  // The rounds by their old name, without any list of names of their own. Only the confirmed
  // answer can still tie them to the line, which must give the corrected 42 and not the 43 from
  // before.
  const ofFormer = { ...loadIn(one, 'a'), powder: 'Varget', partNames: [] };
  expect(knownCharge(ofFormer, one.publishedCharges).published?.mostGrains).toBe(42);

  const early = told(renamed, 'a', 'ONE POWDER BY TWO NAMES');
  const [said] = saidToBeOne({
    ...knownCharge(loadIn(early, 'a'), early.publishedCharges),
    answers: early.confirmedChanges,
  });
  expect(said).toMatchObject({ message: 'You said that Varget Short is Varget.' });
  expect(bookAt(normalizeData(withConfirmed(said!.answer.keeps)(early)), 'a')).toBeUndefined();
});

test('a tin that gets the name of its label in place of a nickname keeps its maximum by one word of its owner', () => {
  const before = entered(shelf({ id: 'a', powder: 'Gula burken' }), 'a', 46);
  const renamed = calledSo(before, partOf(before, 'a', 'powder'), 'Norrsken N140');
  expect(questionAt(renamed, 'a')?.message).toMatch(
    /These rounds have Norrsken N140\. Which powder had you looked up\?$/,
  );
  expect(bookAt(told(renamed, 'a', 'IT WAS ANOTHER ONE'), 'a')).toBeUndefined();
  const one = told(renamed, 'a', 'IT WAS NORRSKEN N140');
  expect([questionAt(one, 'a'), bookAt(one, 'a')]).toEqual([undefined, 46]);
  // One number below 46 and one above. The higher is the harder case: 47 is read only if nothing
  // of the 46 is left under the nickname, as the lowest would win.
  for (const grains of [45, 47]) expect(bookAt(entered(one, 'a', grains), 'a')).toBe(grains);
  expect(bookAt(entered(one, 'a', 0), 'a')).toBeUndefined();
});

test('a powder that its maker calls otherwise keeps what was looked up under its former name, though nobody here knows either', () => {
  const before = entered(shelf({ id: 'a', powder: 'Tarrok 15' }), 'a', 39);
  const can = partOf(before, 'a', 'powder');
  expect(renamedPart(before, can, 'Tarrok 16A')?.byBothNames?.same).toBe('SAME POWDER BY TWO NAMES');
  const one = told(calledSo(before, can, 'Tarrok 16A'), 'a', 'ONE POWDER BY TWO NAMES');
  expect([questionAt(one, 'a'), bookAt(one, 'a')]).toEqual([undefined, 39]);
  // Beside the can above, a jar with a name of another kind: here only the plain answer is
  // offered, and none that keeps both names.
  const jar = entered(shelf({ id: 'a', powder: 'Burk 4' }), 'a', 39);
  const asked = renamedPart(jar, partOf(jar, 'a', 'powder'), 'Tarrok 16A');
  expect([asked?.same, asked?.byBothNames]).toEqual(['SAME POWDER', undefined]);
});

test('a correction of one powder’s maximum says nothing of another that had its name', () => {
  const before = entered(shelf({ id: 'a', powder: 'Norrsken N130' }), 'a', 37);
  const own = entered(calledSo(before, partOf(before, 'a', 'powder'), 'Norrsken N140'), 'a', 41);
  const form = { ...loadSaving.formOf(loadIn(own, 'a')), name: 'new', powder: 'Norrsken N130' };
  const bought = normalizeData(loadSaving.change(form, 'new', () => true)(own));
  // The 37 of N130 becomes 36.5. Load a once had that name and now has its own 41 for N140; if its
  // former name still counted, the lower 36.5 would hold it, too.
  const corrected = entered(bought, 'new', 36.5);
  expect([bookAt(corrected, 'a'), bookAt(corrected, 'new')]).toEqual([41, 36.5]);
});

test('once a part is called again as it was, nobody knows which of two words was the slip', () => {
  const before = entered(shelf({ id: 'a', powder: 'N140' }), 'a', 39);
  const can = partOf(before, 'a', 'powder');
  const slip = told(calledSo(before, can, 'N150'), 'a', 'LOOKED UP FOR N150');
  expect(bookAt(slip, 'a')).toBe(39);
  // The answer for N150 contradicts the name that the can has again, so 39 is withheld until the
  // owner has answered once more.
  const back = calledSo(slip, can, 'N140');
  expect(bookAt(back, 'a')).toBeUndefined();
  expect(bookAt(told(back, 'a', 'LOOKED UP FOR N140'), 'a')).toBe(39);
});

test('one tin’s maximum is no permission for another that once had its name', () => {
  const two = shelf({ id: 'a', powder: 'Oma' }, { id: 'b', powder: 'Norrsken N160' });
  // Part b had the name N160 before, and part a gets it afterwards. Load b may know its former
  // name, but the 48 of the other tin must not reach it by that.
  const other = calledSo(two, partOf(two, 'b', 'powder'), 'Norrsken N130');
  const read = entered(other, 'a', 48);
  const labelled = calledSo(read, partOf(read, 'a', 'powder'), 'Norrsken N160');
  expect(bookAt(labelled, 'b')).toBeUndefined();
});

test('a load of a rifle that always fired a smaller case is compared with what held it until then', () => {
  const load = { rifleId: 'two', cartridge: '.308 Win', powderChargeGrains: 45 };
  const before = shelf({ id: 'a', powder: 'Norrsken N140' });
  const said = entered(before, 'a', 46).publishedCharges.map((each) => ({ ...each, cartridge: '.30-06' }));
  const own = { ...loadIn(before, 'a'), ...load };
  expect(comparisonOf(own, said)).toBeUndefined();
  // 45 gr is below the 46 of the .30-06, so the full number would raise nothing. The pair of names
  // makes that maximum one for these rounds' former cartridge, and the smaller .308 Win is left
  // less than 46. Without the pair, the same charge is compared with nothing.
  expect(comparisonOf({ ...own, partNames: [['.30-06', '.308 Win']] }, said)?.message).toContain(
    'A smaller case takes less powder. Compare 45 gr',
  );
});

test('a tin that its owner knows by a nickname stays that one when its label is read again', () => {
  const all = shelf({ id: 'a', powder: 'Svarta burken' }, { id: 'b', powder: 'Norrsken N170' });
  const same = powderQuestion('Norrsken N170', [{ powder: 'Svarta burken' }]).answers[0]!.keeps;
  const before = normalizeData(withConfirmed(same)(entered(all, 'a', 39)));
  expect(bookAt(before, 'b')).toBe(39);
  const renamed = calledSo(before, partOf(before, 'b', 'powder'), 'Norrsken N204');
  expect(questionAt(renamed, 'b')?.message).toMatch(
    /These rounds have Norrsken N204\. Which powder had you looked up\?$/,
  );
  expect(bookAt(told(renamed, 'b', 'IT WAS NORRSKEN N204'), 'b')).toBe(39);
});

test('whoever says that theirs is another powder is believed, also beside one that was entered under a nickname', () => {
  const all = shelf({ id: 'a', powder: 'Roda burken' }, { id: 'b', powder: 'Norrsken N125' });
  const before = entered(all, 'a', 39);
  const renamed = calledSo(before, partOf(before, 'a', 'powder'), 'Norrsken N135');
  const labelled = told(renamed, 'a', 'IT WAS NORRSKEN N135');
  const question = questionAt(labelled, 'b');
  expect(question?.message).toMatch(/Is “Norrsken N125” another powder than “Norrsken N135”\?$/);
  const apart = told(labelled, 'b', 'YES, ANOTHER POWDER');
  expect(questionAt(apart, 'b')?.message ?? '').not.toMatch(/another powder than/);
});

test('a bullet with two names goes on to be held by both once its powder has its first name again', () => {
  const before = entered(shelf({ id: 'a', powder: 'Tarrok 15', bullet: 'Osprey HPBT' }), 'a', 39);
  // The powder gets another name, an answer is given under it, and the first name returns. Only
  // then is the bullet renamed, so its two names have to work beside an answer about the powder
  // that no longer fits.
  const can = partOf(before, 'a', 'powder');
  const other = told(calledSo(before, can, 'Velor 7'), 'a', 'THEY ARE TWO, AND IT IS FOR VELOR 7');
  const back = calledSo(other, can, 'Tarrok 15');
  const bullet = partOf(back, 'a', 'projectile');
  // Asked of the document before the renaming, as it compares the present name with the new one.
  // The answer is confirmed after the change.
  const { keeps } = renamedPart(back, bullet, 'Larkel BT')!.byBothNames!;
  const one = normalizeData(withConfirmed(keeps)(calledSo(back, bullet, 'Larkel BT')));
  expect(loadNotice(loadIn(one, 'a'), one.publishedCharges)).toMatch(/^40 gr exceeds the published maximum/);
  expect(questionAt(one, 'a')?.message).toMatch(/Which of the two names had you looked up\?$/);
});

test('nobody is asked whether a powder is another one than itself by its former name', () => {
  const both = shelf({ id: 'a', powder: 'Tarrok 15' }, { id: 'b', powder: 'Tarrok 15', bullet: 'Larkel' });
  const before = entered(both, 'a', 39);
  const can = partOf(before, 'a', 'powder');
  const { keeps } = renamedPart(before, can, 'Velor 7')!.byBothNames!;
  const one = normalizeData(withConfirmed(keeps)(calledSo(before, can, 'Velor 7')));
  expect(questionAt(one, 'b')?.message).toMatch(/Compare 40 gr with .*: Velor 7, 168 gr Larkel\.$/);
});

test('whoever has said that a powder has two names is asked neither whether it is itself nor what they said of the other name', () => {
  const all = shelf({ id: 'a', powder: 'Tarrok 15' }, { id: 'b', powder: 'Kalles burk' });
  const other = told(withPlan(entered(all, 'a', 39.5), 'b', 39), 'a', 'YES, ANOTHER POWDER');
  const can = partOf(other, 'a', 'powder');
  const { keeps } = renamedPart(other, can, 'Velor 7')!.byBothNames!;
  const one = normalizeData(withConfirmed(keeps)(calledSo(other, can, 'Velor 7')));
  expect([questionAt(one, 'a'), bookAt(one, 'a')]).toEqual([undefined, 39.5]);
});

test.each([
  ['Larkel 9', 'Tarrok 15', false],
  ['Norrsken 160', 'Norrsken 140', false],
  // It may be a tin of the other one.
  ['Kalles burk', 'Norrsken 140', true],
  // Two keys may have changed places.
  ['Norrsken 104', 'Norrsken 140', true],
])(
  'whether two powders are two isn’t asked where books or plans give each its own maximum: %s, %s',
  (lower, higher, isAsked) => {
    // Loads a and c share a powder, b has the other. Lower and higher go by the maxima, 39 and
    // 40.5, not by the numbers in the names. The charge of 40 gr lies between: only the 39 of the
    // other powder can give a reason to ask.
    const all = shelf({ id: 'a', powder: higher }, { id: 'b', powder: lower }, { id: 'c', powder: higher });
    for (const say of [entered, withPlan]) {
      const both = withPlan(say(all, 'a', 40.5), 'b', 39);
      expect(questionAt(both, 'a') !== undefined).toBe(isAsked);
    }
    const both = entered(entered(all, 'a', 40.5), 'b', 39);
    expect(questionAt(both, 'a') !== undefined).toBe(isAsked);
    const bullet = partOf(both, 'a', 'projectile');
    const { keeps } = renamedPart(both, bullet, 'Larkel BT')!.byBothNames!;
    const byBothNames = normalizeData(withConfirmed(keeps)(calledSo(both, bullet, 'Larkel BT')));
    expect(questionAt(byBothNames, 'a') !== undefined).toBe(isAsked);
    // Nor does what its bullet is called change that.
    const [own, other] = [loadIn(both, 'a'), { ...loadIn(both, 'c'), bullet: 'ELX' }];
    const loads = both.loads.map((load) => (load.id === 'c' ? other : load));
    const asOne = normalizeData(withConfirmed(asSameBullet(other, own)!.keeps)({ ...both, loads }));
    expect(questionAt(asOne, 'c') !== undefined).toBe(isAsked);
    // With a maximum for the other powder alone, the question comes for all four pairs: nothing
    // shows yet that load a's powder has a number of its own.
    const oneAlone = entered(all, 'b', 39);
    expect(questionAt(oneAlone, 'a')?.message).toMatch(/another powder than/);
  },
);

test('a powder that its owner calls by a nickname from now on keeps its maximum, and what was said of it: no book has that name', () => {
  const all = shelf({ id: 'a', powder: 'Tarrok 15' }, { id: 'b', powder: 'Kalles burk' });
  const other = told(withPlan(entered(all, 'a', 39.5), 'b', 39), 'a', 'YES, ANOTHER POWDER');
  const can = partOf(other, 'a', 'powder');
  // A nickname gives no second name for a book, so byBothNames is absent. What has to be kept
  // comes directly with the answer, and may be nothing.
  const { keeps = [], byBothNames } = renamedPart(other, can, 'Kalles röda')!;
  expect(byBothNames).toBeUndefined();
  const one = normalizeData(withConfirmed(keeps)(calledSo(other, can, 'Kalles röda')));
  expect([questionAt(one, 'a'), bookAt(one, 'a')]).toEqual([undefined, 39.5]);
});

test('a cartridge’s second name makes no other cartridge’s maximum hold for it, nor its own for that', () => {
  const names: [string, string] = ['30-06 Springfield', '30-06 M1'];
  const cartridgeAnswers = [{ names, isSame: true, areTwoNames: true }];
  const own = { id: 'own', name: 'Garand', caliber: names[1], ...TIMES, cartridgeAnswers };
  const { rifles, ...both } = shelf({ id: 'a' }, { id: 'b' });
  const [old, short] = both.loads;
  const loads = [{ ...old!, rifleId: own.id, cartridge: names[1], powderChargeGrains: 48 }, short!];
  const begun = normalizeData({ ...both, rifles: [...rifles, own], loads });
  // The 49 is looked up under the first name, though the load has the second: the rifle's own
  // answer has to join the two.
  const looked = withMaximumOfBook({ ...begun.loads[0]!, cartridge: names[0] }, 49)(begun);
  const document = entered(normalizeData(looked), 'b', 46);
  expect(['a', 'b'].map((id) => questionAt(document, id))).toEqual([undefined, undefined]);
  // The load with 48 gr is within its 49, but would exceed the 46 of the .308 Win if that reached
  // it. Nor may 49 replace the lower 46 of the other load.
  expect(['a', 'b'].map((id) => bookAt(document, id))).toEqual([49, 46]);
});
