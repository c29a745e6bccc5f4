import type { Core } from '../../core/core';
import { changedSinceAccepted } from '../../records/rounds/changed-since-accepted';
import { isOtherRound, recipeAt } from '../../records/rounds/former-recipes';
import { createRetoldGroups } from '../../records/velocity/retold-groups';
import { createDevelopedVelocities, createRetoldVelocities } from '../../records/velocity/retold-velocities';
import { isSameContent } from '../../shared/same-content';
import { testedLoadOf } from '../model/accepted-load/cabinet-load';
import { groupSince } from '../model/accepted-load/group-since';
import { velocitySince } from '../model/accepted-load/velocity-since';
import { measuredLoads } from '../workflow/measured-loads';
import type { Workbench } from './workbench';

/** Whoever fires a load that was developed here hears when the shots behind its velocity, or its group, say something else. */
export function tellVelocities(
  { documents, subject }: Pick<Core, 'documents' | 'subject'>,
  workbench: Workbench,
): () => void {
  const retold = subject(createRetoldVelocities);
  const groups = subject(createRetoldGroups);
  const developed = subject(createDevelopedVelocities);

  function tell(): void {
    const { snapshot } = workbench.getState();
    const { loads } = documents.latest();
    const measured = new Map(
      measuredLoads(snapshot).flatMap(({ load: accepted, since, ...measured }) => {
        const load = testedLoadOf(accepted, loads);
        const isAsFired = load && !isOtherRound(load, recipeAt(load, since));
        return isAsFired ? [[load.id, measured] as const] : [];
      }),
    );
    if (!isSameContent([...measured], [...developed.getState().byLoad])) {
      developed.setState({ byLoad: measured });
    }
    const byLoad = new Map(
      loads.flatMap((load) => {
        const now = velocitySince(load, snapshot);
        return now === undefined || changedSinceAccepted(load) ? [] : [[load.id, now] as const];
      }),
    );
    if (!isSameContent([...byLoad], [...retold.getState().byLoad])) retold.setState({ byLoad });
    const ofGroups = new Map(
      snapshot.acceptedLoads.flatMap((accepted) => {
        const load = testedLoadOf(accepted, loads);
        const group = load && groupSince(accepted, snapshot);
        return group ? [[load.id, group] as const] : [];
      }),
    );
    if (!isSameContent([...ofGroups], [...groups.getState().byLoad])) groups.setState({ byLoad: ofGroups });
  }

  tell();
  const stops = [
    workbench.subscribe(({ snapshot }, before) => {
      const isSame = (
        [
          'acceptedLoads',
          'analyses',
          'decisions',
          'runs',
          'developmentBatches',
          'dispositions',
          'evidence',
          'rifles',
        ] as const
      ).every((list) => snapshot[list] === before.snapshot[list]);
      if (!isSame) tell();
    }),
    documents.subscribe(({ document }, before) => {
      if (document.loads !== before.document.loads) tell();
    }),
    () => retold.setState({ byLoad: new Map() }),
    () => groups.setState({ byLoad: new Map() }),
    () => developed.setState({ byLoad: new Map() }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}
