import { proposedLoadId, proposedPair } from '../../cabinet/proposals/proposal-decision';
import type { ProposalRecord } from '../../cabinet/proposals/proposal-types';
import type { ProposalDestination } from '../../cabinet/proposals/proposals';
import { ContextualProposalQueue } from '../../cabinet/screens/ContextualProposalQueue';
import type { Notice } from '../../core/asking';
import { useCore, useDocument, useSubject } from '../../core/core-context';
import { QUICK_FORM } from '../../reloading/book/kept-quick-forms';
import { loadsInUse } from '../../reloading/book/lists';
import { createReloading } from '../../reloading/reloading';
import { useFormPage } from '../../ui/form/FormPage';
import { createWorkspace } from './workspace';

/** Its form stands beneath the proposals, unless something else is open there. */
const NO_BATCH_FORM: Notice = {
  title: 'No form for a new batch',
  message: 'Select an active load, and finish the batch or photo that is open. The form is there then.',
};

const LOAD_GONE: Notice = {
  title: 'Its load isn’t there',
  message: 'This batch is of a load that was put away. Bring that back first, or reject the proposal.',
};

/** The proposals that wait above the records they concern. */
export function Proposals({ destination }: { destination: ProposalDestination }) {
  const { dialogs } = useCore().platform;
  const { reviewProposal, openProposedLoad, enterSpokenResult } = useSubject(createWorkspace);
  const document = useDocument((latest) => latest);
  const { beginQuickBatch } = useSubject(createReloading);
  const page = useFormPage();
  /** Another load may be in use by now than the one that was spoken of. */
  function enterBatch(proposal: ProposalRecord) {
    const loadId = proposedLoadId(proposal, document);
    if (loadId && !loadsInUse(document).some(({ id }) => id === loadId)) {
      dialogs.show(LOAD_GONE);
      return;
    }
    beginQuickBatch(loadId);
    if (!page?.showForm(QUICK_FORM)) dialogs.show(NO_BATCH_FORM);
  }
  function enter(proposal: ProposalRecord) {
    if (proposal.kind === 'dope') enterSpokenResult(proposal);
    else if (proposal.kind !== 'reload') openProposedLoad(proposal);
    else enterBatch(proposal);
  }
  return (
    <ContextualProposalQueue
      destination={destination}
      onEnter={enter}
      onReview={reviewProposal}
      pairOf={(proposal) => proposedPair(proposal, document)}
      proposals={document.proposals}
      settings={document.settings}
    />
  );
}
