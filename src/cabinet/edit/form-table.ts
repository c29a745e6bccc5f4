import type { PersonalItemKind } from '../../document/items/kinds';
import { BATCH } from './kinds/batch';
import type { EditKind } from './kinds/edit-kind';
import { LOAD } from './kinds/load';
import { PART } from './kinds/part';
import { RIFLE } from './kinds/rifle';
import { DOPE, SESSION } from './kinds/shots';
import { TOOL, TOOL_SETTING } from './kinds/tool';

export const PHOTO_REVIEW_REFUSAL = 'Photo-review records are edited in the reloading photo-review workflow.';

/** Looked at here, and changed where its photo is. */
const PHOTO_REVIEW: EditKind = {
  title: 'Reloading photo review',
  wordsDoubt: () => undefined,
  context: {
    label: 'Reloading photo review',
    value: () => 'Open this record from Reloading to review or edit its captured rows.',
  },
  lines: [],
  readOnlyReason: () => PHOTO_REVIEW_REFUSAL,
};

export const EDIT_KINDS: Readonly<Record<PersonalItemKind, EditKind>> = {
  rifle: RIFLE,
  load: LOAD,
  component: PART,
  equipment: TOOL,
  equipmentSetting: TOOL_SETTING,
  reloadBatch: BATCH,
  reloadPhotoDraft: PHOTO_REVIEW,
  dopeRecord: DOPE,
  chronographSession: SESSION,
};
