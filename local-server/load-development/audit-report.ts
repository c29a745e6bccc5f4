import {
  canonicalJsonPointer,
  canonicalValueSources,
  sourceKey,
} from '../../src/load-development/audit/value-sources';
import { developmentFingerprint } from '../../src/load-development/model/values/fingerprint';
import { stableDevelopmentUuid } from '../../src/load-development/model/values/ids';
import { type Finding, findingsOf, type ValuePlace } from './audit-findings';
import type { AuditManifest } from './audit-manifest';

/** Named where a service with an AI names its model. */
const OUTCOME = 'comparison_without_AI';

/**
 * What was found, in the form in which phones take it: each value is only pointed to, with its fingerprint, and the phone
 * writes it into the text itself.
 */
export function reportOf(manifest: AuditManifest) {
  const sources = canonicalValueSources(manifest);
  const idOf = (name: string, place: number) =>
    stableDevelopmentUuid(`audit ${name}|${manifest.id}|${place}`);
  const valueReferences: object[] = [];

  function segment(said: string | ValuePlace) {
    if (typeof said === 'string') return { kind: 'text', text: said };
    const { kind, id, path: jsonPath } = said;
    const { fingerprint, value } = sources.get(sourceKey(kind, id))!;
    const valueReferenceId = idOf('value', valueReferences.length);
    valueReferences.push({
      id: valueReferenceId,
      source: { kind, id, fingerprint },
      jsonPath,
      valueFingerprint: developmentFingerprint(canonicalJsonPointer(value, jsonPath)),
    });
    return { kind: 'value_reference', valueReferenceId };
  }

  const findings = findingsOf(manifest);
  const claim = ({ type, says, evidence }: Finding, place: number) => ({
    id: idOf('claim', place),
    type,
    segments: says.map(segment),
    evidenceLinks: evidence.map((id) => ({ evidence: { id } })),
  });
  return {
    manifestId: manifest.id,
    inputHash: manifest.inputHash,
    outcome: OUTCOME,
    sections: [],
    claims: findings.map(claim),
    valueReferences,
    suggestions: findings.flatMap(({ suggests }, place) =>
      suggests
        ? {
            id: idOf('suggestion', place),
            intent: suggests.intent,
            references: suggests.pointIds.map((id) => ({ id })),
            rationaleClaimIds: [idOf('claim', place)],
          }
        : [],
    ),
  };
}
