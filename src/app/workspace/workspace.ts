import { createStore } from 'zustand/vanilla';
import { createAccount } from '../../account/account';
import { createCabinetActions } from '../../cabinet/actions';
import { privateFileDeletion } from '../../cabinet/deletion/private-files';
import {
  approvalProblem,
  proposedLoadId,
  reviewProposal,
  valuesQuestion,
} from '../../cabinet/proposals/proposal-decision';
import type { ProposalRecord } from '../../cabinet/proposals/proposal-types';
import { proposedDistanceM } from '../../cabinet/proposals/proposal-values';
import { createResultRequests } from '../../calibration/shots/entry/result-requests';
import { shotOfRecord } from '../../calibration/shots/entry/save-result';
import { shotSpokenOf } from '../../calibration/shots/entry/spoken-result';
import { ask, isConfirmed } from '../../core/asking';
import type { Core } from '../../core/core';
import { createOtherPhones } from '../../core/other-phones';
import { findItem } from '../../document/items/items';
import { type PersonalItemKind, type PersonalItemRef, personalItemLabel } from '../../document/items/kinds';
import { lifecycleOf } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { createRemoteCatalogClient } from '../../records/catalog/client';
import { createFormRequests, hasForm, type TypedOver } from '../../records/form-requests';
import { PUT_AWAY } from '../../records/forms/save-record';
import { createReloading } from '../../reloading/reloading';
import { errorText } from '../../shared/error-text';
import { membersOf, textOf } from '../../shared/stored-values';
import { distanceText } from '../../shared/units';
import { createPlaceNews } from './place-news';
import { PLACE_OF_KIND } from './places';

interface WorkspaceState {
  /** The item that is open in the editor. */
  editorTarget: PersonalItemRef | null;
  /** Where that was put away when it was opened, if it was. */
  placeThen: string;
}

const NOTHING_OPEN: WorkspaceState = { editorTarget: null, placeThen: '' };

/** What the cabinet and the record screens can do. */
export function createWorkspace(core: Core) {
  const { documents, session, navigation, request, alert, platform } = core;
  const { files, dialogs } = platform;
  const { signInForm, serverRevision } = core.subject(createAccount);
  const { hearFirst } = core.subject(createOtherPhones);
  const state = createStore<WorkspaceState>(() => NOTHING_OPEN);
  session.onAccountChange(() => state.setState(NOTHING_OPEN));

  const placeOf = (target: PersonalItemRef): string => {
    const item = findItem(documents.latest(), target);
    return item ? PUT_AWAY[lifecycleOf(item).state] : '';
  };

  const tellOf = createPlaceNews(core);
  const actions = createCabinetActions({
    documents,
    dialogs,
    verifiedAccountId: () => session.getState().verifiedAccountId,
    signInEmail: () => signInForm.getState().email,
    serverRevision,
    appPrivateRoots: [files.documents, files.cache],
    deletePrivateFile: privateFileDeletion(files),
    report: tellOf,
    itemsChanged(refs) {
      const { editorTarget } = state.getState();
      const isOpen = refs.some(({ kind, id }) => kind === editorTarget?.kind && id === editorTarget.id);
      if (isOpen) state.setState({ editorTarget: null });
    },
  });
  const cabinet = {
    ...actions,
    /** Another phone may have changed what is about to be deleted for good. */
    confirmEmptyTrash: () => hearFirst().then(actions.confirmEmptyTrash),
    confirmPermanentDeletion: (target: PersonalItemRef) =>
      hearFirst().then(() => actions.confirmPermanentDeletion(target)),
  };

  return {
    ...state,
    cabinet,
    catalogClient: createRemoteCatalogClient(request, platform.timers),

    restore: (record: PersonalItemRef) => cabinet.applyLifecycleChange(record, 'restore'),

    openRecordKind(kind: PersonalItemKind): void {
      if (hasForm(kind)) {
        core.subject(createFormRequests).open({ kind });
        return;
      }
      if (kind === 'reloadBatch') core.subject(createReloading).askForNextBatch();
      navigation.goTo(PLACE_OF_KIND[kind]);
    },

    openForm({ kind, id }: PersonalItemRef, typedOver?: TypedOver): void {
      if (!typedOver) state.setState({ editorTarget: null });
      if (hasForm(kind)) core.subject(createFormRequests).open({ kind, id, typedOver });
      if (kind === 'reloadBatch') {
        core.subject(createReloading).openBatch(id);
        navigation.goTo(PLACE_OF_KIND[kind]);
      }
      const shotEventId = kind === 'dopeRecord' && shotOfRecord(documents.latest(), id);
      if (shotEventId) core.subject(createResultRequests).enterResult(shotEventId);
    },

    /** Opens the load that a proposal speaks of, wherever that was put; without one, a new load of its rifle. */
    openProposedLoad(proposal: ProposalRecord): void {
      const id = proposedLoadId(proposal, documents.latest());
      const rifleId = textOf(proposal.payload.rifleId);
      core.subject(createFormRequests).open({ kind: 'load', ...(id ? { id } : rifleId && { rifleId }) });
    },

    /** Opens the form of the very shot that a spoken result is about. */
    enterSpokenResult(proposal: ProposalRecord): void {
      const { calibration, rifles, loads, settings } = documents.latest();
      const [rifleId, loadId] = [textOf(proposal.payload.rifleId), textOf(proposal.payload.loadId)];
      const distanceM = proposedDistanceM(proposal);
      const shot = shotSpokenOf(calibration, { rifleId, loadId, distanceM, spokenAt: proposal.createdAt });
      if (shot) {
        core.subject(createResultRequests).enterResult(shot.id);
        return;
      }
      const nameIn = (records: readonly { id: string; name: string }[], id: string) =>
        records.find((record) => record.id === id)?.name ?? '—';
      const place = distanceM === null ? '' : ` at ${distanceText(distanceM, settings)}`;
      alert(
        'No such shot waits for its result',
        `No shot of that day${place} with ${nameIn(rifles, rifleId)} / ${nameIn(loads, loadId)} waits for one. A result belongs to the solution that was shot: calculate on the Solution tab, press I USED / SHOT THIS SOLUTION, then enter what the target showed.`,
      );
    },

    editPersonalItem: (editorTarget: PersonalItemRef) =>
      state.setState({ editorTarget, placeThen: placeOf(editorTarget) }),
    closeEditor: () => state.setState({ editorTarget: null }),
    saveEdit(change: (current: LocalData) => LocalData, saved: PersonalItemRef): void {
      if (!documents.commit(change)) {
        throw new Error('The local save was not confirmed. Your form is retained.');
      }
      const item = findItem(documents.latest(), saved);
      if (!item) return;
      const name = personalItemLabel(saved.kind, membersOf(item), documents.latest());
      const place = placeOf(saved);
      tellOf(place ? `${name} is saved, and still ${place}.` : `${name} is saved on this device.`, [saved]);
      // An edit restores nothing by itself. Who opened a record in use wouldn't look for it there.
      if (place === state.getState().placeThen) return;
      const question = {
        title: `Restore ${name}?`,
        message: `It was put away while you edited it. Your changes are saved, and it is ${place} now.`,
        confirm: 'RESTORE IT',
        cancel: 'LEAVE IT THERE',
      };
      if (place) ask(dialogs, question, () => cabinet.applyLifecycleChange(saved, 'restore'));
    },

    async reviewProposal(proposal: ProposalRecord, approve: boolean): Promise<void> {
      const problem = approve && approvalProblem(proposal, documents.latest());
      if (problem) alert('Proposal not approved', problem);
      const question = approve && !problem ? valuesQuestion(proposal, documents.latest()) : null;
      if (question && !(await isConfirmed(platform.dialogs, question))) return;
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
