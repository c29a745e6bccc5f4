import { useDocument } from '../../../core/core-context';
import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import { RetoldVelocity } from '../../../records/screens/RetoldVelocity';
import { cabinetLoadOf } from '../../model/accepted-load/cabinet-load';
import type { Places } from '../../workbench/place';

/** The loads that came of this step, where their velocity isn't that of its shots any more. */
export function RetoldLoads({
  place: { revision, step, snapshot },
}: {
  place: Places['step'] | Places['run'];
}) {
  const loads = useDocument((document) => document.loads);
  const points = new Set(step?.testPoints.map(({ id }) => id));
  return snapshot.acceptedLoads.map((accepted) => {
    const { revisionId, testPointId } = accepted.provenance;
    const isOfStep = revisionId === revision.id && testPointId !== null && points.has(testPointId);
    const load = isOfStep && cabinetLoadOf(accepted, loads);
    return load && isPersonalItemVisible(load) ? <RetoldVelocity key={load.id} load={load} onStrong /> : null;
  });
}
