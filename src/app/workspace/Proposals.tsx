import type { ProposalKind, ProposalRecord } from '../../cabinet/proposals/proposal-types';
import type { ProposalDestination } from '../../cabinet/proposals/proposals';
import { ContextualProposalQueue } from '../../cabinet/screens/ContextualProposalQueue';
import type { Notice } from '../../core/asking';
import { useCore, useDocument, useSubject } from '../../core/core-context';
import { useFormPage } from '../../ui/form/FormPage';
import { createWorkspace } from './workspace';

/** The forms that stand beneath the proposals of their page, and what to say while there is none. */
const FORMS: Readonly<Partial<Record<ProposalKind, { name: string; missing: Notice }>>> = {
  dope: {
    name: 'shot-result',
    missing: {
      title: 'No shot waits for its result',
      message:
        'A result belongs to the solution that was shot. Calculate on the Solution tab, press I USED / SHOT THIS SOLUTION, then enter what the target showed.',
    },
  },
  reload: {
    name: 'reload-quick-batch',
    missing: {
      title: 'No form for a new batch',
      message: 'Select an active load, and finish the batch or photo that is open. The form is there then.',
    },
  },
};

/** The proposals that wait above the records they concern. */
export function Proposals({ destination }: { destination: ProposalDestination }) {
  const { dialogs } = useCore().platform;
  const { reviewProposal, openProposedLoad } = useSubject(createWorkspace);
  const proposals = useDocument((document) => document.proposals);
  const settings = useDocument((document) => document.settings);
  const page = useFormPage();
  function enter(proposal: ProposalRecord) {
    const form = FORMS[proposal.kind];
    if (!form) openProposedLoad(proposal);
    else if (!page?.showForm(form.name)) dialogs.show(form.missing);
  }
  return (
    <ContextualProposalQueue
      destination={destination}
      onEnter={enter}
      onReview={reviewProposal}
      proposals={proposals}
      settings={settings}
    />
  );
}
