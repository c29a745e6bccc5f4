import { useDocument } from '../../../core/core-context';
import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import type { LoadProfile } from '../../../records/record-types';
import { useRetoldVelocity } from '../../../records/screens/RetoldVelocity';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice } from '../../../ui/strong/panels';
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
    return load && isPersonalItemVisible(load) ? <RetoldLoad key={load.id} load={load} /> : null;
  });
}

function RetoldLoad({ load }: { load: LoadProfile }) {
  const retold = useRetoldVelocity(load);
  if (!retold) return null;
  const { text, ...button } = retold;
  return (
    <>
      <LdNotice warning>{text}</LdNotice>
      <LdButton {...button} />
    </>
  );
}
