/*
 * Tells how many other revisions have a draft on this phone, and gives a button to those that the
 * plan's snapshot holds. The ids come from the store of planEditors and are matched with the
 * snapshot's revisions, whose routes the buttons then open.
 */
import { useStore } from 'zustand';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice } from '../../../ui/strong/panels';
import { revisionNameAmong } from '../../model/plans/revision-words';
import { planRoute } from '../../workbench/route/route';
import { useBench } from '../bench-context';
import type { PlaceProps } from '../place-props';

const note = (count: number) =>
  `A local draft for ${count} other immutable revision(s) is retained and was not merged into this revision.`;

/** What was begun on this phone in other revisions of the plan, with the way there. */
export function OtherDrafts({ place: { snapshot } }: PlaceProps<'plan'>) {
  const { planEditors } = useBench();
  const otherDrafts = useStore(planEditors, (state) => state.otherDrafts);
  // The note counts ids, while a button needs its revision: of three ids with two in the snapshot,
  // the note says 3 above two buttons.
  const begun = snapshot.revisions.filter(({ id }) => otherDrafts.includes(id));
  if (otherDrafts.length === 0) return null;
  return (
    <>
      <LdNotice>{note(otherDrafts.length)}</LdNotice>
      {begun.map((revision) => (
        <LdButton
          key={revision.id}
          label={
            begun.length > 1
              ? `SHOW DRAFT OF ${revisionNameAmong(revision, begun).toUpperCase()}`
              : 'SHOW THAT DRAFT'
          }
          onPress={() => planEditors.leaveFor(planRoute(revision))}
        />
      ))}
    </>
  );
}
