import type { Core } from '../../../core/core';
import { createFormRequests } from '../../../records/form-requests';
import { knownOfBullet } from '../../../records/forms/load-form';
import type { LoadProfile } from '../../../records/record-types';
import { errorText } from '../../../shared/error-text';
import { projectAcceptedLoadToCabinet } from '../../model/accepted-load/cabinet-load';
import type { AcceptedLoad } from '../../model/records/outcome-types';
import type { RifleProjectileProfile } from '../../model/records/plan-types';
import type { Workbench } from '../workbench';
import { requireDone } from '../writes/require-done';
import { loadOfWorkspace } from './choices';

/** Brings a load that the owner has accepted into their cabinet, where the firing solution finds it. */
export function createAcceptedLoads(core: Core, workbench: Workbench) {
  const { documents, navigation, alert } = core;

  function putInCabinet(acceptedLoad: AcceptedLoad, profile: RifleProjectileProfile): void {
    try {
      const latest = documents.latest();
      const projected = projectAcceptedLoadToCabinet({ acceptedLoad, profile, existingLoads: latest.loads });
      if (projected.outcome === 'identical') return;
      // Under another name it would be another bullet there, without what is known of this one.
      const bullet = loadOfWorkspace(profile, latest)?.bullet || projected.load.bullet;
      const { acceptedLoadProvenance, bulletWeightGrains } = projected.load;
      const load = {
        ...projected.load,
        bullet,
        // The recipe names its bullet, and doesn't say what it weighs.
        acceptedLoadProvenance: { ...acceptedLoadProvenance, bulletWeightGrains },
      };
      documents.commit((document) => ({
        ...document,
        loads: [...document.loads, load],
        activeRifleId: load.rifleId,
        activeLoadId: load.id,
      }));
    } catch (error) {
      alert('Load not in the cabinet', errorText(error, 'The accepted load is saved here all the same.'));
    }
  }

  return {
    putInCabinet,

    /** The load goes into the cabinet only once it is saved here. Fails with the reason why it isn't. */
    async accept(load: AcceptedLoad, profile: RifleProjectileProfile): Promise<void> {
      await requireDone(workbench, workbench.do.saveAcceptedLoad(load));
      putInCabinet(load, profile);
    },

    /** Opens the load in the cabinet where it lacks what a solution needs, with what is known of that already. */
    complete(load: LoadProfile, missingFact: string, measuredFps: number | null): void {
      if (!navigation.goTo({ tab: 'records', recordTab: 'loads' })) return;
      const entries = {
        ...knownOfBullet(load, documents.latest().loads),
        ...(measuredFps && !load.muzzleVelocityFps && { velocity: String(measuredFps) }),
      };
      const request = { kind: 'load', id: load.id, missingFact, entries } as const;
      core.subject(createFormRequests).setState({ request });
    },
  };
}
