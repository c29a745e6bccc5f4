/*
 * Puts maxima into documents as changes, and reads back what then holds, what is warned of and
 * what is doubted. The tests start from one rifle and one load, apply a maximum and normalize the
 * result, since `knownCharge` looks through the published charges of normalized data: those
 * entered from a book, those of plans, and those that loads bring along. Where somebody else's
 * lower maximum stands in the way, its statement is handed to `withMaximumOfBook`, which lets the
 * owner's number count beside it.
 */
import { describe, expect, test } from 'vitest';
import type { LocalData } from '../../../document/local-data';
import { normalizeData } from '../../../document/normalize';
import { knownForRounds } from '../../../reloading/batch/known-rounds';
import { personalProfileExport } from '../../profiles/profile-export';
import { maximumNotice, similarQuestion } from '../charge-doubts';
import { knownCharge } from '../known-charge';
import { saidWords } from '../maximum-in-words';
import { powderQuestion } from '../names/powder-question';
import {
  canHaveMaximum,
  impossibleMaximum,
  leftBehind,
  lowerOfOthers,
  maximumDoubt,
  maximumOfBook,
  withMaximumOfBook,
} from './entered-maximum';
import { statementOf } from './statement-of';

const TIMES = { createdAt: '2026-05-01T06:07:08.000Z', updatedAt: '2026-05-01T06:07:08.000Z' };
const RIFLE = { id: 'rifle-1', name: 'Longbow', caliber: '.308 Winchester', ...TIMES };
/**
 * Its 44 gr lie half a grain above the 43.5 gr that many tests enter, and half a grain below 44.5
 * gr: the first gives a notice, the second none.
 */
const LOAD = {
  ...{ id: 'load-1', name: 'Match', rifleId: RIFLE.id, cartridge: RIFLE.caliber, ...TIMES },
  ...{ bullet: 'Sierra MatchKing', bulletWeightGrains: 168, powder: 'Varget', powderChargeGrains: 44 },
};

const phone = (changes: object = {}) => normalizeData({ rifles: [RIFLE], loads: [LOAD], ...changes });
/**
 * `withMaximumOfBook` returns a change, which is applied to the document here. Without normalizing
 * what comes out, the published charges would not yet tell of it. Zero grains take the maximum
 * back.
 */
const entered = (document: LocalData, grains: number, load = document.loads[0]!): LocalData =>
  normalizeData(withMaximumOfBook(load, grains)(document));
/**
 * The charge is 44 gr whatever `load` says: its fields change only the recipe by which a maximum
 * is looked up. An empty string means that there is no warning.
 */
const noticeAt = (document: LocalData, load: object = {}): string => {
  const recipe = { ...document.loads[0]!, ...load };
  return maximumNotice(44, knownCharge(recipe, document.publishedCharges));
};

describe('what somebody enters of their book', () => {
  // Shared by the whole block, so a test must derive its own document from this one and not change
  // it in place.
  const document = entered(phone(), 43.5);

  test('holds for its cartridge, bullet and powder at any load, and for no other', () => {
    const ofBook = 'exceeds the published maximum of 43.5 gr that your book gives for Varget';
    expect(noticeAt(document)).toContain(ofBook);
    // Another rifle matters here: within the same one, a cartridge called otherwise is taken for
    // the same until its owner says no, and .30-06 would go on to have the 43.5 gr.
    const elsewhere = { id: 'load-2', rifleId: 'rifle-2', cartridge: '308 Win' };
    expect(noticeAt(document, { ...elsewhere, powder: 'Hodgdon Varget' })).toContain(ofBook);
    for (const other of [{ powder: 'N 150' }, { cartridge: '.30-06 Springfield' }]) {
      expect(noticeAt(document, { ...elsewhere, ...other })).toBe('');
    }
  });

  test('still holds for the rounds in the box once their load has another powder', () => {
    // The load now says N 150, but the rounds keep their own powder. Looked up by the load alone,
    // they would lose their maximum.
    const loads = [{ ...document.loads[0]!, powder: 'N 150' }];
    const known = knownForRounds(
      { loadId: LOAD.id, powder: 'Varget' },
      normalizeData({ ...document, loads }),
    );
    expect(maximumNotice(44, known)).toContain('43.5 gr');
  });

  test('is corrected at any of its loads, and can be taken back', () => {
    // The maker's name makes no other powder of it, so 44.5 gr replace the 43.5 gr instead of
    // standing beside them: one entry is left, and 44 gr no longer exceed it.
    const other = { ...document.loads[0]!, powder: 'Hodgdon Varget' };
    const corrected = entered(document, 44.5, other);
    expect([corrected.statedMaxima.length, noticeAt(corrected)]).toEqual([1, '']);
    const without = entered(corrected, 0);
    expect(maximumOfBook(LOAD as never, without.publishedCharges)).toBeUndefined();
    expect(noticeAt(entered(without, 43))).toContain('43 gr');
    // The next one is compared with it, too.
    const doubtOf = (grains: number) => maximumDoubt(grains, LOAD as never, without)?.message;
    // The deleted 44.5 gr hold for no charge any more, but are still compared with: 46 gr are
    // asked about, 44 gr are not.
    expect(doubtOf(46)).toMatch(/^Before you deleted it, 44\.5 gr was the most\. Does your book give 46 gr/);
    expect(doubtOf(44)).toBeUndefined();
  });

  // Each row changes one field of the recipe. The higher number must become a second entry, or the
  // 44 gr of the first load would pass without a warning.
  test.each<[what: string, other: object, raised: number]>([
    ['another weight', { bulletWeightGrains: 155 }, 46],
    ['a bullet whose name may be any maker’s', { bullet: 'MatchKing' }, 45],
    ['another cartridge of the same rifle', { cartridge: '.300 Winchester Magnum' }, 68],
  ])('stays as it is when more is entered for %s', (_, other, raised) => {
    const both = entered(document, raised, { ...document.loads[0]!, ...other });
    expect(both.statedMaxima.map(({ mostGrains }) => mostGrains)).toEqual([43.5, raised]);
    expect(noticeAt(both)).toContain('43.5 gr');
  });

  test('stays as it is when more is entered for a powder whose name has a word more, and holds that until both are known as two', () => {
    const magnum = { ...document.loads[0]!, powder: 'Fenn 9 Magnum' };
    const fenn = entered(phone(), 43.5, { ...magnum, powder: 'Fenn 9' });
    // The longer name has no maximum of its own yet, but the 43.5 gr of the shorter one may be
    // meant for it. So 48 gr are asked about, though nothing is replaced.
    expect(maximumOfBook(magnum, fenn.publishedCharges)).toBeUndefined();
    expect(maximumDoubt(48, magnum, fenn)?.message).toContain('Does your book give 48 gr for Fenn 9 Magnum');
    const both = entered(fenn, 48, magnum);
    expect(noticeAt(both, { powder: 'Fenn 9' })).toContain('43.5 gr');
    // 46.5 gr lie between the two maxima: below the 48 gr for the magnum powder, above the 43.5 gr
    // for the other. What an answer keeps goes into the document as a confirmed change, and
    // normalizing brings it to the published charges.
    const asked = (answers: string[]) =>
      similarQuestion(46.5, {
        ...knownCharge(magnum, normalizeData({ ...both, confirmedChanges: answers }).publishedCharges),
        ofLoad: 0,
      });
    const question = asked([]);
    expect(question?.message).toContain('Is “Fenn 9 Magnum” another powder than “Fenn 9”?');
    expect(asked([...(question?.answers?.at(-1)?.keeps ?? [])])).toBeUndefined();
  });

  test('of a powder whose name may mean two is none of either', () => {
    const imr = { ...document.loads[0]!, powder: 'IMR 4831' };
    // The number alone must not overwrite the full name. If it did, 45 gr would be the most for
    // IMR 4831, and 44 gr would no longer be warned of.
    const both = entered(entered(document, 43, imr), 45, { ...imr, powder: '4831' });
    expect(noticeAt(both, { powder: 'IMR 4831' })).toContain('43 gr');
  });

  test('holds nothing for another barrel of its rifle', () => {
    // The rifle stays the same, so without this answer its maximum would be taken to hold for the
    // magnum, too. The answer parts the two names, and leaves the maximum with the first
    // cartridge.
    const cartridgeAnswers = [{ names: [RIFLE.caliber, '.300 Winchester Magnum'], isSame: false }];
    const rebarrelled = normalizeData({ ...document, rifles: [{ ...RIFLE, cartridgeAnswers }] });
    expect(noticeAt(rebarrelled, { cartridge: '.300 Winchester Magnum' })).toBe('');
    expect(noticeAt(rebarrelled)).toContain('43.5 gr');
  });

  test('needs a bullet’s weight: a line has several', () => {
    expect(canHaveMaximum(document.loads[0]!)).toBe(true);
    expect(canHaveMaximum({ ...document.loads[0]!, bulletWeightGrains: 0 })).toBe(false);
  });

  test('is asked about where it looks like a slip, or lets more through than before', () => {
    // 435 is 43.5 without its point, and 45.3 has two digits swapped. The same number again, or a
    // lower one, lets nothing more through and raises no doubt.
    const asked = (grains: number) => maximumDoubt(grains, document.loads[0]!, document);
    expect(asked(435)?.message).toContain('435 gr');
    expect(asked(45.3)?.message).toContain('Until now, 43.5 gr was the most.');
    const vague = { ...document.loads[0]!, bullet: 'MatchKing' };
    expect(maximumDoubt(45.3, vague, document)?.message).toContain(
      'Sierra MatchKing in .308 Winchester. That may be the same, and goes on to hold',
    );
    expect([asked(43.5), asked(42)]).toEqual([undefined, undefined]);
  });

  // A number may have been converted to grains twice: 38.5 times 15.4324, the grains in a gram, is
  // 594.15. Or its point is missing, as in 385. The charge of the rounds, zero where there is
  // none, decides as well: 38.5 gr are offered beside 37.5 gr, but not beside 24 gr.
  test.each([
    ['6.5 PI', 0, 594.15, '38.5'],
    ['6.5 PI', 37.5, 594.15, '38.5'],
    ['.223 Remington', 0, 373.46, '24.2'],
    ['.223 Remington', 16, 231.49, '15'],
    ['6.5 PI', 37.5, 385, '38.5'],
    ['.223 Remington', 0, 54.5, undefined],
    ['6.5 PI', 24, 385, undefined],
  ])(
    'in a %s with %d gr, %d gr is no maximum: only what can be meant is offered',
    (cartridge, own, grains, instead) => {
      const rounds = { ...document.loads[0]!, cartridge, bulletWeightGrains: 69, powderChargeGrains: own };
      expect(impossibleMaximum(grains, rounds)?.instead).toBe(instead);
    },
  );

  test('is asked about where its rounds have far less', () => {
    // No maximum has been entered on this phone, so the rounds' own charge is all there is to
    // compare with. 50 gr are a third more than 37.5 gr and are asked about; 41 gr are some 9
    // percent more and are not.
    const rounds = { ...document.loads[0]!, powder: 'Ostwind 7', powderChargeGrains: 37.5 };
    expect(maximumDoubt(50, rounds, phone())?.message).toContain(
      'have 37.5 gr, far less than that. Does your book',
    );
    expect(maximumDoubt(41, rounds, phone())).toBeUndefined();
  });

  // Compared with 43.5 gr behind 168 gr. A heavier bullet should not have clearly more, nor a
  // lighter one clearly less, and one of the same weight should be near it: 42 gr pass, 38 gr
  // don't. One grain lighter, as with 167 gr, explains no 47.3 gr.
  test.each([
    ['Hornady ELD-M', 195, 47, /A heavier bullet takes less powder\. Does your book give 47 gr/],
    ['Hornady ELD-M', 195, 43, /^$/],
    ['Hornady ELD-M', 168, 47.3, /behind 168 gr Sierra MatchKing\. Does your book give 47\.3 gr/],
    ['Hornady ELD-M', 167, 47.3, /only a little more powder\. Does your book give 47\.3 gr/],
    ['Hornady V-Max', 150, 44.5, /^$/],
    ['Hornady V-Max', 150, 38, /A lighter bullet takes more powder, so one of the two is wrong\./],
    ['Hornady ELD-M', 168, 38, /one weight take about the same, so one of the two is wrong\./],
    ['Hornady ELD-M', 168, 42, /^$/],
  ])('is asked about beside that of another bullet: %s %d gr with %d gr', (bullet, weight, grains, told) => {
    const other = { ...document.loads[0]!, bullet, bulletWeightGrains: weight };
    expect(maximumDoubt(grains, other, document)?.message ?? '').toMatch(told);
  });

  test('counts beside a friend’s lower maximum once its owner has said so, and until that changes', () => {
    // The friend's number comes in with a load, as the charge published for it, and normalizing
    // lists it among the published ones.
    const friends = (mostGrains: number) => {
      const said = { ...LOAD, id: `p ${mostGrains}`, planId: 'p', plan: 'Ladder', mostGrains };
      return { ...document.loads[0]!, id: 'l2', name: 'Friend’s', publishedCharge: said };
    };
    const beside = (before: LocalData, mostGrains: number) =>
      normalizeData({ ...before, loads: [before.loads[0]!, friends(mostGrains)] });
    const own = beside(entered(document, 44.5), 40.5);
    const lower = lowerOfOthers(44.5, own.loads[0]!, own.publishedCharges)[0]!;
    expect([noticeAt(own), lower.mostGrains]).toEqual([expect.stringContaining('40.5 gr'), 40.5]);
    // Handing over the statement sets aside just what it states. Once the friend's plan gives 40
    // gr instead of 40.5 gr, the old statement no longer fits, and the lower number holds again.
    const said = normalizeData(withMaximumOfBook(own.loads[0]!, 44.5, [statementOf(lower)])(own));
    expect(noticeAt(said)).toBe('');
    expect(noticeAt(beside(said, 40))).toContain('40 gr');
  });

  test.each(['Varget', 'Oma'])(
    'counts beside a lower one whose powder has a nickname, too, once that is said to be the same: entered for %s',
    (powder) => {
      const said = { ...LOAD, id: 'p 1', planId: 'p', plan: 'Ladder', mostGrains: 42 };
      const rounds = { ...document.loads[0]!, powder };
      const friends = { ...document.loads[0]!, id: 'l2', publishedCharge: said };
      // The first answer says that both names mean one powder. It must be in the document before
      // the maximum is confirmed, since Oma and Varget have no word in common that would tell.
      const [same] = powderQuestion('Oma', [{ powder: 'Varget' }]).answers;
      const own = normalizeData({
        ...{ ...entered(phone(), 44.5, rounds), loads: [rounds, friends] },
        confirmedChanges: same!.keeps,
      });
      const lower = lowerOfOthers(44.5, rounds, own.publishedCharges);
      const counted = normalizeData(withMaximumOfBook(rounds, 44.5, lower.map(statementOf))(own));
      expect([noticeAt(own, { powder: 'Oma' }), noticeAt(counted, { powder: 'Oma' })]).toEqual([
        expect.stringContaining('42 gr'),
        '',
      ]);
    },
  );

  test('counts beside several lower ones at once', () => {
    const friends = [40.5, 41].map((mostGrains, i) => ({
      ...document.loads[0]!,
      id: `friend-${i}`,
      publishedCharge: { ...LOAD, id: `p ${i}`, planId: `p ${i}`, plan: 'Ladder', mostGrains },
    }));
    // Two plans, two statements: both have to be handed over, as one that is left out would go on
    // to hold.
    const own = normalizeData({ ...entered(document, 44.5), loads: [document.loads[0]!, ...friends] });
    const lower = lowerOfOthers(44.5, own.loads[0]!, own.publishedCharges);
    expect(lower.map(({ mostGrains }) => mostGrains)).toEqual([40.5, 41]);
    const said = withMaximumOfBook(own.loads[0]!, 44.5, lower.map(statementOf))(own);
    expect(noticeAt(normalizeData(said))).toBe('');
  });

  test('is left behind by a powder that was corrected, and by none that only got another name', () => {
    const [load] = document.loads as [LocalData['loads'][0]];
    const harrier = { ...load, powder: 'Harrier' };
    // The stored load still has Varget while it is edited to Harrier, so the 43.5 gr entered for
    // Varget are what the correction leaves behind.
    expect(leftBehind(43.5, harrier, document, load.id)?.powder).toBe('Varget');
    // A new load: the other one goes on to have it.
    expect(leftBehind(43.5, harrier, document, 'load-2')).toBeUndefined();
    // Here the powder was renamed, not corrected: `partNames` ties the new name to the former one,
    // and the maximum goes along with it.
    const tin = { ...load, powder: 'Blue tin', partNames: [['Blue tin', 'Varget']] };
    const renamed = normalizeData({ ...document, loads: [tin] });
    expect(leftBehind(43.5, harrier, renamed, 'load-2')).toBeUndefined();
    expect(leftBehind(43.5, tin, renamed, load.id)).toBeUndefined();
  });

  test('is corrected for one of two powders that have swapped their names, and stays with the other', () => {
    const [load] = document.loads as [LocalData['loads'][0]];
    const part = (name: string, before: string) => ({
      ...{ id: name, categoryCode: 'powder', name, names: [name, before], values: [], ...TIMES },
    });
    const [dorn, elm] = ['Dorn 1', 'Elm 2'].map((powder) => ({ ...load, id: powder, powder })) as [
      typeof load,
      typeof load,
    ];
    const before = entered(entered(phone({ loads: [dorn, elm] }), 35, dorn), 42, elm);
    const components = [part('Dorn 1', 'Elm 2'), part('Elm 2', 'Dorn 1')];
    // Each name is now one powder's own and the other's former one. So 35 gr count for Elm 2 as
    // well, and 42 gr for Dorn 1, and the lower number wins at both.
    const swapped = normalizeData({ ...before, components });
    const mostIn = (known: LocalData) =>
      [dorn, elm].map((each) => knownCharge(each, known.publishedCharges).published?.mostGrains);
    // Until its owner has said what each of them is, the lower one holds for both.
    expect(mostIn(swapped)).toEqual([35, 35]);
    const lower = lowerOfOthers(42, elm, swapped.publishedCharges);
    expect(lower.map(saidWords)).toEqual([expect.stringContaining('It was entered for “Dorn 1”')]);
    // Only what came over to Elm 2 is set aside. The 35 gr stay with Dorn 1, for which they were
    // entered.
    const corrected = withMaximumOfBook(elm, 42, lower.map(statementOf))(swapped);
    expect(mostIn(normalizeData(corrected))).toEqual([35, 42]);
  });

  test('holds that a friend has sent for a powder also by the name that it had in an earlier load of theirs', () => {
    const sent = (powder: string, mostGrains: number, names?: string[]) => ({
      ...{ ...LOAD, id: powder, name: powder, powder },
      publishedCharge: {
        ...LOAD,
        powder,
        names,
        id: `p ${mostGrains}`,
        planId: 'p',
        plan: 'Ladder',
        mostGrains,
      },
    });
    // Asks for the first load, Dachs 7. Without names, its own 43.45 gr are found; once the other
    // charge lists Dachs 7 among its names, the lower 42.1 gr hold for it, too.
    const mostWith = (names?: string[]) => {
      const { loads, publishedCharges } = phone({
        loads: [sent('Dachs 7', 43.45), sent('Steinbock', 42.1, names)],
      });
      return knownCharge(loads[0], publishedCharges).published?.mostGrains;
    };
    expect([mostWith(), mostWith(['Steinbock', 'Dachs 7'])]).toEqual([43.45, 42.1]);
  });

  test('takes no lower one away from another cartridge that its rifle had', () => {
    const said = { ...LOAD, id: 'p 1', planId: 'p', plan: 'Ladder', mostGrains: 42 };
    const friends = { ...phone().loads[0]!, id: 'l2', publishedCharge: said };
    const before = phone({ loads: [LOAD, friends] });
    const magnum = { ...before.loads[0]!, cartridge: '.300 Winchester Magnum' };
    // The friend's 42 gr turn up here because the rifle is the same, though the cartridge is
    // called otherwise. Setting them aside for the magnum must leave them in force for .308
    // Winchester, where 44 gr exceed them.
    const lower = lowerOfOthers(68, magnum, before.publishedCharges)[0]!;
    const after = normalizeData(withMaximumOfBook(magnum, 68, [statementOf(lower)])(before));
    expect(noticeAt(after, { cartridge: '.300 Winchester Magnum' })).toBe('');
    expect(noticeAt(after)).toContain('42 gr');
  });

  test('goes along with a load that somebody sends, and tells whose book it is', () => {
    // The active rifle and load say what is exported. The receiving phone has entered nothing
    // itself, so the notice must not speak of “your book”.
    const sender = { ...document, activeRifleId: RIFLE.id, activeLoadId: LOAD.id };
    const { load } = personalProfileExport(sender);
    expect(noticeAt(phone({ loads: [load] }))).toContain('that the book of whoever sent a load gives');
  });
});

test('whoever enters their maximum again after a higher one was confirmed by mistake is held to it again', () => {
  const document = entered(phone(), 43.5);
  const own = document.publishedCharges[0]!;
  // Without the book's mark and the id, the copy can stand as a plan's. Its 45 gr overrule the
  // 43.5 gr until these are entered anew.
  const { isOfBook: _, id: __, ...said } = own;
  const plan = { ...said, planId: 'p', plan: 'Ladder', mostGrains: 45, overrules: [statementOf(own)] };
  const raised = normalizeData({ ...document, publishedCharges: [...document.publishedCharges, plan] });
  expect(noticeAt(raised)).toBe('');
  expect(noticeAt(entered(raised, 43.5))).toContain('43.5 gr');
});

test('a maximum that gave way to a lower one says nothing against that of another bullet', () => {
  const document = entered(phone(), 43.5);
  const { isOfBook: _, id: __, ...said } = document.publishedCharges[0]!;
  const plan = { ...said, planId: 'p', plan: 'Ladder', mostGrains: 48 };
  const raised = normalizeData({ ...document, publishedCharges: [...document.publishedCharges, plan] });
  // With no charge of its own, the load adds no doubt. 41.5 gr are close to the 43.5 gr that hold,
  // but would be some 14 percent below the plan's 48 gr: silence shows that those are not compared
  // with.
  const solid = { ...LOAD, bullet: 'Fielding Solid', powderChargeGrains: 0 };
  expect(maximumDoubt(41.5, solid as never, raised)).toBeUndefined();
  expect(maximumDoubt(38, solid as never, raised)?.message).toContain('gives 43.5 gr');
});
