import { expect, test } from 'vitest';
import { simulate } from './testing/simulation';

test('one seed decides everything', async () => {
  const [once, again] = [await simulate(7), await simulate(7)];
  expect(again.story).toEqual(once.story);
  expect(again.record.loads).toEqual(once.record.loads);
});
