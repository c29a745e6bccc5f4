/*
 * Collects the values in an audit's manifest under their kind and id, each with a digest, and
 * follows JSON pointers into such values. Entries of the reference lists bring their own digest;
 * for the analysis, its metrics and its candidates it is computed here.
 */
import { type Stored, textOf } from '../../shared/stored-values';
import { developmentFingerprint } from '../model/values/fingerprint';
import { bareHash, listOrFail, objectOf } from './reply';

/** A value that the model was shown, with the digest that pins it. */
export interface ValueSource {
  fingerprint: string;
  value: unknown;
}

/**
 * Each of these must be a list in the manifest. An empty one is fine, a missing one refuses the
 * audit.
 */
const REFERENCE_LISTS = [
  'interpretationRefs',
  'mappingRefs',
  'dispositionRefs',
  'decisions',
  'sourceRefs',
] as const;

export const sourceKey = (kind: unknown, id: unknown): string => `${textOf(kind)}|${textOf(id)}`;

/** All that an audit may speak of, by kind and id. */
export function canonicalValueSources(manifest: Stored): ReadonlyMap<string, ValueSource> {
  const sources = new Map<string, ValueSource>();
  // The same key may come twice if the digests agree, where 'sha256:AB' equals 'ab'; the later
  // value then replaces the earlier. Differing digests throw, because the key would no longer mean
  // one value.
  const add = (kind: unknown, id: unknown, fingerprint: string, value: unknown) => {
    const key = sourceKey(kind, id);
    const known = sources.get(key);
    if (known && bareHash(known.fingerprint) !== bareHash(fingerprint)) {
      throw new Error('Canonical AI value sources are ambiguous.');
    }
    sources.set(key, { fingerprint, value });
  };

  for (const name of REFERENCE_LISTS) {
    for (const entry of listOrFail(manifest[name], `Canonical AI manifest omitted ${name}.`)) {
      const { kind, id, fingerprint } = objectOf(entry, 'Canonical AI value source');
      if (!textOf(fingerprint)) throw new Error('Canonical AI value source reference is incomplete.');
      add(kind, id, textOf(fingerprint), entry);
    }
  }
  const analysis = objectOf(manifest.analysis, 'Canonical AI manifest analysis');
  add('analysis', analysis.id, developmentFingerprint(analysis), analysis);
  const untyped = 'Canonical AI manifest omitted typed metrics or candidates.';
  const candidates = listOrFail(manifest.candidates, untyped);
  for (const metric of listOrFail(analysis.metrics, untyped)) {
    const { key } = objectOf(metric, 'Canonical AI metric');
    // A metric has only a key of its own, so the analysis id goes in front: key 'sd' of analysis
    // 'a1' is stored as 'metric|a1:sd'.
    add('metric', `${textOf(analysis.id)}:${textOf(key)}`, developmentFingerprint(metric), metric);
  }
  for (const candidate of candidates) {
    const { id } = objectOf(candidate, 'Canonical AI candidate');
    add('candidate', id, developmentFingerprint(candidate), candidate);
  }
  return sources;
}

/** What a JSON pointer (RFC 6901) leads to. */
export function canonicalJsonPointer(value: unknown, pointer: string): unknown {
  if (pointer === '') return value;
  if (!pointer.startsWith('/')) throw new Error('Canonical AI value reference did not use a JSON pointer.');
  let found = value;
  for (const step of pointer.slice(1).split('/')) {
    // The order matters: '~01' must become '~1'. Replacing '~0' first would make '~1' of it and
    // then '/'.
    const name = step.replaceAll('~1', '/').replaceAll('~0', '~');
    const member = Array.isArray(found) && /^\d+$/.test(name) ? String(Number(name)) : name;
    // Anything that isn't an object counts as having no members, so a further step into a number,
    // text or null throws below.
    const members = typeof found === 'object' && found !== null ? (found as Stored) : {};
    if (!Object.hasOwn(members, member)) {
      throw new Error(`Canonical AI value path ${pointer} did not resolve.`);
    }
    found = members[member];
  }
  return found;
}
