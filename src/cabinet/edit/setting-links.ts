import { findItem } from '../../document/items/items';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { formerRecord, linkedName } from '../../records/names/former-records';
import { nameAmong } from '../../records/names/name-among';
import { loadsOnOffer } from '../../records/put-away';
import { type Stored, textOf } from '../../shared/stored-values';
import type { FormOption } from '../../ui/form/fields';
import { choice, type Draft, type EditField } from './fields';

const loadIn = ({ loads }: LocalData, loadId: unknown) => loads.find(({ id }) => id === loadId);

/** What is in use, and what is chosen already whatever became of it. */
function offered<Item extends { id: string }>(
  items: readonly Item[],
  inUse: readonly Item[],
  chosenId?: string,
): Item[] {
  return items.filter((item) => item.id === chosenId || inUse.includes(item));
}

/** What was deleted for good stays chosen until its owner chooses something else. */
const formerOption = (document: LocalData, kind: 'rifle' | 'load', id = ''): FormOption[] =>
  formerRecord(document, { kind, id }) && !findItem(document, { kind, id })
    ? [{ value: id, label: linkedName(document, kind, id) }]
    : [];

const rifleOptions = (document: LocalData, { rifleId }: Draft): FormOption[] => [
  ...formerOption(document, 'rifle', rifleId),
  ...offered(document.rifles, document.rifles.filter(isPersonalItemVisible), rifleId).map((rifle) => ({
    value: rifle.id,
    label: nameAmong('rifle', rifle, document),
    hint: [rifle.make, rifle.model, rifle.caliber].filter(Boolean).join(' '),
  })),
];

const loadOptions = (document: LocalData, { loadId }: Draft): FormOption[] => [
  ...formerOption(document, 'load', loadId),
  ...offered(document.loads, loadsOnOffer(document), loadId).map((load) => ({
    value: load.id,
    label: nameAmong('load', load, document),
    hint: `${linkedName(document, 'rifle', load.rifleId) || 'Unknown rifle'} · ${load.cartridge}`,
  })),
];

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
    // A load may have gone to another rifle since, and the form for settings notes only the load.
    load: ({ rifleId, loadId }, document) =>
      textOf(document && loadIn(document, loadId)?.rifleId) || textOf(rifleId),
    read: (chosen) => chosen || null,
  },
  {
    key: 'loadId',
    label: 'Load',
    optionsFrom: loadOptions,
    isShown: ({ linkMode }) => linkMode === 'load',
    alsoSets: (loadId, document) => ({ rifleId: loadIn(document, loadId)?.rifleId ?? '' }),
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

export function settingLinkProblem({ rifleId, loadId }: Stored, document: LocalData): string | undefined {
  const load = loadIn(document, loadId);
  // The rifle itself may be gone: its load can still be used, and what is said of it corrected.
  if (load) {
    return load.rifleId === rifleId ? undefined : 'The selected load must be linked to its own rifle.';
  }
  const isKnown = (kind: 'rifle' | 'load', id: unknown) => !id || linkedName(document, kind, id) !== '';
  if (!isKnown('load', loadId)) return 'The selected load no longer exists.';
  return isKnown('rifle', rifleId) ? undefined : 'The selected rifle no longer exists.';
}
