import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import type { LocalData } from '../../document/local-data';
import type { LoadProfile, RifleProfile } from '../record-types';
import { catalogReply } from '../testing/catalog-replies';
import { answerWith, catalogOf, openRecords, press, type } from '../testing/open-records';
import { ComponentRecords } from './ComponentRecords';
import { EquipmentRecords } from './EquipmentRecords';
import { LoadRecords } from './LoadRecords';
import { RifleRecords } from './RifleRecords';

const rifle = {
  id: 'r1',
  name: 'Tikka',
  caliber: '6.5 Creedmoor',
  barrelLengthMm: 600,
  twistInches: 8,
  twistDirection: 'right',
  componentAttachments: [],
  scope: 'Ridge',
  clickUnit: 'mil',
  clickValue: 0.15,
  notes: '',
} as unknown as RifleProfile;
const load = {
  id: 'l1',
  rifleId: 'r1',
  name: 'Match',
  cartridge: '6.5 Creedmoor',
  bullet: 'Fielding',
  bulletWeightGrains: 0,
  muzzleVelocityFps: 0,
  componentAttachments: [],
  notes: '',
} as unknown as LoadProfile;
const records = { rifles: [rifle], loads: [load], activeRifleId: 'r1', activeLoadId: 'l1' };

const LATER = { updatedAt: '2099-01-01T00:00:00.000Z' };

test.each([
  {
    what: 'A bullet',
    Page: LoadRecords,
    part: 'loads',
    button: 'SELECT PROJECTILE',
    chosen: catalogReply('projectile', 'Xan', { 'projectile.weight_gr': 140, 'projectile.bc_g7': 0.3 }),
    mine: { bullet: 'Xan', bulletWeightGrains: 140, bcG7: 0.3, publishedBcG7: 0.3 },
    theirs: { bullet: 'Yol', bulletWeightGrains: 130, bcG7: 0.28, publishedBcG7: 0.27 },
  },
  {
    what: 'A scope',
    Page: RifleRecords,
    part: 'rifles',
    button: 'CHOOSE PUBLISHED SCOPE',
    chosen: catalogReply('scope_variant', 'Xan', {
      'scope.click_value': 0.1,
      'scope.adjustment_unit': 'mil',
    }),
    mine: { scope: 'Xan', clickUnit: 'mil', clickValue: 0.1, scopeAdjustmentSource: 'catalog' },
    theirs: {
      ...{ scope: 'Yol', clickUnit: 'moa', clickValue: 0.125, scopeAdjustmentSource: 'manual' },
      ...{ manualClickUnit: 'moa', manualClickValue: 0.125 },
    },
  },
] as const)(
  '$what that was chosen on two phones is asked about once, with all that belongs to it',
  async ({ Page, part, button, chosen, mine, theirs }) => {
    for (const [answer, saved] of [
      ['CHANGE TO Yol', theirs],
      ['KEEP Xan', mine],
    ] as const) {
      const catalogClient = catalogOf(chosen);
      const { latest, update, close } = openRecords(Page, records, { catalogClient });
      press('EDIT');
      press(button);
      fireEvent.click(await screen.findByRole('button', { name: /^Xan/ }));
      fireEvent.click(await screen.findByRole('button', { name: 'SAVE FOR OFFLINE USE' }));
      const changed = { ...latest()[part][0], ...LATER, ...theirs };
      await act(async () => update((document) => ({ ...document, [part]: [changed] })));
      press('SAVE CHANGES');
      expect(screen.getAllByText(/Which one is right/)).toHaveLength(1);
      press(answer);
      await screen.findByText(/saved on this device/);
      expect(latest()[part]).toMatchObject([saved]);
      // What they have just decided is no news to them.
      expect(latest().overruledEdits ?? []).toEqual([]);
      close();
    }
  },
);

test('another bullet isn’t put together with the weight that was corrected elsewhere for the former one', async () => {
  const stored = { ...load, bulletWeightGrains: 140 };
  const { latest, update } = openRecords(LoadRecords, { ...records, loads: [stored] });
  press('EDIT');
  type('Bullet', 'Xan');
  const corrected = { ...load, ...LATER, bulletWeightGrains: 130 };
  await act(async () => update((document) => ({ ...document, loads: [corrected] })));
  press('SAVE CHANGES');
  press('KEEP 140\u00a0gr');
  expect(latest().loads).toMatchObject([{ bullet: 'Xan', bulletWeightGrains: 140 }]);
});

test('what stayed of a former bullet is asked about beside a new one, though a third one was entered elsewhere', async () => {
  const own = { bullet: 'Harrier', bulletWeightGrains: 140, bulletLengthInches: 1.3, bcG7: 0.3 };
  const other = { bullet: 'Yolanda', bulletWeightGrains: 130, bulletLengthInches: 1.2, bcG7: 0.28 };
  const { latest, update } = openRecords(LoadRecords, { ...records, loads: [{ ...load, ...own }] });
  press('EDIT');
  type('Bullet', 'Sitka MK');
  type('Published / reference G7 BC', '0.29');
  const changed = { ...load, ...LATER, ...other };
  await act(async () => update((document) => ({ ...document, loads: [changed] })));
  press('SAVE CHANGES');
  press('KEEP Sitka MK');
  expect(screen.getAllByRole('alert').map(({ textContent }) => textContent)).toEqual([
    expect.stringMatching(/^140 gr was the weight of Harrier/),
    expect.stringMatching(/^1.3 in was the length of 140 gr Harrier/),
    expect.stringMatching(/^0.3 was the G7 of 140 gr Harrier/),
  ]);
  expect(latest().loads).toMatchObject([other]);
  for (const button of screen.getAllByRole('button', { name: /^Keep / })) fireEvent.click(button);
  expect(latest().loads).toMatchObject([{ ...own, bullet: 'Sitka MK', publishedBcG7: 0.29 }]);
});

test('a velocity is asked about once, as it was entered, however often its charge was changed elsewhere since', async () => {
  const recipe = { powder: 'Vorn 16', bullet: 'Fielding', muzzleVelocityFps: 2650, powderChargeGrains: 41 };
  const { latest, update } = openRecords(LoadRecords, { ...records, loads: [{ ...load, ...recipe }] });
  press('EDIT');
  for (const [label, text, powderChargeGrains] of [
    ['Muzzle velocity', '2700', 40.5],
    ['Primer', 'Ember', 40],
    ['Brass', 'Karoo', 39.5],
  ] as const) {
    type(label, text);
    const changed = { ...latest().loads[0]!, ...LATER, powderChargeGrains };
    await act(async () => update((document) => ({ ...document, loads: [changed] })));
  }
  press('SAVE CHANGES');
  screen.getByText(
    /^In this load, 2700\sfps was entered as the velocity with 41\sgr.* Is it right with 39.5\sgr/,
  );
  press('Keep 2700 as Muzzle velocity');
  expect(latest().loads).toMatchObject([{ muzzleVelocityFps: 2700, powderChargeGrains: 39.5 }]);
});

const radio = (name: string) => fireEvent.click(screen.getByRole('radio', { name }));

test.each([
  {
    what: 'A tool’s type',
    save: 'SAVE EQUIPMENT',
    Page: EquipmentRecords,
    part: 'reloadingEquipment',
    kind: 'equipment',
    stored: { name: 'Die', category: 'Die' },
    enter: () => radio('Equipment type: Press'),
    elsewhere: { category: 'Scale' },
    answer: 'CHANGE TO Scale',
  },
  {
    what: 'What a setting is for',
    save: 'SAVE STANDARD SETTING',
    Page: EquipmentRecords,
    part: 'equipmentSettings',
    kind: 'equipmentSetting',
    stored: { title: 'Depth', value: '12.5', equipmentId: 'e1', rifleId: null, loadId: null },
    enter: () => radio('Applies to: Rifle - Tikka'),
    elsewhere: { loadId: 'l1' },
    answer: 'CHANGE TO Load - Match / Tikka',
  },
  {
    what: 'A part’s type',
    save: 'SAVE COMPONENT',
    Page: ComponentRecords,
    part: 'components',
    kind: 'component',
    stored: { name: 'Ding', categoryCode: 'other', values: [] },
    enter: () => radio('Part type: Powder'),
    elsewhere: { categoryCode: 'primer' },
    answer: 'CHANGE TO Primer',
  },
  {
    what: 'A twist direction',
    save: 'SAVE CHANGES',
    Page: RifleRecords,
    part: 'rifles',
    kind: 'rifle',
    stored: rifle,
    // Another barrel may turn the other way, too.
    enter: () => type('Barrel length', '610'),
    elsewhere: { twistDirection: 'left' },
    answer: 'CHANGE TO Left-hand',
  },
  {
    what: 'A click’s unit',
    save: 'SAVE CHANGES',
    Page: RifleRecords,
    part: 'rifles',
    kind: 'rifle',
    stored: rifle,
    enter: () => type('Custom click increment', '0.12'),
    elsewhere: { clickUnit: 'moa', manualClickUnit: 'moa' },
    answer: 'KEEP 0.12 MRAD',
    saved: { clickUnit: 'mil', clickValue: 0.12 },
  },
  {
    what: 'A mount',
    save: 'SAVE CHANGES',
    Page: RifleRecords,
    part: 'rifles',
    kind: 'rifle',
    stored: rifle,
    enter() {
      radio('Attach my saved custom part as: mount');
      radio('My matching parts: Ring A');
    },
    elsewhere: { componentAttachments: [{ role: 'mount', componentId: 'c2' }] },
    answer: 'CHANGE TO Ring B',
  },
] as const)(
  '$what is asked about where it was chosen here and changed elsewhere',
  async ({ Page, save, part, kind, stored, enter, elsewhere, answer, ...more }) => {
    const record = { id: 'x1', notes: '', ...stored };
    const mount = { categoryCode: 'mount', values: [], notes: '' };
    const { ask, latest, update } = openRecords(Page, {
      ...records,
      reloadingEquipment: [{ id: 'e1', name: 'Press' }],
      components: [
        { ...mount, id: 'c1', name: 'Ring A' },
        { ...mount, id: 'c2', name: 'Ring B' },
      ],
      [part]: [record],
    } as unknown as LocalData);
    ask({ kind, id: record.id });
    enter();
    const changed = { ...latest()[part][0], ...LATER, ...elsewhere };
    await act(async () => update((document) => ({ ...document, [part]: [changed] })));
    press(save);
    press(answer);
    await screen.findAllByText(/saved on this device/);
    expect(latest()[part]).toMatchObject(['saved' in more ? more.saved : elsewhere]);
  },
);

test('one more specification takes no other one’s place, and a value that was removed elsewhere is asked about as itself', async () => {
  const weight = { fieldKey: 'projectile_weight_gr', label: 'Projectile weight', value: 140, unit: 'gr' };
  const bc = { fieldKey: 'bc_g7', label: 'Working G7 BC', value: 0.315, unit: null };
  const part = { id: 'c1', categoryCode: 'projectile', name: 'Karoo 140', values: [weight, bc] };
  const { latest, update, dialogs } = openRecords(ComponentRecords, {
    components: [part],
  } as unknown as LocalData);
  press('EDIT');
  type('Specification value', '141');
  await act(async () =>
    update((document) => ({
      ...document,
      components: document.components.map((each) => ({ ...each, ...LATER, values: each.values.slice(1) })),
    })),
  );
  press('SAVE COMPONENT');
  screen.getByText(/^This was changed to nothing meanwhile, and here stands Projectile weight 141 gr\./);
  press('KEEP Projectile weight 141 gr');
  await screen.findByText(/saved on this device/);
  expect(latest().components).toMatchObject([{ values: [{ ...weight, value: 141 }, bc] }]);

  type('One key specification', 'Lot');
  type('Specification value', 'L5');
  type('Unit', '');
  press('SAVE COMPONENT');
  const lot = { label: 'Lot', value: 'L5', unit: null };
  expect(latest().components).toMatchObject([{ values: [lot, { ...weight, value: 141 }, bc] }]);
  type('Specification value', 'L6');
  press('SAVE COMPONENT');
  // Another lot may be the next can.
  answerWith(dialogs, 'CHANGE IT');
  expect(latest().components).toMatchObject([{ values: [{ ...lot, value: 'L6' }, { value: 141 }, bc] }]);
});

test('a lot that is entered for a bullet which a load has named stands beside its weight', () => {
  const weight = { fieldKey: 'projectile_weight_gr', label: 'Projectile weight', value: 140, unit: 'gr' };
  const noted = {
    id: 'component-0123456789abcdef',
    categoryCode: 'projectile',
    name: 'Karoo',
    values: [weight],
  };
  const { latest } = openRecords(ComponentRecords, { components: [noted] } as unknown as LocalData);
  fireEvent.click(screen.getByRole('radio', { name: 'Part type: Projectile' }));
  type('Part name', 'Karoo');
  type('One key specification', 'Lot');
  type('Specification value', 'L5');
  press('ADD CUSTOM COMPONENT');
  expect(latest().components).toMatchObject([
    { id: noted.id, values: [{ label: 'Lot', unit: null }, weight] },
  ]);
});

test('a bullet that is chosen while another phone changes the charge doesn’t bring the former one back', async () => {
  const own = { ...load, bulletWeightGrains: 130, powder: 'Vorn 16', powderChargeGrains: 41 };
  const catalogClient = catalogOf(catalogReply('projectile', 'Xan', { 'projectile.weight_gr': 140 }));
  const { latest, update, dialogs } = openRecords(
    LoadRecords,
    { ...records, loads: [own] },
    { catalogClient },
  );
  press('EDIT');
  press('SELECT PROJECTILE');
  fireEvent.click(await screen.findByRole('button', { name: /^Xan/ }));
  fireEvent.click(await screen.findByRole('button', { name: 'SAVE FOR OFFLINE USE' }));
  const lowered = { ...own, ...LATER, powderChargeGrains: 39 };
  await act(async () => update((document) => ({ ...document, loads: [lowered] })));
  const published = dialogs.at(-1)?.buttons?.find(({ label }) => label === 'TAKE THE PUBLISHED');
  act(() => published?.onPress?.());
  press('SAVE CHANGES');
  press(/^Keep 39 as/);
  expect(latest().loads).toMatchObject([{ bullet: 'Xan', bulletWeightGrains: 140, powderChargeGrains: 39 }]);
});
