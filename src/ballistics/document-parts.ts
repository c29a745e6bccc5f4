import type { PhonePart } from '../document/document-part';
import { createDefaultEnvironment, type Environment, normalizeEnvironment } from './environment/environment';
import {
  createDefaultEnvironmentProvenance,
  type EnvironmentProvenance,
  normalizeEnvironmentProvenance,
} from './environment/provenance';
import type { BallisticSolution } from './firing-solution-types';
import { normalizeStoredSolution } from './stored-solution';

export const environment: PhonePart<Environment> = {
  belongsTo: 'phone',
  empty: createDefaultEnvironment,
  repair: normalizeEnvironment,
};

export const environmentProvenance: PhonePart<EnvironmentProvenance> = {
  belongsTo: 'phone',
  empty: createDefaultEnvironmentProvenance,
  repair: (stored, _document, { documentTime }) => normalizeEnvironmentProvenance(stored, documentTime),
};

export const lastSolution: PhonePart<BallisticSolution | null> = {
  belongsTo: 'phone',
  empty: () => null,
  repair: normalizeStoredSolution,
};
