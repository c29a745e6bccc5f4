/*
 * Tests the question of what was shot first after a barrel or scope was changed. Each test
 * prepares a shooter, lets askedAfter draw MountedSince and then change the rifle, and answers by
 * pressing buttons. The answers are written back into the app's document, so the expectations read
 * what the document and its ledger then say of each shot or session, not only what is on screen.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import type { SaveAnswer } from '../../records/forms/save-answers';
import type { RifleProfile } from '../../records/record-types';
import { barrelsAt, isOfThisBarrel } from '../../records/rifle/barrel';
import type { ChronographSession } from '../../records/velocity/chronograph-session';
import { renderIn } from '../../testing/render-in';
import { signedInApp } from '../../testing/signed-in-app';
import { flightLedger } from '../shots/flight-ledger';
import { createFiredRuns } from '../shots/scope/first-shot';
import { scopeQuestion, withFirstSessionFollowed } from '../shots/scope/scope-question';
import { createShooter } from '../testing/outing';
import { MountedSince } from './MountedSince';

const NONE: readonly SaveAnswer[] = [];
/**
 * getByRole throws unless exactly one button matches, so each press also checks that the choice is
 * offered, and offered once.
 */
const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }));

/** The question at a rifle that was changed after all that was shot. */
function askedAfter(
  shooter: ReturnType<typeof createShooter>,
  change: Partial<RifleProfile>,
  chronographSessions: ChronographSession[] = [],
) {
  // The ledger is taken as it stands now, so whatever a test fires has to be entered before this
  // call.
  const { rifle, load, ledger: calibration } = shooter;
  const { core } = signedInApp({ rifles: [rifle], loads: [load], calibration, chronographSessions });
  renderIn(
    core,
    <MountedSince
      answer={({ change: said }) => core.documents.update(said)}
      answers={NONE}
      rifleId={rifle.id}
    />,
  );
  // The change comes after the first draw and through an update, so that the app sees a rifle
  // being changed and not one that was always so. updatedAt is set last, and moves even when
  // `change` is empty.
  act(() =>
    core.documents.update((now) => ({
      ...now,
      rifles: now.rifles.map((each) => ({ ...each, ...change, updatedAt: shooter.now() })),
    })),
  );
  return core;
}

test('whoever tells late of a new barrel says what was shot with it first, in one press', () => {
  const shooter = createShooter();
  shooter.rifle = { ...shooter.rifle, barrelLengthMm: 610 };
  const core = askedAfter(shooter, { barrelLengthMm: 510 });
  // Nothing has been shot yet that could belong to either barrel, so there is nothing to ask.
  expect(screen.queryByRole('button')).toBeNull();
  const fired = ['2026-04-01', '2026-04-08'].map((day) => ({
    name: `Run of ${day}`,
    times: [{ savedAt: `${day}T18:00:00.000Z`, at: [day] }],
  }));
  const byRifle = () => new Map([[shooter.rifle.id, fired]]);
  // Puts the two runs in place of what the app would gather itself, which makes the question
  // appear.
  act(() => core.subject(createFiredRuns).setState({ byRifle }));
  press('What did you shoot first with the new barrel?: Nothing yet');
  press(/^8 April.*: Run of 2026-04-08$/);
  const [rifle] = core.documents.latest().rifles;
  // null stands for the barrel now on the rifle. With the run of 8 April named as its first, the
  // one of 1 April falls to the former barrel.
  expect(fired.map(({ times }) => barrelsAt(rifle, times[0]!).includes(null))).toEqual([false, true]);
});

test('rounds of half-known days are told apart, and the first of a barrel stays that once its day is known', () => {
  const shooter = createShooter();
  shooter.rifle = { ...shooter.rifle, barrelLengthMm: 610 };
  // Three ways of writing a day, from a season to nothing usable. The mean rises by one with each
  // session, 2600, 2601, 2602, so that the buttons can be told apart.
  const written = ["spring '22", '3/25', 'long ago'].map((capturedAt, i) => ({
    ...{ id: `session-${i}`, loadId: shooter.load.id, source: 'manual', fileName: 'Written by hand' },
    ...{ createdAt: shooter.now(), capturedAt, acceptedVelocitiesFps: [2600 + i], meanFps: 2600 + i },
  })) as ChronographSession[];
  const core = askedAfter(shooter, { barrelLengthMm: 510 }, written);
  press('What did you shoot first with the new barrel?: Nothing yet');
  // A session whose day can't be placed in time is not offered as the first of a barrel.
  expect(screen.queryByRole('button', { name: /long ago/ })).toBeNull();
  expect(screen.getByRole('button', { name: /^spring '22: Match load, mean 2600/ })).toBeTruthy();
  press(/^3\/25: Match load, mean 2601/);
  const ofNow = () => {
    const { rifles, chronographSessions } = core.documents.latest();
    return chronographSessions.map((session) => isOfThisBarrel(rifles[0], session));
  };
  // Spring '22 lies before the chosen session of 3/25, so it is of the former barrel; for 'long
  // ago' the answer stays open, which is null.
  expect(ofNow()).toEqual([false, true, null]);
  // Days given one after another to the session chosen as first, with whether it should still
  // count for the new barrel. Moving from March to February 2025 keeps it first; 2021 would put it
  // before the session of spring '22, which must stay with the former barrel.
  const days = [
    ['2025-03-15', true],
    ['2025-02-01', true],
    // One slip says nothing of what was shot meanwhile with the former one.
    ['2021-02-01', false],
    ['2025-02-01', true],
  ] as const;
  for (const [capturedAt, isOfNow] of days) {
    const [first, before, last] = core.documents.latest().chronographSessions as [
      ChronographSession,
      ChronographSession,
      ChronographSession,
    ];
    const chronographSessions = [first, { ...before, capturedAt }, last];
    // Needs the session as it was before the edit as well, to recognise that it was the one named
    // as first.
    act(() =>
      core.documents.update((now) => withFirstSessionFollowed({ ...now, chronographSessions }, before)),
    );
    expect(ofNow()).toEqual([false, isOfNow, null]);
  }
});

test('a scope that was changed between two shots of one day parts these', () => {
  const shooter = createShooter();
  shooter.rifle = { ...shooter.rifle, scope: 'Longview' };
  // The counts 5, 1 and 3 add up to the 9 shots that the button for the day shows below.
  const groups = [
    [300, '5'],
    [100, '1'],
    [500, '3'],
  ] as const;
  for (const [distanceM, shotCount] of groups) shooter.enterResult(shooter.fire(distanceM), { shotCount });
  const core = askedAfter(shooter, { scope: 'Ridge' });
  // Read through flightLedger, not from the stored shots, because the answer shows in the
  // snapshots that it returns.
  const scopes = () =>
    flightLedger(core.documents.latest()).shotEvents.map(({ snapshot }) => snapshot.rifle.scope);
  press('What did you shoot first with the new scope?: Select');
  press(/^1 May.*: 9 shots$/);
  // Nobody has to answer the next question for this answer to count.
  expect(scopes()).toEqual(['Ridge', 'Ridge', 'Ridge']);
  // The day's earliest group, at 300 m, is taken as the first until told otherwise. Naming the one
  // at 100 m leaves just the 300 m group with the former scope.
  press(/^Which of them was the first\?: .* · 300 m · /);
  press(/ · 100 m · /);
  expect(scopes()).toEqual(['Longview', 'Ridge', 'Ridge']);
  // A slip is corrected in the same place.
  press(/^Which of them was the first\?: .* · 100 m · /);
  // Moving the first on to 500 m gives the 100 m group back to the former scope as well.
  press(/ · 500 m · .*low/);
  expect(scopes()).toEqual(['Longview', 'Longview', 'Ridge']);
});

test('of a scope that only shots of an older release show, its owner can say that there was none', () => {
  const shooter = createShooter();
  const { rifle } = shooter;
  shooter.rifle = { ...rifle, scope: 'Longview' };
  for (const distanceM of [300, 100]) shooter.enterResult(shooter.fire(distanceM));
  // Built from the rifle as it was at the start, not from the one with Longview, so that the
  // former scope shows only in the snapshots of the two shots.
  shooter.rifle = { ...rifle, scope: 'Ridge', updatedAt: shooter.now() };
  const core = askedAfter(shooter, {});
  press('What did you shoot first with the new scope?: Select');
  press('All of it: there was no other one');
  const document = core.documents.latest();
  // The answer has to settle the matter: no question is left, and both shots are told with the
  // present scope.
  expect(scopeQuestion(document, document.rifles[0]!)).toBeNull();
  expect(flightLedger(document).shotEvents.map(({ snapshot }) => snapshot.rifle.scope)).toEqual([
    'Ridge',
    'Ridge',
  ]);
});
