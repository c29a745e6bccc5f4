import { expect, test } from 'vitest';
import { toolText } from './tools';

test('the tool that moves a shot tells its number, not its id', () => {
  const shots = [{ id: 'shot-marker-1' }, { id: 'shot-marker-2' }];
  expect(toolText('move:shot-marker-2', shots)).toBe('MOVE SHOT 2');
  expect(toolText('fiducial:top-left', shots)).toBe('FIDUCIAL:TOP-LEFT');
});
