import { preferStored } from '../../shared/prefer-stored';
import { isRecord, textOf } from '../../shared/stored-values';
import { createDefaultSettings } from '../defaults';
import type { DocumentSettings } from '../local-data';

const DEFAULT_BUTTON = createDefaultSettings().earbudButtonAction;

export function normalizeSettings(stored: unknown): DocumentSettings {
  const settings = { ...createDefaultSettings(), ...(isRecord(stored) ? stored : {}) };
  const button = textOf(settings.earbudButtonAction);
  // Earbuds send either, depending on what they believe is playing.
  const isHalfOfToggle = button === 'PLAY' || button === 'PAUSE';
  return preferStored(stored, {
    ...settings,
    earbudButtonAction: isHalfOfToggle || !button ? DEFAULT_BUTTON : button,
  });
}
