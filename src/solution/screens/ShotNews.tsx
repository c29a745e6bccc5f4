/*
 * Draws the stack of caution lines that results, notes and doubts call for beside one firing
 * solution. Selectors read the document and the solution and give null, an empty list or an empty
 * text where there is nothing to tell, so a part without news draws nothing. The order of the JSX
 * is the order on screen. Repeated misses are grouped by shot and put into one sentence by
 * `whyText`, while `formOfDoubt` turns a velocity doubt into a form to open. A press writes
 * nothing here: it hands a request to another subject, asks a question, or calculates for another
 * distance.
 */
import { useMemo } from 'react';
import { Text } from 'react-native';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { createCalibration } from '../../calibration/calibration';
import { disputedOf } from '../../calibration/ledger/shot-results';
import { isDecisionDue } from '../../calibration/proposals/workflow';
import { createResultRequests } from '../../calibration/shots/entry/result-requests';
import { enteredTwiceText } from '../../calibration/shots/entry/same-shots-question';
import { openTwice } from '../../calibration/shots/flight-ledger';
import type { ContradictedResult } from '../../calibration/shots/learned/contradicted-result';
import {
  contradictedResult,
  doubtOfMiss,
  learnedMisses,
  quietMiss,
  unseenWind,
} from '../../calibration/shots/learned/learned-miss';
import { missEverywhereText } from '../../calibration/shots/learned/miss-everywhere';
import { resultsText } from '../../calibration/shots/learned/of-sender';
import type { RepeatedMiss } from '../../calibration/shots/learned/told-miss';
import {
  besideDeveloped,
  isZeroFirst,
  unmeasuredText,
  type VelocityDoubt,
} from '../../calibration/shots/learned/velocity-doubt';
import { windBeside } from '../../calibration/shots/learned/wind-then';
import { disputedResultText } from '../../calibration/shots/result-cards';
import {
  againstText,
  farOffText,
  learnedText,
  missText,
  wasCentred,
} from '../../calibration/shots/result-texts';
import { scopeQuestion, scopeQuestionText } from '../../calibration/shots/scope/scope-question';
import { WEATHER_UNKNOWN } from '../../calibration/shots/shot-texts';
import { useCore, useDocument, useSubject } from '../../core/core-context';
import { createDopeParts } from '../../records/dope-parts';
import { createFormRequests, type FormRequest } from '../../records/form-requests';
import { askIfChanged } from '../../records/rifle/settle-sight';
import { useDeveloped } from '../../records/screens/RetoldVelocity';
import { entriesOfMeasured } from '../../records/velocity/retold-velocities';
import { grouped } from '../../shared/grouped';
import { isNearlyAt } from '../../shared/near';
import { isReadLater } from '../../shared/read-later';
import { distanceText } from '../../shared/units';
import { withChosenUnits } from '../../shared/units-in-text';
import { textStyles } from '../../ui/styles/text';
import { notedResult, noteText } from '../noted-result';
import { createSolution } from '../solution';
import { openInUse } from '../velocity-in-use';
import { CautionLine } from './CautionLine';

/** The clicks that such a group needs now stand with the others: here is why. */
function whyText(
  misses: readonly RepeatedMiss[],
  { distanceM }: BallisticSolution,
  contradicted: ContradictedResult | null,
): string {
  // What a group asks for by itself stands with the clicks, beside those to dial.
  const toldOnce = misses.filter(
    ({ turret }, index) => misses.findIndex((each) => each.turret === turret) === index,
  );
  // The cast says that `misses` isn't empty. That holds because the caller passes groups, and a
  // group exists only once it has a miss in it. With misses on elevation, wind and elevation
  // again, `miss` is the first and `others` holds the wind one alone.
  const [miss, ...others] = toldOnce as [RepeatedMiss, ...RepeatedMiss[]];
  // The wind then is compared only for a shot from about this distance. Elsewhere the text stays
  // empty, and whether both turrets are spoken of rests on a miss on the wind turret.
  const wind = isNearlyAt(miss.shot.target.distanceM, distanceM) ? windBeside(misses) : '';
  const isOfBoth = wind !== '' || misses.some(({ turret }) => turret === 'wind');
  // A miss marked as untold ends here, without the weather or what speaks against it.
  // `isContradicted` in the component leaves such misses out for the same reason, or the
  // contradiction would be told nowhere.
  if (miss.isUntold) return learnedText(miss, ...others);
  // One miss without needed clicks, be it zero or no value, is enough to make this false. The
  // sentence then explains what was learned instead of what was missed.
  const isAskedAbove = misses.every(({ neededClicks }) => neededClicks) && !wasCentred(miss, isOfBoth);
  // Parts that don't apply are false or empty, and the filter drops them before joining, so no
  // double spaces or stray words get in. The last part has a text for either case: what another
  // result says against this shot, or how far off the misses are.
  return [
    isAskedAbove ? missText(miss, isOfBoth) : learnedText(miss, ...others),
    misses.some(({ isOfMany, isOfAll }) => isOfMany && (isAskedAbove || !isOfAll)) &&
      `Together with ${resultsText(miss, 'other results')}, that is no chance.`,
    isAskedAbove && wind,
    misses.some(({ isAirOpen }) => isAirOpen) && WEATHER_UNKNOWN,
    contradicted?.shot.id === miss.shot.id ? againstText(contradicted.other) : farOffText(misses),
  ]
    .filter(Boolean)
    .join(' ');
}

/** Where the value is that may have made a load miss. */
function formOfDoubt(
  { otherClick, gap, hitsFps }: VelocityDoubt,
  { rifleId, loadId }: BallisticSolution,
): FormRequest {
  // A click in doubt comes before the velocity: the rifle form opens with that field marked, and
  // the gap isn't looked at.
  if (otherClick) return { kind: 'rifle', id: rifleId, doubtful: otherClick.field };
  // `typeof null` is 'object', so null has to be ruled out by itself. With a measured gap the load
  // form opens with its entries filled in. Otherwise the velocity is marked as doubtful, and a
  // speed worked out from the hits is offered as whole feet: 2612.4 becomes "2612". Without such a
  // speed, or with 0, no entry is offered.
  const isMeasured = gap !== null && typeof gap === 'object';
  return {
    kind: 'load',
    id: loadId,
    ...(isMeasured
      ? { entries: entriesOfMeasured(gap) }
      : { doubtful: 'velocity', ...(hitsFps && { entries: { velocity: String(Math.round(hitsFps)) } }) }),
  };
}

/** What the shooter's own results and notes say of these clicks, with the way to where they stand. */
export function ShotNews({ solution }: { solution: BallisticSolution }) {
  const core = useCore();
  const { leadTo } = useSubject(createDopeParts);
  const { showResult, enterResult } = useSubject(createResultRequests);
  const { open: openForm } = useSubject(createFormRequests);
  const { enterCondition, shootAt } = useSubject(createSolution);
  const settings = useDocument((document) => document.settings);
  const ledger = useDocument((document) => document.calibration);
  // Worked out anew only when the ledger or the solution is another object, and not with each
  // drawing.
  const isDue = useMemo(() => isDecisionDue(ledger, solution.rifleId, solution.loadId), [ledger, solution]);
  const disputed = disputedOf(ledger, solution);
  const { askIfSame } = useSubject(createCalibration);
  // The document may hold doubled entries of other pairs. What counts is the rifle and load in the
  // snapshot of the later shot, not the pair that is active now.
  const twice = useDocument(openTwice).filter(
    ({ again: { shot } }) =>
      shot.snapshot.rifle.id === solution.rifleId && shot.snapshot.load.id === solution.loadId,
  );
  const misses = useDocument((document) => learnedMisses(document, solution));
  const quiet = useDocument((document) => quietMiss(document, solution));
  const contradicted = useDocument((document) => contradictedResult(document, solution));
  const isContradicted = ({ shot, isUntold }: RepeatedMiss) => !isUntold && shot.id === contradicted?.shot.id;
  // Decides who tells the contradiction. If a line of the misses below already carries it, the
  // separate line for it is left out, so it is read once.
  const isToldBelow = misses.some(isContradicted);
  const ofWind = useDocument((document) => unseenWind(document, solution));
  // The first screen doesn't wait for years of sessions, and is drawn again once they are read.
  const open = useDocument((document) =>
    isReadLater(document.chronographSessions) ? null : doubtOfMiss(document, solution),
  );
  const developed = useDeveloped(solution.loadId);
  // What was measured is weighed in here, after `open` was found. `isAskedAbove` below goes by
  // `open` itself, and is false while that is null, as it is before the sessions are read.
  const doubt = besideDeveloped(open, developed.measured);
  const isAskedAbove = useDocument((document) => open !== null && openInUse(document, developed) !== null);
  const alike = missEverywhereText(misses, solution);
  // Spread into a line's props. At the zero distance itself it gives nothing, so the line has no
  // action and no press. With clicks for 600 m and a zero at 100 m it gives "SET 100 m" and
  // calculates for 100 m.
  const wayToZero = (zeroDistanceM: number) =>
    isNearlyAt(solution.distanceM, zeroDistanceM)
      ? {}
      : {
          action: `SET ${distanceText(zeroDistanceM, settings)}`,
          onPress: () => void shootAt(zeroDistanceM),
        };
  // A solution can outlast its rifle in the document, and without the rifle there is no scope to
  // ask about.
  const asked = useDocument((document) => {
    const rifle = document.rifles.find(({ id }) => id === solution.rifleId);
    return rifle ? scopeQuestion(document, rifle) : null;
  });
  const noted = useDocument((document) => notedResult(document, solution));
  const note = useDocument((document) => noted && noteText(noted, solution, document));
  return (
    <>
      {disputed.map(({ shot }) => (
        <CautionLine
          action="SAY WHICH IS TRUE"
          key={shot.id}
          onPress={() => enterResult(shot.id)}
          onStrong
          text={disputedResultText(shot, settings)}
        />
      ))}
      {twice.map((each) => (
        <CautionLine
          action="SAY IF THEY ARE"
          key={each.again.shot.id}
          onPress={() => askIfSame(each)}
          onStrong
          text={enteredTwiceText(each, settings)}
        />
      ))}
      {asked && (
        <CautionLine
          action="SAY WHAT"
          isQuiet={!asked.isLikely}
          onPress={() => openForm({ kind: 'rifle', id: solution.rifleId })}
          onStrong
          text={scopeQuestionText(asked)}
        />
      )}
      {alike && (
        <CautionLine
          {...wayToZero(solution.inputs.zeroDistanceM)}
          onStrong
          text={withChosenUnits(alike, settings)}
        />
      )}
      {contradicted && !isToldBelow && (
        <CautionLine
          onPress={() => showResult(contradicted.shot.id)}
          onStrong
          text={withChosenUnits(`${missText(contradicted)} ${againstText(contradicted.other)}`, settings)}
        />
      )}
      {[...grouped(misses, ({ shot }) => shot.id)].map(([shotId, ofShot]) => (
        <CautionLine
          isQuiet={!ofShot.some((miss) => miss.isLarge || isContradicted(miss))}
          key={shotId}
          onPress={() => showResult(shotId)}
          onStrong
          text={withChosenUnits(whyText(ofShot, solution, contradicted), settings)}
        />
      ))}
      {quiet && (
        <CautionLine
          {...(quiet.isWindWrong
            ? { action: 'ENTER THE WIND', onPress: () => enterCondition('windSpeedKmh') }
            : { action: 'SHOW', onPress: () => showResult(quiet.shot.id) })}
          isQuiet={!quiet.isForLevelWind}
          onStrong
          text={withChosenUnits(`${missText(quiet, true)} ${quiet.why}`, settings)}
        />
      )}
      {ofWind !== '' && <Text style={textStyles.smallMutedOnDark}>{ofWind}</Text>}
      {doubt && (isZeroFirst(doubt) || doubt.otherClick || !isAskedAbove) && (
        <CautionLine
          isQuiet={!misses.some(({ isLarge }) => isLarge)}
          {...(isZeroFirst(doubt)
            ? wayToZero(doubt.zeroDistanceM)
            : {
                // Where a former click is known, the shooter is asked whether the scope was
                // changed. Otherwise the form that `formOfDoubt` names is opened.
                onPress: () =>
                  doubt.otherClick?.former
                    ? askIfChanged(core, solution.rifleId, doubt.otherClick.former)
                    : openForm(formOfDoubt(doubt, solution)),
              })}
          onStrong
          text={withChosenUnits(unmeasuredText(doubt), settings)}
        />
      )}
      {isDue && (
        <CautionLine
          onPress={() => leadTo('decisions')}
          onStrong
          text="A calibration of this load waits for APPLY or REJECT."
        />
      )}
      {noted && note && (
        <CautionLine action="SHOW" isQuiet onPress={() => showResult(noted.shot.id)} onStrong text={note} />
      )}
    </>
  );
}
