/*
 * Plays two phones that share one rifle: one has recorded a new part, the other still shoots and
 * confirms zeros with the old record. The household keeps one document, into which the old phone's
 * ledger and zeroings are merged while its rifle stays the changed one. Each case then walks
 * through the owner's answers in a fixed order, as every step builds on the document that the last
 * one left.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDefaultData } from '../../../document/defaults';
import type { LocalData } from '../../../document/local-data';
import { rifles } from '../../../records/document-parts';
import type { RifleProfile } from '../../../records/record-types';
import { withFormer } from '../../../records/rifle/barrel';
import { lastChanges } from '../../../records/rifle/mounted-since';
import { nowIso } from '../../../shared/times';
import { createShooter } from '../../testing/outing';
import { withWordOnZero } from '../zero/word-on-zero';
import { zeroOfLoad } from '../zero/zero-of-load';
import { onSince, shotAround } from './first-shot';
import { scopeQuestion, withFirstShot } from './scope-question';

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-05-01T08:00:00.000Z') }));
afterEach(() => void vi.useRealTimers());

/** Every call is a minute later. */
function now(): string {
  // The faked Date stands still between calls, so without this step two records would get the same
  // time and their order would be lost.
  vi.setSystemTime(Date.now() + 60_000);
  return nowIso();
}

const rings = (componentId: string) => [{ componentId, role: 'ring', attachedAt: '' }];

/** One phone has changed the rifle, and another one shoots on with the record of before. */
function createHousehold(change: (rifle: RifleProfile, at: string) => Partial<RifleProfile>) {
  const shooter = createShooter({ now });
  const old = {
    ...shooter.rifle,
    scope: 'Longview',
    barrelLengthMm: 660,
    componentAttachments: rings('low'),
  };
  const updatedAt = now();
  const [changed] = rifles.edited!([old], [{ ...old, ...change(old, updatedAt), updatedAt }]);
  let document: LocalData = { ...createDefaultData(), rifles: [changed!], loads: [shooter.load] };
  const solutionWith = (rifle: RifleProfile) => {
    shooter.rifle = rifle;
    return shooter.calculate(100).solution;
  };
  const rifle = () => document.rifles[0]!;
  return {
    hitUnheard() {
      // Asking for the state leaves the changed rifle with the shooter, so the old one must be put
      // back before it fires.
      shooter.rifle = old;
      shooter.enterResult(shooter.fire(100), { impactVertical: '0' });
      document = { ...document, calibration: shooter.ledger };
    },
    sayZeroedUnheard() {
      // The word is given against a document that holds only the old rifle. Only its zeroings are
      // taken over, or the changed rifle would be lost.
      const { zeroings } = withWordOnZero({ ...document, rifles: [old] }, solutionWith(old), true);
      document = { ...document, zeroings };
    },
    /** The owner says what was shot first with the new one: nothing yet, or the first of these. */
    say(first: 'nothing' | 'the hit') {
      const [asked] = lastChanges(rifle());
      const shot = shotAround(rifle(), asked!, document);
      const since = onSince(first === 'nothing' ? undefined : shot[0], shot, asked!);
      document = withFirstShot(rifle().id, asked!, since)(document);
      now();
    },
    isAsked: () => scopeQuestion(document, rifle()) !== null,
    state: () => zeroOfLoad(document, solutionWith(rifle()))?.state,
  };
}

test.each<[what: string, change: (rifle: RifleProfile, at: string) => Partial<RifleProfile>]>([
  ['barrel', () => ({ barrelLengthMm: 600 })],
  ['barrel like the old one', (rifle, at) => ({ formerBarrels: withFormer(rifle, at, { isWorn: true }) })],
  ['scope', () => ({ scope: 'Ridge' })],
  ['mount', () => ({ componentAttachments: rings('high') })],
  ['turret', (_, remountedAt) => ({ clickUnit: 'mil', clickValue: 0.1, remountedAt })],
])('a phone that hadn’t heard of a new %s proves no zero of that until its owner says so', (_, change) => {
  const { hitUnheard, sayZeroedUnheard, say, isAsked, state } = createHousehold(change);
  // What is said before a shot says nothing of it.
  say('nothing');
  // A word alone leaves the zero unknown and raises no question, as there is no shot yet to ask
  // about.
  sayZeroedUnheard();
  expect([state(), isAsked()]).toEqual(['unknown', false]);
  hitUnheard();
  expect([state(), isAsked()]).toEqual(['unknown', true]);
  // The same answer as before the hit, but now it covers that shot: the question is settled and
  // the zero stays unknown. Naming the hit as the first one with the new part then turns the state
  // to 'hits', without another shot.
  say('nothing');
  expect([state(), isAsked()]).toEqual(['unknown', false]);
  say('the hit');
  expect([state(), isAsked()]).toEqual(['hits', false]);
});
