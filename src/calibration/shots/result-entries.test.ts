/*
 * Tests when the vertical field of a group's centre is expected to ask back because of the impact
 * entered above it. The impact is in centimetres and the centre in millimetres, so +8 goes with
 * +80, while +8 with +8 looks like mistaken units. Each row is laid over FIRST_ENTRIES.
 */
import { expect, test } from 'vitest';
import { type FormField, fieldsIn } from '../../ui/form/fields';
import { entryBlocks, FIRST_ENTRIES, type ResultEntries } from './result-entries';

test.each<[entered: Partial<ResultEntries>, doubt: RegExp | undefined]>([
  [{ impactVertical: '+8', centreVertical: '+80' }, undefined],
  [{ impactVertical: '+8', centreVertical: '+76' }, undefined],
  [{ impactVertical: '+8', centreVertical: '+8' }, /^8 mm\? The impact above is 8 cm\.$/],
  [
    { impactVertical: '+8', centreVertical: '-80' },
    /^The impact above is 8 cm HIGH, and the group’s centre is/,
  ],
  [{ impactVertical: '0', centreVertical: '+30' }, /^The impact above is 0, and the group’s centre/],
  [{ inspectionState: 'dead_centre', impactVertical: '+8', centreVertical: '0' }, undefined],
])('a group’s centre beside another impact is asked about: %o', (entered, doubt) => {
  const entries = { ...FIRST_ENTRIES, ...entered };
  const lines = entryBlocks(entries, 'm').flatMap((block) => block.lines);
  const field = fieldsIn(lines).find(({ key }) => key === 'centreVertical') as FormField<
    string,
    number | null
  >;
  // The typed text is read first, since a doubt is given the value and the entries beside it.
  const told = field.doubt?.(field.read(entries.centreVertical), entries as never)?.message;
  if (doubt) expect(told).toMatch(doubt);
  else expect(told).toBeUndefined();
});
