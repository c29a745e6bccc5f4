import { createWorld } from '../../account/record-sync/testing/world';
import { clickRadians, RADIANS_PER_MOA } from '../../ballistics/angles';
import { createDefaultEnvironment } from '../../ballistics/environment/environment';
import { calculateBallistics } from '../../ballistics/firing-solution';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { clicksToCentre } from '../../ballistics/missing-at-zero';
import { exampleLoad, exampleRifle } from '../../ballistics/testing/firing-solution-examples';
import { timeOfNextEntry } from '../../calibration/ledger/ledger-time';
import type { LedgerStep } from '../../calibration/ledger/step';
import { fitRangeDaySteps, freezeFittedCandidate } from '../../calibration/proposals/propose-candidate';
import { decideProposal } from '../../calibration/proposals/review';
import { zeroQuestion } from '../../calibration/proposals/zero-before-fit';
import { completeRangeDay } from '../../calibration/range-day/controls';
import { rangeDayInUse } from '../../calibration/range-day/lifecycle';
import { startPlannedRangeDay } from '../../calibration/range-day/start';
import { missBeforeFit } from '../../calibration/shots/before-it-counts';
import { fireSolution } from '../../calibration/shots/fire';
import { learnedMisses } from '../../calibration/shots/learned-miss';
import type { ResultEntries } from '../../calibration/shots/result-entries';
import { saveShotResult, withSavedResult } from '../../calibration/shots/save-result';
import { learnedText } from '../../calibration/shots/shot-texts';
import { withMissStanding, withWordOnZero } from '../../calibration/shots/word-on-zero';
import { zeroOfLoad } from '../../calibration/shots/zero-of-load';
import { zeroText } from '../../calibration/shots/zero-texts';
import { MEASURED } from '../../calibration/testing/measured-entries';
import { taken } from '../../calibration/testing/outing';
import type { Attempt } from '../../core/steps';
import { createDefaultData } from '../../document/defaults';
import type { LocalData } from '../../document/local-data';
import { rifles } from '../../records/document-parts';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { correctionsOf, correctionText, dialsBeside } from '../../solution/beside-clicks';
import { calibrationCautions } from '../../solution/calibration-cautions';
import { firingContext } from '../../solution/firing-context';
import { sidedTextOf } from '../../ui/form/sides';

const STEPS = 14;
const DISTANCES = [100, 200, 300, 400, 500, 600, 700, 800];
const ZEROS = [100, 200];
const RANGE_DAYS = [
  [400, 600, 800],
  [300, 500, 700],
  [500, 700, 800],
] as const;
/** What no group of three tells from a hit, and half a click twice. */
const TOLERATED_MOA = 1.1;
/** How far off the centre of such a group may be. */
const MOST_LUCK_MOA = 0.3;
/** What is only reckoned from another distance may be off by more. */
const RECKONED_MOA = 1.3;

/** How a load really flies, and where it hits beside the first one at 100 m. */
interface Truth {
  muzzleVelocityFps: number;
  bcG7: number;
  offsetMoa: number;
}

/** A result that tells the truth of now. */
interface Seen {
  loadId: string;
  distanceM: number;
}

/**
 * A shooter whose rifle follows physics, and who dials, enters and says what is true. What the page then offers must hit where it
 * was shot, and what it reckons for other distances must not lie.
 */
export async function simulate(seed: number): Promise<{ story: string[] }> {
  const { pick, between, chance, random } = createWorld(seed);
  const story: string[] = [];
  const tell = (what: string) => story.push(what);
  let air = { ...createDefaultEnvironment(), windSpeedKmh: 0, pressureHpa: between(850, 1025) };
  const ownRifle: RifleProfile = chance(0.5)
    ? exampleRifle
    : { ...exampleRifle, clickUnit: 'mil', manualClickUnit: 'mil', clickValue: 0.1, manualClickValue: 0.1 };
  const truths = new Map<string, Truth>();
  const loads: LoadProfile[] = ['load-1', 'load-2'].slice(0, between(1, 2)).map((id, index) => {
    truths.set(id, {
      muzzleVelocityFps: exampleLoad.muzzleVelocityFps + (chance(0.5) ? between(-60, 60) : 0),
      bcG7: exampleLoad.bcG7 * (chance(0.5) ? 1 - 0.12 * random() : 1),
      offsetMoa: index === 0 ? 0 : between(-3, 3),
    });
    return {
      ...exampleLoad,
      id,
      name: `Load ${index + 1}`,
      bullet: `${140 + index} gr match`,
      verified: false,
    };
  });
  for (const [id, truth] of truths) tell(`${id} is ${JSON.stringify(truth)}`);

  let document: LocalData = {
    ...createDefaultData(),
    rifles: [ownRifle],
    loads,
    activeRifleId: exampleRifle.id,
    activeLoadId: loads[0]!.id,
  };
  /** How much higher the rifle shoots with its scales at 0 than when it was zeroed at 100 m with the first load. */
  let scalesRad = 0;
  let seen: Seen[] = [];
  /** Nobody knows that the scope was moved: what was shot then misleads anybody. */
  let isKnocked = false;
  const isSteady = chance(0.5);

  /** What the turret must show to hit. */
  function neededRad(loadId: string, distanceM: number): number {
    const { offsetMoa, ...flight } = truths.get(loadId)!;
    const load = { ...exampleLoad, ...flight };
    const { elevationRadSigned } = calculateBallistics(exampleRifle, load, {
      ...air,
      targetDistanceM: distanceM,
    });
    return elevationRadSigned - offsetMoa * RADIANS_PER_MOA - scalesRad;
  }

  function open(loadId: string, distanceM: number) {
    const environment = { ...air, targetDistanceM: distanceM };
    const chosen = { ...document, activeLoadId: loadId, environment };
    const { calibratedRifle, calibratedLoad } = firingContext(chosen);
    const solution = calculateBallistics(calibratedRifle!, calibratedLoad!, environment);
    document = { ...chosen, lastSolution: solution };
    const corrections = correctionsOf(document, solution).filter(({ turret }) => turret === 'elevation');
    const misses = learnedMisses(document, solution).filter(({ turret }) => turret === 'elevation');
    return { solution, corrections, misses, zero: zeroOfLoad(document, solution) };
  }

  const clickRad = clickRadians(ownRifle);

  /** Everything that the page offers to dial; a range by its ends. */
  function offersOf({ solution, corrections, misses }: ReturnType<typeof open>): [number, number][] {
    const ranges = misses.flatMap(({ neededClicks }) =>
      neededClicks ? [[...neededClicks] as [number, number]] : [],
    );
    if (ranges.length > 0) return ranges;
    return dialsBeside(solution, corrections).map(({ elevationClicks: c }) => [c, c]);
  }

  const offMoa = ([least, most]: [number, number], rad: number): number =>
    Math.max(0, least * clickRad - rad, rad - most * clickRad) / RADIANS_PER_MOA;

  function readOut(page: ReturnType<typeof open>): string {
    const { solution, corrections, misses } = page;
    return [
      `${solution.elevationClicks} ${solution.elevationDirection}`,
      ...corrections.map(correctionText),
      ...misses.map((miss) => learnedText(miss)),
      zeroText(document, solution),
    ]
      .filter(Boolean)
      .join(' | ');
  }

  function check(): void {
    for (const { id } of document.loads) {
      for (const distanceM of DISTANCES) {
        const page = open(id, distanceM);
        const truth = neededRad(id, distanceM);
        const off = Math.min(...offersOf(page).map((offer) => offMoa(offer, truth)));
        const said = () =>
          `${id} at ${distanceM} m needs ${(truth / clickRad).toFixed(1)} clicks. The page says: ${readOut(page)}`;
        const isSeen = seen.some((each) => each.loadId === id && each.distanceM === distanceM);
        const isVague =
          calibrationCautions(firingContext(document), document.settings).length > 0 ||
          page.misses.some(({ neededClicks }) => !neededClicks) ||
          (page.zero?.state === 'unknown' && !!page.zero.turn);
        if (isSeen && !isVague && off > TOLERATED_MOA)
          throw new Error(`What was seen there is forgotten: ${said()}`);
        const isBetween =
          seen.some((each) => each.loadId === id && each.distanceM <= distanceM) &&
          seen.some((each) => each.loadId === id && each.distanceM >= distanceM);
        const isSilent = !isVague && page.misses.length === 0 && (!page.zero || page.zero.state === 'hits');
        if (isBetween && isSilent && off > RECKONED_MOA) throw new Error(`Nothing is said: ${said()}`);
        const isReckoned = page.misses.some(({ neededClicks }) => neededClicks);
        if (isReckoned && !isKnocked && off > RECKONED_MOA)
          throw new Error(`What is reckoned misses: ${said()}`);
      }
    }
  }

  const shoot = () => shootWith(pick(document.loads)!.id, pick(DISTANCES)!);

  function shootWith(id: string, distanceM: number): void {
    const page = open(id, distanceM);
    const { solution } = page;
    const [least, most] = pick(offersOf(page))!;
    const dial = chance(0.5) ? signedOf(solution) : Math.round((least + most) / 2);
    const { calibratedRifle: rifle, calibratedLoad: load } = firingContext(document);
    const fired = taken(
      fireSolution(document.calibration, {
        ...{ solution, rifle, load, staleReasons: [], elevationDial: `${dial}`, windDial: '0' },
        currentTargetId: 'QNT-000000000000',
        usedAt: timeOfNextEntry(document),
      }),
    );
    document = { ...document, calibration: fired.ledger };
    const luckRad = (random() - random()) * MOST_LUCK_MOA * RADIANS_PER_MOA;
    const highCm = Math.tan(dial * clickRad + luckRad - neededRad(id, distanceM)) * distanceM * 100;
    const entries = { ...MEASURED, impactVertical: sidedTextOf(highCm.toFixed(1)), shotCount: '5' };
    const shot = fired.ledger.shotEvents.at(-1)!;
    const enter = (typed: typeof entries, correctedId: string | null = null) =>
      saveResult(shot.id, typed, correctedId);
    if (chance(0.15)) {
      // Typed to the wrong side, and corrected.
      const wrong = { ...entries, impactVertical: sidedTextOf((-highCm).toFixed(1)) };
      enter(wrong);
      enter(entries, document.calibration.dopeObservations.at(-1)!.id);
    } else enter(entries);
    seen = [...seen, { loadId: id, distanceM }];
    tell(`shoots ${id} at ${distanceM} m with ${dial}: ${highCm.toFixed(1)} cm high`);
  }

  function saveResult(shotId: string, entries: ResultEntries, correctedId: string | null): void {
    const saved = taken(
      saveShotResult(
        document.calibration,
        shotId,
        entries,
        timeOfNextEntry(document),
        correctedId,
        undefined,
        document.zeroings,
      ),
    );
    document = {
      ...document,
      calibration: saved.ledger,
      dopeRecords: withSavedResult(document.dopeRecords, saved),
    };
  }

  /** Says what is true of the zero, or zeroes the scope as the page asks for. */
  function answer(): void {
    const { id } = pick(document.loads)!;
    const { solution, zero } = open(id, pick(DISTANCES)!);
    if (!zero || zero.state === 'hits') return;
    const { zeroDistanceM } = solution.inputs;
    if (zero.state === 'misses') {
      if (chance(0.5)) {
        document = withMissStanding(document, solution);
        tell(`says that the scope wasn't zeroed since ${id} missed`);
        return;
      }
      turnScales(clicksToCentre(zero.result.missingClicks).elevation * clickRad);
      document = withWordOnZero(document, solution, true);
      tell(`zeroes the scope as ${id} needs it`);
      return;
    }
    const missedMoa = Math.abs(neededRad(id, zeroDistanceM)) / RADIANS_PER_MOA;
    if (missedMoa < 0.3) {
      document = withWordOnZero(document, solution, false);
      tell(`says that ${id} hits at the zero`);
    } else zeroAt(id, zeroDistanceM);
  }

  function turnScales(byRad: number): void {
    scalesRad += byRad;
    seen = [];
  }

  function knock(): void {
    const upMoa = between(-4, 4);
    turnScales(upMoa * RADIANS_PER_MOA);
    isKnocked = true;
    tell(`knocks the scope: ${upMoa} MOA`);
  }

  /** Turns the scope until the load hits there, as near as its clicks allow. */
  function zeroAt(loadId: string, zeroDistanceM: number): void {
    turnScales(Math.round(neededRad(loadId, zeroDistanceM) / clickRad) * clickRad);
    const [rifle] = document.rifles;
    if (rifle!.zeroDistanceM !== zeroDistanceM) {
      const changed = { ...rifle!, zeroDistanceM, updatedAt: timeOfNextEntry(document) };
      document = { ...document, rifles: rifles.edited!(document.rifles, [changed]) as LocalData['rifles'] };
    }
    const { solution } = open(loadId, zeroDistanceM);
    document = withWordOnZero(document, solution, true);
    tell(`zeroes the scope at ${zeroDistanceM} m with ${loadId}`);
  }

  function waitForOtherAir(): void {
    air = { ...air, temperatureC: between(-10, 35), pressureHpa: air.pressureHpa + between(-12, 12) };
    tell(`shoots on at ${air.temperatureC} °C and ${air.pressureHpa} hPa`);
  }

  /** Measures the velocity, and enters it. */
  function measure(): void {
    const { id } = pick(document.loads)!;
    const { muzzleVelocityFps } = truths.get(id)!;
    const updatedAt = timeOfNextEntry(document);
    const loads = document.loads.map((load) =>
      load.id === id ? { ...load, muzzleVelocityFps, updatedAt } : load,
    );
    document = { ...document, loads };
    // Whether it was so on the day of a shot, too, nobody knows.
    seen = seen.filter(({ loadId }) => loadId !== id);
    tell(`measures ${id}: ${muzzleVelocityFps} fps`);
  }

  /** From the plan to the calibration in force, as far as the app goes along and the truth allows. */
  function calibrate(): void {
    const { id } = pick(document.loads)!;
    const [near, far, blind] = pick(RANGE_DAYS)!;
    const { solution } = open(id, near);
    const [rifle, load] = [document.rifles[0]!, document.loads.find((each) => each.id === id)!];
    if (missBeforeFit(document, solution)) return;
    const actor = () => ({ at: timeOfNextEntry(document), actorId: 'owner@example.org' });
    const take = <Step extends LedgerStep>(attempt: Attempt<Step>): boolean => {
      if (attempt.refusal) tell(`  refused: ${attempt.refusal.message.split('\n', 1)[0]}`);
      else document = { ...document, calibration: attempt.ledger };
      return !attempt.refusal;
    };
    const rows = [near, far, blind].map((distanceM) => ({
      id: `row-${distanceM}`,
      distanceM,
      purpose: 'trajectory_validation' as const,
      evidenceRole: distanceM === blind ? ('blind_holdout' as const) : ('calibration_fit' as const),
    }));
    tell(`begins a Range Day with ${id}`);
    if (!take(startPlannedRangeDay(document.calibration, { rows, rifle, load, paperSize: 'a4' }, actor())))
      return;
    const day = rangeDayInUse(document.calibration)!;
    const isApplied = () => {
      for (const distanceM of [near, far]) shootWith(id, distanceM);
      const question = zeroQuestion(document, rangeDayInUse(document.calibration)!);
      if (question && Math.abs(neededRad(id, rifle.zeroDistanceM)) > 0.3 * RADIANS_PER_MOA) return false;
      if (question) document = question.withYes(document);
      const steps = fitRangeDaySteps(document.calibration);
      let step = steps.next();
      while (!step.done) step = steps.next();
      if (step.value.refusal) return false;
      if (!take(freezeFittedCandidate(document.calibration, step.value.fit, actor()))) return false;
      shootWith(id, blind);
      const { id: proposalId } = document.calibration.calibrationProposals.at(-1)!;
      return (['evaluate', 'review', 'apply'] as const).every((action) => {
        const proposal = document.calibration.calibrationProposals.find((each) => each.id === proposalId)!;
        return take(decideProposal(document.calibration, action, { proposal, note: '', ...actor() }));
      });
    };
    const isDone = isApplied();
    take(completeRangeDay(document.calibration, day.id, actor()));
    tell(isDone ? `  applies what it has found of ${id}` : '  ends without a calibration');
  }

  const moves: [weight: number, move: () => void][] = [
    [6, shoot],
    [2, answer],
    [1, waitForOtherAir],
    [1, measure],
    [1, calibrate],
    [isSteady ? 0 : 1, knock],
    [1, () => zeroAt(pick(document.loads)!.id, pick(ZEROS)!)],
  ];
  const bag = moves.flatMap(([weight, move]) => Array.from({ length: weight }, () => move));
  try {
    for (let step = 0; step < STEPS; step += 1) {
      pick(bag)!();
      check();
    }
    return { story };
  } catch (error) {
    throw new Error(`Seed ${seed}: ${(error as Error).message}\n${story.join('\n')}`, { cause: error });
  }
}

const signedOf = ({ elevationClicks, elevationDirection }: BallisticSolution): number =>
  elevationDirection === 'DOWN' ? -elevationClicks : elevationClicks;
