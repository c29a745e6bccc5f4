import { useDocument } from '../../../core/core-context';
import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import { LdNotice } from '../../../ui/strong/panels';
import { cabinetLoadOf } from '../../model/accepted-load/cabinet-load';
import { rejectedPoints } from '../../model/analysis/decisions';
import type { PlaceProps } from '../place-props';

/** A load stays in the cabinet when its test point is rejected later: only its owner can say whether it is still to be shot. */
export function RejectedLoads({ place: { revision, step, snapshot } }: PlaceProps<'step'>) {
  const rejected = rejectedPoints(snapshot, { revisionId: revision.id, stepId: step.id });
  const made = snapshot.acceptedLoads.filter(
    ({ provenance: { revisionId, testPointId } }) =>
      revisionId === revision.id && testPointId !== null && rejected.has(testPointId),
  );
  const loads = useDocument((document) => document.loads);
  const activeId = useDocument((document) => document.activeLoadId);
  return made.flatMap((accepted) => {
    const load = cabinetLoadOf(accepted, loads);
    if (!load || !isPersonalItemVisible(load)) return [];
    const where = load.id === activeId ? 'It is the active load of your cabinet' : 'It is in your cabinet';
    const rejection = `“${load.name}” was made of a test point that you have rejected. ${where}: archive it there unless you want to go on with it.`;
    return (
      <LdNotice key={accepted.loadVersionId} warning>
        {rejection}
      </LdNotice>
    );
  });
}
