/*
 * Pins down which badge a load's velocity and G7 values get, and when a session's mean is reported
 * as contradicting the velocity in the load. Small builders make bare sessions and apply events
 * around one load of 2710 fps with a G7 of 0.3, and the cases vary them. The velocity cases go
 * through resolveLoadProfileProvenance, otherMean and velocityGap, so they also cover the modules
 * behind those. Dates carry much of the meaning: when a session was fired, when a recipe ended and
 * when the velocity was typed decide the outcome.
 */
import { describe, expect, test, vi } from 'vitest';
import { provenValues } from '../forms/load-provenance';
import type { CatalogReferences } from '../record-types';
import type { ChronographSession } from './chronograph-session';
import { otherMean, velocityGap } from './measured-velocity';
import { resolveLoadProfileProvenance } from './provenance';

/**
 * Both G7 values are equal here, but without a fact key neither counts as published; the later
 * `bound` load adds the key.
 */
const load = { id: 'l1', muzzleVelocityFps: 2710, bcG7: 0.3, publishedBcG7: 0.3 };

/**
 * The members are spread last, so a case can override any default, even setting the source to
 * undefined. The cast lets it leave out the other required members.
 */
function session(id: string, members: Partial<ChronographSession>): ChronographSession {
  return { id, loadId: 'l1', source: 'labradar', calibrationEvents: [], ...members } as ChronographSession;
}

/**
 * The id joins session and value, as in 's1-2710', and a revert event has to quote exactly that.
 */
function applied(sessionId: string, value: number, members: object = {}) {
  const to = { metric: 'mean_v0', value };
  return {
    id: `${sessionId}-${value}`,
    type: 'applied',
    sessionId,
    loadId: 'l1',
    to,
    at: '2026-01-01T00:00:00.000Z',
    sequence: 1,
    ...members,
  };
}

const told = (...chronographSessions: ChronographSession[]) => ({
  chronographSessions,
  confirmedChanges: [],
});

const badgeOf = (...sessions: ChronographSession[]) =>
  resolveLoadProfileProvenance(load, told(...sessions), undefined).muzzleVelocity.badge;

describe('the muzzle velocity', () => {
  // Here the apply is noted on the session itself instead of as an event.
  const legacy = { appliedVelocity: { appliedFps: 2710, appliedAt: '' } };
  const revert = { id: 'x', type: 'reverted', revertsEventId: 's1-2710' };
  // A difference of 0.0000002 fps still matches the applied value, while 0.01 already makes it an
  // edited one. The revert case carries the legacy note too, which must not bring the reverted
  // value back.
  test.each<[string, Partial<ChronographSession>, string]>([
    [
      'was applied',
      { fileName: ' SR0012.csv ', calibrationEvents: [applied('s1', 2710.0000002)] },
      'MEASURED / APPLIED · LABRADAR · SR0012.csv',
    ],
    ['was edited afterwards', { calibrationEvents: [applied('s1', 2710.01)] }, 'USER ENTERED · EDITABLE'],
    [
      'was reverted and typed again, whatever an older release noted',
      { ...legacy, calibrationEvents: [applied('s1', 2710), revert] },
      'USER ENTERED · EDITABLE',
    ],
    [
      'was applied by an older release',
      { ...legacy, source: undefined },
      'MEASURED / APPLIED · MANUAL CHRONOGRAPH',
    ],
    [
      'was applied to another load',
      { loadId: 'l2', calibrationEvents: [applied('s1', 2710)] },
      'USER ENTERED · EDITABLE',
    ],
  ])('%s', (_, members, badge) => {
    expect(badgeOf(session('s1', members))).toBe(badge);
  });

  // The means lie 0.4, 7.5 and 10 fps from the load's 2710. The last distance is the one from
  // which isOtherVelocity speaks of another velocity.
  test.each([
    [2710.4, 'MEASURED · MANUAL CHRONOGRAPH'],
    [2717.5, 'NEARLY AS MEASURED · MANUAL CHRONOGRAPH'],
    [2720, 'USER ENTERED · EDITABLE'],
  ])('was typed, and a mean of %d was measured', (meanFps, badge) => {
    // The manual source matters: without an apply event, a session of another source would not be
    // credited for its mean here.
    expect(badgeOf(session('s1', { source: 'manual' as never, meanFps }))).toBe(badge);
  });

  test('names the latest of several sessions that measured it', () => {
    // The later date comes with the lower sequence, 0 against 9, so this fails if the sequence is
    // compared before the time.
    const later = { at: '2026-01-02T00:00:00.000Z', sequence: 0 };
    const sessions = [
      session('s1', { fileName: 'later', calibrationEvents: [applied('s1', 2710, later)] }),
      session('s2', { fileName: 'earlier', calibrationEvents: [applied('s2', 2710, { sequence: 9 })] }),
    ];
    expect(badgeOf(...sessions)).toMatch(/later$/);
    // With equal time and sequence, s2 has to win in both orders, so the badge can't flip with the
    // order in which sessions are loaded.
    const twins = ['s1', 's2'].map((id) =>
      session(id, { fileName: id, calibrationEvents: [applied(id, 2710)] }),
    );
    expect(badgeOf(...twins)).toMatch(/s2$/);
    expect(badgeOf(...twins.reverse())).toMatch(/s2$/);
  });
});

describe('a load that says another velocity than its last session', () => {
  const recipe = {
    bullet: 'Fielding GT',
    bulletWeightGrains: 140,
    powder: 'Harrier',
    powderChargeGrains: 42,
  };
  // The timeline of the cases: 41 gr until 1 April, 42 gr after it, and 2710 fps typed on 1 May.
  // So a session of 10 March had another charge, one of 20 April came before the typing, and one
  // of 10 May can speak against it.
  const former = { ...recipe, powderChargeGrains: 41, until: '2026-04-01T12:00:00.000Z' };
  const typed = {
    ...load,
    ...recipe,
    createdAt: '2026-01-01T12:00:00.000Z',
    velocityAt: '2026-05-01T12:00:00.000Z',
  };
  const remade = { ...typed, recipeSince: typed.createdAt, formerRecipes: [former] };
  // The day serves as id and as firing date. A case can override createdAt or the facts, so that a
  // session is entered long after it was fired.
  const shot = (day: string, meanFps: number, members: object = {}) =>
    session(day, { meanFps, createdAt: `${day}T15:00:00.000Z`, facts: { firedOn: day }, ...members });
  const NEWS = { by: expect.stringMatching(/^your session of 10 May/), fps: 2620.4, isOverruled: false };
  // The value taken back is the session's own mean. It marks that mean as overruled although the
  // session is later than the typed velocity.
  const takenBack = { type: 'reverted', from: { metric: 'mean_v0', value: 2620.4 } };
  // These ten shots average 2625.4 fps, the mean given in the ladder case. That is 84.6 below the
  // load, yet a climbing series must not count as its velocity.
  const ladder = [2580, 2590, 2601, 2610, 2619, 2631, 2640, 2652, 2660, 2671];

  // An undefined last column means that nothing contradicts the load. Means of 2703 and 2708 are
  // within 10 fps of 2710, so they raise nothing. The old notebook was entered on 20 May but fired
  // on 2 May, so it can't outdo the session of 10 May.
  test.each<[what: string, sessions: ChronographSession[], told: object | undefined]>([
    ['measured since', [shot('2026-05-10', 2620.4)], NEWS],
    ['as nearly everybody measures it', [shot('2026-05-10', 2703)], undefined],
    ['confirmed later', [shot('2026-05-10', 2620.4), shot('2026-05-11', 2708)], undefined],
    [
      'confirmed by an old notebook only',
      [shot('2026-05-10', 2620.4), shot('2026-05-20', 2708, { facts: { firedOn: '2026-05-02' } })],
      NEWS,
    ],
    ['typed after it was measured', [shot('2026-04-20', 2620.4)], { fps: 2620.4, isOverruled: true }],
    [
      'taken out of it again',
      [shot('2026-05-10', 2620.4, { calibrationEvents: [takenBack] })],
      { isOverruled: true },
    ],
    ['measured with another charge', [shot('2026-03-10', 2620.4)], undefined],
    [
      'measured before the load was entered, which was corrected first',
      [shot('2025-12-30', 2620.4, { createdAt: '2026-05-10T15:00:00.000Z' })],
      { fps: 2620.4, isOverruled: false, openWhy: expect.stringMatching(/^What the load had then is not/) },
    ],
    [
      'confirmed, and only perhaps measured otherwise',
      [
        shot('2025-12-30', 2620.4, { createdAt: '2026-05-10T15:00:00.000Z' }),
        shot('2026-05-02', 2710, { createdAt: '2026-05-02T15:00:00.000Z', source: 'manual' }),
      ],
      undefined,
    ],
    ['shot as a ladder', [shot('2026-05-10', 2625.4, { acceptedVelocitiesFps: ladder })], undefined],
  ])('%s', (_, sessions, told) => {
    const other = otherMean(remade, sessions, undefined);
    // Only the members that a row lists are compared, so a row can leave out the wording it
    // doesn't care about.
    if (told) expect(other).toMatchObject(told);
    else expect(other).toBeUndefined();
  });

  test('is that of the last day also where the morning is still yesterday elsewhere', () => {
    vi.stubEnv('TZ', 'Pacific/Auckland');
    // In Auckland 20:00 UTC on 10 May is already 08:00 on the 11th. The other session was entered
    // an hour later but fired the day before, so the firing day has to decide and not the time of
    // entry.
    const today = shot('2026-05-11', 2620.4, { createdAt: '2026-05-10T20:00:00.000Z' });
    const yesterday = shot('2026-05-10', 2650, { createdAt: '2026-05-10T21:00:00.000Z' });
    expect(otherMean(remade, [today, yesterday], undefined)).toMatchObject({ fps: 2620.4 });
    vi.unstubAllEnvs();
  });

  test('is asked about by that session, and not as if nobody had measured it', () => {
    // The gap has to be the very finding that otherMean gives; the plain 'never measured' is left
    // for a load without sessions.
    expect(velocityGap(remade, told(shot('2026-05-10', 2620.4)), undefined)).toMatchObject(NEWS);
    expect(velocityGap(remade, told(), undefined)).toBe('never measured');
  });
});

test('a file that was only kept for the record is named as no source of a velocity', () => {
  const former = { powder: 'Harrier', powderChargeGrains: 41, bullet: '', bulletWeightGrains: 0 };
  const remade = {
    ...load,
    ...former,
    powderChargeGrains: 42,
    createdAt: '2026-01-01T12:00:00.000Z',
    recipeSince: '2026-01-01T12:00:00.000Z',
    formerRecipes: [{ ...former, until: '2026-02-01T12:00:00.000Z' }],
  };
  // Applied on 2 January, while the load still had 41 gr; the recipe changed on 1 February.
  const given = session('s1', {
    fileName: 'given',
    createdAt: '2026-01-02T12:00:00.000Z',
    calibrationEvents: [applied('s1', 2710, { at: '2026-01-02T12:00:00.000Z' })],
  });
  // It has a mean 1 fps off the load's but no apply event, so it can confirm the velocity without
  // being its source.
  const kept = (day: string) =>
    session('s2', { fileName: 'kept', meanFps: 2709, createdAt: `${day}T12:00:00.000Z` });
  const badge = (...sessions: ChronographSession[]) =>
    resolveLoadProfileProvenance(remade, told(...sessions), undefined).muzzleVelocity.badge;
  // Although the kept file is the later one, the session that was applied is named. Once the kept
  // one is fired after the change to 42 gr, it confirms the load as it is now and takes over the
  // badge.
  expect(badge(kept('2026-01-03'), given)).toBe('MEASURED WITH 41 gr Harrier · LABRADAR · given');
  expect(badge(kept('2026-01-03'))).toBe('CONFIRMED WITH 41 gr Harrier · LABRADAR · kept');
  expect(badge(kept('2026-02-03'), given)).toBe('CONFIRMED · LABRADAR · kept');
});

describe('the published G7', () => {
  // The value is text and the revision is padded, so parsing and trimming are tested along with
  // the match.
  const fact = {
    factKey: 'g7',
    value: '0.3',
    source: { publisher: 'Karoo Ballistics', documentRevision: ' 4 ' },
  };
  // The empty manufacturer makes a fact without a source fall through to CATALOG, while the
  // revision c9 still comes from here.
  const projectile = { manufacturer: '', catalogRevision: 'c9', publishedFacts: [fact] };
  const references = (reference: object) => ({ projectile: reference }) as unknown as CatalogReferences;
  const bound = { ...load, publishedG7FactKey: 'g7', catalogReferences: references(projectile) };

  // In the row with 0.31 the working G7 still equals the fact's 0.3, but it counts as a copy only
  // while the published field itself matches. A blank key binds nothing.
  test.each([
    ['PUBLISHED SNAPSHOT · KAROO BALLISTICS · REV 4', 'COPIED FROM PUBLISHED · EDITABLE', bound],
    [
      'PUBLISHED SNAPSHOT · CATALOG · REV c9',
      'COPIED FROM PUBLISHED · EDITABLE',
      {
        ...bound,
        catalogReferences: references({ ...projectile, publishedFacts: [{ factKey: 'g7', value: 0.3 }] }),
      },
    ],
    ['USER REFERENCE · EDITABLE', 'USER ENTERED · EDITABLE', { ...bound, publishedBcG7: 0.31 }],
    ['USER REFERENCE · EDITABLE', 'USER ENTERED · EDITABLE', { ...bound, publishedG7FactKey: ' ' }],
  ])('%s, the working one: %s', (published, working, changed) => {
    const provenance = resolveLoadProfileProvenance(changed, told(), undefined);
    expect(provenance.publishedG7.badge).toBe(published);
    expect(provenance.workingG7.badge).toBe(working);
  });

  test('what a value doesn’t match is told only where something could match it', () => {
    // Lists the fields whose provenance carries a detail text, which is how an unmatched value
    // gets explained.
    const detailed = (values: Parameters<typeof provenValues>[0], sessions: ChronographSession[]) =>
      provenValues(values, told(...sessions), undefined).flatMap(({ field, provenance }) =>
        provenance.detail ? field : [],
      );
    // A session of another load could not have matched, so nothing is explained; one of this load
    // could, for the velocity and the G7. A catalogue binding does the same for both G7 values,
    // without any session.
    expect(detailed(load, [session('s1', { loadId: 'l2' })])).toEqual([]);
    expect(detailed(load, [session('s1', {})])).toEqual(['velocity', 'bc']);
    expect(detailed(bound, [])).toEqual(['bc', 'publishedBc']);
  });
});
