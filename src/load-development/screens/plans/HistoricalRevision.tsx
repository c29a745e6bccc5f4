import { useMemo } from 'react';
import { LdNotice } from '../../../ui/strong/panels';
import { changedLines, revisionName } from '../../model/plans/revision-words';
import { isSameRevision } from '../../model/plans/same-revision';
import type { DevelopmentRevision } from '../../model/records/plan-types';
import { currentInstead } from '../../workbench/place';
import type { PlaceProps } from '../place-props';

const historicalNote = ({ revisionNumber }: DevelopmentRevision) =>
  `READ ONLY · Historical revision ${revisionNumber}`;

/**
 * Stands above a revision that doesn't count, be it that somebody looked it up, or that another phone has put another one in
 * its place: what counts now.
 */
export function HistoricalRevision({ place }: PlaceProps<'plan'>) {
  const { revision } = place;
  const current = currentInstead(place);
  const since = useMemo(() => {
    if (!current) return '';
    const says = `By now ${revisionName(current, revision)} counts. It says`;
    return isSameRevision(revision, current)
      ? `${says} the same.`
      : changedLines(`${says}:`, revision, current);
  }, [revision, current]);
  return (
    <>
      <LdNotice warning>{historicalNote(revision)}</LdNotice>
      {since && <LdNotice>{since}</LdNotice>}
    </>
  );
}
