import { expect, test } from 'vitest';
import { exampleLoad } from '../../ballistics/testing/firing-solution-examples';
import type { LocalData } from '../../document/local-data';
import { withFormer } from '../../records/former-records';
import { memoryDocuments } from '../../records/testing/memory-documents';
import { type BoxAtHand, cautionsAtHand } from './rounds-at-hand';

const LOAD = { ...exampleLoad, powder: 'Harrier', powderChargeGrains: 42.8 };
const FORMER = { ...LOAD, id: 'former', name: 'Former' };
const { rifleId, cartridge, bullet, bulletWeightGrains, powder } = LOAD;
const ROUNDS = { cartridge, bullet, bulletWeightGrains, powder };
const PUBLISHED = {
  ...{ planId: 'p', plan: 'Ladder', rifleId, ...ROUNDS },
  mostGrains: 43,
};
const putAway = (state: 'archived' | 'trashed') => ({ lifecycle: { state, changedAt: '2026-03-01' } });

const recordWith = (box: object, loads = [LOAD]): LocalData =>
  memoryDocuments({
    loads,
    publishedCharges: [PUBLISHED],
    reloadBatches: [
      {
        id: 'box',
        loadId: LOAD.id,
        loadedAt: '2026-02-14',
        lot: 'Box',
        powderChargeGrains: 45,
        ...ROUNDS,
        ...box,
      },
    ],
  } as unknown as Partial<LocalData>).latest();

const deleted = (document: LocalData): LocalData => ({
  ...withFormer(document, { kind: 'load', id: FORMER.id }, '2026-03-01'),
  loads: [LOAD],
});

test.each<[string, LocalData, BoxAtHand, boolean]>([
  ['nobody has said which rounds it is', recordWith({}), undefined, true],
  ['it is taken', recordWith({}), 'box', true],
  ['its shooter takes what the load has now', recordWith({}), null, false],
  ['it has nearly what the load has now', recordWith({ powderChargeGrains: 43.1 }), null, true],
  ['it holds no more than is published', recordWith({ powderChargeGrains: 43 }), undefined, false],
  ['it is archived', recordWith(putAway('archived')), undefined, true],
  ['its rounds are fired or taken apart', recordWith(putAway('trashed')), undefined, false],
  [
    'its own load is in Trash',
    recordWith({ loadId: 'former' }, [LOAD, { ...FORMER, ...putAway('trashed') } as typeof LOAD]),
    undefined,
    true,
  ],
  ['its own load is deleted', deleted(recordWith({ loadId: 'former' }, [LOAD, FORMER])), undefined, true],
  [
    'it is of another rifle’s load, and fits',
    recordWith({ loadId: 'former' }, [LOAD, { ...FORMER, rifleId: 'another' }]),
    undefined,
    true,
  ],
  [
    'the same lies there, and its shooter takes what the load in use has',
    recordWith({ loadId: 'former' }, [LOAD, FORMER]),
    null,
    false,
  ],
  [
    'its own load has another rifle and cartridge since, and it fits',
    recordWith({ loadId: 'former' }, [LOAD, { ...FORMER, rifleId: 'another', cartridge: '.22 LR' }]),
    undefined,
    true,
  ],
  [
    'it is of another cartridge',
    recordWith({ loadId: 'former', cartridge: '.22 LR' }, [
      LOAD,
      { ...FORMER, rifleId: 'another', cartridge: '.22 LR' },
    ]),
    undefined,
    false,
  ],
])('a box above the maximum is told where %s', (_, document, box, isTold) => {
  const told = cautionsAtHand(LOAD, document, box).map(({ message }) => message);
  expect(told.some((message) => /exceeds the published maximum of 43 gr/.test(message))).toBe(isTold);
});
