import type { Core } from '../../core/core';
import { errorText } from '../../shared/error-text';
import { projectAcceptedLoadToCabinet } from '../model/accepted-load/cabinet-load';
import type { AcceptedLoad } from '../model/records/outcome-types';
import type { RifleProjectileProfile } from '../model/records/plan-types';
import type { Workbench } from './workbench';

/** Brings a load that the owner has accepted into their cabinet, where the firing solution finds it. */
export function createAcceptedLoads({ documents, alert }: Core, workbench: Workbench) {
  function putInCabinet(acceptedLoad: AcceptedLoad, profile: RifleProjectileProfile): void {
    try {
      const { loads: existingLoads } = documents.latest();
      const { outcome, load } = projectAcceptedLoadToCabinet({ acceptedLoad, profile, existingLoads });
      if (outcome === 'identical') return;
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

    /** The load goes into the cabinet only once it is saved here. */
    async accept(load: AcceptedLoad, profile: RifleProjectileProfile): Promise<void> {
      if (await workbench.do.saveAcceptedLoad(load)) putInCabinet(load, profile);
    },
  };
}

export type AcceptedLoads = ReturnType<typeof createAcceptedLoads>;
