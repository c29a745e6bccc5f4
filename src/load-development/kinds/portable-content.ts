import type { Collection, RecordIn } from '../model/records/snapshot';
import { canonicalDevelopmentJson } from '../model/values/fingerprint';
import { kindOf } from './kinds';
import { withFileAt } from './record-files';

/** The text by which two phones' copies of a record are compared. */
export function portableRecordJson<Name extends Collection>(name: Name, record: RecordIn<Name>): string {
  const { file, versions } = kindOf(name);
  const anywhere = file ? withFileAt(record, file.places, file.anyPlace) : record;
  return canonicalDevelopmentJson(versions?.portable ? versions.portable(anywhere) : anywhere);
}
