import { View } from 'react-native';
import { useStore } from 'zustand';
import { useCore, useDocument, useSubject } from '../../core/core-context';
import { ignoreSecondTap } from '../../shared/second-tap';
import { Button, buttonStyles } from '../../ui/Button';
import { TopNotice } from '../../ui/TopNotice';
import { type EndedWarning, endedWarnings, saidOfEnded } from '../charges/ended-warnings';
import { createWarnedRounds } from '../charges/warned-rounds';
import { createFormRequests } from '../form-requests';

const NONE: readonly EndedWarning[] = [];

/** Asks about rounds of which nobody is warned any more, though nobody has said that they hold less. */
export function EndedWarnings() {
  const { documents } = useCore();
  const { open } = useSubject(createFormRequests);
  const warned = useStore(useSubject(createWarnedRounds));
  const isRead = useStore(documents, (state) => state.isRead);
  const [ended] = useDocument((document) => (isRead ? endedWarnings(document, warned) : NONE));
  if (!ended) return null;
  const { question, answers, look } = saidOfEnded(ended, documents.latest());
  const [{ of, id }] = ended.seen as [(typeof ended.seen)[number]];
  const openRecord = () => (of === 'loads' ? open({ kind: 'load', id }) : warned[of].open(id));
  function keep({ change, powder, isToLookUp }: (typeof answers)[number]) {
    ignoreSecondTap();
    documents.update(change);
    const boxes = ended!.seen.flatMap((seen) => (seen.of === 'runs' ? seen.id : []));
    if (powder && boxes.length > 0) warned.runs.savePowder?.(boxes, powder);
    if (isToLookUp) openRecord();
  }
  return (
    <TopNotice text={question}>
      <View style={buttonStyles.buttonRow}>
        {answers.map((answer, i) => (
          <Button
            key={answer.label}
            label={answer.label}
            onPress={() => keep(answer)}
            style={buttonStyles.buttonGrow}
            variant={i > 0 ? 'secondary' : undefined}
          />
        ))}
        <Button label={look} onPress={openRecord} style={buttonStyles.buttonGrow} variant="secondary" />
      </View>
    </TopNotice>
  );
}
