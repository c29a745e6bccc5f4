/*
 * Holds the list of shared templates in a store and carries out what the owner does with them.
 * Publishing, withdrawing and installing each call the server first, save the template it gives
 * back through the workbench, and then read the list anew. Reporting saves nothing here and only
 * reads the list again. The connection is looked up at each call, so no action holds on to a
 * request function from an earlier one.
 */
import { createStore } from 'zustand/vanilla';
import type { DevelopmentSession } from '../../../../account/development-session/development-session';
import type { LoadDevelopmentRequest } from '../../../../account/development-session/request';
import { errorText } from '../../../../shared/error-text';
import { latestRun } from '../../../../shared/latest-run';
import type { WorkflowTemplate } from '../../../model/records/plan-types';
import {
  browseCommunityWorkflowTemplates,
  type CommunityWorkflowTemplateRecord,
  installCommunityWorkflowTemplate,
  publishPersonalWorkflowTemplate,
  reportCommunityWorkflowTemplate,
  withdrawCommunityWorkflowTemplate,
} from '../../../sync/community-templates';
import type { Workbench } from '../../workbench';
import { requireDone } from '../../writes/require-done';
import type { SyncDesk } from './sync-desk';

interface CommunityState {
  /** What the server offers; null until it has said so. */
  offered: readonly CommunityWorkflowTemplateRecord[] | null;
  /** Why it hasn't. */
  problem: string;
}

interface CommunityPorts {
  workbench: Workbench;
  sync: Pick<SyncDesk, 'passNow'>;
  connection: Pick<DevelopmentSession, 'getState'>;
}

export const RECONNECT =
  'Reconnect to browse, install, publish, withdraw, or report community workflows. Personal and built-in templates remain available offline.';

/**
 * Serves as the first state and as the answer without a connection, so going offline also clears a
 * list read earlier.
 */
const NOTHING: CommunityState = { offered: null, problem: '' };

/** The templates that shooters share, and the owner's own on their way there. Each action fails with a sentence. */
export function createCommunityTemplates({ workbench, sync, connection }: CommunityPorts) {
  const store = createStore<CommunityState>(() => NOTHING);
  // Shared by all calls of `browse`, which may overlap when an action ends during another read.
  const looks = latestRun();

  function api(refusal = RECONNECT): LoadDevelopmentRequest {
    const { loadDevelopmentRequest } = connection.getState();
    if (loadDevelopmentRequest) return loadDevelopmentRequest;
    throw new Error(refusal);
  }

  // Awaited before `browse` in each action: if saving throws, the action ends there and the list
  // isn't read.
  const keep = (template: WorkflowTemplate) => requireDone(workbench, workbench.do.saveTemplate(template));

  /** Reads the list anew; without a connection there is none. */
  async function browse(): Promise<void> {
    const { isLatest } = looks.begin();
    const { loadDevelopmentRequest } = connection.getState();
    // A failed read gives only `problem`, and the store merges it in: with three templates on
    // show, those three stay beside the sentence. It also means that `browse` doesn't reject for
    // it, so a publication that went through isn't reported as failed because the list couldn't be
    // read.
    const news = await (loadDevelopmentRequest
      ? browseCommunityWorkflowTemplates(loadDevelopmentRequest).then(
          (offered) => ({ offered, problem: '' }),
          (error) => ({ problem: errorText(error, 'The community’s templates could not be read.') }),
        )
      : NOTHING);
    // If a second read began while this one was under way, its answer is dropped, whichever
    // arrives first.
    if (isLatest()) store.setState(news);
  }

  return {
    ...store,
    browse,

    async publish({ id }: WorkflowTemplate): Promise<void> {
      // Called only for its check, so that without a connection nothing is synchronised and the
      // owner reads the sentence meant for publishing.
      api('Reconnect before submitting a community template publication.');
      // The server publishes only what it holds.
      await sync.passNow();
      // Looked up by id after the pass, as the template given by the caller may be out of date or
      // gone by then.
      const template = workbench.getState().snapshot.templates.find((each) => each.id === id);
      if (!template) throw new Error('This template is no longer on this phone.');
      // `api()` is asked again because the connection may have been lost during the pass.
      await keep(await publishPersonalWorkflowTemplate({ api: api(), template }));
      await browse();
    },

    async withdraw(template: WorkflowTemplate): Promise<void> {
      const reason = 'Withdrawn by the template owner from the Android workbench.';
      await keep(await withdrawCommunityWorkflowTemplate({ api: api(), template, reason }));
      await browse();
    },

    async install(record: CommunityWorkflowTemplateRecord): Promise<void> {
      const accountId = workbench.ownerUserId;
      await keep(await installCommunityWorkflowTemplate({ api: api(), accountId, record }));
      await browse();
    },

    async report(publicationId: string, reasonCode: string, detail: string): Promise<void> {
      await reportCommunityWorkflowTemplate({ api: api(), publicationId, reasonCode, detail });
      await browse();
    },
  };
}
