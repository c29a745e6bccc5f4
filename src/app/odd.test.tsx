/*
 * Puts an odd value at one place after another in a fully filled document and notes which screens
 * break or show an object as text. For each path, put makes a changed copy, the normalizer takes
 * it in, the open core adopts it and tour visits the tabs and records pages. The same core and
 * view serve one path after another until something throws; then open builds new ones. Findings
 * are gathered in bad and written to a text file at the end; they do not fail the test.
 */
import { writeFileSync } from 'node:fs';
import { act, cleanup, render, fireEvent } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { createCore } from '../core/core';
import { CoreContext } from '../core/core-context';
import { MainScreen } from './MainScreen';
import { normalizePersonalItemData } from '../document/normalize';
import { createDefaultData } from '../document/defaults';
import { exampleLoad, exampleRifle } from '../ballistics/firing-solution-examples';
import { testPlatform } from '../testing/test-platform';
import { PAGE_NAMES } from './workspace/pages';
import { TAB_NAMES } from './tabs';
import { newBatch } from '../reloading/testing/batches';
import { storedBatchFromRecord } from '../reloading/batch/batch-row';
import { createReloadPhotoDraft } from '../reloading/photo/draft';

const T = '2026-05-01T06:07:08.000Z';
const times = { createdAt: T, updatedAt: T };
const fact = { factKey: 'k', fieldKey: 'scope.click_value', value: '0.1', unit: 'mil', valueKind: 'published', verificationStatus: 'verified', contextKey: 'default', velocityBandKey: 'all', velocityMinMps: 1, velocityMaxMps: 2, selectionRole: 'x', source: { researchKey: 'r', publisher: 'p', title: 't', url: 'u', documentRevision: 'd', publishedOn: 'o', licenseStatus: 'l' } };
const ref = { researchKey: 'item-1', categoryCode: 'scope', catalogRevision: 'r', catalogSourceHash: 'h', canonicalName: 'Scope', manufacturer: 'm', model: 'x', variant: 'v', partNumber: 'p', sku: 's', lifecycleStatus: 'current', selectedAt: T, publishedFacts: [fact] };
const life = { state: 'active', archivedAt: null, trashedAt: null, restoredAt: T, changedAt: T, restoreTo: 'active', editedAt: T };
const attach = [{ componentId: 'c', role: 'powder', attachedAt: T, notes: 'n' }];
/**
 * Optional members are filled in on purpose: paths visits only keys that exist, so a member left
 * out here is never tried.
 */
const full: any = {
  ...createDefaultData(),
  activeRifleId: 'rifle-1', activeLoadId: exampleLoad.id,
  rifles: [{ ...exampleRifle, make: 'a', model: 'b', notes: 'n', scope: 'x', serialNumber: 's', scopeNominalClickUnit: 'mil', scopeNominalClickValue: 0.1, catalogReferences: { scope: ref }, componentAttachments: attach, lifecycle: life, archivedAt: null, trashedAt: null, copyOf: 'rifle-0' }],
  loads: [{ ...exampleLoad, bulletLengthInches: 1.3, bulletDiameterInches: 0.264, muzzleVelocityTemperatureC: 15, publishedG7FactKey: 'k', notes: 'n', catalogReferences: { projectile: ref }, componentAttachments: attach, acceptedLoadProvenance: { recipe: { coal: { enteredText: '71', unit: 'mm' }, cbto: null, jump: { enteredText: '1', unit: 'mm' } } } }],
  components: [{ id: 'c', name: 'Varget', categoryCode: 'powder', manufacturer: 'm', model: 'x', partNumber: 'p', notes: 'n', catalogReference: ref, values: [{ fieldKey: 'weight', label: 'Weight', value: '1', unit: 'g', origin: 'measured', updatedAt: T }], ...times }],
  reloadingEquipment: [{ id: 'e', name: 'Press', category: 'press', makeModel: 'x', serialNumber: 's', notes: 'n', ...times }],
  equipmentSettings: [{ id: 's', equipmentId: 'e', rifleId: 'rifle-1', loadId: exampleLoad.id, title: 't', value: '1', unit: 'mm', notes: 'n', recordedAt: '2026-05-01', ...times }],
  reloadBatches: [storedBatchFromRecord(newBatch({ loadId: exampleLoad.id })), { id: 'old', loadId: exampleLoad.id, lot: 'L', loadedAt: '2026-05-01', roundCount: 50, notes: 'n', powderChargeGrains: 41, measurements: [1, 2], ...times }],
  reloadPhotoDrafts: [{ ...createReloadPhotoDraft({ id: 'd', ownerUserId: 'a', loadId: exampleLoad.id, localImageUri: 'file:///x.jpg' }), status: 'review', warnings: ['w'], unresolvedText: 'u', userEdits: { 'rows.1.lot': 'x' } }],
  dopeRecords: [{ id: 'o', rifleId: 'rifle-1', loadId: exampleLoad.id, distanceM: 500, elevationMoa: 3, windMoa: 1, temperatureC: 3, pressureHpa: 1000, impactVerticalCm: 1, impactHorizontalCm: 2, observedAt: T, notes: 'n', ...times }],
  chronographSessions: [{ id: 'h', loadId: exampleLoad.id, source: 'garmin', capturedAt: T, fileName: 'x.csv', report: ['a', 'b'], rawVelocitiesFps: [2700, 2710], acceptedVelocitiesFps: [2700, 2710], rejectedVelocitiesFps: [], estimatedBcG7: 0.3, meanFps: 2705, standardDeviationFps: 5, extremeSpreadFps: 10, bcDifferencePct: 1, evidenceScope: null, evidenceScopeIntegrityError: 'e', calibrationEvents: [{ id: 'x', type: 'y', at: T }], evidenceLinkEvents: [{ id: 'x', type: 'y', at: T }], notes: 'n', ...times }],
  proposals: ['reload', 'dope', 'profile', 'note'].map((kind) => ({ id: `p-${kind}`, kind, title: 't', summary: 's', payload: { distanceM: 600, loadId: exampleLoad.id, notes: 'n', name: 'x' }, source: 'voice', status: 'pending', imageUri: 'file:///a.jpg', createdAt: T })),
  deviceCaptures: [{ id: 'k', deviceId: 'd', deviceName: 'n', serviceUuid: 's', characteristicUuid: 'c', valueBase64: 'v', capturedAt: T }],
};
/**
 * PARTS narrows a run to some members of the document, separated by commas: "rifles,loads" tries
 * just those two.
 */
const PARTS = (process.env.PARTS ?? 'rifles,loads,components,reloadingEquipment,equipmentSettings,reloadBatches,reloadPhotoDrafts,dopeRecords,chronographSessions,proposals,deviceCaptures,settings,environment,environmentProvenance').split(',');

/**
 * Yields a place before the places inside it: {a: {b: 1}} gives [a], then [a, b]. The root is not
 * yielded, and paths longer than six keys are not reached.
 */
function* paths(value: any, at: (string | number)[] = [], depth = 0): Generator<(string | number)[]> {
  if (depth > 0) yield at;
  if (typeof value !== 'object' || value === null || depth > 5) return;
  // Only the first two elements of an array are visited, which keeps the number of runs down; of
  // the proposals these are the reload and dope ones.
  const keys = Array.isArray(value) ? value.map((_, i) => i).slice(0, 2) : Object.keys(value);
  for (const k of keys) yield* paths(value[k], [...at, k], depth + 1);
}
/**
 * Copies only the objects along the path and shares the rest, so full stays sound for the next
 * path. With [0, 'make'] the list and its first rifle are new, and the other members are the same
 * objects as before.
 */
const put = (value: any, [k, ...rest]: any[], odd: unknown): any => {
  const copy = Array.isArray(value) ? [...value] : { ...value };
  copy[k] = rest.length ? put(value[k], rest, odd) : odd;
  return copy;
};
// The limit at the end is in milliseconds and comes to 50 minutes, since each path and odd value
// takes a whole tour.
test('odd', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const bad: string[] = [];
  const skip = new Set(['id']);
  // Reassigned by open, so tour and the loop below always work on the latest core and view.
  let core: any; let view: any;
  const open = () => {
    const device = testPlatform({ databases: {} as any, http: async () => new Response('{}') });
    core = createCore(device.platform);
    core.documents.adopt(normalizePersonalItemData(full));
    core.session.happened({ type: 'signedIn', accountId: 'a', news: '' });
    view = render(<CoreContext value={core}><MainScreen /></CoreContext>);
  };
  const tour = () => {
    const seen: string[] = [];
    for (const tab of TAB_NAMES) {
      // Left for the second loop, which goes through the records tab page by page.
      if (tab === 'records') continue;
      act(() => void core.navigation.goTo({ tab }));
      if (document.body.textContent!.includes('[object')) seen.push(tab);
    }
    act(() => void core.navigation.goTo({ tab: 'records' }));
    for (const recordTab of PAGE_NAMES) {
      // Only recordTab is given; the tab stays at records from the call before the loop.
      act(() => void core.navigation.goTo({ recordTab }));
      // What stands in an input is not part of textContent, so the values are read separately.
      const values = [...document.querySelectorAll('input,textarea')].map((i: any) => i.value).join(' ');
      if ((document.body.textContent! + values).includes('[object')) seen.push(recordTab);
    }
    return seen;
  };
  open();
  // A tour of the unchanged document comes first: a name printed here shows object text without an
  // odd value being involved.
  console.log('sound', tour());
  // ODDS takes a JSON array of values to try in turn. The default is one nested object, which
  // becomes "[object Object]" as text, the very thing tour looks for.
  const odds: unknown[] = JSON.parse(process.env.ODDS ?? '[{"a":{"b":1}}]');
  let n = 0;
  for (const part of PARTS) for (const path of paths(full[part])) {
    // In a list a path of one key is a whole record, as in rifles.0, and is passed over. In an
    // object such as settings it is a member and is tried.
    if (path.length < 2 && Array.isArray(full[part])) continue;
    // Only a last key of exactly id is left alone; references such as loadId and rifleId do get
    // odd values.
    if (skip.has(String(path.at(-1)))) continue;
    for (const odd of odds) {
      n++;
      const name = `${part}.${path.join('.')} = ${JSON.stringify(odd)}`;
      try {
        // The round trip through JSON gives the normalizer a copy of its own, so nothing it does
        // can reach full.
        const doc = normalizePersonalItemData(JSON.parse(JSON.stringify({ ...full, [part]: put(full[part], path, odd) })));
        act(() => core.documents.adopt(doc));
        const seen = tour();
        // The set removes repeated names, as a tab and a records page may share one.
        if (seen.length) bad.push(`SHOWS ${name}: ${[...new Set(seen)].join()}`);
      } catch (e) {
        bad.push(`BREAKS ${name}: ${String((e as Error).message).slice(0, 110)}`);
        // A tree that has just broken may throw again while unmounting; that must not end the run.
        try { view.unmount(); } catch {}
        // Starts over from the sound document, so the next path is not blamed for what this one
        // broke.
        cleanup(); document.body.innerHTML = ''; open();
      }
    }
  }
  // The first line counts the combinations of path and odd value tried, and each finding follows
  // on a line of its own. OUT chooses another file.
  writeFileSync(process.env.OUT ?? '/tmp/odd.txt', `${n} tried\n${bad.join('\n')}\n`);
}, 3000000);
