import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData, StoredRecord } from '../../document/local-data';
import type { LoadProfile, RifleProfile } from '../record-types';

/** Whether the scope was turned since, whoever gets the file is asked. */
export type ZeroOfFile = Omit<SentZero, 'loadId'> & Pick<Zeroing, 'round'>;
export type Zeroing = LocalData['zeroings'][number];
type SentZero = NonNullable<Zeroing['sent']>;

/** What other subjects know of the sender's active rifle and load, and the copy's solutions would else lack. */
export interface ToldOfProfile {
  /** The coefficient that solutions use in place of the load's own; null while they use its own. */
  calibratedBcG7(document: LocalData, load: LoadProfile): number | null;
  /** Why the calibration that has found it may not stand any more; empty while it does. */
  calibrationDoubt(document: LocalData, load: LoadProfile): string;
  /** How warm it was when its velocity was measured. */
  velocityAtC(document: LocalData, load: LoadProfile): number | null | undefined;
  /** What is known of the load where the rifle is zeroed. */
  zeroToSend(document: LocalData, rifle: RifleProfile, load: LoadProfile): ZeroOfFile | undefined;
  /** The load’s DOPE records whose results count: whoever gets the others would take them for confirmed. */
  countingDope(document: LocalData, rifle: RifleProfile, load: LoadProfile): readonly StoredRecord[];
  /** Which results its sender has to settle before they are among those; empty for none. */
  missingDope(document: LocalData, rifle: RifleProfile, load: LoadProfile): string;
}

/** What stands there of both, and wasn’t put away. */
export const dopeOf = (
  { dopeRecords }: Pick<LocalData, 'dopeRecords'>,
  rifle: RifleProfile,
  load: LoadProfile,
): StoredRecord[] =>
  dopeRecords.filter(
    (record) => record.rifleId === rifle.id && record.loadId === load.id && isPersonalItemVisible(record),
  );

export const NOTHING_TOLD: ToldOfProfile = {
  calibratedBcG7: () => null,
  calibrationDoubt: () => '',
  velocityAtC: () => null,
  zeroToSend: () => undefined,
  countingDope: dopeOf,
  missingDope: () => '',
};
