import type { Place } from '../../core/navigation';
import type { PersonalItemKind } from '../../document/items/kinds';

/** Where records of each kind are made. */
const PLACE_OF_KIND: Readonly<Record<PersonalItemKind, Partial<Place>>> = {
  rifle: { tab: 'records', recordTab: 'rifles' },
  load: { tab: 'records', recordTab: 'loads' },
  component: { tab: 'records', recordTab: 'components' },
  equipment: { tab: 'records', recordTab: 'equipment' },
  equipmentSetting: { tab: 'records', recordTab: 'equipment' },
  reloadBatch: { tab: 'records', recordTab: 'reloading' },
  reloadPhotoDraft: { tab: 'import' },
  dopeRecord: { tab: 'records', recordTab: 'dope' },
  chronographSession: { tab: 'records', recordTab: 'chronograph' },
};

export const placeOfKind = (kind: PersonalItemKind): Partial<Place> => PLACE_OF_KIND[kind];

/** The kinds whose record screen can begin with an empty form. */
export const KINDS_WITH_FORM: readonly PersonalItemKind[] = [
  'rifle',
  'load',
  'component',
  'equipment',
  'equipmentSetting',
];
