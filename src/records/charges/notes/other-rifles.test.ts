/*
 * Checks when a charge in the notes on a load counts as another rifle's: only where its clause
 * says nothing but whose it is, how much and of which powder. Such a charge is then held to what
 * is published for that rifle, and otherwise to what is published for the load's own. The rifles
 * and published charges below are shared by the tests, which read them and change nothing, so
 * their order is free.
 */
import { expect, test } from 'vitest';
import { knownCharge, type Recipe } from '../known-charge';
import { loadNotice } from '../load-notices';
import type { PublishedCharge } from '../published/published-charges';
import { loadNotesDoubt, nameDoubt, notesDoubt, roundsNoteDoubt } from '../words-doubts';

const BULLET = { bullet: 'Fielding Match', bulletWeightGrains: 140 };
const PRC = { rifleId: 'tikka', cartridge: '6.5 PRC' };
const SWEDE = { rifleId: 'sako', cartridge: '6.5x55' };
const of = (barrel: typeof PRC, powder: string, mostGrains: number): PublishedCharge => ({
  ...{ planId: `${powder} ${mostGrains}`, plan: 'Winter', ...BULLET },
  ...{ ...barrel, powder, mostGrains },
});
/**
 * The four amounts keep the rifles apart. 44 gr of Harrier is above 43 for the PRC but within 46
 * for the Swede, and 57 gr is above 47 for the Swede but no more than the PRC's 57. So a message,
 * or none, shows which rifle a clause was read for.
 */
const publishedCharges = [
  of(PRC, 'Kestrel', 57),
  of(PRC, 'Harrier', 43),
  of(SWEDE, 'Harrier', 46),
  of(SWEDE, 'Kestrel', 47),
];
const rifles = [
  { id: 'tikka', name: 'Tikka', caliber: '6.5 PRC' },
  { id: 'sako', name: 'Old Sako', caliber: '6.5x55 SE' },
  { id: 'win', name: 'Match', caliber: '.308 Winchester' },
];
const ownRifles = { rifles, publishedCharges };

/**
 * 52 and 42 gr lie below the 57 and 47 published for Kestrel, so the load's own charge is no cause
 * for a notice. The barrel is compared by identity: a copy of `PRC` would get 42.
 */
const load = (barrel: typeof PRC): Recipe => ({
  ...{ ...barrel, ...BULLET, powder: 'Kestrel' },
  powderChargeGrains: barrel === PRC ? 52 : 42,
});
const known = (barrel: typeof PRC) => ({ ...knownCharge(load(barrel), publishedCharges), ownRifles });
const told = (words: string, barrel: typeof PRC) => notesDoubt(words, known(barrel))?.message ?? '';

test.each([
  [PRC, 'the Swede likes 44.0 gr of Harrier'],
  [PRC, 'Old Sako likes 44 gr Harrier'],
  [PRC, '308: 59.2'],
  [PRC, '.308 Win 58.2 gr Harrier'],
  [SWEDE, 'PRC 57 gr'],
  [SWEDE, 'My PRC gets 57 gr.'],
  [SWEDE, '57 gr Kestrel for the 6.5 PRC'],
  [SWEDE, 'Zeroed in May. PRC: 57 gr. Good in wind'],
])('in notes on a load for %j, “%s” tells of another rifle', (barrel, words) => {
  expect(told(words, barrel)).toBe('');
  expect(loadNotesDoubt(words, known(barrel))).toBeUndefined();
  expect(loadNotice({ ...load(barrel), notes: words }, publishedCharges, rifles)).toBe('');
});

test.each([
  [PRC, 'The Swede likes 47.0 gr of Harrier', '“47.0 gr” is written here, and 46 gr is', 'Harrier in 6.5x55'],
  [PRC, '6.5x55: 49', '“49” is written here, and 47 gr is', 'Kestrel in 6.5x55'],
  [SWEDE, 'PRC 58 gr', '“58 gr” is written here, and 57 gr is', 'Kestrel in 6.5 PRC'],
])(
  'in notes on a load for %j, “%s” is held to what is published for that other rifle',
  (barrel, words, ...parts) => {
    const notice = loadNotice({ ...load(barrel), notes: words }, publishedCharges, rifles);
    for (const part of parts) {
      expect(told(words, barrel)).toContain(part);
      expect(notice).toContain(part);
    }
  },
);

test.each([
  'like the PRC, 57 gr',
  '57 gr as in the .308',
  'same as PRC: 57 gr',
  'PRC charge 57 gr',
  'PRC 57 gr, these too',
  'PRC 57 gr. Same here.',
  'PRC 57 gr\nsame',
  'took the PRC load: 57 gr',
  'PRC brass, 57 gr',
  '57 gr in PRC brass',
  'PRC 57 gr for the Swede',
  'Best 57 gr, PRC 56 gr',
  // What a rifle is called may be a word for anything.
  'Match 57 gr',
  '57 gr for the match',
  'Swede: 57 gr',
])('“%s” in the notes on a load for 6.5x55 may say what its own rounds got', (words) => {
  expect(told(words, SWEDE)).toContain('“57 gr” is written here, and 47 gr is the most');
});

test('what stands on rounds, or is their name, says what is in them, whichever rifle it names', () => {
  // Left out here, so that no other rifle is known to the note on the rounds; the name below is
  // asked with them and still gets the load's own 47.
  const { ownRifles: _, ...ofRounds } = known(SWEDE);
  expect(roundsNoteDoubt('PRC 57 gr', ofRounds)?.message).toContain('47 gr is the most');
  expect(nameDoubt('PRC 57 gr', known(SWEDE))?.message).toContain('47 gr is the most');
  expect(loadNotice({ ...load(SWEDE), name: 'PRC 57 gr' }, publishedCharges, rifles)).toContain('47 gr');
});

test('the same cartridge under another name, and the bullets of both, are nobody else’s', () => {
  const magnum = { rifleId: 'magnum', cartridge: '.300 Winchester Magnum' };
  const published = [of(magnum, 'Kestrel', 70)];
  const toldOf = (words: string) =>
    notesDoubt(words, {
      ...knownCharge({ ...load(PRC), ...magnum }, published),
      ownRifles: {
        rifles: [...rifles, { id: 'other', name: 'Other', caliber: '300 WM' }],
        publishedCharges: published,
      },
    });
  for (const words of ['300 WM 74 gr', '308: 74 gr']) expect(toldOf(words)?.message).toContain('70 gr is');
  // "308" alone may be the bullets that both take, but ".308 Win" names a cartridge. Nothing is
  // published for that one here, so 74 gr has no maximum to be held to.
  expect(toldOf('.308 Win: 74 gr')).toBeUndefined();
});
