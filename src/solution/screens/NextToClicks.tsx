import { Text } from 'react-native';
import { useCore, useDocument, useSubject } from '../../core/core-context';
import { createFormRequests } from '../../records/form-requests';
import { Button } from '../../ui/Button';
import { textStyles } from '../../ui/styles/text';
import { firingContext } from '../firing-context';
import { createSolution } from '../solution';

/** Beside a rifle or load that was just saved: what comes next on the way to its first clicks. Nothing once there were some. */
export function NextToClicks({ savedId }: { savedId: string }) {
  const { navigation } = useCore();
  const { open, complete } = useSubject(createFormRequests);
  const { enterCondition } = useSubject(createSolution);
  const { activeRifle, activeLoad, compatibleLoads, profileReadiness } = useDocument(firingContext);
  const hadClicks = useDocument(({ lastSolution }) => lastSolution !== null);
  if (savedId !== activeRifle?.id && savedId !== activeLoad?.id) return null;
  if (!compatibleLoads.some(({ rifleId }) => rifleId === activeRifle?.id)) {
    return (
      <Next
        label="ADD ITS AMMUNITION"
        onPress={() => open({ kind: 'load' })}
        text="Next comes the ammunition that you shoot with it: the clicks depend on both. Have its box at hand."
      />
    );
  }
  if (hadClicks) return null;
  const [missing] = profileReadiness;
  if (activeLoad && missing) {
    return (
      <Next
        label="ENTER IT"
        onPress={() => complete(missing)}
        text={`One more thing is missing before there are clicks: ${missing}.`}
      />
    );
  }
  return (
    <Next
      label="GO TO MY CLICKS"
      onPress={() => navigation.goTo({ tab: 'solution' }, () => enterCondition('targetDistanceM'))}
      text="Next, say how far away your target is, and you get your clicks."
    />
  );
}

const Next = ({ text, label, onPress }: { text: string; label: string; onPress: () => void }) => (
  <>
    <Text style={textStyles.cardBody}>{text}</Text>
    <Button label={label} onPress={onPress} />
  </>
);
