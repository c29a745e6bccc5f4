import { isRecord } from '../../shared/stored-values';
import { MATERIALIZED_NOTES } from '../model/evidence/hydration';
import { canonicalDevelopmentJson } from '../model/fingerprint';
import type { Collection, RecordIn } from './record-kinds';

/** What each phone has in its own way: where the files lie, and the shots that a run owes to its projection. */
const ALIKE: { readonly [Name in Collection]?: (record: RecordIn<Name>) => unknown } = {
  runs: (run) => ({
    ...run,
    results: run.results.map((result) => ({
      ...result,
      shots: result.shots.filter(({ notes }) => notes !== MATERIALIZED_NOTES),
    })),
  }),
  evidence: (evidence) => {
    const { payload } = evidence;
    if (!isRecord(payload)) return evidence;
    const places = ['sourceUri', 'durableOriginalUri'].filter((member) => Object.hasOwn(payload, member));
    const alike = places.map((member) => [member, '__PORTABLE_RETAINED_SOURCE__']);
    return { ...evidence, payload: { ...payload, ...Object.fromEntries(alike) } };
  },
  artifacts: (artifact) => ({ ...artifact, uri: '__PORTABLE_RETAINED_ARTIFACT__' }),
};

/** The text by which two phones' copies of a record are compared. */
export function portableRecordJson<Name extends Collection>(name: Name, record: RecordIn<Name>): string {
  const alike: ((record: RecordIn<Name>) => unknown) | undefined = ALIKE[name];
  return canonicalDevelopmentJson(alike ? alike(record) : record);
}
