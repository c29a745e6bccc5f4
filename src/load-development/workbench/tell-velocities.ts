import type { Core } from '../../core/core';
import { createRetoldVelocities } from '../../records/retold-velocities';
import { isSameContent } from '../../shared/same-content';
import { cabinetLoadOf } from '../model/accepted-load/cabinet-load';
import { velocitySince } from '../model/accepted-load/velocity-since';
import type { Workbench } from './workbench';

/** Whoever fires a load that was developed here hears when the shots behind its velocity say something else. */
export function tellVelocities(
  { documents, subject }: Pick<Core, 'documents' | 'subject'>,
  workbench: Workbench,
): () => void {
  const retold = subject(createRetoldVelocities);

  function tell(): void {
    const { snapshot } = workbench.getState();
    const { loads } = documents.latest();
    const byLoad = new Map(
      snapshot.acceptedLoads.flatMap((accepted) => {
        const load = cabinetLoadOf(accepted, loads);
        const fps = load?.muzzleVelocityFps && velocitySince(accepted, load.muzzleVelocityFps, snapshot);
        return load && fps !== undefined && fps !== 0 ? [[load.id, fps] as const] : [];
      }),
    );
    if (!isSameContent([...byLoad], [...retold.getState().byLoad])) retold.setState({ byLoad });
  }

  tell();
  const stops = [
    workbench.subscribe(({ snapshot }, before) => {
      const isSame = (['acceptedLoads', 'analyses', 'runs', 'dispositions'] as const).every(
        (list) => snapshot[list] === before.snapshot[list],
      );
      if (!isSame) tell();
    }),
    documents.subscribe(({ document }, before) => {
      if (document.loads !== before.document.loads) tell();
    }),
    () => retold.setState({ byLoad: new Map() }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}
