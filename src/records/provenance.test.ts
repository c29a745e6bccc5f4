/*
 * Checks which badge the provenance resolver gives a load's muzzle velocity and its working and
 * published G7. A shared load is combined with sessions and Apply events from small factories,
 * each case overriding just the members it is about. The resolver gets no rifle here, so changes
 * of barrel are left out. The last test asks the form's proven values instead, and looks at
 * whether a detail is told, not at its words.
 */
import { describe, expect, test } from 'vitest';
import type { ChronographSession } from './chronograph-session';
import { provenValues } from './forms/load-provenance';
import { resolveLoadProfileProvenance } from './provenance';
import type { CatalogReferences } from './record-types';

const load = { id: 'l1', muzzleVelocityFps: 2710, bcG7: 0.3, publishedBcG7: 0.3 };

/**
 * The cast lets a case give events in part, or a source that the type doesn't list.
 */
function session(id: string, members: Partial<ChronographSession>): ChronographSession {
  return { id, loadId: 'l1', source: 'labradar', calibrationEvents: [], ...members } as ChronographSession;
}

/**
 * The id joins session and value, so the event for 2710 in s1 is "s1-2710": a revert has to name
 * exactly that.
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

const badgeOf = (...sessions: ChronographSession[]) =>
  resolveLoadProfileProvenance(load, sessions, undefined).muzzleVelocity.badge;

describe('the muzzle velocity', () => {
  // The same mark of an older release counts when it stands alone, but not beside an event that
  // was reverted.
  const legacy = { appliedVelocity: { appliedFps: 2710, appliedAt: '' } };
  const revert = { id: 'x', type: 'reverted', revertsEventId: 's1-2710' };
  // An Apply must match the number itself: 2710.0000002 still passes for 2710, while 2710.01
  // doesn't. Being within 10 fps doesn't help that one, as a labradar session without a matching
  // Apply confirms nothing.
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

  // The load says 2710. A mean 0.4 fps off is below the 1 fps allowed for rounding, 7.5 is still
  // below the 10 that make another velocity, and exactly 10 is one already.
  test.each([
    [2710.4, 'MEASURED · MANUAL CHRONOGRAPH'],
    [2717.5, 'NEARLY AS MEASURED · MANUAL CHRONOGRAPH'],
    [2720, 'USER ENTERED · EDITABLE'],
  ])('was typed, and a mean of %d was measured', (meanFps, badge) => {
    // Only a session with the source "manual" can confirm a typed velocity without any Apply.
    expect(badgeOf(session('s1', { source: 'manual' as never, meanFps }))).toBe(badge);
  });

  test('names the latest of several sessions that measured it', () => {
    // The later time has the lower sequence, 0 against 9, so this fails if sequence is compared
    // before time.
    const later = { at: '2026-01-02T00:00:00.000Z', sequence: 0 };
    const sessions = [
      session('s1', { fileName: 'later', calibrationEvents: [applied('s1', 2710, later)] }),
      session('s2', { fileName: 'earlier', calibrationEvents: [applied('s2', 2710, { sequence: 9 })] }),
    ];
    expect(badgeOf(...sessions)).toMatch(/later$/);
    const twins = ['s1', 's2'].map((id) =>
      session(id, { fileName: id, calibrationEvents: [applied(id, 2710)] }),
    );
    expect(badgeOf(...twins)).toMatch(/s2$/);
    // With equal time and sequence the answer must not hang on the order of the list, so s2 wins
    // both ways round.
    expect(badgeOf(...twins.reverse())).toMatch(/s2$/);
  });
});

describe('the published G7', () => {
  // The value is text and the revision has spaces around it: the one has to be read as a number,
  // the other trimmed.
  const fact = {
    factKey: 'g7',
    value: '0.3',
    source: { publisher: 'Karoo Ballistics', documentRevision: ' 4 ' },
  };
  const projectile = { manufacturer: '', catalogRevision: 'c9', publishedFacts: [fact] };
  const references = (reference: object) => ({ projectile: reference }) as unknown as CatalogReferences;
  const bound = { ...load, publishedG7FactKey: 'g7', catalogReferences: references(projectile) };

  // The second row's fact has no source, so its revision falls back to the snapshot's c9. In the
  // last two, a changed value or a blank key breaks the tie to the fact, and the working G7 loses
  // its badge too, although it is still 0.3.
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
    const provenance = resolveLoadProfileProvenance(changed, [], undefined);
    expect(provenance.publishedG7.badge).toBe(published);
    expect(provenance.workingG7.badge).toBe(working);
  });

  test('what a value doesn’t match is told only where something could match it', () => {
    const told = (values: Parameters<typeof provenValues>[0], sessions: ChronographSession[]) =>
      provenValues(values, sessions, undefined).flatMap(({ field, provenance }) =>
        provenance.detail ? field : [],
      );
    expect(told(load, [session('s1', { loadId: 'l2' })])).toEqual([]);
    // A session of this load is enough, even with neither mean nor Apply.
    expect(told(load, [session('s1', {})])).toEqual(['velocity', 'bc']);
    expect(told(bound, [])).toEqual(['bc', 'publishedBc']);
  });
});
