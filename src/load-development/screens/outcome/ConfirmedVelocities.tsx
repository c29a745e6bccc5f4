import { useDocument } from '../../../core/core-context';
import { roundTo } from '../../../shared/numbers';
import { withChosenUnits } from '../../../shared/units';
import { LdNotice } from '../../../ui/strong/panels';
import { cabinetLoadOf } from '../../model/accepted-load/cabinet-load';
import { confirmedLoads } from '../../model/accepted-load/same-rounds';
import type { Places } from '../../workbench/place';
import { useChosenUnits } from '../chosen-units';
import { velocityAt } from './AcceptedLoadReceipt';

/** What a confirmation measured, beside the velocity that its load is known by. */
export function ConfirmedVelocities({ place }: { place: Places['step'] }) {
  const { analysis, revision, step, snapshot } = place;
  const loads = useDocument((document) => document.loads);
  const units = useChosenUnits();
  if (!analysis) return null;
  return confirmedLoads(revision, step, snapshot).map(({ testPointId, load }) => {
    const { analysisRunId, testPointId: chosenId } = load.provenance;
    const source = snapshot.analyses.find(({ id }) => id === analysisRunId);
    const known =
      cabinetLoadOf(load, loads)?.muzzleVelocityFps || (source && velocityAt(chosenId, source, place).fps);
    const { fps } = velocityAt(testPointId, analysis, place);
    if (!fps || !known) return null;
    const text = `“${load.name}” is known by ${roundTo(known, 1)} fps. Here it had ${fps} fps.`;
    return <LdNotice key={testPointId}>{withChosenUnits(text, units)}</LdNotice>;
  });
}
