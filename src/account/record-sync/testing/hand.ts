import type { PersonalItemKind } from '../../../document/items/kinds';
import type { LocalData } from '../../../document/local-data';
import type { World } from './world';

/** Who edits, and what the app knows at that moment. */
export interface Hand {
  world: World;
  /** Told apart from every other edit of the run. */
  name: string;
  /** The time on this phone's clock. */
  now: string;
  accountId: string;
  /** The kinds of record that this run is about: the fewer, the more often two phones change the same one. */
  kinds: readonly PersonalItemKind[];
  serverRevision: number;
}

/** One thing that a person may do to the record; the document itself when there is nothing to do it to. */
export type Edit = (document: LocalData, hand: Hand) => LocalData;
