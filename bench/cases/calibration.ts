/*
 * Times the calibration code: G7 fits, the screen's readings under changing wind, opening and
 * repairing a ledger, and what past shots say of misses and the zero. The fit, wind, miss and zero
 * cases make their data in their first run and keep it in a closure, so that run is slower than
 * the rest. The ledger cases share one stored text instead. Loading the module also adds
 * Array.prototype.at where the engine lacks it, before a case can run.
 */
import type { BallisticSolution } from '../../src/ballistics/firing-solution-types';
import { exampleLoad, exampleRifle } from '../../src/ballistics/testing/firing-solution-examples';
import {
  checkedLedger,
  createEmptyCalibrationLedger,
  normalizeCalibrationLedger,
  openedLedger,
} from '../../src/calibration/ledger/ledger';
import type { CalibrationLedger } from '../../src/calibration/ledger/ledger-types';
import { readablePart } from '../../src/calibration/ledger/readable-part';
import { listPendingObservationShots } from '../../src/calibration/ledger/shot-results';
import { fitG7Calibration } from '../../src/calibration/proposals/g7-fit';
import { rangeDayView } from '../../src/calibration/range-day/controls';
import { rangeDayInUse } from '../../src/calibration/range-day/lifecycle';
import { startPlannedRangeDay } from '../../src/calibration/range-day/start';
import { learnedMisses } from '../../src/calibration/shots/learned/learned-miss';
import { toldZero } from '../../src/calibration/shots/zero/told-zero';
import { ledgerOfYears } from '../../src/calibration/testing/ledger-of-years';
import { createShooter } from '../../src/calibration/testing/outing';
import { createDefaultData } from '../../src/document/defaults';
import type { LocalData } from '../../src/document/local-data';
import { normalizePersonalItemData } from '../../src/document/normalize';
import { atOnce } from '../../src/shared/in-turns';
import { firingContext } from '../../src/solution/firing-context';
import { sidedTextOf } from '../../src/ui/form/sides';
import type { BenchCase } from '../harness';

// The phone's engine here is an old build: it knows no `at`.
Array.prototype.at ??= function at<Item>(this: Item[], index: number): Item | undefined {
  // A negative index counts from the end: -1 on three items reads index 2. One too far back, such
  // as -4, reads index -1 and gives undefined.
  return this[index < 0 ? this.length + index : index];
};

/** A day with so many results, the farthest at 1000 m, on which the wind turned between the shots. */
function firedDay(resultCount: number) {
  const shooter = createShooter();
  const { rifle, load } = shooter;
  // Two results give 1000 and 600 m, five give 1000 down to 360 m in steps of 160; the nearest
  // stays above 200 m.
  const fitDistancesM = Array.from({ length: resultCount }, (_, i) => 1000 - (i * 800) / resultCount);
  // The extra row at 900.5 m comes last, so its index equals resultCount and it becomes the blind
  // holdout. It is planned but not fired below, and the half metre keeps it apart from the whole
  // distances of the fits used here.
  const rows = [...fitDistancesM, 900.5].map((distanceM, i) => ({
    id: `row-${i}`,
    distanceM,
    purpose: 'trajectory_validation' as const,
    evidenceRole: i < resultCount ? ('calibration_fit' as const) : ('blind_holdout' as const),
  }));
  // The planned day goes into the ledger first, then each shot is fired and given its result
  // before the next. The day is read again at the end, from the ledger that holds them all.
  shooter.take(startPlannedRangeDay(shooter.ledger, { rows, rifle, load, paperSize: 'a4' }, shooter.actor()));
  for (const distanceM of fitDistancesM) shooter.enterResult(shooter.fire(distanceM));
  return { ledger: shooter.ledger, day: rangeDayInUse(shooter.ledger)! };
}

function fitCase(resultCount: number): BenchCase {
  let fired: ReturnType<typeof firedDay> | undefined;
  return {
    name: `G7 fit of ${resultCount} results up to 1000 m`,
    run: () => {
      fired ??= firedDay(resultCount);
      fitG7Calibration(fired.ledger, fired.day);
    },
  };
}

/** The wind changes a hundred times, with everything on screen that reads the ledger. */
function windCase(name: string, ledgerOf: () => CalibrationLedger): BenchCase {
  let document: LocalData | undefined;
  let count = 0;
  return {
    name,
    run: () => {
      document ??= normalizePersonalItemData({
        ...createDefaultData(),
        rifles: [exampleRifle],
        loads: [exampleLoad],
        activeRifleId: exampleRifle.id,
        activeLoadId: exampleLoad.id,
        calibration: ledgerOf(),
      });
      for (let i = 0; i < 100; i += 1) {
        count += 1;
        // The count goes on across runs, so each run sets 1 to 99 and then 0, and no two changes
        // in a row set the same speed.
        const environment = { ...document.environment, windSpeedKmh: count % 100 };
        document = normalizePersonalItemData({ ...document, environment });
        firingContext(document);
        rangeDayView(document.calibration);
        listPendingObservationShots(document.calibration);
      }
    },
  };
}

let stored: string | undefined;

/** Opened as the phone has kept it; its history is proven once the first screen stands. */
function openLedger(): CalibrationLedger {
  stored ??= JSON.stringify(ledgerOfYears().ledger);
  // Parsing the text anew gives fresh objects each run, so nothing remembered for the objects of
  // an earlier run applies to them.
  return normalizeCalibrationLedger(JSON.parse(stored), undefined, openedLedger);
}

/** Somebody has changed one of its shots on the server. */
function sortOutDamage(): unknown {
  stored ??= JSON.stringify(ledgerOfYears().ledger);
  // The damage goes into a parsed copy; the stored text stays whole for openLedger, whichever case
  // runs first.
  const damaged = JSON.parse(stored);
  damaged.shotEvents[500].snapshot.rifle.name = 'Another rifle';
  return atOnce(readablePart(damaged));
}

/** What a load's groups at ten distances say against its clicks at the next one. */
function missCase(): BenchCase {
  let fired: { document: LocalData; shooter: ReturnType<typeof createShooter> } | undefined;
  let distanceM = 250;
  const fireAll = () => {
    const shooter = createShooter();
    for (let i = 0; i < 10; i += 1) shooter.enterResult(shooter.fire(300 + 50 * i));
    const { rifle, load, ledger: calibration } = shooter;
    return { shooter, document: { ...createDefaultData(), rifles: [rifle], loads: [load], calibration } };
  };
  return {
    name: 'what groups at ten distances say against the clicks for another one',
    run: () => {
      fired ??= fireAll();
      // Goes 251, 252 and on to 901, then back to 250, so a run never asks for the distance of the
      // run before.
      distanceM = distanceM > 900 ? 250 : distanceM + 1;
      learnedMisses(fired.document, fired.shooter.calculate(distanceM).solution);
    },
  };
}

/** Whoever has shot for years, and lately in winds that they misjudged, reads what that says of the zero. */
function zeroCase(): BenchCase {
  let fired: { document: LocalData; solution: BallisticSolution } | undefined;
  const fireAll = () => {
    let minute = 10;
    // Each call is a minute later than the last. There is room for 50 calls, from 08:10 to 08:59,
    // before the text stops being a valid time.
    const now = () => `2026-06-01T08:${minute++}:00.000Z`;
    const shooter = createShooter({ ledger: ledgerOfYears().ledger, now });
    for (const distanceM of [300, 400, 500, 600]) {
      const shot = shooter.fire(distanceM);
      // The sideways impact grows with the distance, from 15 at 300 m to 30 at 600 m.
      shooter.enterResult(shot, { impactHorizontal: sidedTextOf(`${distanceM / 20}`), shotCount: '2' });
    }
    const { rifle, load, ledger: calibration } = shooter;
    const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration };
    return { document, solution: shooter.calculate(350).solution };
  };
  return {
    name: 'what is told of the zero after a new result, with 1,000 shots',
    run: () => {
      fired ??= fireAll();
      const { document, solution } = fired;
      // New outer objects around the same records stand for a ledger that has just changed; the
      // solution is still the one from the first run.
      return toldZero({ ...document, calibration: { ...document.calibration } }, solution);
    },
  };
}

export const cases: BenchCase[] = [
  zeroCase(),
  missCase(),
  fitCase(2),
  fitCase(5),
  fitCase(10),
  windCase('100 wind changes, with an empty ledger', createEmptyCalibrationLedger),
  windCase('100 wind changes, with 1,000 shots and 20 range days', () => ledgerOfYears().ledger),
  { name: 'a ledger of 1,000 shots and 20 range days opened at the start', run: openLedger },
  { name: 'the same, and its history proven', run: () => checkedLedger(openLedger()) },
  { name: 'the same with a damaged shot, which is put aside', run: sortOutDamage },
];
