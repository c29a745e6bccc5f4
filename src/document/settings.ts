import { DEFAULT_SERVER } from '../shared/build-settings';
import { preferStored } from '../shared/prefer-stored';
import { isRecord, textOf } from '../shared/stored-values';
import type { DocumentPart } from './document-part';
import type { Sides } from './join/sides';
import type { DocumentSettings } from './local-data';
import { mergedOwner } from './owner-addresses';

const EITHER_BUTTON = 'PLAY_PAUSE';

export const createDefaultSettings = (): DocumentSettings => ({
  distanceUnit: 'm',
  velocityUnit: 'fps',
  temperatureUnit: 'c',
  pressureUnit: 'hpa',
  windUnit: 'kmh',
  angularUnit: 'moa',
  language: 'en',
  audibleFeedback: true,
  serverAddress: DEFAULT_SERVER,
  autoSync: true,
  lastSyncAt: null,
  aiConfigured: false,
  earbudButtonAction: EITHER_BUTTON,
});

function normalizeSettings(stored: unknown): DocumentSettings {
  const repaired = { ...createDefaultSettings(), ...(isRecord(stored) ? stored : {}) };
  const button = textOf(repaired.earbudButtonAction);
  // Earbuds send either, depending on what they believe is playing.
  const isHalfOfToggle = button === 'PLAY' || button === 'PAUSE';
  return preferStored(stored, {
    ...repaired,
    earbudButtonAction: isHalfOfToggle || !button ? EITHER_BUTTON : button,
  });
}

/** Where this phone sends its record, and when it last did, is its own affair. */
export function mergeSettings({
  local,
  remote,
  newer,
}: Omit<Sides<DocumentSettings>, 'ground'>): DocumentSettings {
  const { serverAddress, lastSyncAt } = local;
  return preferStored(local, { ...newer, serverAddress, lastSyncAt, ...mergedOwner(local, remote) });
}

export const settings: DocumentPart<DocumentSettings> = {
  belongsTo: 'account',
  empty: createDefaultSettings,
  repair: normalizeSettings,
  join: mergeSettings,
};
