import { isNoGroup, resultsFor } from '../calibration/shots/learned/told-miss';
import { toldLedger } from '../calibration/shots/put-away';
import { besideSolution } from './beside-solution';
import { NEARLY_AS_FAR, OTHER_TEMPERATURE_C } from './temperature-notices';

/** Whether a group has been shot in such air about as far away: what it hit tells more than any velocity. */
export const isCheckedByGroup = besideSolution((document, solution): boolean => {
  const load = document.loads.find(({ id }) => id === solution.loadId);
  const { distanceM, inputs } = solution;
  return (
    !!load &&
    resultsFor(toldLedger(document), solution, load, '').some(
      (result) =>
        !isNoGroup(result) &&
        result.shot.target.distanceM >= NEARLY_AS_FAR * distanceM &&
        Math.abs(result.shot.snapshot.environment.temperatureC - inputs.environment.temperatureC) <
          OTHER_TEMPERATURE_C,
    )
  );
});
