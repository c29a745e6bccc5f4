import type { LocalData } from '../document/local-data';
import type { Doubt } from '../ui/form/fields';
import { weightsIn } from './charge-words';
import {
  isPublishedFor,
  type KnownCharge,
  knownCharge,
  maximumNotice,
  nameDoubt,
  notesDoubt,
  type Recipe,
} from './known-charge';
import { powderKinship } from './powder-names';
import type { PublishedCharge } from './published-charges';
import type { EquipmentSettingRecord, RifleProfile } from './record-types';

/** What a tool is set for: a load, or whatever is loaded for a rifle. */
export interface SettingUse {
  load?: Recipe;
  rifle?: RifleProfile;
  /** It may name the powder. */
  title: string;
}

type Linked = Pick<EquipmentSettingRecord, 'title' | 'rifleId' | 'loadId'>;

export const settingUse = (
  { title, rifleId, loadId }: Linked,
  { rifles, loads }: Pick<LocalData, 'rifles' | 'loads'>,
): SettingUse => ({
  title,
  load: loads.find(({ id }) => id === loadId),
  rifle: rifles.find(({ id }) => id === rifleId),
});

/** What a setting is held to. Where its words name none of the powders that are published for its rifle, it may be for any of them. */
function heldTo(
  words: string,
  { load, rifle }: SettingUse,
  publishedCharges: readonly PublishedCharge[],
): KnownCharge[] {
  if (load || !rifle) return [knownCharge(load, publishedCharges)];
  const ofRifle = publishedCharges.filter(isPublishedFor(rifle.id, rifle.caliber));
  const ofPowder = ofRifle.filter(({ powder }) => powderKinship(words, powder) !== 'other');
  return (ofPowder.length > 0 ? ofPowder : ofRifle).map((published) => ({
    ...published,
    published,
    ofLoad: 0,
  }));
}

/**
 * Why a tool's setting looks as if it gave more powder than it may. A die, too, is set to bare numbers: these may only not exceed
 * what is published.
 */
export function settingDoubt(
  words: string,
  use: SettingUse,
  publishedCharges: readonly PublishedCharge[],
): Doubt | undefined {
  const judge = weightsIn(words).length > 0 ? nameDoubt : notesDoubt;
  return heldTo(`${use.title} ${words}`, use, publishedCharges)
    .map((known) => judge(words, known))
    .find(Boolean);
}

/** What stands at a setting that gives more than is published by now; empty below it. */
export function settingNotice(setting: EquipmentSettingRecord, document: LocalData): string {
  const { title, value, unit, notes } = setting;
  const words = [title, `${value} ${unit}`, notes];
  const held = heldTo(words.join(' '), settingUse(setting, document), document.publishedCharges);
  return held.map((known) => maximumNotice(0, known, words)).find(Boolean) ?? '';
}
