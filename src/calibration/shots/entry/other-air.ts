import { withCalledRight, withGuessed } from '../../../ballistics/environment/provenance';
import type { Question } from '../../../core/asking';
import type { LocalData } from '../../../document/local-data';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';

/** Asks whether a shot was fired in other air than it was recorded with, or in another wind. */
export interface OtherAir extends Question {
  /** The shot as it is noted anew, if so. */
  fired: UsedSolutionShotEvent;
  /** The answer that it was as recorded. */
  asRecorded: string;
}

/** What such a question is about, each about one. */
const ASKED_ABOUT = ['pressureHpa', 'windFromClock'] as const;

/** The next clicks there need the same air: what was entered for this shot is put right, unless it is another entry by now. */
export const withAirThere =
  (recorded: UsedSolutionShotEvent, fired: UsedSolutionShotEvent) =>
  (document: LocalData): LocalData => {
    const { environment, environmentProvenance: provenance } = document;
    const [was, is] = [recorded.snapshot.environment, fired.snapshot.environment];
    const field = ASKED_ABOUT.find((each) => is[each] !== was[each]);
    const isEntryOfThen =
      field && environment[field] === was[field] && provenance.fields[field].updatedAt <= recorded.usedAt;
    if (!isEntryOfThen) return document;
    const [wasOpen, isOpen] = [recorded, fired].map(({ snapshot }) =>
      snapshot.unmeasured?.outdated.includes(field),
    );
    // What only the hit tells of it, nobody has measured.
    const entered = isOpen && !wasOpen ? withGuessed : withCalledRight;
    return {
      ...document,
      environment: { ...environment, [field]: is[field] },
      environmentProvenance: entered(provenance, field, is[field]),
    };
  };
