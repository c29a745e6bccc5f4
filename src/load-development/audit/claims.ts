/*
 * Writes the sentences of an AI audit's claims, taking their values from the manifest and not from
 * the model's words. A reference is followed to its source, both fingerprints are compared, and
 * the value found there is put into words. `createClaimWriter` does this once for all references
 * and then joins the segments of whichever claim it is given. Whatever doesn't fit throws, so no
 * half-proven text comes out.
 */
import { isRecord, type Stored, textOf } from '../../shared/stored-values';
import { isServerUuid } from '../../shared/uuid';
import { developmentFingerprint } from '../model/values/fingerprint';
import { bareHash, listOrFail, objectOf } from './reply';
import { canonicalJsonPointer, canonicalValueSources, sourceKey, type ValueSource } from './value-sources';

/** A value in words, with its own unit or that of the source around it. */
function displayed(value: unknown, source: unknown): string {
  if (value === null) return 'not recorded';
  // Such a value brings its own unit; if it has none, that of the source isn't put in its place.
  if (isRecord(value) && typeof value.canonicalValue === 'string') {
    const { canonicalValue, canonicalUnit } = value;
    return typeof canonicalUnit === 'string' ? `${canonicalValue} ${canonicalUnit}` : canonicalValue;
  }
  const unit = isRecord(source) ? textOf(source.unit) : '';
  // Objects, lists, undefined, NaN and infinity are refused here, so they can't reach a sentence
  // as "[object Object]" or "NaN".
  const isPlain = typeof value === 'string' || typeof value === 'boolean' || Number.isFinite(value);
  if (!isPlain) throw new Error('Canonical AI value reference resolved to a non-displayable value.');
  return unit ? `${value} ${unit}` : `${value}`;
}

/** The text of a referenced value, once it is proven to be the one that the model was shown. */
function referencedText(reference: Stored, sources: ReadonlyMap<string, ValueSource>): string {
  const { kind, id, fingerprint } = objectOf(reference.source, 'Canonical AI typed value source');
  const source = sources.get(sourceKey(kind, id));
  // Proves the source before the pointer is followed; the value has its own fingerprint, compared
  // below.
  if (!source || bareHash(source.fingerprint) !== bareHash(fingerprint)) {
    throw new Error('Canonical AI value reference points outside the pinned manifest.');
  }
  const value = canonicalJsonPointer(source.value, textOf(reference.jsonPath));
  if (bareHash(reference.valueFingerprint) !== developmentFingerprint(value)) {
    throw new Error('Canonical AI value reference is stale or fabricated.');
  }
  return displayed(value, source.value);
}

/** What each of an audit's references says, by its id. All of them must hold. */
function referencedTexts(manifest: Stored, valueReferences: unknown): ReadonlyMap<string, string> {
  const sources = canonicalValueSources(manifest);
  const texts = new Map<string, string>();
  for (const given of listOrFail(valueReferences, 'Canonical AI audit output omitted structured arrays.')) {
    const reference = objectOf(given, 'Canonical AI value reference');
    const { id } = reference;
    // A second reference with the same id would silently replace the first in the map.
    if (!isServerUuid(id) || texts.has(id)) {
      throw new Error('Canonical AI audit contains a missing or duplicate value-reference ID.');
    }
    texts.set(id, referencedText(reference, sources));
  }
  return texts;
}

/** Writes an audit's claims. Its references are checked with the first of them, for all. */
export function createClaimWriter(manifest: Stored, valueReferences: unknown): (claim: Stored) => string {
  let texts: ReadonlyMap<string, string> | undefined;

  return ({ segments }) => {
    // Stays unset if the check throws, so the next claim fails as well. Without any claim the
    // references aren't looked at here.
    texts ??= referencedTexts(manifest, valueReferences);
    const known = texts;
    const written = (segment: unknown): string => {
      const { kind, text, valueReferenceId } = objectOf(segment, 'Canonical AI claim segment');
      if (kind === 'text') return textOf(text);
      if (kind !== 'value_reference') throw new Error('Canonical AI claim contains an unsupported segment.');
      const value = known.get(textOf(valueReferenceId));
      // Compared with undefined, since an empty text can be a proven value.
      if (value === undefined) throw new Error('Canonical AI claim references a missing typed value.');
      return value;
    };
    // Joined without spaces; the segments bring their own, as in "The group measures " before
    // "12.5 mm".
    return listOrFail(segments, 'Canonical AI audit claim omitted narrative segments.').map(written).join('');
  };
}

/** One claim by itself. */
export const renderCanonicalAiAuditClaim = (given: {
  claim: Stored;
  valueReferences: unknown;
  manifest: Stored;
}): string => createClaimWriter(given.manifest, given.valueReferences)(given.claim);
