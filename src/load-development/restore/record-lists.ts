import type { ReplayedCabinet } from '../commands/replayed-cabinet';
import type { Collection, RecordIn } from '../model/records/snapshot';

type Listed = Exclude<Collection, 'profiles'>;

/** Where the two names differ: every kind of record has its place in the cabinet. */
const NAMES: { readonly [Name in Listed]?: keyof ReplayedCabinet } = {
  developmentBatches: 'batches',
  safetyAcknowledgements: 'acknowledgements',
} satisfies Record<Exclude<Listed, keyof ReplayedCabinet>, keyof ReplayedCabinet>;

/** The records of a kind while a workspace is rebuilt, by their ids. */
export const recordsIn = <Name extends Listed>(cabinet: ReplayedCabinet, name: Name) =>
  cabinet[NAMES[name] ?? (name as keyof ReplayedCabinet)] as unknown as Map<string, RecordIn<Name>>;
