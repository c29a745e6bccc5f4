/*
 * Checks that a shot written down later counts from the zero its rifle had on that day, not from
 * today's. A helper fires once in May, changes the zero from 100 m to 200 m in June and then
 * records notebook shots of the year before. Each recorded shot stays in the helper's document, so
 * the order of the calls matters.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { calculateBallistics } from '../ballistics/firing-solution';
import { createShooter } from '../calibration/testing/outing';
import { createDefaultData } from '../document/defaults';
import type { LocalData } from '../document/local-data';
import type { DialogRequest } from '../platform/dialogs';
import { rifles } from '../records/document-parts';
import { nowIso } from '../shared/times';
import { untypedDial } from './dial-choices';
import { factsOfDay } from './earlier-day';
import { firingContext } from './firing-context';
import { recordUsedSolution } from './record-used-solution';

// Only the date is faked; timers run as usual.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-05-02T10:00:00.000Z') }));
afterEach(() => void vi.useRealTimers());

/** A rifle that was zeroed at 100 m, shot, and is zeroed at 200 m by now. */
function atTheRange() {
  const shooter = createShooter({ now: nowIso });
  // Taken before the zero changes: these clicks belong to 100 m, and every noted shot is dialled
  // with them.
  const dialAt100 = untypedDial(shooter.calculate(400).solution, []);
  shooter.fire(300);
  // The clock has to move before the edit, so that the new zero is dated a month after the first
  // shot.
  vi.setSystemTime(Date.parse('2026-06-02T10:00:00.000Z'));
  const edited = { ...shooter.rifle, zeroDistanceM: 200, updatedAt: nowIso() };
  [shooter.rifle] = rifles.edited!([shooter.rifle], [edited]) as [typeof shooter.rifle];
  const { rifle, load, ledger } = shooter;
  let document: LocalData = {
    ...createDefaultData(),
    ...{ rifles: [rifle], loads: [load], activeRifleId: rifle.id, activeLoadId: load.id },
    calibration: ledger,
  };
  const titles: string[] = [];
  const messages: string[] = [];
  return {
    dialAt100,
    /** Writes down a shot from a notebook; gives the zeros that all of them count from. */
    note(shotOn: string, zero?: string): number[] {
      // A minute passes before each note, so that no two are recorded at the same time.
      vi.setSystemTime(Date.now() + 60_000);
      const { environment } = shooter.calculate(400).solution.inputs;
      const { baselineProfileVersionId: profileVersionId } = firingContext(document);
      // This solution counts from the present 200 m. A recorded shot that shows 100 m has
      // therefore been given the zero of its own day.
      const lastSolution = calculateBallistics(rifle, load, environment, { profileVersionId });
      document = { ...document, environment, lastSolution };
      const documents = {
        latest: () => document,
        commit(change: (now: LocalData) => LocalData) {
          document = change(document);
          return true;
        },
      };
      const dialogs = {
        show({ title, message = '' }: DialogRequest) {
          titles.push(title);
          messages.push(message);
        },
      };
      const ports = { documents, dialogs } as unknown as Parameters<typeof recordUsedSolution>[0];
      recordUsedSolution(ports, dialAt100, { shotOn, saidOfDay: { zero } });
      // The shot fired in May comes first in this list, so a single note already gives two
      // numbers.
      return document.calibration.shotEvents.map(({ snapshot }) => snapshot.calculation.inputs.zeroDistanceM);
    },
    titles,
    messages,
    offered: (day: string) =>
      factsOfDay(document, document.lastSolution!, day, {}).find(({ key }) => key === 'zero'),
  };
}

test('a hit from a notebook counts from the zero distance of its day', () => {
  const { note, offered, titles, messages } = atTheRange();
  expect(note('2025-10-12')).toEqual([100, 100]);
  expect(offered('2025-10-12')).toMatchObject({ value: '100' });
  // The day of the change itself already has the new zero.
  expect(offered('2026-06-02')).toMatchObject({ value: '200' });
  // Its dial is compared with the clicks from that zero.
  expect(note('2025-10-13', '300')).toHaveLength(2);
  // With a zero of 300 m the same dial is questioned, and the list stays at two shots: this one
  // was not kept.
  expect(titles).toEqual(['Solution used — pending result saved', 'Was this dialled?']);
  expect(messages.at(-1)).toContain('That counts from the 300\u00a0m zero of that day.');
  // The 300 m of the refused shot has left no trace here.
  expect(note('2025-10-14', '50')).toEqual([100, 100, 50]);
  // What was said of one day tells nothing of another.
  expect(['2025-10-14', '2025-10-15'].map((day) => offered(day)?.value)).toEqual(['50', '100']);
});
