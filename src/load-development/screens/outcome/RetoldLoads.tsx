import { useDocument } from '../../../core/core-context';
import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import type { LoadProfile } from '../../../records/record-types';
import { useRetoldGroup } from '../../../records/screens/RetoldGroup';
import { useRetoldVelocity } from '../../../records/screens/RetoldVelocity';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice } from '../../../ui/strong/panels';
import { cabinetLoadOf } from '../../model/accepted-load/cabinet-load';
import type { Places } from '../../workbench/place';

/** The loads that came of this step, where their velocity, or the group that they were chosen by, isn't that of its shots any more. */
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
  const group = useRetoldGroup(load);
  const velocity = useRetoldVelocity(load);
  return (
    <>
      {group !== '' && <LdNotice warning>{group}</LdNotice>}
      {velocity && (
        <>
          <LdNotice warning>{velocity.text}</LdNotice>
          <LdButton label={velocity.label} onPress={velocity.onPress} />
        </>
      )}
    </>
  );
}
