import { membersOf, type Stored, textOf } from '../../../shared/stored-values';
import { compareText } from '../../../shared/text-order';
import { record, stripHash } from '../../commands/field-checks';
import type { ReplayedCabinet } from '../../commands/replayed-cabinet';
import type { AcceptedLoad } from '../../model/records/outcome-types';
import { developmentFingerprint } from '../../model/values/fingerprint';
import { ForeignDataError, orLeaveOut } from './leave-out';
import { loadMadeElsewhere } from './load-made-elsewhere';
import { type Lineage, lineageOf, type SentLoad, sentLoad } from './sent-load';

/** The record that a phone made of the load; null for one that was accepted elsewhere. */
function receiptOf(
  { label, load, recipe, heading }: SentLoad,
  { decision }: Lineage,
  { scope, profile }: ReplayedCabinet,
): AcceptedLoad | null {
  if (recipe.recordSnapshot === undefined || recipe.recordSnapshot === null) return null;
  const receipt = record(recipe.recordSnapshot, `${label} retained receipt`);
  const refusal = `${label} retained receipt changed its owner, lineage or fingerprint.`;
  if (textOf(receipt.accountId).toLowerCase() !== scope.ownerUserId) throw new ForeignDataError(refusal);
  const { contentFingerprint, ...content } = receipt;
  const { planId, revisionId, analysisRunId, candidateId } = decision;
  const isUnchanged =
    contentFingerprint === stripHash(textOf(load.contentHash)) &&
    contentFingerprint === developmentFingerprint(content) &&
    saysAll(receipt, { ...heading, rifleProjectileProfileId: profile.id, rifleId: profile.rifle.id }) &&
    saysAll(membersOf(receipt.provenance), {
      planId,
      revisionId,
      analysisRunId,
      decisionId: decision.id,
      candidateId,
    });
  if (isUnchanged) return receipt as unknown as AcceptedLoad;
  throw new Error(refusal);
}

const saysAll = (sent: Stored, expected: Stored): boolean =>
  Object.entries(expected).every(([name, value]) => sent[name] === value);

/** The loads that the owner accepted, on a phone or elsewhere. */
export function restoreAcceptedLoads(cabinet: ReplayedCabinet, loads: readonly Stored[]): void {
  const restored = new Map<string, AcceptedLoad>();
  for (const [i, each] of loads.entries()) {
    orLeaveOut(cabinet, 'An accepted load', () => {
      const sent = sentLoad(each, `Canonical accepted load ${i + 1}`, cabinet);
      const lineage = lineageOf(sent, cabinet);
      const load = receiptOf(sent, lineage, cabinet) ?? loadMadeElsewhere(sent, lineage, cabinet);
      const known = restored.get(load.loadVersionId);
      if (known && known.contentFingerprint !== load.contentFingerprint) {
        throw new Error(`${sent.label} reused a load version with different content.`);
      }
      restored.set(load.loadVersionId, load);
    });
  }
  keepLatest([...restored.values()], cabinet);
}

/** A phone has one load for each decision, in one version. Elsewhere there may be more. */
function keepLatest(loads: readonly AcceptedLoad[], { acceptedLoads, warnings }: ReplayedCabinet): void {
  const taken = new Set<string>();
  const latestFirst = [...loads].sort((a, b) => compareText(b.createdAt, a.createdAt));
  for (const load of latestFirst) {
    const { loadId, loadVersionId, name, provenance } = load;
    const names = [loadId, provenance.decisionId];
    if (names.some((id) => taken.has(id))) {
      warnings.push(`An earlier version of the load ${name} stays on the server.`);
    } else {
      acceptedLoads.set(loadVersionId, load);
    }
    for (const id of names) taken.add(id);
  }
}
