import { expect, test } from 'vitest';
import { createDefaultData } from '../../document/defaults';
import type { TargetPhotoGroup } from './evidence/group';
import type { PhotographedShot } from './photographed-shot';
import { measuredTexts } from './review-texts';

const GROUP = {
  source: 'marked_shots',
  shotCount: 3,
  size: null,
  centre: {
    verticalHighMm: 0,
    horizontalRightMm: -10,
    verticalAngle: { moa: 0 },
    horizontalAngle: { moa: -0.3 },
    correctionClicks: { roundedVertical: 0, roundedHorizontal: 1 },
  },
} as unknown as TargetPhotoGroup;

test.each([
  [
    100,
    'To zero the scope with this load, turn it to 5 clicks UP · 2 clicks LEFT, and set the turrets’ scales to 0 there.',
  ],
  [300, undefined],
])('a photo of a group at %i m says how to zero the scope at 100 m: %s', (distanceM, text) => {
  const shot = {
    target: { distanceM },
    snapshot: { rifle: { zeroDistanceM: 100 } },
    actualInitialDial: { elevationClicks: 5, windClicks: -3 },
  } as PhotographedShot;
  const measured = { target: undefined, marks: {} as never, group: GROUP, shot };
  expect(measuredTexts(measured, createDefaultData().settings).lines[3]).toBe(text);
});
