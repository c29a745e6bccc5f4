import type { DocumentPart } from '../document/document-part';
import { newerOne } from '../document/join/sides';
import { createDefaultEnvironment, type Environment, normalizeEnvironment } from './environment/environment';
import {
  createDefaultEnvironmentProvenance,
  type EnvironmentProvenance,
  normalizeEnvironmentProvenance,
} from './environment/provenance';
import type { BallisticSolution } from './firing-solution-types';
import { normalizeStoredSolution } from './stored-solution';

export const environment: DocumentPart<Environment> = {
  belongsTo: 'phone',
  empty: createDefaultEnvironment,
  repair: normalizeEnvironment,
  join: newerOne,
};

export const environmentProvenance: DocumentPart<EnvironmentProvenance> = {
  belongsTo: 'phone',
  empty: createDefaultEnvironmentProvenance,
  repair: (stored, _document, { documentTime }) => normalizeEnvironmentProvenance(stored, documentTime),
  join: newerOne,
};

export const lastSolution: DocumentPart<BallisticSolution | null> = {
  belongsTo: 'phone',
  empty: () => null,
  repair: normalizeStoredSolution,
  join: newerOne,
};
