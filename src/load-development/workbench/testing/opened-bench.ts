import { onTestFinished, vi } from 'vitest';
import { createDevelopmentSession } from '../../../account/development-session/development-session';
import type { Core } from '../../../core/core';
import { createLoadDevelopment } from '../../load-development';

/** The workbench of whoever is signed in, connected and open. */
export async function openedBench(core: Core) {
  const service = core.subject(createDevelopmentSession);
  onTestFinished(service.watch());
  await vi.waitUntil(() => service.getState().loadDevelopmentRequest);
  const development = core.subject(createLoadDevelopment);
  return vi.waitUntil(() => {
    const bench = development.getState();
    return bench?.workbench.getState().phase === 'open' && bench;
  });
}
