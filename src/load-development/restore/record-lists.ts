import type { ReplayedCabinet } from '../commands/replayed-cabinet';
import type { Collection, RecordIn } from '../model/records/snapshot';

type Listed = Exclude<Collection, 'profiles'>;

/** Where the two names differ. */
const NAMES: { readonly [Name in Listed]?: keyof ReplayedCabinet } = {
  developmentBatches: 'batches',
  safetyAcknowledgements: 'acknowledgements',
};

/** The records of a kind while a workspace is rebuilt, by their ids. */
export const recordsIn = <Name extends Listed>(cabinet: ReplayedCabinet, name: Name) =>
  cabinet[NAMES[name] ?? (name as keyof ReplayedCabinet)] as unknown as Map<string, RecordIn<Name>>;
