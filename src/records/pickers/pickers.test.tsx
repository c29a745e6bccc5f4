/*
 * Renders the two catalogue pickers against a client made from prepared replies and works them as
 * a user would, by pressing buttons and Escape. The first test follows an item from the list to
 * the saved reply and then back out; the second follows a scope's related items, the custom entry
 * and the hint shown without a scope.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import type { CatalogRelatedItem } from '../catalog/catalog-types';
import { catalogReply } from '../testing/catalog-replies';
import { catalogOf, press } from '../testing/open-records';
import { CatalogPicker } from './CatalogPicker';
import { ScopeRelatedCatalogPicker } from './ScopeRelatedCatalogPicker';

const pressEscape = () => fireEvent.keyUp(document, { key: 'Escape' });

test('shows the first facts of an item and hands back all of them; back leads out a step at a time', async () => {
  // Thirty facts, numbered 0 to 29: those up to 23 are shown, which makes 24 and leaves the 6 that
  // the message counts.
  const facts = Object.fromEntries(Array.from({ length: 30 }, (_, index) => [`mount.fact_${index}`, index]));
  const reply = catalogReply('mount', 'Klave', facts);
  const onSelect = vi.fn();
  const onDismiss = vi.fn();
  const picker = { category: 'mount', client: catalogOf(reply), onDismiss, onSelect, title: 'Select mount' };
  render(<CatalogPicker {...picker} visible />);
  fireEvent.click(await screen.findByRole('button', { name: /^Klave/ }));
  expect(await screen.findByText('fact 23')).toBeTruthy();
  expect(screen.queryByText('fact 24')).toBeNull();
  expect(screen.getByText('+ 6 more catalog facts will be retained in the snapshot.')).toBeTruthy();
  press('SAVE FOR OFFLINE USE');
  expect(onSelect).toHaveBeenCalledExactlyOnceWith(reply);

  // The first Escape leaves the item, the second closes the list of makers, and only the third may
  // dismiss the picker.
  pressEscape();
  press(/^1 · MANUFACTURER/);
  expect(screen.getByText('SELECT MANUFACTURER')).toBeTruthy();
  pressEscape();
  expect(screen.queryByText('SELECT MANUFACTURER')).toBeNull();
  expect(onDismiss).not.toHaveBeenCalled();
  pressEscape();
  expect(onDismiss).toHaveBeenCalledTimes(1);
});

test('offers a scope only the turrets that the catalogue relates to it', async () => {
  const turret = catalogReply('turret', 'Low Dial', { 'turret.click_value': 0.1 });
  const related = (name: string, status: string): CatalogRelatedItem => ({
    relation: { status },
    item: catalogReply('turret', name).detail.item,
  });
  // An unknown status is offered with a note, while an incompatible one isn't offered at all.
  const relations = [related('Low Dial', 'unknown'), related('Tall Dial', 'incompatible')];
  const scope = catalogReply('scope_variant', 'Ridge', {}, relations);
  const onSelect = vi.fn();
  const onCreateManual = vi.fn();
  const picker = { client: catalogOf(turret), onCreateManual, onDismiss: vi.fn(), onSelect, visible: true };
  const { rerender } = render(
    <ScopeRelatedCatalogPicker {...picker} category="turret" scopeDetail={scope.detail} />,
  );
  expect(screen.queryByRole('button', { name: 'Choose Tall Dial' })).toBeNull();
  expect(screen.getByText('Published relationship: status not confirmed')).toBeTruthy();
  press('Choose Low Dial');
  fireEvent.click(await screen.findByRole('button', { name: 'USE PUBLISHED ITEM' }));
  // The related item was built without facts, so this shows that the client's full reply is handed
  // back, click value included.
  expect(onSelect).toHaveBeenCalledExactlyOnceWith(turret);

  rerender(<ScopeRelatedCatalogPicker {...picker} category="reticle" scopeDetail={scope.detail} />);
  press('ADD CUSTOM RETICLE');
  expect(onCreateManual).toHaveBeenCalled();
  // Without a scope there is nothing to relate to, so a hint takes the place of the choices.
  rerender(<ScopeRelatedCatalogPicker {...picker} category="reticle" />);
  expect(screen.getByText(/^Select and save a published scope first/)).toBeTruthy();
});
