import { useDocument, useSubject } from '../../core/core-context';
import { useDeveloped } from '../../records/screens/RetoldVelocity';
import { isReadLater } from '../../shared/read-later';
import { withChosenUnits } from '../../shared/units-in-text';
import { createSolution } from '../solution';
import { openInUse } from '../velocity-in-use';
import { CautionLine } from './CautionLine';

/** Why the velocity in use may not be that of what is fired. */
export function useVelocityDoubt(): string | undefined {
  const developed = useDeveloped(useDocument((document) => document.activeLoadId));
  // The first screen doesn't wait for years of sessions, and is drawn again once they are read.
  return useDocument((document) =>
    isReadLater(document.chronographSessions) ? undefined : openInUse(document, developed)?.text,
  );
}

/** Tells it in the words of the load's card. */
export function VelocityCaution() {
  const { checkVelocity } = useSubject(createSolution);
  const settings = useDocument((document) => document.settings);
  const text = useVelocityDoubt();
  return text ? (
    <CautionLine onPress={checkVelocity} onStrong text={withChosenUnits(text, settings)} />
  ) : null;
}
