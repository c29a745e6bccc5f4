import { expect, test } from 'vitest';
import { cabinetWorkbenchLink } from './workbench-link';

test.each([
  ['https://range.example/api/v1', true, 'https://range.example/cabinet'],
  ['http://range.example:8080/home/API/v1/', true, 'http://range.example:8080/home/cabinet'],
  ['https://range.example', true, 'https://range.example/cabinet'],
  ['range.example', true, 'invalid'],
  ['https://me:secret@range.example', true, 'invalid'],
  ['https://range.example/?', true, 'invalid'],
  [' ', true, 'missing'],
  ['', false, 'offline'],
])('the web workbench beside "%s" (online: %s) is %s', (address, online, expected) => {
  const link = cabinetWorkbenchLink(address, online);
  expect(link.available ? link.url : link.reason).toBe(expected);
});
