import { DEFAULT_SERVER } from '../shared/build-settings';
import { preferStored } from '../shared/prefer-stored';
import { isSameContent } from '../shared/same-content';
import { isRecord, membersOf, overDefaults } from '../shared/stored-values';
import { isUnitSetting, unitsChosen, withAccountUnits } from './account-units';
import type { AccountPart } from './document-part';
import { markOf } from './join/lineage';
import type { Side, Sides } from './join/sides';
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

const DEFAULTS = createDefaultSettings();

function normalizeSettings(stored: unknown): DocumentSettings {
  const repaired = overDefaults(membersOf(stored), DEFAULTS);
  const button = repaired.earbudButtonAction;
  // Earbuds send either, depending on what they believe is playing.
  const isHalfOfToggle = button === 'PLAY' || button === 'PAUSE';
  return preferStored(stored, {
    ...repaired,
    earbudButtonAction: isHalfOfToggle || !button ? EITHER_BUTTON : button,
    changedAt: isRecord(repaired.changedAt) ? repaired.changedAt : undefined,
  });
}

/** Whoever put a form together goes on with it, whatever another phone of the account loads on. */
const isOwnForm = (settings: DocumentSettings, name: SettingName): boolean =>
  name === 'reloadWorksheetTemplate' && timeOf(settings, name) !== '';

type SettingName = keyof DocumentSettings;

/** Where this phone sends its record, and when it last did, is its own affair. */
const isOfPhone = (name: SettingName) => name === 'serverAddress' || name === 'lastSyncAt';

/** The changed settings, each with the time of its last change: two phones' are joined one by one. */
export function settingsChangedAt(
  before: DocumentSettings,
  after: DocumentSettings,
  at: string,
): DocumentSettings {
  if (after === before) return after;
  const changed = (Object.keys(after) as SettingName[]).filter(
    (name) => name !== 'changedAt' && !isOfPhone(name) && !isSameContent(before[name], after[name]),
  );
  if (changed.length === 0) return after;
  const times = Object.fromEntries(changed.map((name) => [name, at]));
  return { ...after, changedAt: { ...after.changedAt, ...times } };
}

/** Settings that only ever grow, so that two phones' are united. For the others one side's choice counts. */
export type SettingJoins = {
  readonly [Name in SettingName]?: (
    earlier: DocumentSettings,
    later: DocumentSettings,
  ) => DocumentSettings[Name];
};

/**
 * Each setting goes by the side that has changed it: choosing a language here undoes nothing that was chosen there. Units
 * stay as they are once the phone has some, or "700" in an open field would mean yards from one moment to the next: see `withAccountUnits`.
 */
const joinSettings =
  (joins: SettingJoins) =>
  ({ local, remote, changedBy, isNewPhone }: Sides<DocumentSettings>): DocumentSettings => {
    const laterSide = (name: SettingName): Side => {
      const [own, other] = [timeOf(local, name), timeOf(remote, name)];
      if (own !== other) return other > own ? 'remote' : 'local';
      // Where nobody says when, a default is nobody's choice.
      return isSameContent(remote[name], DEFAULTS[name]) ? 'local' : 'remote';
    };
    const joined: Record<string, unknown> = {};
    const changedAt: Record<string, string> = {};
    for (const name of Object.keys({ ...remote, ...local }) as SettingName[]) {
      const staysHere = !isNewPhone && (isUnitSetting(name) || isOwnForm(local, name));
      const changer = staysHere
        ? 'local'
        : changedBy(markOf(name, timeOf(local, name)), markOf(name, timeOf(remote, name)));
      const side = changer === 'local' || changer === 'remote' ? changer : laterSide(name);
      const [chosen, other] = side === 'local' ? [local, remote] : [remote, local];
      joined[name] = joins[name]?.(other, chosen) ?? chosen[name] ?? local[name];
      // What another phone has chosen is no choice of this one.
      const isChosen = timeOf(chosen, name) !== '' && !(isUnitSetting(name) && side === 'remote');
      if (isChosen) changedAt[name] = timeOf(chosen, name);
    }
    const { serverAddress, lastSyncAt } = local;
    const accountUnits = unitsChosen(local, remote);
    const own = { changedAt, accountUnits, serverAddress, lastSyncAt, ...mergedOwner(local, remote) };
    const settings = { ...joined, ...own } as unknown as DocumentSettings;
    return preferStored(local, isNewPhone ? withAccountUnits(settings) : settings);
  };

const timeOf = ({ changedAt }: DocumentSettings, name: SettingName): string => changedAt?.[name] ?? '';

export const settingsPart = (joins: SettingJoins): AccountPart<DocumentSettings> => ({
  belongsTo: 'account',
  empty: createDefaultSettings,
  repair: normalizeSettings,
  join: joinSettings(joins),
});
