import type { PersonalRecord } from '../../document/items/kinds';
import type { LocalData, StoredRecord } from '../../document/local-data';
import { textOf } from '../../shared/stored-values';
import { nowIso } from '../../shared/times';
import { activeLoad, activeRifle } from '../active-pair';
import { knownCharge, type Recipe, surelyPublished } from '../charges/known-charge';
import { recipeBesideWords } from '../charges/load-notices';
import type { PublishedCharge } from '../charges/published/published-charges';
import { ANY_OTHER_RIFLE, publishedWhereFired } from '../charges/published/rifle-maxima';
import { statementOf } from '../charges/published/statement-of';
import { isAmong } from '../parts/part-names';
import type {
  ComponentRecord,
  EquipmentRecord,
  EquipmentSettingRecord,
  LoadProfile,
  RifleProfile,
  VelocityOfShots,
} from '../record-types';
import { notedOfOthers } from '../rounds/noted-lines';
import { velocityGap } from '../velocity/measured-velocity';
import { openVelocity } from '../velocity/open-velocity';
import { withCalibrated } from './profile-notices';
import { NOTHING_TOLD, type ToldOfProfile, type ZeroOfFile } from './told-of-profile';

export const PROFILE_FORMAT = 'QUENLARK_PERSONAL_PROFILE_V2';

/** One rifle and load with all that belongs to them, as it travels to another phone or account. */
export interface PersonalProfileExport {
  format: typeof PROFILE_FORMAT;
  exportedAt: string;
  rifle: RifleProfile;
  load: LoadProfile;
  dope: StoredRecord[];
  components: ComponentRecord[];
  equipment: EquipmentRecord[];
  equipmentSettings: EquipmentSettingRecord[];
  /** The sender's names of the other rifles and loads that settings were made for, by their ids. */
  otherOwners?: Record<string, string>;
  /** What the sender's solutions use in place of the load's own coefficient, to be told: the calibration stays there. */
  calibratedBcG7?: number;
  /** Why that may not be right. */
  calibrationDoubt?: string;
  /** What the sender knows of the load at the zero. */
  zero?: ZeroOfFile;
  /** How it misses there, for older releases: they tell it once. */
  missAtZero?: string;
}

/** That a load's velocity was measured, with what its owner is asked about that; undefined for one that was only typed. */
function velocityTold(document: LocalData, load: LoadProfile): VelocityOfShots | undefined {
  const { rifleId, muzzleVelocityFps: fps } = load;
  const gap = velocityGap(
    load,
    document,
    document.rifles.find(({ id }) => id === rifleId),
  );
  if (gap === 'never measured') return undefined;
  const isOther = typeof gap === 'object';
  if (gap && openVelocity(load, document)) return { fps, unsettled: isOther ? gap.fps : gap };
  // Whoever has typed another one since knew what was measured.
  return isOther ? undefined : { fps };
}

/**
 * With what speaks against its velocity, and how warm it was when that was measured: the stored temperature may be that of a former velocity, or stand with
 * the session. The shots themselves stay here.
 */
function withVelocityTold(document: LocalData, load: LoadProfile, told: Partial<ToldOfProfile>): LoadProfile {
  const { velocityAtC } = { ...NOTHING_TOLD, ...told };
  const measuredAtC = velocityAtC(document, load) ?? null;
  return {
    ...load,
    velocityOfShots: velocityTold(document, load),
    ...(measuredAtC !== null && { muzzleVelocityTemperatureC: measuredAtC, temperatureOfFps: undefined }),
  };
}

/** A load as a copy of it says it, which has no session or calibration beside it. */
export function asCopied(document: LocalData, load: LoadProfile, told: Partial<ToldOfProfile>): LoadProfile {
  const { calibratedBcG7 } = { ...NOTHING_TOLD, ...told };
  return withCalibrated({
    load: withVelocityTold(document, load, told),
    calibratedBcG7: calibratedBcG7(document, load),
  }) as unknown as LoadProfile;
}

/** When its owner changed each field is nobody else's business. */
const withoutFieldTimes = <Item extends PersonalRecord>(item: Item): Item => ({
  ...item,
  fieldTimes: undefined,
});

/**
 * Where nobody has said yet for what it was looked up, it goes by the name that it was entered for: whoever gets it is asked, too. Where its
 * owner has said that it holds for the load's own powder and bullet, nobody else could.
 */
function asSent({ enteredFor, ...held }: PublishedCharge, load: Recipe, isOwn: boolean): PublishedCharge {
  const sent = {
    ...held,
    ...(enteredFor && { [enteredFor.part]: enteredFor.name, names: undefined, isOtherName: undefined }),
  };
  const own = (['powder', 'bullet'] as const).flatMap((part) =>
    isOwn && !isAmong([sent[part]], load[part]) ? load[part] : [],
  );
  return {
    ...sent,
    ...(own.length > 0 && { alsoLookedUpFor: [...(held.alsoLookedUpFor ?? []), ...own] }),
    remarks: undefined,
    forRifles: undefined,
    moreFor: undefined,
    enteredAt: undefined,
    saidOfNames: undefined,
    asEntered: undefined,
  };
}

/** The active pair as a file holds it, with its tools: their settings for other rifles and loads are nobody else’s business. */
export function personalProfileExport(
  document: LocalData,
  told: Partial<ToldOfProfile> = {},
): PersonalProfileExport {
  const { calibratedBcG7, calibrationDoubt, zeroToSend, countingDope } = { ...NOTHING_TOLD, ...told };
  const rifle = activeRifle(document);
  const load = activeLoad(document);
  if (!rifle || !load) {
    throw new Error('Select or create a rifle and load profile before exporting a rifle-and-load profile.');
  }
  const attachments = [...rifle.componentAttachments, ...load.componentAttachments];
  const componentIds = new Set(attachments.map(({ componentId }) => componentId));
  const { equipmentSettings } = document;
  // Whoever gets the load fires it in a rifle of their own.
  const publishedCharges = publishedWhereFired(document.publishedCharges, ANY_OTHER_RIFLE);
  const recipe = recipeBesideWords(load, publishedCharges);
  const known = knownCharge(recipe, publishedCharges);
  const { published, similar } = known;
  // One that may be for these rounds goes along, too: whoever gets the load compares the two for themselves.
  const held =
    published ??
    publishedCharges.find((said) => similar?.isClose && statementOf(said) === statementOf(similar));
  const ownSettings = equipmentSettings.filter(
    (setting) => setting.rifleId === rifle.id || setting.loadId === load.id,
  );
  const usedToolIds = new Set(ownSettings.map(({ equipmentId }) => equipmentId));
  const equipment = document.reloadingEquipment.filter(({ id }) => usedToolIds.has(id));
  const pair = { rifleId: rifle.id, loadId: load.id };
  const zero = zeroToSend(document, rifle, load);
  const settings = equipmentSettings.filter(
    (setting) => usedToolIds.has(setting.equipmentId) && !otherOwnerOf(setting, pair),
  );
  return {
    format: PROFILE_FORMAT,
    exportedAt: nowIso(),
    rifle: {
      ...withoutFieldTimes(rifle),
      formerNames: undefined,
      // Neither what was shot with them nor their parts are in the file.
      remountedAt: undefined,
      formerMounted: undefined,
      formerBarrels: undefined,
      isRebarrelled: undefined,
      unnamedBarrel: undefined,
      correctedLength: undefined,
      correctedSight: undefined,
      correctedZeros: undefined,
      formerScopes: undefined,
      ownScope: undefined,
      cartridgeAnswers: undefined,
      // What else its owner had entered before, a published part gives back to them alone.
      replaced: undefined,
    },
    load: {
      ...withoutFieldTimes(withVelocityTold(document, load, told)),
      // What this rifle has shown says little of another one.
      publishedCharge: held && asSent(held, recipe, surelyPublished(known) !== undefined),
      formerNames: undefined,
      replaced: undefined,
      // Whoever gets it compares for themselves.
      comparedWith: undefined,
      wordsComparedWith: undefined,
      // The other load isn't in the file, nor what becomes of its calibration.
      takenOverG7: undefined,
      notedLines: notedOfOthers(load),
      formerRecipes: undefined,
      recipeSince: undefined,
      recipeCorrectedAt: undefined,
      wrongRecipes: undefined,
      verifiedAt: undefined,
    },
    dope: countingDope(document, rifle, load).map(withoutFieldTimes),
    // What their owner called them before says nothing of what others call so.
    components: document.components
      .filter(({ id }) => componentIds.has(id))
      .map((part) => ({ ...withoutFieldTimes(part), names: undefined })),
    equipment: equipment.map(withoutFieldTimes),
    equipmentSettings: settings.map(withoutFieldTimes),
    calibratedBcG7: calibratedBcG7(document, load) ?? undefined,
    calibrationDoubt: calibrationDoubt(document, load) || undefined,
    zero,
    missAtZero: zero?.missingRad && zero.text,
  };
}

/** For which other load or rifle a setting was made; undefined for one of this pair, and for a general one. */
export function otherOwnerOf(
  { rifleId, loadId }: { rifleId?: unknown; loadId?: unknown },
  pair: { rifleId: unknown; loadId: unknown },
): { kind: string; id: string } | undefined {
  return [
    { kind: 'load', id: loadId === pair.loadId ? '' : textOf(loadId) },
    { kind: 'rifle', id: rifleId === pair.rifleId ? '' : textOf(rifleId) },
  ].find(({ id }) => id !== '');
}

export function profileFileName({ name }: RifleProfile): string {
  return `TallowVane-${name.replace(/[^A-Za-z0-9]+/g, '-')}.json`;
}
