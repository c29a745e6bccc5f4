/*
 * Shows the test points of one run as a list in which at most one stands open, with notices and
 * chronograph sessions above it and the closing and earlier results below. The rows come from the
 * run editor's content less the shots that were taken back, while the notices and the excluded
 * shots are worked out from the place handed in. Which point is open is state of this component:
 * it starts at the next point to shoot, moves when the form's guide wants a field of another
 * point, and otherwise follows the presses on the rows.
 */
import { useCallback, useEffect, useMemo, useState } from 'react';
import { useStore } from 'zustand';
import { useFormState } from '../../../ui/form/Form';
import { LdSection } from '../../../ui/strong/panels';
import { needsOf } from '../../model/analysis/rule-needs';
import {
  developmentObservationIncluded,
  effectiveDevelopmentDispositions,
} from '../../model/evidence/dispositions';
import { runWithout } from '../../model/evidence/taken-back';
import type { DevelopmentStep } from '../../model/records/plan-types';
import { nextPoint } from '../../run-editor/points';
import { isAtPoint } from '../../run-editor/run-fields';
import type { Places } from '../../workbench/place';
import { noticeOfRun } from '../../workflow/still-published';
import { StandingNotice } from '../Notices';
import { RetoldLoads } from '../outcome/RetoldLoads';
import { ShotWith } from '../ShotWith';
import { ChronographSessions } from './ChronographSessions';
import { CountedTwiceNotice } from './CountedTwiceNotice';
import { DrawnOrder } from './DrawnOrder';
import { EarlierResults } from './EarlierResults';
import { OutlivedSessions } from './OutlivedSessions';
import { PlacedApartNotice } from './PlacedApartNotice';
import { PointPart } from './PointPart';
import { ResultsIn } from './ResultsIn';
import { useRunContent, useRunEditor, useRunName } from './run-context';

/** What was measured at each test point. One is open at a time: first the next to shoot, then where the user is led. */
export function ResultsView({ place, step }: { place: Places['run']; step: DevelopmentStep }) {
  const editor = useRunEditor();
  const saved = useRunContent((content) => content.run);
  const takenBack = useRunContent((content) => content.takenBack);
  const results = useMemo(() => runWithout(saved, takenBack).results, [saved, takenBack]);
  const runName = useRunName(step);
  // Asked at the first drawing alone, so the open point doesn't jump ahead by itself while results
  // are entered.
  const [openId, setOpenId] = useState(() => nextPoint(editor.getState().content));
  // The selector gives back an id and not the result object, so a guide that moves between two
  // fields of one point causes no new drawing here.
  const wantedId = useStore(
    useFormState().guide,
    ({ wanted }) => results.find(({ id }) => wanted !== null && isAtPoint(wanted, id))?.id,
  );
  // Runs when the wanted id changes, not at every drawing, so a point that was closed by hand
  // stays closed. An undefined id leaves the open one as it is.
  useEffect(() => {
    if (wantedId) setOpenId(wantedId);
  }, [wantedId]);
  // Pressing the open point sets null, which closes it and opens no other. Working from the
  // previous state lets the callback stay the same object for each row.
  const toggle = useCallback((id: string) => setOpenId((open) => (open === id ? null : id)), []);
  const { run, snapshot } = place;
  // The ids of shots whose velocity doesn't count. The question is put for the velocity metric, so
  // this set says nothing of impacts.
  const excludedShots = useMemo(() => {
    const effective = effectiveDevelopmentDispositions(snapshot.dispositions);
    const isExcluded = (pointResultId: string, shotId: string) =>
      !developmentObservationIncluded({
        effective,
        runId: run.id,
        pointResultId,
        shotId,
        metric: 'velocity',
      });
    // Giving an id or an empty list filters and maps in one go. The points end up in one flat set,
    // so a row looks up a shot by its id alone.
    return new Set(
      run.results.flatMap(({ id, shots }) =>
        shots.flatMap((shot) => (isExcluded(id, shot.id) ? shot.id : [])),
      ),
    );
  }, [run, snapshot.dispositions]);
  // Whoever has loaded them by older limits is about to fire them.
  const overruled = useMemo(() => noticeOfRun(place), [place]);
  // Tied to the id, so the list stays the same object when the run is replaced by a newer record
  // of itself.
  const shown = useMemo(() => [run.id], [run.id]);
  const needed = useMemo(() => needsOf(step).flatMap(({ fields = [] }) => fields), [step]);
  return (
    <LdSection eyebrow="MANUAL RESULTS · CHRONOGRAPH OPTIONAL" title="Every test point">
      <StandingNotice text={overruled} />
      <DrawnOrder run={run} step={step} />
      <ShotWith place={place} runIds={shown} />
      <CountedTwiceNotice place={place} />
      <PlacedApartNotice place={place} />
      <RetoldLoads place={place} />
      <ChronographSessions place={place} />
      <OutlivedSessions place={place} />
      {results.map((result, i) => (
        <PointPart
          excludedShots={excludedShots}
          hasCycles={step.kind === 'magazine_function'}
          isOpen={result.id === openId}
          key={result.id}
          needed={needed}
          nextId={results[i + 1]?.id}
          onOpen={toggle}
          place={i + 1}
          result={result}
          runName={runName}
        />
      ))}
      <ResultsIn place={place} step={step} />
      <EarlierResults place={place} />
    </LdSection>
  );
}
