import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import type { RifleProfile } from '../record-types';
import { catalogReply } from '../testing/catalog-replies';
import { catalogOf, openRecords, press, type } from '../testing/open-records';
import { ComponentRecords } from './ComponentRecords';
import { EquipmentRecords } from './EquipmentRecords';
import { LoadRecords } from './LoadRecords';
import { RifleRecords } from './RifleRecords';

const tikka = { id: 'r1', name: 'Tikka', caliber: '6.5 Creedmoor' } as RifleProfile;

/** Presses an item of the open picker once it is found, and takes it. */
async function pick(item: RegExp) {
  fireEvent.click(await screen.findByRole('button', { name: item }));
  fireEvent.click(await screen.findByRole('button', { name: 'SAVE FOR OFFLINE USE' }));
}

test('a rifle and its scope from the catalogue become the active rifle with its clicks', async () => {
  const catalogClient = catalogOf(
    catalogReply('rifle_variant', 'Veld', { 'rifle.chambering': '.308 Win', 'rifle.barrel_length_mm': 610 }),
    catalogReply('scope_variant', 'Ridge', { 'scope.click_value': 0.1, 'scope.adjustment_unit': 'mil' }),
  );
  const { dialogs } = openRecords(RifleRecords, {}, { catalogClient });
  expect(screen.queryByText('SETUP DETAILS')).toBeNull();
  press('CHOOSE A PUBLISHED RIFLE');
  await pick(/^Veld/);
  expect(dialogs.map(({ title }) => title)).toEqual(['Verify missing rifle facts']);
  press('CHOOSE PUBLISHED SCOPE');
  await pick(/^Ridge/);
  press('ADD RIFLE');
  expect(screen.getByText(/^Veld saved on this device\./)).toBeTruthy();
  expect(screen.getByRole('button', { name: 'ACTIVE' })).toBeTruthy();
  expect(screen.getAllByText('Ridge · 0.1 MRAD/CLICK')).toHaveLength(2);
  expect(screen.getByText('.308 Win | 610 mm barrel | 1:0 twist')).toBeTruthy();
});

test('a rifle deleted for good while it was edited can be saved as a new one', () => {
  const { updateData, latestDocument } = openRecords(RifleRecords, { rifles: [tikka] });
  press('EDIT');
  type('Make', 'Sako');
  act(() => updateData((document) => ({ ...document, rifles: [] })));
  press('SAVE CHANGES');
  expect(screen.getByText(/^Tikka was deleted for good/)).toBeTruthy();
  press('SAVE AS A NEW RECORD');
  expect(latestDocument().rifles).toMatchObject([{ name: 'Tikka', make: 'Sako' }]);
});

test('what isn’t a number is marked before it is saved, and stays as typed', () => {
  openRecords(RifleRecords, { rifles: [tikka] });
  press('EDIT');
  type('Zero', '100 m');
  expect(screen.getByText(/^Enter a number/)).toBeTruthy();
  expect(screen.getByLabelText<HTMLInputElement>('Zero').value).toBe('100 m');
});

test('a load keeps the rifle it was begun for', () => {
  const howa = { ...tikka, id: 'r2', name: 'Howa' };
  const { updateData, latestDocument, dialogs } = openRecords(LoadRecords, { rifles: [tikka, howa] });
  const activate = (activeRifleId: string) =>
    act(() => updateData((document) => ({ ...document, activeRifleId })));
  expect(screen.getByText('Create or select a rifle before adding a load profile.')).toBeTruthy();
  activate('r1');
  type('Load name', '140 match');
  activate('r2');
  expect(screen.getByText(/^Retained draft: Tikka\./)).toBeTruthy();
  press('ADD LOAD');
  expect(dialogs.map(({ title }) => title)).toEqual(['Retained draft belongs to another rifle']);
  activate('r1');
  press('ADD LOAD');
  expect(latestDocument().loads).toMatchObject([{ name: '140 match', rifleId: 'r1' }]);
});

test('a part from the catalogue joins the user’s own, and a saved part waits for a change before the next save', async () => {
  const catalogClient = catalogOf(catalogReply('projectile', 'Karoo 140', { 'projectile.weight_gr': 140 }));
  const { dialogs } = openRecords(ComponentRecords, {}, { catalogClient });
  press('BROWSE SERVER CATALOG (ONLINE)');
  await pick(/^Karoo 140/);
  expect(dialogs.at(-1)?.title).toBe('Catalog part added');
  expect(screen.getByText('projectile.weight_gr: 140')).toBeTruthy();

  type('Part name', 'Small rifle primer');
  press('ADD CUSTOM COMPONENT');
  const save = screen.getByRole('button', { name: 'SAVE COMPONENT' });
  expect(save.getAttribute('aria-disabled')).toBe('true');
  type('Notes', 'lot 7');
  expect(save.getAttribute('aria-disabled')).toBeNull();
});

test('a catalogue item without a name is not said to have been added', async () => {
  const catalogClient = catalogOf(catalogReply('projectile', ' '));
  const { dialogs, latestDocument } = openRecords(ComponentRecords, {}, { catalogClient });
  press('BROWSE SERVER CATALOG (ONLINE)');
  await pick(/Karoo/);
  expect(dialogs.map(({ title }) => title)).toEqual(['Catalog part not added']);
  expect(latestDocument().components).toEqual([]);
});

test('the first tool is chosen for the setting that follows', () => {
  const { latestDocument } = openRecords(EquipmentRecords);
  expect(screen.getByText('REGISTER EQUIPMENT FIRST')).toBeTruthy();
  type('Name', 'Bench press');
  press('ADD EQUIPMENT');
  type('Setting name', 'Seating die');
  type('Value', '2.5 turns');
  press('SAVE STANDARD SETTING');
  const { reloadingEquipment, equipmentSettings } = latestDocument();
  expect(equipmentSettings).toMatchObject([{ equipmentId: reloadingEquipment[0]?.id }]);
  expect(screen.getByText('Seating die: 2.5 turns')).toBeTruthy();
});

test('a request for a new record empties the form that it names and brings it into view', async () => {
  const onRecordCreateHandled = vi.fn();
  const scrollTo = vi.fn();
  const { ask } = openRecords(RifleRecords, { rifles: [tikka] }, { onRecordCreateHandled, scrollTo });
  press('EDIT');
  ask('load');
  expect(onRecordCreateHandled).not.toHaveBeenCalled();
  ask('rifle');
  expect(onRecordCreateHandled).toHaveBeenCalledTimes(1);
  expect(screen.getByLabelText<HTMLInputElement>('Profile name').value).toBe('');
  await vi.waitFor(() => expect(scrollTo).toHaveBeenCalledTimes(2));
});
