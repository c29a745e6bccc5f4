import { keyOf } from '../../kinds/record-members';
import { equalRevisions } from '../../model/plans/same-revision';
import type { DevelopmentPlan, DevelopmentRevision } from '../../model/records/plan-types';
import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import { canonicalDevelopmentJson } from '../../model/values/fingerprint';
import type { ConflictingVersions } from '../../store/sync/conflict-error';
import { fieldsOf } from '../../store/sync/join-changes';
import {
  type ContestedKind,
  choiceOf,
  contestedKind,
  type Payload,
  type Version,
} from '../../store/sync/server-versions';

/** What somebody wrote into one field of a record. */
interface Said {
  /** The record and its field. */
  id: string;
  /** Never the same for two fields. */
  words: string;
}

/** When and where a record was made is nobody's edit, and what is only added or counted takes nothing's place. */
const isEdit = (field: string): boolean =>
  !['createdAt', 'canonicalScope'].includes(field) &&
  !/ (actualShotsFired|countedShots|shots|captures|functionObservations)$/.test(field);

/** Nobody edits a workspace. */
const EDITED = ['plans', 'runs'] as const;

/** Reads field by field what records say. */
export function createReader() {
  const revisions: DevelopmentRevision[] = [];
  /** By a revision, the first one that was seen with the same change of the plan. */
  const firsts = new Map<string, string>();

  function meet(revision: DevelopmentRevision): void {
    if (firsts.has(revision.id)) return;
    revisions.push(revision);
    const [same] = equalRevisions(revisions, revision);
    firsts.set(revision.id, firsts.get(same?.id ?? '') ?? revision.id);
  }

  const withFirst = (plan: DevelopmentPlan): object => ({
    ...plan,
    activeRevisionId: firsts.get(plan.activeRevisionId) ?? plan.activeRevisionId,
  });

  function saidBy(name: ContestedKind, record: object): Said[] {
    const known = name === 'plans' ? withFirst(record as DevelopmentPlan) : record;
    const version = { hiddenAt: null, ...known } as unknown as Version;
    const key = keyOf(name, version as never);
    const said = choiceOf(name)!.said(version) as Payload;
    return fieldsOf(name, version)
      .filter(([field = '']) => isEdit(field))
      .map((fields) => {
        const id = `${key} ${fields[0]}`;
        const values = fields.map((field) => said[field] ?? null);
        return { id, words: `${id}: ${canonicalDevelopmentJson(values)}` };
      });
  }

  return {
    saidIn(records: LoadDevelopmentSnapshot): Said[] {
      records.revisions.forEach(meet);
      return EDITED.flatMap((name) => records[name].flatMap((record) => saidBy(name, record)));
    },

    /** What two versions say differently. */
    differencesIn({ entityType, localPayload, remotePayload }: ConflictingVersions) {
      const name = contestedKind(entityType)!;
      const remote = new Map(saidBy(name, remotePayload).map(({ id, words }) => [id, words]));
      return saidBy(name, localPayload)
        .map(({ id, words }) => ({ id, local: words, remote: remote.get(id)! }))
        .filter((field) => field.local !== field.remote);
    },
  };
}
