/*
 * Carries parts through new names, corrected weights and names taken back, and checks what the
 * rest of the document makes of it. The tests build a small document in memory, mostly send one
 * part through its own form, and then read loads, batches, rifles and published maxima. Nearly all
 * of them rest on two numbers: a load holds 43 gr unless told otherwise, and a maximum just below
 * or above that shows by its notice whether a name still leads to it. Where several renames follow
 * each other, each starts from the document that the one before left, since former names pile up
 * in there. The later tests turn to the questions that the owner is asked before any of this
 * happens.
 */
import { expect, test } from 'vitest';
import { countDependencies } from '../../cabinet/dependencies';
import { createDefaultData } from '../../document/defaults';
import type { LocalData } from '../../document/local-data';
import { normalizeData } from '../../document/normalize';
import { loadSince } from '../../reloading/batch/load-since';
import { findBatchRow } from '../../reloading/batch/stored-batches';
import { answerTo, withCalledRight } from '../called-right';
import { besideLoadDoubt } from '../charges/charge-doubts';
import { knownCharge } from '../charges/known-charge';
import { knownWhileEdited } from '../charges/known-while-edited';
import { comparisonOf, loadNotice } from '../charges/load-notices';
import { saidWords } from '../charges/maximum-in-words';
import { lowerOfOthers, withMaximumOfBook } from '../charges/published/entered-maximum';
import type { PublishedCharge } from '../charges/published/published-charges';
import { statementOf } from '../charges/published/statement-of';
import { notesDoubt } from '../charges/words';
import { componentSaving } from '../forms/component-form';
import { loadSaving } from '../forms/load-saving';
import { rifleSaving } from '../forms/rifle-saving';
import { RECORD_FIELDS } from '../join/record-fields';
import { settleLoad } from '../join/settle-load';
import { settleNames } from '../join/settle-names';
import type { ComponentRecord, ComponentValue, LoadProfile, RifleProfile } from '../record-types';
import { drivenOf, loadSaidThen, otherRecipeOf } from '../rounds/former-recipes';
import { openVelocity } from '../velocity/open-velocity';
import { velocityQuestion, withVelocityTimes } from '../velocity/velocity-time';
import { attachComponents } from './components';
import { asCalledNow, isOnePart, partNamesOf } from './part-names';
import { formerNameDoubt, renamedAlong, renamedPart, secondRecordDoubt } from './part-questions';
import { keptByUsers } from './part-users';
import { withNamesHeard, withPartCalled, withPartFollowed } from './renamed-part';

/**
 * One time for all that the builders make, so that no record is newer than another by chance.
 * Where order counts, a test gives a bare “2030” or “2032”, which sorts before or after this as
 * text.
 */
const TIME = '2031-01-01T00:00:00.000Z';

/**
 * Rifle, cartridge, bullet and weight agree with what `loadOf` gives by default, so that a plan
 * and a load differ in nothing but the powder unless a test says so. The id is made from the
 * powder: two plans for one powder in the same document would share it.
 */
const plan = (powder: string, mostGrains: number, bullet = 'Fielding Match 140'): PublishedCharge => ({
  ...{ planId: `plan ${powder}`, plan: powder, rifleId: 'ridge', cartridge: '6.5 Creedmoor' },
  ...{ bullet, bulletWeightGrains: 140, powder, mostGrains },
});

/**
 * The 43 gr are what most expectations turn on: they exceed a maximum of 41.5 or 42 and stay below
 * 43.5. `members` come last and replace the defaults, and the cast is there because members of the
 * full type are left out.
 */
const loadOf = (id: string, members: Partial<LoadProfile> = {}): LoadProfile =>
  ({
    ...{ id, name: id, rifleId: 'ridge', cartridge: '6.5 Creedmoor', bullet: 'Fielding Match 140' },
    ...{ bulletWeightGrains: 140, powder: 'the red can', powderChargeGrains: 43, primer: '', brass: '' },
    ...{ notes: '', componentAttachments: [], updatedAt: TIME, ...members },
  }) as unknown as LoadProfile;

/**
 * Spread among a record's members, this replaces its whole list of attachments. Two of them spread
 * into one object would leave only the last. Nothing checks that the id is of a part that exists,
 * which some tests use.
 */
const attached = (role: string, componentId: string) => ({
  componentAttachments: [{ role, componentId, attachedAt: TIME }],
});

/**
 * It has no weight, lot or maker, hence the cast. A test that needs one of these spreads it over
 * the result.
 */
const partOf = (id: string, categoryCode: string, name: string): ComponentRecord =>
  ({ id, categoryCode, name, values: [], updatedAt: TIME }) as unknown as ComponentRecord;

/**
 * `members` replace whole lists: whoever passes `components` loses both parts given here. The can
 * has the name that `loadOf` writes as its powder, while the grey ones differ from its default
 * bullet, so a default load uses the first and not the second.
 */
const recordOf = (members: Partial<LocalData>): LocalData =>
  normalizeData({
    ...createDefaultData(),
    components: [partOf('can', 'powder', 'the red can'), partOf('match', 'projectile', 'The grey ones')],
    ...members,
  });

/** What the owner's form makes of it. */
function renamed(document: LocalData, id: string, name: string): LocalData {
  // Only the name differs from what is stored, so whatever changes elsewhere comes from that
  // alone. The id has to be of a part in the document.
  const form = { ...componentSaving.formOf(document.components.find((part) => part.id === id)!), name };
  return normalizeData(componentSaving.change(form, id, () => true)(document));
}

// Three loads name the same powder in three ways: attached to the can, by its words only, and
// attached to a part with another id. The rename has to reach the first two and leave the third.
test('loads and batches go by the true name of their powder, and are held to its maximum', () => {
  const before = recordOf({
    loads: [
      loadOf('attached', attached('powder', 'can')),
      loadOf('typed'),
      loadOf('other', attached('powder', 'x')),
    ],
    reloadBatches: [{ id: 'box', loadId: 'typed', powder: 'the red can', updatedAt: TIME }] as never,
    publishedCharges: [plan('Harrier', 41.5)],
  });
  // 43 gr are more than the 41.5 for Harrier, but nothing links the two names yet, so nothing may
  // be said of any load.
  expect(before.loads.map((load) => loadNotice(load, before.publishedCharges))).toEqual(['', '', '']);

  const after = renamed(before, 'can', 'Harrier');
  // The third load says the same words as the others, but its attachment names the id “x”. An
  // attachment to another part outweighs an equal name.
  expect(after.loads.map(({ powder }) => powder)).toEqual(['Harrier', 'Harrier', 'the red can']);
  expect(after.reloadBatches).toMatchObject([{ powder: 'Harrier' }]);
  expect(loadNotice(after.loads[0]!, after.publishedCharges)).toContain(
    'exceeds the published maximum of 41.5 gr',
  );

  // Whoever still writes the former name finds the plan by its own.
  expect(loadNotice(after.loads[2]!, after.publishedCharges)).toContain('gives for Harrier');

  // The first two loads get the former name back and the third never lost it, so all three read
  // alike again.
  const back = renamed(after, 'can', 'the red can');
  expect(back.loads.map(({ powder }) => powder)).toEqual(Array(3).fill('the red can'));
  // As before: nobody here knows whether the red can is Harrier.
  expect(loadNotice(back.loads[0]!, back.publishedCharges)).toBe('');
  // With the link gone, the excess is no longer stated as a fact. What remains is a question to
  // the owner, who alone can join the two names.
  const asked = 'Is “the red can” another powder than “Harrier”?';
  expect(comparisonOf(back.loads[0]!, back.publishedCharges)?.message).toContain(asked);
});

// The mistake ends in two ways: the can gets its old name back, or a third one. Both have to tell
// its own rounds from those that really hold Harrier.
test.each(['Osprey', 'Merlin'])(
  'a powder that got another one’s name by mistake leaves that one’s rounds alone once it is called %s',
  (name) => {
    // What the load said when both boxes were filled. “own” has the same powder as that, and “box”
    // has Harrier although its load said Osprey, which marks it as filled with another one.
    const saidThen = { loadId: 'winter', powder: 'Osprey' };
    const before = recordOf({
      components: [partOf('can', 'powder', 'Osprey')],
      loads: [loadOf('winter', { powder: 'Osprey' }), loadOf('other', { powder: 'Harrier' })],
      reloadBatches: [
        { id: 'own', loadId: 'winter', powder: 'Osprey', loadSaid: saidThen, updatedAt: TIME },
        { id: 'box', loadId: 'winter', powder: 'Harrier', loadSaid: saidThen, updatedAt: TIME },
      ] as never,
      publishedCharges: [plan('Harrier', 40.5)],
    });
    // The list goes by what exists under the new name: one load, one box and one plan. No part is
    // called Harrier, so no record is among them.
    expect(renamedPart(before, 'can', 'Harrier')?.message).toContain(
      '“Harrier” has loads, batches and a published maximum of its own here: SAME POWDER makes the two one.',
    );
    const mistaken = renamed(before, 'can', 'Harrier');
    // This box was filled while the can had the wrong name. Its powder and what its load said
    // agree on Harrier, so it holds the can's powder and must follow the next rename, unlike
    // “box”, which says Harrier as well.
    const since = { id: 'since', loadId: 'winter', powder: 'Harrier', updatedAt: TIME };
    const reloadBatches = [
      ...mistaken.reloadBatches,
      { ...since, loadSaid: { ...saidThen, powder: 'Harrier' } },
    ];
    const after = renamed({ ...mistaken, reloadBatches } as LocalData, 'can', name);
    expect(after.loads).toMatchObject([{ powder: name }, { powder: 'Harrier' }]);
    // In order: the can's own box, the one that really has Harrier, and the one filled during the
    // mistake. Going by the word Harrier alone would rename the second, too.
    expect(after.reloadBatches).toMatchObject([{ powder: name }, { powder: 'Harrier' }, { powder: name }]);
    // Nor is another box that is filled with it later taken for the load's own powder.
    const later = { ...after.reloadBatches[1]!, loadSaid: { ...saidThen, powder: name } };
    // Here the load already says Osprey again while the box says Harrier. Although the load's
    // powder once had that name, the box has to keep it.
    if (name === 'Osprey') expect(asCalledNow(later, after.loads[0]!)).toMatchObject({ powder: 'Harrier' });
  },
);

// A lot is a part of its own with the lot in its name. Renaming the plain can has to change the
// first words of “Pell 5 lot 9” and leave its lot.
test('each lot of a powder gets its true name, too, and the lower maximum that is entered for that', () => {
  const before = recordOf({
    components: [partOf('can', 'powder', 'Pell 5'), partOf('nine', 'powder', 'Pell 5 lot 9')],
    loads: [
      loadOf('winter', { powder: 'Pell 5', ...attached('powder', 'can') }),
      loadOf('summer', { powder: 'Pell 5 lot 9', ...attached('powder', 'nine') }),
    ],
  });
  // Only one load is attached to this can. The second is counted because the users of a part
  // include those of its other lots, which the new name reaches as well.
  expect(renamedPart(before, 'can', 'Orrin 3')?.message).toContain('You have 2 loads with “Pell 5”.');
  // 43.5 gr let both loads of 43 gr pass. Only the 42 gr that are entered after the rename can
  // bring a notice, so the notice on the second load shows that the lower maximum reaches the
  // other lot.
  const entered = normalizeData(withMaximumOfBook(before.loads[0]!, 43.5)(before));
  const after = renamed(entered, 'can', 'Orrin 3');
  const lowered = normalizeData(withMaximumOfBook(after.loads[0]!, 42)(after));
  const told = lowered.loads.map((load) => [load.powder, loadNotice(load, lowered.publishedCharges)]);
  expect(told).toEqual([
    ['Orrin 3', expect.stringContaining('maximum of 42 gr')],
    ['Orrin 3 lot 9', expect.stringContaining('maximum of 42 gr')],
  ]);
  // Nobody has a lot 11. The suggestion joins the present name of the powder with the lot that was
  // typed, so that the owner loses nothing by taking it.
  expect(formerNameDoubt(lowered.components, 'powder', 'Pell 5 lot 11')).toMatchObject({
    instead: 'Orrin 3 lot 11',
  });
});

// For a while the can has the first words of a part that was there before. If lots were followed
// by name alone, taking the name back would turn “Harrier lot 3” into “Osprey lot 3”.
test('a name that a powder had by mistake takes no lot of another powder along', () => {
  const before = recordOf({
    components: [partOf('can', 'powder', 'Osprey'), partOf('three', 'powder', 'Harrier lot 3')],
  });
  const after = renamed(renamed(before, 'can', 'Harrier'), 'can', 'Osprey');
  expect(after.components.map(({ name }) => name)).toEqual(['Osprey', 'Harrier lot 3']);
});

// An earlier answer calls the two powders different. The owner's rename says otherwise and has to
// count for more, or the load would lose the lower maximum.
test('a powder keeps its maximum under the name of another one, though somebody had called the two different', () => {
  const before = recordOf({
    components: [partOf('can', 'powder', 'Osprey 30'), partOf('other', 'powder', 'Merlin 12')],
    loads: [loadOf('winter', { powder: 'Osprey 30' }), loadOf('summer', { powder: 'Merlin 12' })],
    publishedCharges: [plan('Osprey 30', 37), plan('Merlin 12', 43)],
    confirmedChanges: [answerTo('Is “Merlin 12” another powder than “Osprey 30”?', '41')],
  });
  // Gives the maximum for each load in order, “winter” and then “summer”.
  const mostIn = ({ loads, publishedCharges }: LocalData) =>
    loads.map((load) => knownCharge(load, publishedCharges).published?.mostGrains);
  const after = renamed(before, 'can', 'Merlin 12');
  // Under one name, both loads are held to the lower of 37 and 43. Once the name is given back,
  // each returns to its own, so the 43 must not have been overwritten meanwhile.
  expect([before, after, renamed(after, 'can', 'Osprey 30')].map(mostIn)).toEqual([
    [37, 43],
    [37, 37],
    [37, 43],
  ]);
});

// The second load spells the powder with a letter missing and is never renamed itself. What it is
// told quotes the plan's powder, and that has to appear under the name it has at that moment.
test('what is said of another powder calls it what it is called by now', () => {
  const before = recordOf({
    components: [partOf('can', 'powder', 'Osprey')],
    loads: [loadOf('winter', { powder: 'Osprey' }), loadOf('short', { powder: 'Ospry' })],
    publishedCharges: [plan('Osprey', 41.5)],
  });
  // `loads[1]` is the misspelt one, whose comparison names the other powder.
  const told = ({ loads, publishedCharges }: LocalData) => comparisonOf(loads[1]!, publishedCharges)?.message;
  const after = renamed(before, 'can', 'Fieldmark Osprey');
  expect([before, after, renamed(after, 'can', 'Osprey')].map(told)).toEqual([
    expect.stringContaining('as the most for Osprey behind'),
    expect.stringContaining('as the most for Fieldmark Osprey behind'),
    expect.stringContaining('as the most for Osprey behind'),
  ]);
});

test('a powder’s name that is taken back mixes the maxima of two powders no longer', () => {
  const before = recordOf({
    components: [partOf('can', 'powder', 'Osprey')],
    loads: [loadOf('winter', { powder: 'Osprey', powderChargeGrains: 41 })],
    publishedCharges: [plan('Osprey', 41.5), plan('Harrier', 43)],
  });
  // These loads are made anew and attached to nothing, so the answer depends only on the published
  // charges and the names kept with them.
  const mostOf = (document: LocalData) =>
    ['Osprey', 'Harrier'].map(
      (powder) => knownCharge(loadOf('next', { powder }), document.publishedCharges).published?.mostGrains,
    );
  const after = renamed(before, 'can', 'Harrier');
  const back = renamed(after, 'can', 'Osprey');
  // While both names mean one powder, the lower 41.5 holds for either. Taken back, Harrier has to
  // get its 43 again, or the mistake would go on limiting a powder that it never concerned.
  expect([before, after, back].map(mostOf)).toEqual([
    [41.5, 43],
    [41.5, 41.5],
    [41.5, 43],
  ]);
  // The load itself must forget the link as well. Otherwise the two powders would still count as
  // one wherever this load is looked at.
  expect(isOnePart(back.loads[0]!, 'Osprey', 'Harrier')).toBe(false);
});

// The rows pass through the name of a powder that has a higher maximum of its own. The first ends
// on that name, and the second gives it back once and takes it again.
test.each([
  ['Harrier', 'Kestrel', 'Osprey', 'Harrier'],
  ['Kestrel', 'Harrier', 'Osprey', 'Kestrel', 'Harrier'],
])('a powder keeps its own maximum, whichever names it gets and gives back: %s, %s, %s, %s', (...names) => {
  const before = recordOf({
    components: [partOf('can', 'powder', 'Osprey'), partOf('other', 'powder', 'Harrier')],
    loads: [loadOf('winter', { powder: 'Osprey', ...attached('powder', 'can') })],
    publishedCharges: [plan('Osprey', 37), plan('Harrier', 43)],
  });
  // Each name is given to the document that the one before has left, so the history grows. A
  // result of 43 would mean that the load had moved to the other powder's maximum and lost its own
  // 37.
  const after = names.filter(Boolean).reduce((document, name) => renamed(document, 'can', name), before);
  expect(knownCharge(after.loads[0]!, after.publishedCharges).published?.mostGrains).toBe(37);
});

// The owner has entered 41 gr while the can had a name that was later withdrawn. That number was
// looked up for something, and dropping it silently would lift a limit, so it stays until the
// owner overrules it.
test('what was entered for a powder under a name that it has given back holds until its owner says what counts', () => {
  const own = loadOf('winter', { powder: 'Osprey 40', ...attached('powder', 'can') });
  const before = recordOf({ components: [partOf('can', 'powder', 'Osprey 40')], loads: [own] });
  // `overrules` holds statements of entries that the new maximum shall count against. Without it,
  // a lower entry goes on to apply.
  const enter = (document: LocalData, mostGrains: number, overrules?: string[]) =>
    normalizeData(withMaximumOfBook(document.loads[0]!, mostGrains, overrules)(document));
  // The order matters: the name is given, the maximum entered under it, and only then the name is
  // taken back.
  const back = renamed(enter(renamed(before, 'can', 'Harrier 12'), 41), 'can', 'Osprey 40');
  const told = 'It was entered for “Harrier 12”.';
  // The load's 43 gr exceed the 41, and the notice has to name both the powder of today and the
  // name under which the number was entered.
  expect(loadNotice(back.loads[0]!, back.publishedCharges)).toMatch(
    / 41 gr .* for Osprey 40 .* “Harrier 12”\./,
  );
  // Before 43.5 is accepted, the owner is shown each lower entry that it would overrule, here the
  // 41 with its former name.
  const lower = lowerOfOthers(43.5, back.loads[0]!, back.publishedCharges);
  expect(lower.map(saidWords)).toEqual([expect.stringContaining(told)]);

  // With the 41 overruled for this powder, 43 gr lie under 43.5 and nothing is left to say.
  const settled = enter(back, 43.5, lower.map(statementOf));
  expect(loadNotice(settled.loads[0]!, settled.publishedCharges)).toBe('');
  // Overruling ends the entry's hold on Osprey 40 only. For whoever loads Harrier 12 itself, the
  // 41 still counts.
  expect(
    knownCharge(loadOf('other', { powder: 'Harrier 12' }), settled.publishedCharges).published,
  ).toMatchObject({
    mostGrains: 41,
  });
});

test('what another phone has loaded under a name that its powder had only for a while is called by the true one', () => {
  const before = recordOf({
    components: [partOf('can', 'powder', 'Osprey')],
    loads: [loadOf('winter', { powder: 'Osprey', ...attached('powder', 'can') })],
  });
  const named = renamed(before, 'can', 'Harrier');
  const back = renamed(named, 'can', 'Osprey');
  // Powder and `loadSaid` agree, so these boxes hold what their load had. Both therefore have to
  // follow the load's powder.
  const said = { powder: 'Harrier', loadSaid: { powder: 'Harrier' }, updatedAt: TIME };
  // The new load and both boxes say Harrier although the can is called Osprey again.
  // `withNamesHeard` has to bring them in line, since no form is saved here that would do it.
  const heard = withNamesHeard({
    ...back,
    loads: [...back.loads, loadOf('new', { powder: 'Harrier', ...attached('powder', 'can') })],
    reloadBatches: ['winter', 'new'].map((loadId) => ({ ...said, id: `of ${loadId}`, loadId })) as never,
  });
  // Two loads and two boxes.
  expect([...heard.loads, ...heard.reloadBatches]).toMatchObject(Array(4).fill({ powder: 'Osprey' }));
  // Nothing that is published for the other powder holds for it.
  expect(JSON.stringify([...heard.loads, ...heard.reloadBatches].map(partNamesOf))).not.toContain('Harrier');
});

test.each([
  ['Harrier', 'Osprey'],
  ['Kestrel', 'Harrier', 'Osprey'],
  ['Harrier', 'Osprey', 'Osprey 5'],
])('once its powder was called %s and then %s, a load was never made with another one', (...names) => {
  const load = loadOf('winter', { powder: 'Osprey', muzzleVelocityFps: 2650, createdAt: TIME });
  let document = recordOf({ components: [partOf('can', 'powder', 'Osprey')], loads: [load] });
  // Stands for saving: the velocity times are worked out from the loads before and after a change.
  // The result is stored back, as the next name has to start from it.
  const edited = (next: LocalData) => {
    document = { ...next, loads: withVelocityTimes(document.loads, next.loads) };
    return document.loads[0]!;
  };
  for (const name of names.filter(Boolean)) {
    // Taken before `edited` replaces the document, since the last check needs the load's words
    // from before this rename.
    const [before] = document.loads as [LoadProfile];
    const now = edited(renamed(document, 'can', name));
    // Null means that nothing is asked about the measured velocity. A question here would tell the
    // owner that the load was changed when only a word was.
    expect(openVelocity(now, document)).toBeNull();
    // Rounds that carry the load's words from before the rename must not count as made by another
    // recipe.
    expect(otherRecipeOf(now, { createdAt: TIME, loadSaid: loadSaidThen(before) })).toBeUndefined();
  }
});

test('what a load was made of under a name that its powder had for a while is told by the true one', () => {
  const load = loadOf('winter', { powder: 'Osprey', muzzleVelocityFps: 2650, createdAt: TIME });
  const before = recordOf({ components: [partOf('can', 'powder', 'Osprey')], loads: [load] });
  const named = renamed(before, 'can', 'Harrier');
  // This change is a real one, from 43 to 42 gr, made while the can had the wrong name. The former
  // recipe is therefore noted under Harrier.
  const loads = withVelocityTimes(named.loads, [
    { ...named.loads[0]!, powderChargeGrains: 42, updatedAt: '2032' },
  ]);
  const back = renamed({ ...named, loads }, 'can', 'Osprey');
  // The velocity is still in question because the charge changed, but both recipes have to name
  // Osprey: the wrong name must not survive in what was noted then.
  expect(openVelocity(back.loads[0]!, back)?.text).toContain('with 43 gr Osprey, and has 42 gr Osprey now');
});

// Here somebody writes Harrier into the load itself after the can has given that name back. It is
// the same word as in the tests before, but now it means another powder, and the velocity has to
// come into question.
test('a load that gets the powder whose name its own one had for a while, gets another one', () => {
  const load = loadOf('winter', { powder: 'Osprey', muzzleVelocityFps: 2650, createdAt: TIME });
  const before = recordOf({ components: [partOf('can', 'powder', 'Osprey')], loads: [load] });
  const [back] = renamed(renamed(before, 'can', 'Harrier'), 'can', 'Osprey').loads as [LoadProfile];
  const [now] = withVelocityTimes([back], [{ ...back, powder: 'Harrier', updatedAt: '2032' }]);
  expect(openVelocity(now!, before)?.text).toContain('with 43 gr Osprey, and has 43 gr Harrier now');
});

// Each row has what the load was made of first, what it was changed to, and the name that the
// second part gets later. The owner's answer is given under the second name and has to hold under
// the third.
test.each<[kind: string, former: Partial<LoadProfile>, now: Partial<LoadProfile>, called: string]>([
  ['powder', { powder: 'Vihtavuori N160' }, { powder: 'N140' }, 'Vihtavuori N140'],
  ['primer', { primer: 'CCI 400' }, { primer: 'Magnum' }, 'CCI 450'],
  ['projectile', { bullet: 'Veld 130' }, { bullet: 'The grey ones' }, 'Fielding Match 140'],
])('a velocity that was kept for a load holds once its %s has another name', (kind, former, now, called) => {
  const load = loadOf('winter', {
    ...attached(kind, 'part'),
    muzzleVelocityFps: 2789,
    createdAt: '2030',
    ...now,
  });
  const then = { ...load, ...former };
  // Gives the load a former recipe that ended after it was made and before `TIME`. That opens the
  // question about its velocity.
  const stored = { ...load, formerRecipes: [{ ...drivenOf(then), until: '2030-06' }] };
  // `now` has a single member, so its only value is the name that the part has at first.
  const before = recordOf({
    components: [partOf('part', kind, Object.values(now)[0] as string)],
    loads: [stored],
  });
  // Makes sure that there is a question to begin with. Without this, the nulls below would prove
  // nothing.
  expect(openVelocity(before.loads[0]!, before)).not.toBeNull();
  const kept = withCalledRight({ kind: 'load', id: 'winter' }, [velocityQuestion(2789, then, load)])(before);
  expect(openVelocity(kept.loads[0]!, kept)).toBeNull();
  const after = renamed(kept, 'part', called);
  expect(after.loads).toMatchObject([{ [Object.keys(now)[0]!]: called }]);
  expect(openVelocity(after.loads[0]!, after)).toBeNull();
  // Another phone may have answered before it heard of the name.
  const heard = withNamesHeard({ ...after, confirmedChanges: kept.confirmedChanges });
  // The answers are those from before the rename, whose wording has the part's earlier name, while
  // the load already has the later one. Null shows that the answer is recognised all the same.
  expect(openVelocity(heard.loads[0]!, heard)).toBeNull();
});

const rifleOf = (id: string, members: Partial<RifleProfile> = {}): RifleProfile =>
  ({
    id,
    name: id,
    scope: 'Longview',
    clickValue: 0.1,
    componentAttachments: [],
    updatedAt: TIME,
    ...members,
  }) as never;

/**
 * Uses the key under which a bullet's weight is looked up, and gives no unit, so the number counts
 * as grains.
 */
const weighing = (value: number) =>
  [{ fieldKey: 'projectile_weight_gr', value }] as ComponentRecord['values'];

// The first row changes name and weight at once, the second the weight alone. In the second, the
// question must not speak of a true name, as the name stays.
test.each([
  ['Fielding Match 140', '“Fielding Match 140” is its true name and it always had 140 gr'],
  ['Varmint', 'If it always had 140 gr, all that you made with it'],
])('loads go by the true weight of their bullet, and by its maximum: called %s', (name, asked) => {
  const part = { ...partOf('light', 'projectile', 'Varmint'), values: weighing(120) };
  const varmint = { bullet: 'Varmint', bulletWeightGrains: 120, powder: 'Harrier' };
  // Both boxes carry what their load said when they were filled: 120 gr. “box” agrees with that,
  // and “other” says 140, so it held another bullet from the start and must not be touched by any
  // correction below.
  const loadSaid = { ...varmint, loadId: 'own', powderChargeGrains: 43 };
  const before = recordOf({
    components: [part],
    loads: [loadOf('own', varmint), loadOf('heavier', { ...varmint, bulletWeightGrains: 130 })],
    reloadBatches: [
      { ...varmint, id: 'box', loadId: 'own', loadSaid, updatedAt: TIME },
      { ...varmint, id: 'other', bulletWeightGrains: 140, loadId: 'own', loadSaid, updatedAt: TIME },
    ] as never,
    publishedCharges: [plan('Harrier', 41.5, name)],
  });
  const values = weighing(140);
  expect(renamedPart(before, 'light', name, { values })?.message).toContain(asked);
  // Another part already has the new name with the new weight. The answer then joins two records,
  // and the owner has to learn that neither disappears.
  const twin = { ...partOf('twin', 'projectile', 'Sitka'), values };
  const beside = { ...before, components: [part, twin] };
  expect(renamedPart(beside, 'light', 'Sitka', { values })?.message).toContain(
    'SAME BULLET makes the two one. Both records stay among your parts.',
  );
  const typed = { ...part, name, values };
  // The document passed in already has the corrected part, and the second argument is the part as
  // it was. What has changed is read from the difference.
  const after = normalizeData(withPartFollowed({ ...before, components: [typed] }, part));
  // Only the load that said 120 follows. The one with 130 has the same bullet name but never had
  // the record's weight, so it counts as another bullet.
  expect(after.loads.map(({ bulletWeightGrains }) => bulletWeightGrains)).toEqual([140, 130]);
  expect(loadNotice(after.loads[0]!, after.publishedCharges)).toContain('maximum of 41.5 gr');
  const boxIn = (document: LocalData) => findBatchRow(document, 'box')!;
  // The box moves to 140 along with its load, and nothing may claim that the load was changed
  // after the box was filled.
  expect([boxIn(after).bulletWeightGrains, loadSince(boxIn(after), after.loads)]).toEqual([140, undefined]);
  // A lighter bullet may have more powder: who says so of a box has to look into it.
  const lighter = { ...typed, values: weighing(130) };
  // From 140 down to 130, the loads follow but the box does not. It then differs from its load,
  // which is what `loadSince` reports.
  const back = normalizeData(withPartFollowed({ ...after, components: [lighter] }, typed));
  expect(back.loads.map(({ bulletWeightGrains }) => bulletWeightGrains)).toEqual([130, 130]);
  expect(loadSince(boxIn(back), back.loads)).toMatchObject({
    former: `140 gr ${name}`,
    latter: `130 gr ${name}`,
  });
  // Whoever takes a slip back has looked into no box, and changes none.
  const asBefore = { ...typed, values: weighing(120) };
  // From 140 back to the first 120, the box gets its weight and its stored words back exactly as
  // they were. Had it stayed at 140, an undone slip would leave a false weight on it.
  const undone = normalizeData(withPartFollowed({ ...after, components: [asBefore] }, typed));
  expect([boxIn(undone).bulletWeightGrains, boxIn(undone).loadSaid]).toEqual([120, loadSaid]);
  expect(loadSince(boxIn(undone), undone.loads)).toBeUndefined();
  expect(findBatchRow(undone, 'other')!.bulletWeightGrains).toBe(140);
});

// A weight may come with a decimal comma, in grams, under a shorter label or with its unit in the
// value. 11.7 g are about 180.56 gr, and the load has to get that number of grains.
test.each([
  ['Projectile weight', '180', 'gr', 180],
  ['Projectile weight', '180,5', 'gr', 180.5],
  ['Projectile weight', '11,7', 'g', 180.56],
  ['Weight', '180', 'gr', 180],
  ['Weight', '180 gr', '', 180],
])(
  'a bullet’s weight is corrected in its loads however it is written: %s %s %s',
  (specification, value, unit, grains) => {
    const [projectile] = weighing(150);
    const part = { ...partOf('lodde', 'projectile', 'Lodde SP'), values: [{ ...projectile!, unit: 'gr' }] };
    const before = recordOf({
      components: [part],
      loads: [loadOf('own', { bullet: 'Lodde SP', bulletWeightGrains: 150 })],
    });
    const form = { ...componentSaving.formOf(before.components[0]!), specification, value, unit };
    const after = normalizeData(componentSaving.change(form, 'lodde', () => true)(before));
    expect(after.loads[0]!.bulletWeightGrains).toBe(grains);
    // The typed value has replaced the stored one, also where its label is only “Weight”. Two
    // weights on one bullet would leave open which of them counts.
    expect(after.components[0]!.values).toHaveLength(1);
  },
);

// After the exchange, each name is also a former name of the other part. Each row then takes away
// something that could still tell whose box is whose: the loads, their powder, their attachments
// or the second part.
test.each<[string, (document: LocalData) => Partial<LocalData>]>([
  ['their loads were deleted for good', () => ({ loads: [] })],
  [
    'their loads have another powder',
    ({ loads }) => ({
      loads: loads.map((load) => ({ ...load, powder: 'Harrier', componentAttachments: [] })),
    }),
  ],
  [
    'nothing but its name tells what each load is made of',
    ({ loads }) => ({ loads: loads.map((load) => ({ ...load, componentAttachments: [] })) }),
  ],
  [
    'their loads and the other powder were deleted for good',
    ({ components: [first, second] }) => ({
      loads: [],
      components: [first!],
      formerRecords: [{ id: 'component:b', name: '', editedAt: TIME, updatedAt: TIME, part: second }],
    }),
  ],
])('two powders exchanged names, and each box keeps its own though %s', (_, change) => {
  const rounds = (id: string, powder: string) => ({ id, loadId: `load ${id}`, powder, updatedAt: TIME });
  const before = recordOf({
    components: [partOf('a', 'powder', 'Ulv 1'), partOf('b', 'powder', 'Ulv 2')],
    loads: [
      loadOf('load a', { powder: 'Ulv 1', ...attached('powder', 'a') }),
      loadOf('load b', { powder: 'Ulv 2', ...attached('powder', 'b') }),
    ],
    reloadBatches: [rounds('a', 'Ulv 1'), rounds('b', 'Ulv 2')] as never,
  });
  // The exchange needs a third name for a moment, or both cans would be called the same. At the
  // end “a” is Ulv 2 and “b” is Ulv 1, and their boxes say so.
  const exchanged = renamed(renamed(renamed(before, 'a', 'Ulv'), 'b', 'Ulv 1'), 'a', 'Ulv 2');
  const later = normalizeData({ ...exchanged, ...change(exchanged) });
  // The box of “b” says Ulv 1, which “a” was once called. Following former names alone would
  // rename that box, too.
  expect(renamed(later, 'a', 'Merlin').reloadBatches).toMatchObject([
    { powder: 'Merlin' },
    { powder: 'Ulv 1' },
  ]);
});

test('rifles go by the true name of their scope, also those of another phone, and no second part of it is made', () => {
  const before = recordOf({
    components: [partOf('glass', 'scope', 'Longview')],
    rifles: [
      rifleOf('attached', attached('scope', 'glass')),
      rifleOf('typed'),
      rifleOf('other', { scope: 'Tor' }),
    ],
  });
  expect(renamedPart(before, 'glass', 'Hawk')?.message).toContain('You have 2 rifles with “Longview”');
  // A longer form of the same name is surely the same scope, so nothing is asked. The rifles
  // change nevertheless, which is why `renamedAlong` has to tell of them.
  expect(renamedPart(before, 'glass', 'Longview 5-25')).toBeUndefined();
  expect(renamedAlong(before, 'glass', 'Longview 5-25')).toBe(
    '“Longview 5-25” then stands in 2 rifles, too.',
  );

  const after = renamed(before, 'glass', 'Hawk');
  expect(after.rifles.map(({ scope }) => scope)).toEqual(['Hawk', 'Hawk', 'Tor']);
  // A rifle from before the rename arrives with the old scope. It gets the new name together with
  // the pair of names, former one first, so that the old one is still understood later.
  const heard = withNamesHeard({ ...after, rifles: before.rifles.slice(0, 1) });
  expect(heard.rifles[0]).toMatchObject({ scope: 'Hawk', partNames: [['Longview', 'Hawk']] });

  // Saving the rifle's form unchanged must find the renamed scope rather than add a part under
  // either name.
  const typedAgain = rifleSaving.change(rifleSaving.formOf(after.rifles[1]!), 'typed', () => true)(after);
  expect(typedAgain.components.map(({ name }) => name)).toEqual(['Hawk']);

  // Whoever writes the former name was asked by then, and means another scope.
  const form = { ...rifleSaving.formOf(after.rifles[1]!), scope: 'Longview' };
  // The former name is now typed on purpose. `withNamesHeard` runs after that and must not turn it
  // back into Hawk, so a part of its own has to stand for it by then.
  const swapped = withNamesHeard(normalizeData(rifleSaving.change(form, 'typed', () => true)(after)));
  expect(swapped.rifles[1]).toMatchObject({ scope: 'Longview' });
  expect(swapped.components.map(({ name }) => name)).toEqual(['Hawk', 'Longview']);
});

// One side has the new scope name with clicks of 0.1, the other the old name with clicks of 0.05.
// Scope and clicks are contested here, but a new word for the same scope must not decide about the
// clicks.
test('a scope’s new name takes no place of the clicks that another phone has corrected meanwhile', () => {
  const now = rifleOf('ridge', { scope: 'Hawk', partNames: [['Longview', 'Hawk']] });
  const corrected = rifleOf('ridge', { clickValue: 0.05 });
  const both = new Map([
    ['scope', { side: 'local', isContested: true }],
    ['partNames', { side: 'local', isContested: false }],
  ] as const);
  const settled = settleNames<RifleProfile>(RECORD_FIELDS.rifle)(both, now, corrected, () => 'both');
  expect(settled.get('partNames')?.met).toMatchObject({ scope: 'Hawk' });
});

test('under its former name, a powder is no other one: neither its charge nor words about it are asked about', () => {
  const after = renamed(
    recordOf({ loads: [loadOf('typed')], publishedCharges: [plan('the red can', 43.5)] }),
    'can',
    'Harrier',
  );
  const [stored] = after.loads as [LoadProfile];
  const made = { ...stored, partNames: undefined };
  // The second load has no names of its own left. The published charges alone then have to know
  // that both names mean one powder.
  for (const load of [stored, made]) {
    const begun = knownWhileEdited({ ...load, powder: 'the red can' }, load, after.publishedCharges);
    expect(besideLoadDoubt(43, begun)).toBeUndefined();
    const told = (notes: string) => notesDoubt(notes, knownCharge(load, after.publishedCharges))?.message;
    // 43 gr lie below the published 43.5, and the former name in the notes is not taken for
    // another powder. With 44 gr, the same words have to bring a question.
    expect(told('43 gr of the red can')).toBeUndefined();
    expect(told('44 gr of the red can')).toBe(
      '“44 gr” is written here, and 43.5 gr is the most that is published. Is it right?',
    );
  }
});

test('another phone’s next load and an older plan still say the former name, and mean the same', () => {
  const after = renamed(
    recordOf({ publishedCharges: [plan('the red can', 41.5, 'The grey ones')] }),
    'can',
    'Harrier',
  );
  const both = renamed(after, 'match', 'Fielding Match');
  const notice = (members: Partial<LoadProfile>) =>
    loadNotice(loadOf('next', members), both.publishedCharges);
  // The plan was written with both former names. All four pairs of old and new have to find its
  // 41.5, since either name may be replaced without the other.
  for (const powder of ['the red can', 'Harrier']) {
    for (const bullet of ['The grey ones', 'Fielding Match'])
      expect(notice({ powder, bullet })).toContain('41.5 gr');
  }
  // A powder that has nothing to do with the can gets no notice, which shows that the four above
  // owe theirs to the names.
  expect(notice({ powder: 'Kestrel N 150' })).toBe('');

  const { record, components } = attachComponents(both, loadOf('next'), [
    { role: 'projectile', categoryCode: 'projectile', name: 'the grey ones' },
  ]);
  expect(record.componentAttachments[0]?.componentId).toBe('match');
  // The very same list comes back, so no part was added for the former name, though it was written
  // in small letters.
  expect(components).toBe(both.components);
});

// The new names share nothing with the former ones, so likeness cannot lead back to the plan. Only
// a kept link can, and it must not live in the part alone, as the part is deleted in the end.
test.each([
  ['match', 'bullet', 'SMK HPBT'],
  ['match', 'bullet', 'SMK'],
  ['can', 'powder', 'H4'],
])(
  'what was published for %s goes on to hold under a wholly other %s, “%s”, also once the part is deleted for good',
  (id, part, name) => {
    const before = recordOf({
      loads: [loadOf('winter', { powder: 'the red can', bullet: 'The grey ones' })],
      publishedCharges: [plan('the red can', 41.5, 'The grey ones')],
    });
    const after = renamed(before, id, name);
    const deleted = normalizeData({
      ...after,
      components: after.components.filter((each) => each.id !== id),
    });
    // 43 gr exceed 41.5 before the rename, after it, and without the part.
    for (const { loads, publishedCharges } of [before, after, deleted])
      expect(loadNotice(loads[0]!, publishedCharges)).toContain('exceeds the published maximum of 41.5 gr');
    expect(deleted.loads[0]).toMatchObject({ [part]: name });
  },
);

test('whoever writes another name for a load’s bullet is asked whether it is the same: then its maximum holds', () => {
  const before = recordOf({ loads: [loadOf('winter')], publishedCharges: [plan('the red can', 41.5)] });
  const [stored] = before.loads as [LoadProfile];
  const typed = { ...stored, bullet: 'FM HPBT' };
  const asked = besideLoadDoubt(43, knownWhileEdited(typed, stored, before.publishedCharges));
  expect(asked).toMatchObject({
    kept: 'ANOTHER ONE, AND NOT TOO MUCH',
    answers: [{ label: 'IT IS THE SAME BULLET' }],
  });

  // Saves the same typed name each time with other answers in the document, so that the answers
  // alone make the difference.
  const saved = (confirmedChanges: string[]) => {
    const form = { ...loadSaving.formOf(stored), bullet: typed.bullet };
    const change = loadSaving.change(form, stored.id, () => true);
    const { loads, publishedCharges } = normalizeData(change(normalizeData({ ...before, confirmedChanges })));
    return loadNotice(loads[0]!, publishedCharges);
  };
  // Called the same bullet, it stays under the 41.5 and the 43 gr exceed that. Called another one,
  // as in the next line, it has no published maximum and no notice.
  expect(saved(asked!.answers![0]!.keeps.map((each) => answerTo(each, '43')))).toContain('exceeds');
  expect(saved([answerTo(asked!.message, '43')])).toBe('');
});

test('a part names its loads so that those of one name are told apart', () => {
  const load = (id: string) => loadOf(id, { name: 'Match', rifleId: id, ...attached('powder', 'can') });
  // A price is enough. Without any value on the part, `keptByUsers` gives nothing, as there would
  // be nothing to correct in the loads.
  const values = [{ fieldKey: 'lot_price', label: 'Price', value: 60 }] as never;
  const record = recordOf({
    components: [{ ...partOf('can', 'powder', 'Kestrel'), values }],
    rifles: ['Howa', 'Tikka'].map((id) => ({ id, name: id, componentAttachments: [] })) as never,
    loads: ['Howa', 'Tikka'].map(load),
  });
  expect(keptByUsers(record, 'can')).toContain('Part of Match (Howa) and Match (Tikka).');
});

// Three cans have one name. Only attachments tell their loads apart, and the box belongs to the
// can of the load that it names.
test('a new name reaches what the part’s card and page have counted, and nothing of its namesakes', () => {
  const values = [{ fieldKey: 'lot_price', label: 'Price', value: 60 }] as never;
  const madeWith = (id: string) => loadOf(`of ${id}`, { powder: 'Kestrel', ...attached('powder', id) });
  const before = recordOf({
    components: ['can', 'twin', 'unused'].map((id) => ({ ...partOf(id, 'powder', 'Kestrel'), values })),
    loads: [madeWith('can'), madeWith('twin')],
    reloadBatches: [{ id: 'box', loadId: 'of twin', powder: 'Kestrel', updatedAt: TIME }] as never,
    publishedCharges: [plan('Kestrel', 41.5)],
  });
  // Gives the ids of all parts, loads and boxes that say Harrier after the rename of one can.
  const reached = (id: string) => {
    const after = renamed(before, id, 'Harrier');
    const { components, loads, reloadBatches } = after;
    const isAnew = (said: object) => Object.values(said).includes('Harrier');
    return [...components, ...loads, ...reloadBatches].filter(isAnew).map((record) => record.id);
  };
  // The unused can changes nothing but itself, although both loads and the box say its name. They
  // are attached to, or filled for, the other two.
  expect(['can', 'twin', 'unused'].map(reached)).toEqual([
    ['can', 'of can'],
    ['twin', 'of twin', 'box'],
    ['unused'],
  ]);
  const counted = (id: string) => countDependencies(before, { kind: 'component', id }).dependencyCount;
  // Each number is one less than the list above it, as the part itself isn't counted. What the
  // owner is told beforehand and what is changed then agree.
  expect(['can', 'twin', 'unused'].map(counted)).toEqual([1, 2, 0]);
  expect(keptByUsers(before, 'can')).toContain('Part of of can.');

  const asked = renamedPart(before, 'can', 'Harrier')?.message;
  expect(asked).toContain('You have 1 load with “Kestrel”.');
  expect(asked).toContain('Your other records of “Kestrel” keep that name.');
  // No load or box goes by this can. A plan for Kestrel exists, but plans aren't counted while
  // namesakes keep the name, so there is nothing to ask.
  expect(renamedPart(before, 'unused', 'Harrier')).toBeUndefined();

  // What was published for the powder under the name that both had holds on, and not for one that was never that.
  const limitOf = (id: string, powder: string) => {
    const { publishedCharges } = renamed(before, id, 'Harrier');
    return loadNotice(loadOf('next', { powder, rifleId: 'other' }), publishedCharges) !== '';
  };
  // With the used can, the 41.5 hold under both names. The unused one was never what the plan
  // meant, so its new name brings no maximum along.
  expect([limitOf('can', 'Harrier'), limitOf('can', 'Kestrel'), limitOf('unused', 'Harrier')]).toEqual([
    true,
    true,
    false,
  ]);
});

test('a load that only names its powder is counted where the powder’s new name reaches it', () => {
  const before = recordOf({ loads: [loadOf('typed')] });
  expect(countDependencies(before, { kind: 'component', id: 'can' }).dependencyCount).toBe(1);
  expect(renamed(before, 'can', 'Harrier').loads[0]?.powder).toBe('Harrier');
});

// Once another part is called by the former name, that name no longer leads to Harrier. The load
// of 43 gr then gets no notice from Harrier's 41.5.
test('a name that another part has by now is that one’s', () => {
  const after = renamed(recordOf({ publishedCharges: [plan('Harrier', 41.5)] }), 'can', 'Harrier');
  const next = normalizeData({
    ...after,
    components: [...after.components, partOf('new', 'powder', 'The red can')],
  });
  expect(loadNotice(loadOf('next'), next.publishedCharges)).toBe('');
});

const lotValue = (value: string) => ({ fieldKey: 'lot', label: 'Lot', value, unit: null }) as ComponentValue;

// A question comes only where nothing tells the two apart. What one side leaves open, such as a
// maker or a remark, is no difference, while another lot, maker or kind is one. A part in the
// archive isn't compared.
test.each<[told: string, known: Partial<ComponentRecord>, typed: Partial<ComponentRecord>, isAsked: boolean]>(
  [
    ['nothing', {}, {}, true],
    ['a remark', { manufacturer: 'Hooper' }, { notes: 'From Jan' }, true],
    ['its lot', {}, { notes: 'Lot 88' }, false],
    ['another lot', { values: [lotValue('SF-2261')] }, { values: [lotValue('SF-2390')] }, false],
    ['its maker', { manufacturer: 'Hooper' }, { manufacturer: 'Tarnwick' }, false],
    ['its kind', {}, { categoryCode: 'primer' }, false],
    ['that the other one is in the archive', { archivedAt: TIME }, {}, false],
  ],
)(
  'whoever enters a part that is there already is asked about it, unless they tell the two apart: %s',
  (_told, known, typed, isAsked) => {
    const document = recordOf({ components: [{ ...partOf('can', 'powder', 'Kestrel'), ...known }] });
    // The empty id marks a part that isn't stored yet. Small letters and a space at the end must
    // not hide that it has the same name.
    const entered = { ...partOf('', 'powder', 'kestrel '), ...typed };
    expect(secondRecordDoubt(document, entered) !== undefined).toBe(isAsked);
  },
);

test('a former name that somebody writes anew is asked about, and stands for another part once they say so', () => {
  const after = renamed(
    recordOf({
      loads: [loadOf('winter', attached('powder', 'can'))],
      publishedCharges: [plan('Harrier', 41.5)],
    }),
    'can',
    'Harrier',
  );
  const [winter] = after.loads as [LoadProfile];
  const asked = (name: string) => formerNameDoubt(after.components, 'powder', name)?.instead;
  // Only the former name brings the question, in whatever letters. The present name, one that
  // merely begins with it and a strange one bring none.
  expect(['The Red Can', 'Harrier', 'Harrier 5', 'Kestrel'].map(asked)).toEqual([
    'Harrier',
    ...[undefined, undefined, undefined],
  ]);

  const form = { ...loadSaving.formOf(winter), powder: 'The red can' };
  const next = withNamesHeard(normalizeData(loadSaving.change(form, winter.id, () => true)(after)));
  const [load] = next.loads as [LoadProfile];
  expect(load.powder).toBe('The red can');
  expect(next.components.map(({ name }) => name)).toEqual(['Harrier', 'The grey ones', 'The red can']);
  // The load was attached to Harrier until now. If it kept the link between the two names, the new
  // can would go on under Harrier's 41.5.
  expect(isOnePart(load, 'the red can', 'Harrier')).toBe(false);
  expect(loadNotice(load, next.publishedCharges)).toBe('');
  // The former name belongs to a part of its own by now, so there is nothing left to ask about it.
  expect(formerNameDoubt(next.components, 'powder', 'the red can')).toBeUndefined();
});

// The part is called Harrier while the load attached to it still says the red can, and no former
// name is kept anywhere. The attachment alone is too little to hold the load to the 41.5, so the
// two are only compared.
test('of a part that was renamed before anybody was asked, the load’s owner compares the two', () => {
  const document = recordOf({
    components: [partOf('can', 'powder', 'Harrier')],
    loads: [loadOf('winter', attached('powder', 'can')), loadOf('other')],
    publishedCharges: [plan('Harrier', 41.5)],
  });
  const compared = document.loads.map((load) => comparisonOf(load, document.publishedCharges)?.message);
  expect(compared[0]).toContain('gives 41.5 gr as the most for Harrier');
  expect(loadNotice(document.loads[0]!, document.publishedCharges)).toBe('');
});

// One side has 43 gr of Harrier, the other 41 gr of the red can. The names that the first one
// keeps show that it is one powder, so the charges can be compared and 41 wins.
test('of two phones’ charges the lower one stands, also where one of them has another name for the powder', () => {
  const now = loadOf('winter', { powder: 'Harrier', partNames: [['the red can', 'Harrier']] });
  const lowered = loadOf('winter', { powderChargeGrains: 41 });
  const recipe = new Map([['recipe bullet', { side: 'local', isContested: true }]] as const);
  expect(settleLoad(recipe, now, lowered, () => 'both').get('recipe bullet')?.side).toBe('remote');
  // Without those names they are two powders. A lower charge of another powder decides nothing,
  // and the side that was chosen before stays.
  expect(
    settleLoad(recipe, { ...now, partNames: [] }, lowered, () => 'both').get('recipe bullet')?.side,
  ).toBe('local');
});

// A slip of one letter or other capitals leave the powder surely the same. The bullet gets a
// wholly new name and is still not asked about, because no load is made with the grey ones.
test.each([
  ['can', 'the red cann', false],
  ['can', 'Harrier', true],
  ['can', ' THE RED CAN ', false],
  ['match', 'Fielding Match', false],
])('%s as %j is asked about: %s', (id, name, isAsked) => {
  const document = recordOf({ loads: [loadOf('winter', attached('powder', 'can'))] });
  expect(renamedPart(document, id, name) !== undefined).toBe(isAsked);
});

// The title tells what is in doubt: another lot of the same part, or another part altogether. No
// title means that both names surely mean one, as where a lot is only written differently or 140
// merely repeats the bullet's weight on its record.
test.each([
  ['powder', 'Fielding 4 lot 87', 'Fielding 4 lot 88', 'The same lot?'],
  ['powder', 'Fielding 4 lot 87', 'Fieldng 4, LOT 87', undefined],
  ['primer', 'Magpie SR', 'Magpie SR lot 7', 'The same lot?'],
  ['brass', 'Heron lot 12A', 'Heron lot 12B', 'The same lot?'],
  ['primer', 'Magpie SR 450', 'Magpie SR', 'The same primer?'],
  ['projectile', 'Harrier', 'Harrier 140', undefined],
  ['projectile', 'Harrier 140', 'Harrier 140 lot 2', 'The same lot?'],
  ['powder', 'Fielding 4 lot 87', 'Fielding 4 (lot #87)', undefined],
  ['powder', 'Fielding 4 lot 87', 'Kestrel N7 lot 3', 'The same powder?'],
  ['primer', 'Magpie SR', 'Magpie LR', 'The same primer?'],
  ['primer', 'Magpie LR', 'Magpie LR Magnum', 'The same primer?'],
  ['projectile', 'Harrier XL-M', 'Harrier XL-X', 'The same bullet?'],
])('what was loaded with a %s “%s” is not called “%s” unasked', (kind, name, now, title) => {
  const values = [{ fieldKey: 'projectile_weight_gr', value: 140 }] as never;
  // A part's category says “projectile” where loads and boxes say “bullet”. The other kinds are
  // called the same in both.
  const member = kind === 'projectile' ? 'bullet' : kind;
  const document = recordOf({
    components: [{ ...partOf('part', kind, name), values }],
    // Its load was deleted meanwhile.
    reloadBatches: [{ id: 'box', loadId: 'gone', [member]: name, updatedAt: TIME }] as never,
  });
  expect(renamedPart(document, 'part', now)?.title).toBe(title);
});

test('what was loaded from a can stays with that after its load got the next one', () => {
  const box = { id: 'box', loadId: 'winter', powder: 'Fielding 4 lot 87', updatedAt: TIME };
  const next = { powder: 'Fielding 4 lot 88', ...attached('powder', 'next') };
  const document = recordOf({
    components: [partOf('can', 'powder', box.powder), partOf('next', 'powder', next.powder)],
    loads: [loadOf('winter', next)],
    reloadBatches: [box] as never,
  });
  // No load has this can any more. The box alone, by its own words, still makes it a part in use.
  expect(renamedPart(document, 'can', 'Fielding 4 lot 89')?.title).toBe('The same lot?');
  const { loads, reloadBatches } = renamed(document, 'can', 'Fielding N4 lot 87');
  expect([loads[0]?.powder, reloadBatches[0]]).toMatchObject([next.powder, { powder: 'Fielding N4 lot 87' }]);

  // Another maker's can of the same name.
  const namesake = { ...document, loads: [loadOf('winter', { ...next, powder: box.powder })] };
  // Now the load's own can has the very name that the box says. The box goes with its load's can,
  // so nothing is left that was made with the first one.
  expect(renamedPart(namesake, 'can', 'Fielding 4 lot 89')).toBeUndefined();
});

test.each([
  ['fired once more', 'Norvik, lot 1, 4x fired', undefined, 'Norvik, lot 1, 3x fired'],
  ['fired for the first time', 'Norvik, lot 1, once fired', undefined, 'Norvik, lot 1, 3x fired'],
  ['of another lot than it said', 'Norvik, lot 7, 4x fired', 'The same lot?', 'Norvik, lot 7, 3x fired'],
])('rounds keep how often their cases were fired, also once those are %s', (_, now, asked, inBox) => {
  const brass = 'Norvik, lot 1, 3x fired';
  const document = recordOf({
    components: [partOf('cases', 'brass', brass)],
    loads: [loadOf('winter', { brass, ...attached('brass', 'cases') })],
    reloadBatches: [{ id: 'box', loadId: 'winter', brass, loadSaid: { brass }, updatedAt: TIME }] as never,
  });
  // How often the cases were fired may change without a question. Another lot may mean other
  // cases, so that one is asked.
  expect(renamedPart(document, 'cases', now)?.title).toBe(asked);
  const after = withNamesHeard(renamed(document, 'cases', now));
  expect(after.loads).toMatchObject([{ brass: now }]);
  // The box takes on the lot but keeps its “3x fired”: the rounds in it were made when the cases
  // had been fired three times, and a later firing doesn't change that.
  expect(after.reloadBatches).toMatchObject([{ brass: inBox }]);
  // The load and the box now differ in their words, and both still count as made with these cases.
  expect(countDependencies(after, { kind: 'component', id: 'cases' }).dependencyCount).toBe(2);
});

test('whoever gives a bullet the name of another weight says which of the two its rounds hold', () => {
  const part = { ...partOf('box', 'projectile', 'Orn 150'), values: weighing(150) };
  const orn = { bullet: 'Orn 150', bulletWeightGrains: 150 };
  const document = recordOf({
    components: [part],
    loads: [loadOf('own', orn), loadOf('other', orn)],
    reloadBatches: [{ ...orn, id: 'full', loadId: 'own', updatedAt: TIME }] as never,
  });
  // The new name says the same 150 gr as the record, so there is no second weight to choose.
  expect(renamedPart(document, 'box', 'Varg 150')?.asNamed).toBeUndefined();
  const { same, asNamed } = renamedPart(document, 'box', 'Orn 180')!;
  expect([same, asNamed!.same]).toEqual(['SAME BULLET, 150 GR', 'SAME BULLET, 180 GR']);

  // Takes the weight from the name: name and weight change together in both loads and in the box,
  // though none of them is attached to the part by its id.
  const after = normalizeData(withPartCalled('box', 'Orn 180', asNamed!.weightGrains)(document));
  const heavier = { bullet: 'Orn 180', bulletWeightGrains: 180 };
  expect([after.loads, after.reloadBatches]).toMatchObject([[heavier, heavier], [heavier]]);
  // Then nothing is left to ask.
  expect(renamedPart(after, 'box', 'Orn 180')).toBeUndefined();
});

// One answer can keep a maximum under both names only where they may be one powder. Two different
// numbers are surely two powders, and a nickname gets no such answer because no book lists it.
test.each([
  ['Varget', 'Varget 39', true],
  ['N 160', 'N 140', false],
  // Whatever a nickname was taken for, its owner looked up that.
  ['Oma', 'N 140', false],
])('what is published for %s holds on for %s by one answer: %s', (name, now, mayBe) => {
  const before = recordOf({
    components: [partOf('can', 'powder', name)],
    loads: [loadOf('own', { powder: name })],
    publishedCharges: [plan(name, 48)],
  });
  expect(renamedPart(before, 'can', now)?.byBothNames !== undefined).toBe(mayBe);
});
