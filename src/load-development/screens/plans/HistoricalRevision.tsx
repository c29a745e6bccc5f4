import { useMemo } from 'react';
import { LdNotice } from '../../../ui/strong/panels';
import { changeLines, revisionName } from '../../model/plans/revision-words';
import { isSameRevision } from '../../model/plans/same-revision';
import type { DevelopmentRevision } from '../../model/records/plan-types';
import { asTyped, isPending, type RevisionContent } from '../../plan-editor/editing-state';
import { currentInstead } from '../../workbench/place';
import type { PlaceProps } from '../place-props';
import { usePlanContent } from './plan-context';

const historicalNote = ({ revisionNumber }: DevelopmentRevision) =>
  `READ ONLY · Historical revision ${revisionNumber}`;

const changes = (intro: string, before: RevisionContent, after: RevisionContent): string =>
  [intro, ...changeLines(before, after).map((line) => `• ${line}`)].join('\n');

/**
 * Stands above a revision that doesn't count, be it that somebody looked it up, or that another phone has put another one in
 * its place: what counts now, and what was being changed here.
 */
export function HistoricalRevision({ place }: PlaceProps<'plan'>) {
  const typed = usePlanContent((content) => content);
  const { revision } = place;
  const current = currentInstead(place);
  const since = useMemo(() => {
    if (!current) return '';
    const says = `By now ${revisionName(current, revision)} counts. It says`;
    return isSameRevision(revision, current) ? `${says} the same.` : changes(`${says}:`, revision, current);
  }, [revision, current]);
  return (
    <>
      <LdNotice warning>{historicalNote(revision)}</LdNotice>
      {since && <LdNotice>{since}</LdNotice>}
      {isPending(typed) && <LdNotice>{changes('You have changed here:', revision, asTyped(typed))}</LdNotice>}
    </>
  );
}
