import { useMemo } from 'react';
import { LdNotice } from '../../../ui/strong/panels';
import { revisionDifferences, revisionName } from '../../model/plans/revision-words';
import { isSameRevision } from '../../model/plans/same-revision';
import type { DevelopmentRevision } from '../../model/records/plan-types';
import { asTyped, isPending, type RevisionContent } from '../../plan-editor/editing-state';
import { currentInstead } from '../../workbench/place';
import type { PlaceProps } from '../place-props';
import { usePlanContent } from './plan-context';

const historicalNote = ({ revisionNumber }: DevelopmentRevision) =>
  `READ ONLY · Historical revision ${revisionNumber}`;

const FEW = 6;

/** A line for each thing that one of them says and the other doesn't. */
function changes(intro: string, before: RevisionContent, after: RevisionContent): string {
  const title = { label: 'Plan title', one: before.title, other: after.title };
  const differences = [
    ...(before.title === after.title ? [] : [title]),
    ...revisionDifferences(before, after),
  ];
  const lines = differences
    .slice(0, FEW)
    .map(({ label, one, other }) => `• ${label}: ${other} in place of ${one}`);
  if (differences.length > FEW) lines.push(`• and ${differences.length - FEW} more`);
  return [intro, ...(lines.length > 0 ? lines : ['• details only'])].join('\n');
}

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
