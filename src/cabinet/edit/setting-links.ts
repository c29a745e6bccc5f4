import { findItem } from '../../document/items/items';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { nameAmong } from '../../records/load-words';
import { type Stored, textOf } from '../../shared/stored-values';
import type { FormOption } from '../../ui/form/fields';
import { choice, type Draft, type EditField } from './fields';

const nameOfRifle = (document: LocalData, id: string): string =>
  textOf((findItem(document, { kind: 'rifle', id }) as Stored | undefined)?.name);

/** What is in use, and what is chosen already whatever became of it. */
function offered<Item extends { id: string }>(items: readonly Item[], chosenId?: string): Item[] {
  return items.filter((item) => item.id === chosenId || isPersonalItemVisible(item));
}

const rifleOptions = ({ rifles }: LocalData, { rifleId }: Draft): FormOption[] =>
  offered(rifles, rifleId).map(({ id, name, make, model, caliber }) => ({
    value: id,
    label: name,
    hint: [make, model, caliber].filter(Boolean).join(' '),
  }));

const loadOptions = (document: LocalData, { loadId }: Draft): FormOption[] =>
  offered(document.loads, loadId).map((load) => ({
    value: load.id,
    label: nameAmong(document.loads, load),
    hint: `${nameOfRifle(document, load.rifleId) || 'Unknown rifle'} · ${load.cartridge}`,
  }));

/** What an equipment setting is used with: anything, one rifle, or one load with its rifle. */
export const SETTING_LINKS: readonly EditField[] = [
  choice(
    'linkMode',
    'Link type',
    [
      { value: 'general', label: 'General' },
      { value: 'rifle', label: 'A rifle' },
      { value: 'load', label: 'A load' },
    ],
    {
      load: ({ rifleId, loadId }) => (loadId ? 'load' : rifleId ? 'rifle' : 'general'),
      alsoSets: (mode) => ({
        ...(mode === 'general' && { rifleId: '' }),
        ...(mode !== 'load' && { loadId: '' }),
      }),
    },
  ),
  {
    key: 'rifleId',
    label: 'Rifle',
    optionsFrom: rifleOptions,
    isShown: ({ linkMode }) => linkMode === 'rifle',
    load: ({ rifleId }) => textOf(rifleId),
    read: (chosen) => chosen || null,
  },
  {
    key: 'loadId',
    label: 'Load',
    optionsFrom: loadOptions,
    isShown: ({ linkMode }) => linkMode === 'load',
    alsoSets: (loadId, { loads }) => ({ rifleId: loads.find(({ id }) => id === loadId)?.rifleId ?? '' }),
    load: ({ loadId }) => textOf(loadId),
    read: (chosen) => chosen || null,
  },
];

export function readSettingLinks({ linkMode, rifleId, loadId, ...values }: Stored): Stored {
  return {
    ...values,
    rifleId: linkMode === 'general' ? null : rifleId,
    loadId: linkMode === 'load' ? loadId : null,
  };
}

export function settingLinkProblem(
  { rifleId, loadId }: Stored,
  { rifles, loads }: LocalData,
): string | undefined {
  const load = loads.find(({ id }) => id === loadId);
  if (loadId && !load) return 'The selected load no longer exists.';
  if (load && load.rifleId !== rifleId) return 'The selected load must be linked to its own rifle.';
  const isKnownRifle = rifles.some(({ id }) => id === rifleId);
  return rifleId && !isKnownRifle ? 'The selected rifle no longer exists.' : undefined;
}
