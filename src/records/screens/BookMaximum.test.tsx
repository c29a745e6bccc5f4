/*
 * Plays through entering, raising and deleting a published powder maximum on the load's edit
 * screen. Each test opens the records with its own account, presses buttons by label and then
 * compares the stored maxima with the dialogs that came up. Dialogs collect in one list, so its
 * last entry is the question that waits for an answer. Most cases turn on whether a new number
 * conflicts with an earlier entry, a plan or another rifle.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { powderQuestion } from '../charges/names/powder-question';
import type { LoadProfile, RifleProfile } from '../record-types';
import { answerWith, openRecords, press, type } from '../testing/open-records';
import { LoadRecords } from './LoadRecords';

const RIFLE = { id: 'r1', name: 'Longbow', caliber: '.308 Winchester' } as RifleProfile;
/**
 * The charge of 41.5 gr lies between the 41 and 43 gr used below, so raising the maximum from one
 * to the other brings this load within it.
 */
const LOAD = {
  ...{ id: 'l1', rifleId: RIFLE.id, name: 'Match', cartridge: RIFLE.caliber, muzzleVelocityFps: 2600 },
  ...{ bullet: 'Sitka MatchKing', bulletWeightGrains: 175, powder: 'Norvik 150', powderChargeGrains: 41.5 },
} as LoadProfile;

// 2.8 g is 43.21 gr, at about 15.432 grains to the gram, and 432 with its point put back is 43.2.
test.each([
  ['grams', '2.8', 'CHANGE TO 43.21', 43.21],
  ['a number without its point', '432', 'CHANGE TO 43.2', 43.2],
])('a maximum typed as %s is kept only as what was meant', (_, typed, offered, mostGrains) => {
  const { latest, dialogs } = openRecords(LoadRecords, {
    rifles: [RIFLE],
    loads: [LOAD],
    activeRifleId: RIFLE.id,
  });
  press('EDIT');
  press('ENTER THE PUBLISHED MAXIMUM');
  type('Most powder', typed);
  press('SAVE MAXIMUM');
  // The first save must store nothing and open no dialog, because the correction is offered on the
  // form itself. Only the second save, after the offer is taken, writes a maximum.
  expect([dialogs, latest().statedMaxima]).toEqual([[], []]);
  fireEvent.click(screen.getByText(offered));
  press('SAVE MAXIMUM');
  expect(latest().statedMaxima).toMatchObject([{ mostGrains }]);
});

test('a maximum that was entered before its powder was corrected is not left behind unseen', () => {
  const { latest, dialogs } = openRecords(LoadRecords, {
    rifles: [RIFLE],
    loads: [{ ...LOAD, powder: 'Harrier' }],
    activeRifleId: RIFLE.id,
  });
  // The same steps run twice, first for Harrier and then for the corrected powder, so that both
  // entries carry 43 gr.
  const enter = () => {
    press('ENTER THE PUBLISHED MAXIMUM');
    type('Most powder', '43');
    press('SAVE MAXIMUM');
  };
  press('EDIT');
  enter();
  expect(dialogs).toEqual([]);
  type('Powder', LOAD.powder);
  enter();
  expect(dialogs.at(-1)).toMatchObject({
    title: 'Is 43 gr right for Harrier, too?',
    message: expect.stringContaining('says nothing of Harrier behind'),
  });
  // Deleting keeps the Harrier entry with 0 as its most grains, and doesn't remove it from the
  // list.
  answerWith(dialogs, 'DELETE THE MAXIMUM');
  expect(latest().statedMaxima).toMatchObject([
    { powder: 'Harrier', mostGrains: 0 },
    { powder: LOAD.powder, mostGrains: 43 },
  ]);
});

// Both powders have 43 gr here too, but this Tolm 5 entry was there before the form was opened and
// the load's powder wasn't changed. So nothing suggests a leftover, and both entries stay.
test('the same maximum for another load’s powder asks nothing about that one', () => {
  const { latest, dialogs } = openRecords(LoadRecords, {
    rifles: [RIFLE],
    loads: [LOAD],
    activeRifleId: RIFLE.id,
    statedMaxima: [
      { ...LOAD, id: 'm1', powder: 'Tolm 5', mostGrains: 43, updatedAt: '2026-05-01T06:07:08.000Z' },
    ],
  });
  press('EDIT');
  press('ENTER THE PUBLISHED MAXIMUM');
  type('Most powder', '43');
  press('SAVE MAXIMUM');
  expect(dialogs).toEqual([]);
  expect(latest().statedMaxima).toMatchObject([{ powder: 'Tolm 5' }, { powder: LOAD.powder }]);
});

test('a maximum that holds by an answer is not offered as the one of these rounds', () => {
  // The first answer's kept words are stored as confirmed below, as though the owner had already
  // said it of the two powders.
  const [same] = powderQuestion(LOAD.powder, [{ powder: 'Tolm 5' }]).answers;
  openRecords(LoadRecords, {
    rifles: [RIFLE],
    loads: [LOAD],
    activeRifleId: RIFLE.id,
    confirmedChanges: [...same!.keeps],
    statedMaxima: [
      { ...LOAD, id: 'm1', powder: 'Tolm 5', mostGrains: 43, updatedAt: '2026-05-01T06:07:08.000Z' },
    ],
  });
  press('EDIT');
  // getByText and getByRole throw when nothing matches, so these two lines are the checks. The
  // book's maximum is shown under Tolm 5, while the button still offers to enter one for the
  // load's own powder.
  screen.getByText(/^Your book gives 43 gr as the most for Tolm 5/);
  screen.getByRole('button', { name: 'ENTER THE PUBLISHED MAXIMUM' });
});

// The plan gives the same 43 gr as the entry, so deleting the entry alone doesn't lift the limit,
// and the dialog has to say so.
test('whoever deletes a maximum reads which plan goes on to give one', () => {
  const { cartridge, bullet, bulletWeightGrains, powder } = LOAD;
  const plan = {
    planId: 'p',
    plan: 'Ladder',
    rifleId: RIFLE.id,
    cartridge,
    bullet,
    bulletWeightGrains,
    powder,
  };
  const { dialogs } = openRecords(LoadRecords, {
    rifles: [RIFLE],
    loads: [LOAD],
    activeRifleId: RIFLE.id,
    publishedCharges: [{ ...plan, mostGrains: 43 }],
  });
  press('EDIT');
  press('ENTER THE PUBLISHED MAXIMUM');
  type('Most powder', '43');
  press('SAVE MAXIMUM');
  press(/^YOUR BOOK: /);
  press('DELETE THE MAXIMUM');
  expect(dialogs.at(-1)?.message).toContain('The plan “Ladder” gives 43 gr as the most');
});

test('whoever enters more for one of two rifles says so with one button, and the other one goes on to be held to less', () => {
  const stated = { ...LOAD, id: 'm1', mostGrains: 41, updatedAt: '2026-05-01T06:07:08.000Z' };
  const { latest, dialogs } = openRecords(LoadRecords, {
    rifles: [RIFLE, { ...RIFLE, id: 'r2', name: 'Old' }],
    loads: [LOAD],
    activeRifleId: RIFLE.id,
    statedMaxima: [stated],
  });
  press('EDIT');
  press('YOUR BOOK: 41 gr');
  type('Most powder', '43');
  press('SAVE MAXIMUM');
  // The pattern ends with the load's line, so nothing may be listed after it.
  expect(dialogs.at(-1)).toMatchObject({
    message: expect.stringMatching(/^Until now, 41 gr was the most\..*\n.*\n• The load “Match”: 41\.5 gr$/),
    buttons: [
      { label: 'CANCEL' },
      { label: '43 GR FOR LONGBOW, 41 GR FOR OTHERS' },
      { label: '43 GR FOR ALL RIFLES' },
    ],
  });
  answerWith(dialogs, '43 GR FOR LONGBOW, 41 GR FOR OTHERS');
  // The shared entry must stay exactly as it was, since the other rifle is still held to 41 gr.
  expect(latest().statedMaxima).toEqual([stated]);
  screen.getByText(/^Your book gives 43 gr .*, for “Longbow” alone\.$/);
  press('YOUR BOOK: 43 gr');
  press('DELETE THE MAXIMUM');
  answerWith(dialogs, 'DELETE THE MAXIMUM');
  // Pressing this button proves that the shared 41 gr holds for Longbow again once its own maximum
  // is deleted.
  press('YOUR BOOK: 41 gr');
});

test('where a plan for another rifle gives less, both may be right', () => {
  const plan = { ...LOAD, planId: 'p', plan: 'Ladder', rifleId: 'r2', mostGrains: 41 };
  const { latest, dialogs } = openRecords(LoadRecords, {
    rifles: [RIFLE, { ...RIFLE, id: 'r2', name: 'Old' }],
    loads: [LOAD],
    activeRifleId: RIFLE.id,
    publishedCharges: [plan],
  });
  press('EDIT');
  press('ENTER THE PUBLISHED MAXIMUM');
  type('Most powder', '43');
  press('SAVE MAXIMUM');
  expect(dialogs.at(-1)?.buttons?.map(({ label }) => label)).toEqual([
    'CANCEL',
    '41 GR HOLDS',
    '43 GR FOR LONGBOW, 41 GR FOR OTHERS',
  ]);
  answerWith(dialogs, '43 GR FOR LONGBOW, 41 GR FOR OTHERS');
  // The answer writes two entries: the plan's 41 gr becomes the maximum for all rifles, which the
  // book didn't have before, and 43 gr is kept for this rifle alone.
  expect(latest()).toMatchObject({ statedMaxima: [{ mostGrains: 41 }], rifleMaxima: [{ mostGrains: 43 }] });
});

test.each([
  ['nothing', []],
  ['less', [{ ...LOAD, id: 'm1', mostGrains: 42, updatedAt: '2026-05-01T06:07:08.000Z' }]],
])(
  'a maximum is forgotten that was taken back beside a plan’s, where the book gave %s',
  (_, statedMaxima) => {
    const { latest, dialogs } = openRecords(LoadRecords, {
      ...{ rifles: [RIFLE], loads: [LOAD], activeRifleId: RIFLE.id, statedMaxima },
      publishedCharges: [{ ...LOAD, planId: 'p', plan: 'Ladder', mostGrains: 42 }],
    });
    press('EDIT');
    press(statedMaxima.length > 0 ? 'YOUR BOOK: 42 gr' : 'ENTER THE PUBLISHED MAXIMUM');
    type('Most powder', '45');
    press('SAVE MAXIMUM');
    // Where the book already gave 42 gr, raising it to 45 is asked about first, and the plan's 42
    // gr only after that. Taking the number back at the second question must undo the first answer
    // as well.
    if (statedMaxima.length > 0) answerWith(dialogs, 'IT IS 45 GR');
    answerWith(dialogs, '42 GR HOLDS');
    expect(latest().statedMaxima).toEqual(statedMaxima);
  },
);

// Unlike in the test above, 43 gr lowers the book's 45, so it is kept even though the plan's 42 gr
// goes on to hold.
test('a lower maximum of a new book is kept beside a plan’s that holds', () => {
  const stated = { ...LOAD, id: 'm1', mostGrains: 45, updatedAt: '2026-05-01T06:07:08.000Z' };
  const { latest, dialogs } = openRecords(LoadRecords, {
    ...{ rifles: [RIFLE], loads: [LOAD], activeRifleId: RIFLE.id, statedMaxima: [stated] },
    publishedCharges: [{ ...LOAD, planId: 'p', plan: 'Ladder', mostGrains: 42 }],
  });
  press('EDIT');
  press('YOUR BOOK: 45 gr');
  type('Most powder', '43');
  press('SAVE MAXIMUM');
  answerWith(dialogs, '42 GR HOLDS');
  expect(latest().statedMaxima).toMatchObject([{ mostGrains: 43 }]);
});

test('an answer counts only for what is published when it comes', () => {
  const stated = { ...LOAD, id: 'm1', mostGrains: 41, updatedAt: '2026-05-01T06:07:08.000Z' };
  const { latest, update, dialogs } = openRecords(LoadRecords, {
    ...{ rifles: [RIFLE], loads: [LOAD], activeRifleId: RIFLE.id, statedMaxima: [stated] },
  });
  // Changes the stored maximum while a dialog is open, as another device or screen might. It
  // returns the new list so that a test can check that it was left alone.
  const enteredElsewhere = (mostGrains: number) => {
    const statedMaxima = [{ ...stated, mostGrains }];
    act(() => void update((now) => ({ ...now, statedMaxima })));
    return statedMaxima;
  };
  press('EDIT');
  press('YOUR BOOK: 41 gr');
  type('Most powder', '43');
  press('SAVE MAXIMUM');
  const since = enteredElsewhere(42);
  // This answer was given to a question about 41 gr, but 42 is stored by now. Nothing is written,
  // and the question comes again with the new number.
  answerWith(dialogs, 'IT IS 43 GR');
  expect(latest().statedMaxima).toEqual(since);
  expect(dialogs.map(({ message }) => /Until now, (4.) gr/.exec(message ?? '')?.[1])).toEqual(['41', '42']);
  answerWith(dialogs, 'IT IS 43 GR');
  expect(latest().statedMaxima).toMatchObject([{ mostGrains: 43 }]);

  press('YOUR BOOK: 43 gr');
  press('DELETE THE MAXIMUM');
  // The same holds for deleting: the dialog was opened for 43 gr, so its answer must not delete
  // the 42 gr that came since.
  enteredElsewhere(42);
  answerWith(dialogs, 'DELETE THE MAXIMUM');
  expect(latest().statedMaxima).toMatchObject([{ mostGrains: 42 }]);
  expect(dialogs.at(-1)?.title).toBe('Is 42 gr wrong?');
});
