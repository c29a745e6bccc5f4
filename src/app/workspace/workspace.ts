import { createStore } from 'zustand/vanilla';
import { createAccount } from '../../account/account';
import { createCabinetActions } from '../../cabinet/actions';
import { privateFileDeletion } from '../../cabinet/deletion/private-files';
import { approvalProblem, reviewProposal } from '../../cabinet/proposals/proposal-decision';
import type { ProposalRecord } from '../../cabinet/proposals/proposal-types';
import type { Core } from '../../core/core';
import type { PersonalItemKind, PersonalItemRef } from '../../document/items/kinds';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { createRemoteCatalogClient } from '../../records/catalog/client';
import { createFormRequests } from '../../records/form-requests';
import { errorText } from '../../shared/error-text';
import { PLACE_OF_KIND } from './places';

interface WorkspaceState {
  /** The item that is open in the editor. */
  editorTarget: PersonalItemRef | null;
}

const NOTHING_OPEN: WorkspaceState = { editorTarget: null };

/** What the cabinet and the record screens can do. */
export function createWorkspace(core: Core) {
  const { documents, session, navigation, request, alert, platform } = core;
  const { files, dialogs } = platform;
  const { signInForm, serverRevision } = core.subject(createAccount);
  const state = createStore<WorkspaceState>(() => NOTHING_OPEN);
  session.onAccountChange(() => state.setState(NOTHING_OPEN));

  const cabinet = createCabinetActions({
    documents,
    dialogs,
    verifiedAccountId: () => session.getState().verifiedAccountId,
    signInEmail: () => signInForm.getState().email,
    serverRevision,
    appPrivateRoots: [files.documents, files.cache],
    deletePrivateFile: privateFileDeletion(files),
    report: session.report,
    itemsChanged(refs) {
      const { editorTarget } = state.getState();
      const isOpen = refs.some(({ kind, id }) => kind === editorTarget?.kind && id === editorTarget.id);
      if (isOpen) state.setState({ editorTarget: null });
    },
  });

  return {
    ...state,
    cabinet,
    catalogClient: createRemoteCatalogClient(request, platform.timers),

    openRecordKind(kind: PersonalItemKind): void {
      const { place, hasForm } = PLACE_OF_KIND[kind];
      const request = hasForm ? { kind } : null;
      if (navigation.goTo(place)) core.subject(createFormRequests).setState({ request });
    },

    /** Opens the load that a proposal speaks of, else the active one. */
    openProposedLoad({ payload }: ProposalRecord): void {
      const { loads, activeLoadId } = documents.latest();
      const named = loads.find((load) => load.id === payload.loadId && isPersonalItemVisible(load));
      if (!navigation.goTo(PLACE_OF_KIND.load.place)) return;
      core.subject(createFormRequests).setState({ request: { kind: 'load', id: named?.id ?? activeLoadId } });
    },

    editPersonalItem: (editorTarget: PersonalItemRef) => state.setState({ editorTarget }),
    closeEditor: () => state.setState({ editorTarget: null }),
    saveEdit(change: (current: LocalData) => LocalData): void {
      if (!documents.commit(change)) {
        throw new Error('The local save was not confirmed. Your form is retained.');
      }
    },

    async reviewProposal(proposal: ProposalRecord, approve: boolean): Promise<void> {
      const problem = approve && approvalProblem(proposal, documents.latest());
      if (problem) alert('Proposal not approved', problem);
      const isOnline = () => session.getState().transportOnline;
      if (!problem) await reviewProposal({ documents, request, isOnline }, proposal, approve);
    },

    openWorkbench(address: string): void {
      platform.links
        .open(address)
        .catch((error) =>
          alert('Web workbench not opened', errorText(error, 'No browser could open the address.')),
        );
    },
  };
}
