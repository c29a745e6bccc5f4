import type { DocumentSettings } from '../../../document/local-data';
import { grouped } from '../../../shared/grouped';
import { withChosenUnits } from '../../../shared/units-in-text';
import { listed, spaced } from '../../../shared/words';
import { effectiveDevelopmentDispositions, exclusionOfObservation } from '../../model/evidence/dispositions';
import { mistakenShots, resultWithout, runWithout, takenBackShots } from '../../model/evidence/taken-back';
import type { DevelopmentDisposition } from '../../model/records/evidence-types';
import type { DevelopmentShot } from '../../model/records/run-types';
import { exclusionOfGroup, pointRows } from './columns';
import type { DevelopmentReportModel } from './report-model';
import type { ListItem } from './report-page';
import { groupText, twoDecimalText as shown } from './report-texts';

interface LeftOut {
  shot: DevelopmentShot;
  /** "velocity", "impact" or both. */
  what: string;
  why: DevelopmentDisposition;
}

/**
 * All that was recorded and doesn't count, with the reason: else a report has fewer shots than the chronograph, and nobody knows why. What
 * was taken back, such as shots that two phones have noted, was never fired there: told here, it would seem that a string was thrown out.
 */
export function leftOutShots(model: DevelopmentReportModel, units: DocumentSettings): ListItem[] {
  const { dispositions, runs } = model;
  const effective = effectiveDevelopmentDispositions(dispositions);
  const [takenBack, mistaken] = [takenBackShots(dispositions), mistakenShots(dispositions)];
  const rowsOf = pointRows(model);
  const fired = runs.map((run) => runWithout(run, takenBack));
  return fired.flatMap(rowsOf).flatMap(({ run, result, name }) => {
    const raw = new Set(resultWithout(result, mistaken).shots);
    const leftOut = result.shots.flatMap((shot): LeftOut[] => {
      const measured = { velocity: shot.velocityFps, impact: shot.impactXmm };
      const exclusions = (['velocity', 'impact'] as const).flatMap((metric) => {
        const ids = { runId: run.id, pointResultId: result.id, shotId: shot.id };
        const why = measured[metric] === null ? null : exclusionOfObservation({ effective, ...ids, metric });
        return why ? { metric, why } : [];
      });
      return [...grouped(exclusions, ({ why }) => `${why.reason} ${why.note}`).values()].map((alike) => ({
        shot,
        what: listed(alike.map(({ metric }) => metric)),
        why: alike[0]!.why,
      }));
    });
    const alike = grouped(leftOut, ({ shot, what, why }) =>
      [what, why.reason, why.note, raw.has(shot)].join('|'),
    );
    const whyOf = ({ reason, note }: DevelopmentDisposition, isRaw = true) =>
      [run.label, spaced(reason), !isRaw && 'not among the raw values either', note && `“${note}”`]
        .filter(Boolean)
        .join(' · ');
    const group = groupText(result, units);
    const ofGroup = group && exclusionOfGroup({ run, result }, effective);
    const leftOutGroup = ofGroup ? [{ lead: name, text: `· ${group}`, note: whyOf(ofGroup) }] : [];
    const ofShots = [...alike.values()].map((shots): ListItem => {
      const [{ shot, what, why }] = shots as [LeftOut];
      const numbers = listed(shots.map((each) => String(each.shot.shotNumber)));
      const fps = shots.flatMap((each) => each.shot.velocityFps ?? []).map(shown);
      return {
        lead: name,
        text: [
          `· ${what} of ${shots.length === 1 ? 'shot' : 'shots'} ${numbers}`,
          fps.length > 0 && withChosenUnits(`${fps.join(', ')} fps`, units),
        ]
          .filter(Boolean)
          .join(' · '),
        note: whyOf(why, raw.has(shot)),
      };
    });
    return [...leftOutGroup, ...ofShots];
  });
}
