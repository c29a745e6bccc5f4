import { proposedPair } from '../../cabinet/proposals/proposal-decision';
import type { ProposalRecord } from '../../cabinet/proposals/proposal-types';
import type { ProposalDestination } from '../../cabinet/proposals/proposals';
import { ContextualProposalQueue } from '../../cabinet/screens/ContextualProposalQueue';
import type { Notice } from '../../core/asking';
import { useCore, useDocument, useSubject } from '../../core/core-context';
import { useFormPage } from '../../ui/form/FormPage';
import { createWorkspace } from './workspace';

/** Its form stands beneath the proposals, unless something else is open there. */
const NO_BATCH_FORM: Notice = {
  title: 'No form for a new batch',
  message: 'Select an active load, and finish the batch or photo that is open. The form is there then.',
};

/** The proposals that wait above the records they concern. */
export function Proposals({ destination }: { destination: ProposalDestination }) {
  const { dialogs } = useCore().platform;
  const { reviewProposal, openProposedLoad, enterSpokenResult } = useSubject(createWorkspace);
  const document = useDocument((latest) => latest);
  const page = useFormPage();
  function enter(proposal: ProposalRecord) {
    if (proposal.kind === 'dope') enterSpokenResult(proposal);
    else if (proposal.kind !== 'reload') openProposedLoad(proposal);
    else if (!page?.showForm('reload-quick-batch')) dialogs.show(NO_BATCH_FORM);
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
