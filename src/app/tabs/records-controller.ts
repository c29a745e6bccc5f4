/*
 * Holds the small state that the workspace screens share, namely which item is being edited and
 * which kind awaits an empty form, and turns their requests into store changes, navigation,
 * dialogs and document commits. Screens call these functions and subscribe to the state; the
 * cabinet actions report changed items back through `itemsChanged`, which may close the editor.
 */
import { createStore } from 'zustand/vanilla';
import { createCabinetActions } from '../../cabinet/actions';
import type { PersonalItemKind, PersonalItemRef } from '../../cabinet/kinds';
import { privateFileDeletion } from '../../cabinet/private-files';
import { reviewProposal } from '../../cabinet/proposal-decision';
import type { ProposalRecord } from '../../cabinet/proposal-types';
import type { LocalData } from '../../document/local-data';
import { createRemoteCatalogClient } from '../../records/catalog/client';
import { errorText } from '../../shared/error-text';
import type { Root } from '../root';
import { KINDS_WITH_FORM, recordTabForKind } from './records-workspace';

interface WorkspaceState {
  /** The item that is open in the editor. */
  editorTarget: PersonalItemRef | null;
  /** The kind whose record screen is to begin with an empty form. */
  recordCreateRequest: PersonalItemKind | null;
}

/** What the cabinet and the record screens can do, for as long as one account's workspace lives. */
export function createRecordsController(root: Root) {
  const { documents, session, navigation, signInForm, dialogs, request, platform } = root;
  const { files } = platform;
  const state = createStore<WorkspaceState>(() => ({ editorTarget: null, recordCreateRequest: null }));

  const cabinet = createCabinetActions({
    documents,
    dialogs,
    // Passed as functions, like the email below, so that an action reads the value of the moment
    // it runs and not the one from when the controller was created.
    verifiedAccountId: () => session.getState().verifiedAccountId,
    signInEmail: () => signInForm.getState().email,
    // No record comes from the server yet.
    serverRevision: root.serverRevision,
    appPrivateRoots: [files.documents, files.cache],
    deletePrivateFile: privateFileDeletion(files),
    report: session.report,
    // Kind and id must both match. With no editor open, the optional chaining yields undefined,
    // which equals no kind, so nothing is set.
    itemsChanged(refs) {
      const { editorTarget } = state.getState();
      const isOpen = refs.some(({ kind, id }) => kind === editorTarget?.kind && id === editorTarget.id);
      if (isOpen) state.setState({ editorTarget: null });
    },
  });

  // Spreading the store puts `getState`, `setState` and `subscribe` on the controller itself,
  // which is why components can pass it to `useStore` directly.
  return {
    ...state,
    cabinet,
    catalogClient: createRemoteCatalogClient(request, platform.timers),

    openRecordKind(kind: PersonalItemKind): void {
      const recordTab = recordTabForKind(kind);
      if (recordTab === 'import') {
        navigation.goTo({ tab: 'import' });
        return;
      }
      // The request is set before navigating, so it is in place when the record screen comes into
      // view. `equipmentSetting` opens the equipment tab with a form request; `reloadBatch` opens
      // the reloading tab with null, which also clears a request left over from before.
      state.setState({ recordCreateRequest: KINDS_WITH_FORM.includes(kind) ? kind : null });
      navigation.goTo({ tab: 'records', recordTab });
    },
    recordCreateHandled: () => state.setState({ recordCreateRequest: null }),

    editPersonalItem: (editorTarget: PersonalItemRef) => state.setState({ editorTarget }),
    closeEditor: () => state.setState({ editorTarget: null }),
    saveEdit(change: (current: LocalData) => LocalData): void {
      // A commit that reports failure becomes an exception, so the caller cannot mistake it for a
      // finished save.
      if (!documents.commit(change)) {
        throw new Error('The local save was not confirmed. Your form is retained.');
      }
    },

    reviewProposal: (proposal: ProposalRecord, approve: boolean) =>
      reviewProposal(
        { documents, request, isOnline: () => session.getState().transportOnline },
        proposal,
        approve,
      ),

    openWorkbench(address: string): void {
      platform.links.open(address).catch((error) =>
        dialogs.show({
          title: 'Web workbench not opened',
          message: errorText(error, 'No browser could open the address.'),
        }),
      );
    },
  };
}

export type RecordsController = ReturnType<typeof createRecordsController>;
