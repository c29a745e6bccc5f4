import type { Place, RecordTab } from '../../core/navigation';
import type { PersonalItemKind } from '../../document/items/kinds';

interface MakingPlace {
  place: Partial<Place>;
  /** The screen there can begin with an empty form. */
  hasForm?: boolean;
}

const page = (recordTab: RecordTab, hasForm = false): MakingPlace => ({
  place: { tab: 'records', recordTab },
  hasForm,
});

/** Where records of each kind are made. */
export const PLACE_OF_KIND: Readonly<Record<PersonalItemKind, MakingPlace>> = {
  rifle: page('rifles', true),
  load: page('loads', true),
  component: page('components', true),
  equipment: page('equipment', true),
  equipmentSetting: page('equipment', true),
  reloadBatch: page('reloading'),
  reloadPhotoDraft: { place: { tab: 'import' } },
  dopeRecord: page('dope'),
  chronographSession: page('chronograph'),
};
