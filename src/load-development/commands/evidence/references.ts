import { type Stored, textOf } from '../../../shared/stored-values';
import type { DevelopmentRun } from '../../model/records/run-types';
import { developmentFingerprint } from '../../model/values/fingerprint';
import type { CommandWorld } from '../telling';
import { type PlacedRun, reviewedLayers } from './layers';
import { type Measurement, measurementKey } from './measurements';
import { restoredLayers } from './restored-evidence';

/** How a command names another record of the server. */
export interface ServerReference {
  kind: string;
  id: string;
  fingerprint: string;
}

export const referenceTo = (kind: string, item: Stored): ServerReference => ({
  kind,
  id: textOf(item.id),
  fingerprint: textOf(item.fingerprint) || developmentFingerprint(item),
});

/** What the server knows a measurement by. */
export interface EvidenceReferences {
  interpretation: ServerReference;
  mapping: ServerReference;
}

interface Layers {
  interpretation: Stored;
  mapping: Stored;
}

const referencesOf = ({ interpretation, mapping }: Layers): EvidenceReferences => ({
  interpretation: referenceTo('observation_interpretation_version', interpretation),
  mapping: referenceTo('evidence_mapping_revision', mapping),
});

/**
 * What was worked out for shots and function checks, which never change: a phone takes 5 ms for each. A saved run is read
 * anew from the store, so its shots can only be known again by their ids.
 */
const known = new Map<string, EvidenceReferences>();
const MOST_KNOWN = 20_000;

const keyOf = (measurement: Measurement, { place }: PlacedRun): string =>
  `${place.receipt.scope.rifleProjectileProfileId}|${measurementKey(measurement)}`;

/** Keeps in mind what the measurement is known by, once its layers are worked out. */
export function rememberReferences(
  measurement: Measurement,
  placed: PlacedRun,
  layers: Layers,
): EvidenceReferences {
  const references = referencesOf(layers);
  if (measurement.dimension === 'group') return references;
  if (known.size >= MOST_KNOWN) known.clear();
  known.set(keyOf(measurement, placed), references);
  return references;
}

/** Also for what the server hasn't heard of yet: the ids and fingerprints are the ones that it will get. */
export function evidenceReferences(
  measurement: Measurement,
  run: DevelopmentRun,
  { snapshot, placeOf }: CommandWorld,
): EvidenceReferences {
  const restored = restoredLayers(measurement, snapshot.evidence);
  if (restored) return referencesOf(restored);
  const placed = { run, place: placeOf(run.rifleProjectileProfileId) };
  return (
    known.get(keyOf(measurement, placed)) ??
    rememberReferences(measurement, placed, reviewedLayers(measurement, measurement.details(), placed))
  );
}
