/*
 * Runs the photo desk against a workbench with one run, files in memory and a picker that the test
 * controls. It attaches one photo through a printed target's code and one by hand, then lets the
 * picker come back empty. At the end it checks the labels of the saved evidence, the run's results
 * and the files that were kept.
 */
import { expect, test } from 'vitest';
import { sha256Bytes } from '../../../shared/sha256';
import { memoryFiles } from '../../../testing/memory-files';
import { resultsTargetPhotoBindingsForRun } from '../../capture/linked-targets';
import { savedTargetPhotos } from '../../capture/manual-photo';
import { createDevelopmentTargetPack } from '../../documents/targets/pack';
import type { DevelopmentArtifact } from '../../model/records/evidence-types';
import { scopeOfRun } from '../../model/records/run-scope';
import { phoneWithRun } from '../testing/phone-with-run';
import { createResultPhotos } from './result-photos';

test('photos of targets with a code and without are kept beside the run, and change nothing in it', async () => {
  const { run, start } = await phoneWithRun();
  const workbench = await start();
  const { profile, revision } = workbench.place();
  const files = memoryFiles();
  const uri = `${files.cache}photo`;
  // Switched off later to play an owner who leaves the picker without a photo.
  let isTaken = true;
  const photos = createResultPhotos({
    workbench,
    files,
    sha256: async (bytes) => sha256Bytes(bytes),
    photos: {
      async pick() {
        // Written anew at each pick, so every attempt finds a file at the same cache address.
        await files.writeText(uri, 'photo');
        return isTaken ? { uri, width: 1, height: 1, fileName: 'IMG 1.JPEG', mediaType: null } : null;
      },
    },
  });
  const pack = createDevelopmentTargetPack({ profile: profile!, revision: revision!, run, density: 4 });
  const printed = {
    ...scopeOfRun(run),
    kind: 'target_pdf',
    uri: 'file:///targets.pdf',
    createdAt: pack.createdAt,
    manifest: { ...pack },
  } as unknown as DevelopmentArtifact;
  const [binding] = resultsTargetPhotoBindingsForRun([printed], run);

  expect(await photos.attachLinked('camera', run, binding!)).toContain('saved on this device');
  expect(await photos.attach('library', run, run.results[1]!)).toContain('Manual photo saved');
  isTaken = false;
  expect(await photos.attach('library', run, run.results[1]!)).toBe('');
  const { snapshot, run: after } = workbench.place();
  const labels = savedTargetPhotos(snapshot.evidence, run).map(({ label }) => label);
  // Sorted before comparing, so the order in which evidence is listed doesn't matter.
  expect(labels.sort()).toEqual([
    'Point 1 · 41 gr · QR linked · record only',
    'Point 2 · 41.5 gr · unlinked · record only',
  ]);
  expect(after?.results).toEqual(run.results);
  // Three attempts, two files: the abandoned one leaves none. The picked name ends in JPEG, yet
  // the kept files end in jpg.
  expect(
    [...files.contents.keys()].filter((name) => /^file:\/\/\/documents\/.*\.jpg$/.test(name)),
  ).toHaveLength(2);
});
