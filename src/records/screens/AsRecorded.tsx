/*
 * Turns the open questions about some words into one row of buttons. Answers with the same label
 * share a button, so one press settles them for every notice that offers them. A press first
 * stores what the answers keep, then runs whatever they lead to.
 */
import type { DocumentStore } from '../../document/document-store';
import { grouped } from '../../shared/grouped';
import { Button } from '../../ui/Button';
import { FewAtFirst } from '../../ui/FewAtFirst';
import { FEW_ANSWERS } from '../../ui/form/DoubtAnswers';
import { answerTo, withConfirmed } from '../called-right';
import type { WordsNotice } from '../charges/words';

interface AsRecordedProps {
  named: readonly WordsNotice[];
  documents: Pick<DocumentStore, 'update'>;
}

/** Stands beneath what is asked of words on rounds, or on a load: their owner knows what these hold. */
export function AsRecorded({ named, documents }: AsRecordedProps) {
  // A notice without its own answers gets one from its kept label, which confirms its message.
  // With neither, it adds no button.
  const all = named.flatMap(
    ({ words, message, kept, answers = kept ? [{ label: kept, keeps: [message] }] : [] }) =>
      answers.map(({ label, keeps, leads }, at) => ({
        label,
        leads,
        kept: keeps.map((each) => answerTo(each, words)),
        isLast: at === answers.length - 1,
      })),
  );
  return (
    <FewAtFirst
      few={FEW_ANSWERS}
      isInUse={([, said]) => said.some(({ isLast }) => isLast)}
      items={[...grouped(all, ({ label }) => label)]}
    >
      {([label, said]) => (
        <Button
          compact
          key={label}
          label={label}
          onPress={() => {
            // Everything kept goes into a single update, and answers that keep nothing cause none.
            const kept = said.flatMap((each) => each.kept);
            if (kept.length > 0) documents.update(withConfirmed(kept));
            for (const { leads } of said) leads?.();
          }}
          variant="ghost"
        />
      )}
    </FewAtFirst>
  );
}
