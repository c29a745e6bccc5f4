import { withLot } from '../../records/charges/names/words-of-name';
import { grouped } from '../../shared/grouped';
import { remembered } from '../../shared/remembered';
import { listed } from '../../shared/words';
import { isSound } from '../kinds/record-members';
import { isSameLot, type KnownOfLots, otherLotOf } from '../model/analysis/one-lot';
import { holdsResult } from '../model/analysis/run-evidence';
import { runWithout, takenBackShots } from '../model/evidence/taken-back';
import { named } from '../model/plans/plan-powders';
import { isOnePowder } from '../model/plans/powder';
import { roundCharges } from '../model/plans/round-charge';
import type { DevelopmentRevision, DevelopmentStep } from '../model/records/plan-types';
import type { DevelopmentRun } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { chargeText, type DevelopmentQuantity, grainsOf } from '../model/values/quantity';
import { plannedPowder } from './loaded-lots';
import type { Plans } from './plan-words';

// The same charge of another lot can raise the pressure. Whoever opens a new tin must hear that before the rounds are fired, not from their velocities.

interface Rounds {
  revision: DevelopmentRevision;
  step: DevelopmentStep;
  /** Whose boxes may say another lot than the plan; without it, the plan counts. */
  run?: Pick<DevelopmentRun, 'id'>;
  snapshot: KnownOfLots;
}

interface Loaded extends Rounds {
  snapshot: Plans & Pick<LoadDevelopmentSnapshot, 'runs' | 'dispositions' | 'developmentBatches'>;
}

/** What each test point gets, where its lot has a name. */
const ofNamedLots = ({ revision, step, run, snapshot }: Rounds) =>
  roundCharges(revision, step).flatMap(({ point, mayHold, limits }) => {
    const { powder, lot: planned } = plannedPowder(revision, step, point.id);
    const lot = (run && otherLotOf(run, point.id, snapshot)) || planned;
    return mayHold && lot ? [{ pointId: point.id, powder, lot, charge: mayHold, limits }] : [];
  });

/** The same of all that was shot, with whichever rifle and bullet. Each step of a plan is held to it. */
const shotWithLots = remembered((snapshot: Loaded['snapshot']) => {
  const takenBack = takenBackShots(snapshot.dispositions);
  return snapshot.runs.flatMap((run) => {
    const revision = snapshot.revisions.find(({ id }) => id === run.revisionId);
    const step = revision?.steps.find(({ id }) => id === run.stepId);
    const shot = runWithout(run, takenBack).results.filter(holdsResult);
    if (shot.length === 0 || !revision || !step || !isSound(revision)) return [];
    return ofNamedLots({ revision, step, run, snapshot })
      .filter(({ pointId }) => shot.some(({ testPointId }) => testPointId === pointId))
      .map((round) => ({ ...round, profileId: run.rifleProjectileProfileId }));
  });
});

type OfLot = ReturnType<typeof ofNamedLots>[number];

/** Where it isn't worked up to the lowest of these charges yet: a ladder may begin where the former lots' did. */
function chargeBeyond(
  ofLot: readonly OfLot[],
  ofThis: readonly OfLot[],
  ofOthers: readonly OfLot[],
): DevelopmentQuantity | undefined {
  const byCharge = [...ofLot].sort((a, b) => grainsOf(a.charge) - grainsOf(b.charge));
  const { charge, limits } = byCharge[0]!;
  const isLess = (other: DevelopmentQuantity | null) => !other || grainsOf(other) < grainsOf(charge);
  const isLadder = grainsOf(byCharge.at(-1)!.charge) > grainsOf(charge);
  const isBegun = isLadder && !ofOthers.some((each) => isLess(each.charge));
  const isKnown = !isLess(limits.publishedStartCharge) || ofThis.some((each) => !isLess(each.charge));
  return isBegun || isKnown ? undefined : charge;
}

/** Says with which lot nobody has worked up to these charges, where another one was tested; empty where there is none. */
export function newLotNotice(loaded: Loaded): string {
  const rounds = ofNamedLots(loaded);
  if (rounds.length === 0) return '';
  const { revision, snapshot } = loaded;
  const tested = shotWithLots(snapshot).filter(
    ({ profileId }) => profileId === revision.rifleProjectileProfileId,
  );
  return [...grouped(rounds, ({ powder, lot }) => withLot(powder, lot))]
    .flatMap(([name, ofLot]) => {
      const [{ powder, lot, limits }] = ofLot as [OfLot];
      const ofPowder = tested.filter((each) =>
        isOnePowder(named(each.powder), named(powder), snapshot.powders),
      );
      const ofThis = ofPowder.filter((each) => isSameLot(each.lot, lot));
      const ofOthers = ofPowder.filter((each) => !ofThis.includes(each));
      const charge = ofOthers.length > 0 && chargeBeyond(ofLot, ofThis, ofOthers);
      if (!charge) return [];
      const former = listed([...new Set(ofOthers.map((each) => `“${each.lot}”`))]);
      const start = chargeText(limits.publishedStartCharge);
      return `Nobody has worked up to ${chargeText(charge)} of ${name} yet: what was tested here is lot ${former}. The same charge of another lot can raise the pressure, so begin again at the start charge${start && `, ${start}`}.`;
    })
    .join('\n');
}

/**
 * The lots of a run that the same test isn't planned with by now: “lot A in place of B”. No analysis counts what was shot with the two
 * together.
 */
export function otherLotsIn(
  run: DevelopmentRun,
  planned: DevelopmentRevision,
  now: Rounds & { snapshot: Pick<Plans, 'powders'> },
): string[] {
  const { snapshot } = now;
  const step = planned.steps.find(({ id }) => id === run.stepId);
  const shot = run.results.filter(holdsResult);
  const loaded = step ? ofNamedLots({ revision: planned, step, run, snapshot }) : [];
  const byNow = ofNamedLots(now);
  const lots = loaded
    .filter(({ pointId }) => shot.some(({ testPointId }) => testPointId === pointId))
    .flatMap(({ powder, lot }) => {
      const same = byNow.find((each) => isOnePowder(named(each.powder), named(powder), snapshot.powders));
      return same && !isSameLot(same.lot, lot) ? `lot “${lot}” in place of “${same.lot}”` : [];
    });
  return [...new Set(lots)];
}
