import { isSameWeather } from '../../ballistics/environment/provenance';
import type { Question } from '../../core/asking';
import type { LocalData, StoredRecord } from '../../document/local-data';
import { besideLoadDoubt } from '../../records/charges/charge-doubts';
import { isNoChargeOf, openSlip } from '../../records/charges/charge-slips';
import { knownInAccount } from '../../records/charges/known-charge';
import { nameDoubt, notesDoubt } from '../../records/charges/words';
import { factOf } from '../../records/plausible/left-over';
import { doubtOf, type Measure, PLAUSIBLE } from '../../records/plausible/plausible';
import { isMeasuredLength, roundLengthDoubt } from '../../records/plausible/plausible-lengths';
import type { LoadProfile } from '../../records/record-types';
import type { ReloadBatchRow } from '../../reloading/batch/batch-row';
import { UNDATED } from '../../reloading/batch/create-batch';
import { withNewRow } from '../../reloading/batch/stored-batches';
import { makeId } from '../../shared/ids';
import type { ServerRequest } from '../../shared/server-request';
import { numberOrNull, textOf } from '../../shared/stored-values';
import { localDateOnly, nowIso } from '../../shared/times';
import { weighed } from '../../shared/units';
import type { ProposalKind, ProposalRecord } from './proposal-types';
import { numbersIn, PROPOSED_CONDITIONS, PROPOSED_VALUES, setsValues } from './proposal-values';

/** The first value that says anything, as text; 0 does, and blanks don't. */
function firstGiven(...values: unknown[]): string {
  return values.map(textOf).find((text) => text.trim()) ?? '';
}

/** What will be written on the batch. */
const wordsOf = ({ payload, summary }: ProposalRecord) => ({
  lot: firstGiven(payload.lot, payload.batch, 'Photo import'),
  notes: firstGiven(payload.notes, summary),
});

/** The load that a proposal speaks of. Of another rifle's, the one in use by now says nothing. */
export function proposedLoadId({ payload }: ProposalRecord, { loads, activeLoadId }: LocalData): string {
  const rifleId = textOf(payload.rifleId);
  const isOfRifle = !rifleId || loads.some((load) => load.id === activeLoadId && load.rifleId === rifleId);
  return firstGiven(payload.loadId, isOfRifle ? activeLoadId : '');
}

function reloadBatch(proposal: ProposalRecord, document: LocalData): StoredRecord {
  const { payload, imageUri } = proposal;
  const now = nowIso();
  const numbers = numbersIn(payload, PROPOSED_VALUES.reload, () => null);
  const loadId = proposedLoadId(proposal, document);
  return {
    id: makeId('reload'),
    loadId,
    loadedAt: firstGiven(payload.loadedAt, payload.date, UNDATED),
    ...wordsOf(proposal),
    ...numbers,
    rounds: numbers.rounds ?? 0,
    powderChargeGrains: numbers.powderChargeGrains ?? 0,
    photoUri: imageUri,
    createdAt: now,
    updatedAt: now,
  };
}

function dopeRecord(proposal: ProposalRecord, document: LocalData): StoredRecord {
  const { payload, summary, createdAt } = proposal;
  const { activeRifleId, environment, environmentProvenance } = document;
  const now = nowIso();
  // What stands on the solution tab by now says nothing of a shot of another day, and its weather nothing of one hours ago.
  const isOfToday = localDateOnly(new Date(createdAt)) === localDateOnly();
  const weatherThen = (member: Exclude<(typeof PROPOSED_CONDITIONS)[number]['member'], 'distanceM'>) => {
    const { source, updatedAt } = environmentProvenance.fields[member];
    return source !== 'default' && isSameWeather(updatedAt, createdAt) ? environment[member] : null;
  };
  return {
    id: makeId('dope'),
    rifleId: firstGiven(payload.rifleId, activeRifleId),
    loadId: proposedLoadId(proposal, document),
    observedAt: firstGiven(payload.observedAt, payload.date, createdAt.slice(0, 10)),
    ...numbersIn(payload, PROPOSED_VALUES.dope, () => 0),
    ...numbersIn(payload, PROPOSED_CONDITIONS, (member) => {
      if (member !== 'distanceM') return weatherThen(member);
      return isOfToday ? environment.targetDistanceM : null;
    }),
    confirmed: Boolean(payload.confirmed),
    notes: firstGiven(payload.notes, summary),
    createdAt: now,
    updatedAt: now,
  };
}

const proposedLoad = (proposal: ProposalRecord, document: LocalData) => {
  const loadId = proposedLoadId(proposal, document);
  return document.loads.find(({ id }) => id === loadId);
};

/** "Range rifle / Match load": whose record the proposal is about. */
export function proposedPair(proposal: ProposalRecord, document: LocalData): string | undefined {
  const load = proposedLoad(proposal, document);
  const rifle = document.rifles.find(({ id }) => id === load?.rifleId);
  return load && [rifle?.name, load.name].filter(Boolean).join(' / ');
}

function changedLoads(proposal: ProposalRecord, document: LocalData): LocalData['loads'] {
  const { payload } = proposal;
  const proposed = proposedLoad(proposal, document);
  return document.loads.map((load) => {
    if (load !== proposed) return load;
    const changed = { ...load, updatedAt: nowIso() };
    // No load has a 0 for any of them.
    for (const { member } of PROPOSED_VALUES.profile) {
      changed[member] = numberOrNull(payload[member]) || load[member];
    }
    return changed;
  });
}

const APPROVALS: Readonly<
  Record<ProposalKind, (proposal: ProposalRecord, document: LocalData) => Partial<LocalData>>
> = {
  reload: (proposal, document) => withNewRow(document, reloadBatch(proposal, document) as ReloadBatchRow),
  dope: (proposal, document) => ({
    dopeRecords: [dopeRecord(proposal, document), ...document.dopeRecords],
  }),
  profile: (proposal, document) => ({ loads: changedLoads(proposal, document) }),
  note: () => ({}),
};

/** Why a proposal can't be approved; null when it can. */
export function approvalProblem(proposal: ProposalRecord, document: LocalData): string | null {
  const load = proposedLoad(proposal, document);
  return proposal.kind === 'profile' && setsValues(proposal) && !load
    ? 'The load that this proposal would change isn’t there. Bring it back or activate one, or reject the proposal.'
    : noChargeText(proposal, load, document);
}

/** So little was weighed in grams, or lost its point. Here, nobody can write the unit that it needs, and a load's warning would go with it. */
function noChargeText(
  { kind, payload }: ProposalRecord,
  load: LoadProfile | undefined,
  document: LocalData,
): string | null {
  if (kind !== 'reload' && kind !== 'profile') return null;
  const { powderChargeGrains: grains } = numbersIn(payload, PROPOSED_VALUES[kind], () => 0);
  const known = { ...knownInAccount(load, document), answers: [] };
  const slip = isNoChargeOf(grains, known) ? openSlip(grains, known) : undefined;
  return slip ? `${factOf(slip)} Reject the proposal, and enter the charge yourself.` : null;
}

/** Why what a proposal sets, or only tells, looks like a slip: it may have been misheard, or read off a sheet in another unit. */
export function valuesQuestion(proposal: ProposalRecord, document: LocalData): Question | null {
  const { kind, payload } = proposal;
  if (kind !== 'reload' && kind !== 'profile') return null;
  const numbers = numbersIn(payload, PROPOSED_VALUES[kind], () => null);
  const { powderChargeGrains: grains, ...measured } = numbers;
  const load = proposedLoad(proposal, document);
  const known = knownInAccount(load, document);
  // A load goes on being called what it is, whatever charge it gets.
  const { lot: name, notes } =
    kind === 'reload' ? wordsOf(proposal) : { lot: grains ? textOf(load?.name) : '', notes: '' };
  const ofPowder = [
    grains ? besideLoadDoubt(grains, known) : undefined,
    nameDoubt(name, { ...known, ofLoad: grains || known.ofLoad }),
    notesDoubt(notes, known),
  ].flatMap((doubt) => doubt ?? []);
  const beside = { ...numbers, cartridge: load?.cartridge };
  const ofOthers = Object.entries(measured).flatMap(([member, value]) => {
    if (isMeasuredLength(member)) return roundLengthDoubt(member, value, beside) ?? [];
    return member in PLAUSIBLE ? (doubtOf(member as Measure, value) ?? []) : [];
  });
  const doubts = [...ofPowder, ...ofOthers];
  const charge = grains && ofPowder.length > 0 ? weighed(grains) : '';
  return doubts.length > 0
    ? {
        title: charge
          ? `Approve ${charge} of powder?`
          : `Approve ${kind === 'reload' ? 'this batch' : 'these values'}?`,
        message: doubts.map(({ message }) => message).join('\n\n'),
        confirm: charge ? `${charge.toUpperCase()} IS RIGHT` : 'IT IS RIGHT',
        cancel: 'NOT YET',
        isDestructive: true,
      }
    : null;
}

/** The document after the user's decision. One that was decided already, maybe on another device, stays decided. */
export function withDecision(document: LocalData, proposal: ProposalRecord, approve: boolean): LocalData {
  const isThis = ({ id }: ProposalRecord) => id === proposal.id;
  if (!document.proposals.some((other) => isThis(other) && other.status === 'pending')) return document;
  if (approve && approvalProblem(proposal, document)) return document;
  const status = approve ? 'approved' : 'rejected';
  return {
    ...document,
    ...(approve && setsValues(proposal) && APPROVALS[proposal.kind](proposal, document)),
    proposals: document.proposals.map((other) => (isThis(other) ? { ...other, status } : other)),
  };
}

export interface ProposalPorts {
  documents: { latest(): LocalData; update(change: (current: LocalData) => LocalData): void };
  isOnline(): boolean;
  request: ServerRequest;
}

/** Decides on this phone at once. The server also learns of it with the document, so its answer doesn't matter. */
export async function reviewProposal(
  { documents, isOnline, request }: ProposalPorts,
  proposal: ProposalRecord,
  approve: boolean,
): Promise<void> {
  documents.update((current) => withDecision(current, proposal, approve));
  const decided = documents.latest().proposals.find(({ id }) => id === proposal.id);
  if (decided?.status !== (approve ? 'approved' : 'rejected')) return;
  if (!isOnline()) return;
  const path = `/beta/proposals/${encodeURIComponent(proposal.id)}/${approve ? 'approve' : 'reject'}`;
  await request(path, { method: 'POST' }).catch(() => {});
}
