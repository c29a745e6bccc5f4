import fc from 'fast-check';
import { expect, test } from 'vitest';
import { findMembers } from './json-members';

const find = async (json: string) => {
  const found = await findMembers(Buffer.from(json), ['a', 'b']);
  return found && Object.fromEntries(Object.entries(found).map(([name, value]) => [name, String(value)]));
};

test('gives members as they were written, the last one of a name', async () => {
  expect(await find(' { "a" : [1, {"b":"}"} ] ,"\\u0062":1e20,"c":{"a":2} } ')).toEqual({
    a: '[1, {"b":"}"} ]',
    b: '1e20',
  });
  expect(await find('{"a":1,"a":{}}')).toEqual({ a: '{}' });
  expect(await find('[{"a":1}]')).toBeNull();
});

/** Texts that are JSON or nearly so. */
const nearlyJson = fc
  .tuple(
    fc.json(),
    fc.nat(),
    fc.constantFrom('', ',', '"', '\\', '{', '}', '[', ']', ':', '0', '-', 'e', '\n', 'u'),
  )
  .map(([json, place, stray]) => {
    const at = place % (json.length + 1);
    return `{"a":${json.slice(0, at)}${stray}${json.slice(at + (place % 2))}}`;
  });

test('takes for JSON what JSON.parse does', async () => {
  await fc.assert(
    fc.asyncProperty(nearlyJson, async (json) => {
      let expected: unknown;
      try {
        expected = JSON.parse(json).a;
      } catch {
        await expect(find(json)).rejects.toThrow(SyntaxError);
        return;
      }
      expect(JSON.parse((await find(json))!.a!)).toEqual(expected);
    }),
    { numRuns: 2000 },
  );
});

test.each([
  '',
  '{',
  '{"a"}',
  '{"a":}',
  '{"a":01}',
  '{"a":1,}',
  '{"a":1}}',
  '{"a":"\\x"}',
  '{"a":"\t"}',
  '{"a":[1}',
  '{,}',
  // Phones couldn't read it.
  `{"a":${'['.repeat(400)}${']'.repeat(400)}}`,
])('refuses %j', async (json) => {
  if (json) await expect(find(json)).rejects.toThrow('not valid JSON');
  else expect(await find(json)).toBeNull();
});
