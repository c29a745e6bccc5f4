/*
 * Gives the notices asked at a stored batch the answers that can be tapped, and draws them above
 * the question of the recipe. An answer with a value is written straight into the documents, while
 * one that needs typing leads to the batch itself through the handler kept in the warned rounds.
 */
import { useCore, useSubject } from '../../core/core-context';
import { SOMETHING_ELSE } from '../../records/charges/counted-as';
import { heldAnswers, type PerhapsHeld } from '../../records/charges/held-rounds';
import type { OpenNote } from '../../records/charges/open-notes';
import { createWarnedRounds } from '../../records/charges/warned-rounds';
import type { WordsNotice } from '../../records/charges/words';
import { AsRecorded } from '../../records/screens/AsRecorded';
import type { KeptAnswer } from '../../ui/form/fields';
import { withHeldInBatch } from '../batch/say-held';
import { WhichRecipe } from './WhichRecipe';

interface BatchAnswersProps {
  batchId: string;
  asked: readonly (WordsNotice & Partial<OpenNote>)[];
}

/** Beneath what is asked at a stored batch: each answer that may be true of its rounds. */
export function BatchAnswers({ batchId, asked }: BatchAnswersProps) {
  const { documents } = useCore();
  const warned = useSubject(createWarnedRounds);
  function answersFor({ message, kept }: WordsNotice, held: PerhapsHeld): KeptAnswer[] {
    const all = heldAnswers(held);
    // An answer whose value is undefined can't be stored by a tap. With three answers of which one
    // has no value, two get buttons of their own and SOMETHING_ELSE stands for the third; when all
    // have values it is left out.
    const said = all.filter(({ value }) => value !== undefined);
    // It is typed where the notes stand.
    const open = () => warned.getState().batches.open(batchId);
    return [
      ...(kept ? [{ label: kept, keeps: [message] }] : []),
      ...said.map((answer) => ({
        label: answer.label,
        keeps: [],
        leads: () => documents.update(withHeldInBatch(batchId, answer)),
      })),
      ...(said.length < all.length ? [{ label: SOMETHING_ELSE, keeps: [], leads: open }] : []),
    ];
  }
  // A notice without held passes through with no answers added, and held itself is taken off
  // either way.
  const withHeld = asked.map(({ held, ...notice }) =>
    held ? { ...notice, answers: answersFor(notice, held) } : notice,
  );
  return (
    <>
      <AsRecorded documents={documents} named={withHeld} />
      <WhichRecipe batchId={batchId} />
    </>
  );
}
