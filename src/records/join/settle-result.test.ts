/*
 * Joins two phones’ records of one result through joinFields with settleResult, and checks which
 * impact stands.
 */
import { expect, test } from 'vitest';
import { joinFields } from '../../document/join/join-fields';
import { RECORD_FIELDS } from './record-fields';
import { settleResult } from './settle-result';

const at = (minute: number) => `2031-05-01T08:0${minute}:00.000Z`;
const result = (impactVerticalCm: number, savedAt: number, editedAt = savedAt) => ({
  id: 'dope-1',
  impactVerticalCm,
  createdAt: at(savedAt),
  updatedAt: at(editedAt),
});

// The other record is saved at minute 5. Both own ones were last edited at minute 9, so only when
// they were created decides.
test.each([
  ['that counts which the server has', result(4, 9), 9],
  ['the owner’s own later word stands', result(4, 2, 9), 4],
])('of two phones’ records of one result, %s', (_, own, stands) => {
  const joined = joinFields(RECORD_FIELDS.dopeRecord, own, result(9, 5), () => 'both', settleResult);
  expect(joined).toMatchObject({ impactVerticalCm: stands });
});
