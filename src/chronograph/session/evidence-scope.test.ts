/*
 * Tests how a stored evidence scope is read back for a session of load-1. A sound one comes out
 * equal to a freshly created scope and frozen, and a spoiled one comes out as null with the
 * reason.
 */
import { expect, test } from 'vitest';
import { createChronographEvidenceScope, parseChronographEvidenceScope } from './evidence-scope';

const content = {
  rifleId: 'rifle-1',
  loadId: 'load-1',
  profileVersionId: 'profile-1',
  profileFingerprint: 'abc',
};
const scope = createChronographEvidenceScope(content);

// Null gives neither a scope nor an error: having none isn't damage. The extra blank passes
// because the fingerprint is taken of the trimmed texts, while another profile version ID changes
// that fingerprint and is refused.
test.each([
  ['nothing', null, null, null],
  ['the scope as saved', { ...scope }, scope, null],
  ['a blank too many', { ...scope, rifleId: 'rifle-1 ' }, scope, null],
  ['no fingerprint', { schemaVersion: 1, ...content }, scope, null],
  ['a text', 'rifle-1', null, 'Evidence scope is not an object.'],
  ['another schema', { ...scope, schemaVersion: 2 }, null, 'Evidence scope schema is unsupported.'],
  ['no rifle', { ...scope, rifleId: ' ' }, null, 'Chronograph evidence rifle ID is required.'],
  [
    'another load',
    createChronographEvidenceScope({ ...content, loadId: 'load-2' }),
    null,
    'Evidence scope load ID does not match the chronograph session.',
  ],
  [
    'a changed profile',
    { ...scope, profileVersionId: 'profile-2' },
    null,
    'Evidence scope fingerprint does not match its immutable content.',
  ],
])('reads a stored scope with %s', (_, stored, expected, integrityError) => {
  const parsed = parseChronographEvidenceScope(stored, 'load-1');
  expect(parsed).toEqual({ scope: expected, integrityError });
  // toEqual doesn't notice whether an object is frozen, so this is asked separately.
  if (parsed.scope) expect(parsed.scope).toSatisfy(Object.isFrozen);
});
