/*
 * Checks when a load's velocity is doubted, in which words, and that the answers offered with a
 * doubt silence it. Some tests edit one load step by step through a small closure that keeps the
 * load, the day and the document, so the order of their calls matters. Others build a load and a
 * chronograph session directly and compare them once. The later tests also follow the provenance
 * badge and the measured temperature, which have to agree with what was asked and kept.
 */
import { expect, test } from 'vitest';
import { createDefaultData } from '../../document/defaults';
import type { LocalData } from '../../document/local-data';
import { withCalledRight, withConfirmed } from '../called-right';
import { loads } from '../document-parts';
import type { LoadProfile, RifleProfile } from '../record-types';
import { normalizeLoads } from '../repair/load';
import { loadSaidThen } from '../rounds/former-recipes';
import { formerVelocityDoubt } from '../rounds/former-values';
import type { ChronographSession } from './chronograph-session';
import { measuredAtC } from './measured-warmth';
import { openVelocity } from './open-velocity';
import { muzzleVelocityProvenance } from './provenance';

/**
 * The load that the tests start from: 2720 fps with 41.4 gr and no link to any session. Tests
 * spread it into new objects, so it stays the same for the next one.
 */
const [typed] = normalizeLoads(
  [
    {
      id: 'l',
      rifleId: 'r',
      powder: 'Harrier lot 1',
      powderChargeGrains: 41.4,
      muzzleVelocityFps: 2720,
      createdAt: '2026-05-01T12:00:00.000Z',
      updatedAt: '2026-05-01T12:00:00.000Z',
    },
  ],
  [],
) as [LoadProfile];

/** A load that is changed again and again, and what every page says of its velocity. */
function changing() {
  let load = typed;
  let day = 1;
  let document: LocalData = { ...createDefaultData(), rifles: [{ id: 'r' } as RifleProfile] };
  return {
    load: () => load,
    told: () => document,
    said: () => openVelocity(load, document),
    /** With what its form asks then. */
    change(change: Partial<LoadProfile>) {
      // Asked before the load is replaced below, because the doubt compares the edited load with
      // the one still stored. Afterwards both would be the same.
      const doubt = formerVelocityDoubt(2720, { ...load, ...change }, load);
      day++;
      // The day is pasted behind a zero, so dates stay valid up to 9 May: eight changes for one
      // load.
      const updatedAt = `2026-05-0${day}T12:00:00.000Z`;
      // The stored load and the edited one both go in, so that the result can still tell which
      // rounds the velocity came from. The spread alone would know just the new charge.
      [load] = loads.edited!([load], [{ ...load, ...change, updatedAt }]) as [LoadProfile];
      return doubt?.message ?? '';
    },
    // Takes the message that the form showed, whereas keep takes the answers that openVelocity
    // hands out. Both end up in the document that said reads.
    keepInForm(question: string) {
      document = withCalledRight({ kind: 'load', id: 'l' }, [question])(document);
    },
    keep(answers: readonly string[] = []) {
      document = withConfirmed(answers)(document);
    },
    rebarrel() {
      // The former barrel was on until 9 May, so a velocity from 1 May falls into its time.
      const former = { part: '', published: '', barrelLengthMm: 700, until: '2026-05-09T12:00:00.000Z' };
      document = {
        ...document,
        rifles: [{ id: 'r', barrelLengthMm: 600, formerBarrels: [former] } as unknown as RifleProfile],
      };
    },
  };
}

test('what was kept in the form is asked nowhere else, until the rounds are others again', () => {
  const { change, keepInForm, said } = changing();
  expect(said()).toBeNull();
  const question = change({ powderChargeGrains: 42 });
  expect(said()?.text).toBe(
    'This load got its 2720\u00a0fps with 41.4 gr Harrier lot 1, and has 42 gr Harrier lot 1 now.',
  );
  keepInForm(question);
  expect(said()).toBeNull();
  // A tenth of a grain beside the kept 42 gr doesn't make other rounds, so the answer still holds.
  // A new powder lot does, and the text then names the charge of now, 42.1 gr.
  change({ powderChargeGrains: 42.1 });
  expect(said()).toBeNull();
  change({ powder: 'Harrier lot 2' });
  expect(said()?.text).toMatch(/ has 42\.1 gr Harrier lot 2 now\.$/);
});

test('that a velocity holds is said once for all that has changed by then', () => {
  const { change, keep, rebarrel, said } = changing();
  change({ powderChargeGrains: 42 });
  rebarrel();
  // Charge and barrel have both changed, but the barrel is judged before the rounds, so its text
  // comes first. Its answers cover the rounds of now as well, which is why nothing is left to ask
  // after keeping them.
  expect(said()?.text).toMatch(/^The barrel was changed since/);
  keep(said()?.answers);
  expect(said()).toBeNull();
  change({ powderChargeGrains: 43 });
  expect(said()?.text).toMatch(/ has 43 gr /);
});

test('shots that were moved in load development speak against a velocity until its owner keeps it', () => {
  const { load } = changing();
  const document = createDefaultData();
  // A retold velocity is looked at before sessions, barrels and rounds. Its answer names both 2720
  // and 2690, so it wouldn't cover shots that say something else later.
  const developed = { retold: { fps: 2690, analysisId: 'analysis', testPointId: 'point' } };
  const open = openVelocity(load(), document, developed);
  expect(open?.text).toMatch(/ say 2690 fps by now\.$/);
  expect(openVelocity(load(), withConfirmed(open!.answers)(document), developed)).toBeNull();
});

// The columns are the title, the charges fired, the session's mean and the text expected, where
// undefined means that nothing is asked. Against 2720 fps, 2960 is 240 more, or 8.8 %, told as 9
// %; 2780 is about 2 % more, and its text must hold no percent sign.
test.each([
  ['measured with the load’s own charge', [41.4], 2600, /^Your session of 2 May measured 2600/],
  [
    'much faster than any lot or day makes it',
    [41.4],
    2960,
    / That is 9 % faster, .* what is in the rest of the box/,
  ],
  ['a little faster', [41.4], 2780, /^[^%]+$/],
  ['the mean of a ladder', [41, 41.4, 42], 2600, undefined],
  [
    'the mean of a ladder that was taken over',
    [41, 41.4, 42],
    2720,
    /was measured with 41 gr, 41\.4 gr and 42 gr: none of its own/,
  ],
  ['the mean of a ladder that was typed by chance', [41, 41.4, 42], 2720, undefined],
  ['measured with another charge alone', [42], 2600, undefined],
  ['measured with another charge by its file', [], 2600, undefined],
])('only shots of the very charge tell a load’s velocity: %s', (what, firedGrains, meanFps, said) => {
  // The ends of the titles choose the setup here, so rewording a title in the table can change
  // what its case tests.
  const isTaken = what.endsWith('taken over');
  const writtenGrains = what.endsWith('by its file') ? [42] : [];
  // This link to the session is all that separates a ladder's mean that was taken over from the
  // same 2720 typed by chance.
  const load = { ...typed, ...(isTaken && { velocityOfShots: { fps: 2720, sessionId: 's' } }) };
  const session = {
    ...{ id: 's', loadId: 'l', source: 'manual', meanFps, firedGrains },
    ...{ createdAt: '2026-05-02T12:00:00.000Z', facts: { firedOn: '2026-05-02', writtenGrains } },
  } as unknown as ChronographSession;
  const document = { ...createDefaultData(), chronographSessions: [session] };
  const open = openVelocity(load, document);
  if (said) expect(open?.text).toMatch(said);
  else expect(open).toBeNull();
  // Keeping the answers must settle every case that was asked about. Where nothing was asked, an
  // empty list is confirmed and the result has to stay null.
  expect(openVelocity(load, withConfirmed(open?.answers ?? [])(document))).toBeNull();
});

test('a velocity that its owner has entered from an imported session is measured there', () => {
  const session = { id: 's', loadId: 'l', source: 'labradar', fileName: 'a.csv', meanFps: 2699.1 };
  const document = { ...createDefaultData(), chronographSessions: [session as ChronographSession] };
  const load = { ...typed, muzzleVelocityFps: 2699.1 };
  // Load and session agree on 2699.1 fps both times. Without the link to the session, equal
  // numbers aren't enough to call the velocity measured.
  const badge = (velocityOfShots?: LoadProfile['velocityOfShots']) =>
    muzzleVelocityProvenance({ ...load, velocityOfShots }, document, undefined, undefined).badge;
  expect(badge({ fps: 2699.1, sessionId: 's' })).toBe('MEASURED · LABRADAR · a.csv');
  expect(badge()).toMatch(/^USER ENTERED/);
});

test('a session that was corrected after it gave its load the velocity speaks against that, and calls it measured no more', () => {
  const { change, load } = changing();
  change({ muzzleVelocityFps: 2721 });
  // The applied velocity stays at 2721 while the mean varies: an equal mean leaves nothing to ask,
  // and 2650 stands for a session corrected afterwards.
  const told = (meanFps: number) => {
    const session = {
      ...{ id: 's', loadId: 'l', source: 'manual', fileName: 'a.csv', meanFps },
      ...{ createdAt: '2026-05-01T12:00:00.000Z', facts: { firedOn: '2026-05-01' } },
      appliedVelocity: { appliedFps: 2721, appliedAt: '2026-05-02T12:00:00.000Z' },
    } as unknown as ChronographSession;
    const document = { ...createDefaultData(), chronographSessions: [session] };
    const open = openVelocity(load(), document);
    return {
      text: open?.text,
      badge: muzzleVelocityProvenance(load(), document, undefined, undefined).badge,
      isSettled: !open || openVelocity(load(), withConfirmed(open.answers)(document)) === null,
    };
  };
  expect(told(2721)).toMatchObject({ text: undefined, badge: expect.stringMatching(/^MEASURED \/ APPLIED/) });
  expect(told(2650)).toEqual({
    text: expect.stringMatching(/^Your session of 1 May measured 2650.fps, and this load says 2721.fps\.$/),
    badge: expect.stringMatching(/^MEASURED, CORRECTED SINCE · /),
    isSettled: true,
  });
});

test('a velocity that was kept for another primer keeps the temperature of its session', () => {
  const { change, keepInForm, load, told } = changing();
  // The velocity goes to 2721 and back, so that the 2720 of now was entered with primer CCI 400
  // and not on the first day.
  change({ primer: 'CCI 400', muzzleVelocityFps: 2721 });
  change({ muzzleVelocityFps: 2720 });
  // Has to be built before the primer changes again, since it records what the load says at this
  // moment.
  const session = {
    ...{ id: 's', loadId: 'l', source: 'manual', meanFps: 2720, loadSaid: loadSaidThen(load()) },
    ...{ createdAt: '2026-05-03T13:00:00.000Z', facts: { firedOn: '2026-05-03', temperatureC: 10 } },
  } as unknown as ChronographSession;
  const measured = () => {
    const document = { ...told(), chronographSessions: [session] };
    const { badge } = muzzleVelocityProvenance(load(), document, undefined, undefined);
    return [measuredAtC(load(), document), badge.split(' · ')[0]];
  };
  expect(measured()).toEqual([10, 'MEASURED']);
  const question = change({ primer: 'CCI 450' });
  // With CCI 450 in the load, the session no longer speaks for its rounds, so its 10 degrees are
  // withheld until the owner keeps the velocity.
  expect(measured()).toEqual([null, 'MEASURED WITH 41.4 gr Harrier lot 1 and primer CCI 400']);
  keepInForm(question);
  expect(measured()).toEqual([10, 'KEPT BY YOU']);
});

test('a mean that was applied though its file tells another charge is called measured with that one, and asked about once the load is changed', () => {
  const { change, keep, load, told } = changing();
  change({ powderChargeGrains: 41 });
  change({ muzzleVelocityFps: 2730 });
  const session = {
    ...{ id: 's', loadId: 'l', source: 'garmin', fileName: 'a.csv', meanFps: 2730 },
    ...{ createdAt: '2026-05-03T12:00:00.000Z', loadSaid: loadSaidThen(load()) },
    facts: { firedOn: '2025-08-01', writtenGrains: [43.2] },
    appliedVelocity: { appliedFps: 2730, appliedAt: '2026-05-03T12:00:00.000Z' },
  } as unknown as ChronographSession;
  // Reading also answers: whatever is open gets kept after the badge is taken, so a second call
  // sees the document as confirmed by the first.
  const said = () => {
    const document = { ...told(), chronographSessions: [session] };
    const open = openVelocity(load(), document);
    const { badge, detail } = muzzleVelocityProvenance(load(), document, undefined, undefined);
    keep(open?.answers);
    return { badge, detail, open: open?.text };
  };
  const badge = 'MEASURED WITH 43.2 gr, AS ITS FILE SAYS · GARMIN SHOTVIEW · a.csv';
  // Nothing is open yet, and toEqual passes over the undefined property, so the expected object
  // can leave it out.
  expect(said()).toEqual({
    badge: `ENTERED BY YOU · ${badge}`,
    detail: 'You have put it into this load as it is now.',
  });
  change({ powderChargeGrains: 42 });
  expect(said()).toMatchObject({
    badge,
    open: expect.stringMatching(/^This load’s 2730.fps was measured with 43\.2 gr, as its file says: none/),
  });
  // Nothing was edited since the last call. The badge differs because that call kept the answers
  // to its own question.
  expect(said()).toEqual({
    badge: `KEPT BY YOU · ${badge}`,
    detail: 'You have said that it holds for what you fire now.',
  });
});
