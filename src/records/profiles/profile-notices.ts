import type { LocalData } from '../../document/local-data';
import { membersOf, numberOr, numberOrNull, textOf } from '../../shared/stored-values';
import { bcText } from '../../shared/units';
import { ownNote } from '../app-notes';
import { chargeCaution } from '../charges/charge-doubts';
import { knownInAccount } from '../charges/known-charge';
import { notedText } from '../charges/noted-rounds';
import { isPublishedFor } from '../charges/published/counting-maxima';
import { broughtByLoads, type PublishedCharge, toldHere } from '../charges/published/published-charges';
import { ANY_OTHER_RIFLE, publishedWhereFired } from '../charges/published/rifle-maxima';
import { recordNotice } from '../record-words';
import { normalizeLoads } from '../repair/load';

type Carried = Pick<
  LocalData,
  'rifles' | 'loads' | 'components' | 'reloadingEquipment' | 'equipmentSettings'
>;

/** What charges are held to on the phone that gets a profile. */
export type KnownHere = Partial<Pick<LocalData, 'publishedCharges'>>;

/**
 * What in a profile gives more powder than is published, by the load's own maximum or, where its plan is known here, by what that says
 * by now: somebody else will load by it.
 */
export function chargeNotices(
  carried: Carried,
  { publishedCharges: knownHere = [] }: KnownHere = {},
): string[] {
  // What an earlier copy of a load has brought may have been lowered by its plan since.
  const publishedCharges = [
    ...publishedWhereFired(knownHere, ANY_OTHER_RIFLE),
    ...broughtByLoads(carried.loads, toldHere(knownHere)),
  ];
  const held = { ...carried, publishedCharges, confirmedChanges: [] };
  const loads = normalizeLoads(carried.loads, carried.rifles);
  // What is written on its powder is for this rifle: a larger case may take more of that.
  const isForTheirs = (said: PublishedCharge) =>
    carried.rifles.some(({ id, caliber }) => isPublishedFor(id, textOf(caliber))(said));
  const ofTheirs = { ...held, publishedCharges: publishedCharges.filter(isForTheirs) };
  const written = [
    ...carried.rifles.map((item) => [item.name, 'rifle', item] as const),
    ...carried.components.map((item) => [item.name, 'component', item] as const),
    ...carried.reloadingEquipment.map((item) => [item.name, 'equipment', item] as const),
    ...carried.equipmentSettings.map((item) => [item.title, 'equipmentSetting', item] as const),
  ];
  return [
    ...loads.map((load) => {
      const notice =
        recordNotice('load', load, held) ||
        // Nobody has looked at it here.
        chargeCaution(load.powderChargeGrains, { ...knownInAccount(load, held), ofLoad: 0 });
      return notice && withNotesOf(load, notice);
    }),
    ...written.map(([name, kind, item]) => {
      const notice = recordNotice(kind, item, ofTheirs) || recordNotice(kind, item, held);
      return notice && `${textOf(name)}: ${withNotesOf(item, notice)}`;
    }),
  ].filter(Boolean);
}

/** A notice may be about what is written there, which nobody sees beside the question. */
function withNotesOf(record: object, notice: string): string {
  const notes = ownNote(textOf(membersOf(record).notes));
  return notes ? `${notice} ${notedText([notes])}` : notice;
}

/** A record as the file holds it: the document repairs what it adds, so nothing more is asked of it. */
export type FileRecord = Record<string, unknown>;

export interface CalibratedFile {
  load?: unknown;
  calibratedBcG7?: unknown;
  calibrationDoubt?: unknown;
}

/** Says which coefficient the copy of a calibrated load has; empty for any other. */
export function calibrationNote(
  whose: string,
  { load, calibratedBcG7, calibrationDoubt }: CalibratedFile,
): string {
  const calibrated = numberOrNull(calibratedBcG7);
  if (calibrated === null) return '';
  const { bcG7, publishedBcG7 } = membersOf(load);
  const [used, sent] = [calibrated, numberOr(bcG7, 0) || numberOr(publishedBcG7, 0)].map(bcText);
  return [
    `${whose} solutions use the calibrated G7 ${used} in place of ${sent}. The copy has it as its own.`,
    textOf(calibrationDoubt),
  ]
    .filter(Boolean)
    .join(' ');
}

/** A calibration stays with its shots; what it has found goes along. */
export const withCalibrated = ({ load, calibratedBcG7 }: CalibratedFile): FileRecord => {
  const calibrated = numberOrNull(calibratedBcG7) ?? 0;
  return { ...membersOf(load), ...(calibrated > 0 && { bcG7: calibrated }) };
};
