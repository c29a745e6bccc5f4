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
  const { question, answers } = saidOfEnded(ended, documents.latest());
  const [{ of, id }] = ended.seen as [(typeof ended.seen)[number]];
  return (
    <TopNotice text={question}>
      <View style={buttonStyles.buttonRow}>
        {answers.map(({ label, change }, i) => (
          <Button
            key={label}
            label={label}
            onPress={() => {
              ignoreSecondTap();
              documents.update(change);
            }}
            style={buttonStyles.buttonGrow}
            variant={i > 0 ? 'secondary' : undefined}
          />
        ))}
        <Button
          label="LOOK AT IT"
          onPress={() => (of === 'loads' ? open({ kind: 'load', id }) : warned[of].open(id))}
          style={buttonStyles.buttonGrow}
          variant="secondary"
        />
      </View>
    </TopNotice>
  );
}
