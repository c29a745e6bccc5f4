import type { DocumentChange } from '../document/document-store';
import type { LocalData } from '../document/local-data';
import type { Dialogs } from '../platform/dialogs';
import { type Barrelled, barrelOf, isNamedFirst } from './barrel';
import { velocitiesTold } from './former-values';
import type { RifleProfile } from './record-types';
import { isSameCartridge } from './same-cartridge';

/**
 * Before a rifle is saved whose barrel gets its first name: that may be the one that was always on, or a new one, with which
 * nothing was measured yet. Only its owner knows.
 */
export function settleBarrel(
  dialogs: Pick<Dialogs, 'show'>,
  { rifles, loads, components }: LocalData,
  rifle: Barrelled & Pick<RifleProfile, 'id' | 'caliber'>,
  save: (settled: DocumentChange) => void,
): void {
  const stored = rifles.find(({ id }) => id === rifle.id);
  const now = barrelOf(rifle);
  const have = stored && velocitiesTold(stored, loads);
  if (!have || !isNamedFirst(barrelOf(stored), now) || !isSameCartridge(rifle.caliber, stored.caliber)) {
    save((document) => document);
    return;
  }
  const name =
    components.find(({ id }) => id === now.part)?.name ?? rifle.catalogReferences?.barrel?.canonicalName;
  const isNew: DocumentChange = (document) => ({
    ...document,
    rifles: document.rifles.map((each) => (each.id === rifle.id ? { ...each, isRebarrelled: true } : each)),
  });
  dialogs.show({
    title: 'Is this a new barrel?',
    message: `“${name}” is the first barrel that you name here, and ${have}. If it is new on this rifle, measure again with it.`,
    buttons: [
      { label: 'KEEP EDITING', look: 'cancel' },
      // Pressed out of habit, the main button may cost a question, and no wrong clicks.
      { label: 'IT IS A NEW ONE', onPress: () => save(isNew) },
      { label: 'IT WAS ALWAYS ON', onPress: () => save((document) => document) },
    ],
  });
}
