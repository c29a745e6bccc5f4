import { expect, test } from 'vitest';
import { sha256Bytes } from '../../../../shared/sha256';
import { memoryFiles } from '../../../../testing/memory-files';
import { resultsTargetPhotoBindingsForRun } from '../../../capture/linked-targets';
import { savedTargetPhotos } from '../../../capture/manual-photo';
import { createDevelopmentTargetPack } from '../../../documents/targets/pack';
import type { DevelopmentArtifact } from '../../../model/records/evidence-types';
import { scopeOfRun } from '../../../model/records/run-scope';
import { pointLabel } from '../../../run-editor/points';
import { phoneWithRun } from '../../testing/phone-with-run';
import { createResultPhotos } from './result-photos';

async function openRun() {
  const { run, start } = await phoneWithRun();
  const workbench = await start();
  const files = memoryFiles();
  const uri = `${files.cache}photo`;
  /** Null: the owner takes none. */
  const camera = { photo: 'photo' as string | null, redrawn: null as string | null, width: 1 };
  const photos = createResultPhotos({
    workbench,
    files,
    sha256: async (bytes) => sha256Bytes(bytes),
    photos: {
      async pick() {
        if (camera.photo === null) return null;
        await files.writeText(uri, camera.photo);
        return { uri, width: camera.width, height: 1, fileName: 'IMG 1.PNG', mediaType: null };
      },
    },
    async redrawPhoto() {
      if (camera.redrawn === null) throw new Error('This photo can’t be read.');
      await files.writeText(`${uri}.jpg`, camera.redrawn);
      return `${uri}.jpg`;
    },
  });
  return { run, workbench, files, camera, photos };
}

test('photos of targets with a code and without are kept beside the run, and change nothing in it', async () => {
  const { run, workbench, files, camera, photos } = await openRun();
  const { profile, revision } = workbench.place();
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
  camera.photo = null;
  expect(await photos.attach('library', run, run.results[1]!)).toBe('');
  const { snapshot, run: after } = workbench.place();
  const labels = savedTargetPhotos(snapshot.evidence, run, pointLabel).map(({ label }) => label);
  expect(labels.sort()).toEqual([
    'Point 1 · 41 gr · QR linked · record only',
    'Point 2 · 41.5 gr · unlinked · record only',
  ]);
  expect(after?.results).toEqual(run.results);
  expect(
    [...files.contents.keys()].filter((name) => /^file:\/\/\/documents\/.*\.png$/.test(name)),
  ).toHaveLength(2);
});

test('a photo that is too large for the server is kept smaller, or else as it is, and none that can’t be seen', async () => {
  const { run, workbench, files, camera, photos } = await openRun();
  const attach = async () => {
    const said = await photos.attach('camera', run, run.results[0]!);
    const { payload } = workbench.getState().snapshot.evidence.at(-1)!;
    const kept = await files.readBytes(String(payload.durableOriginalUri));
    expect(payload.sourceSha256).toBe(sha256Bytes(kept));
    return { said, bytes: kept.length, uri: payload.durableOriginalUri };
  };
  camera.photo = 'x'.repeat(8 * 1024 * 1024 + 1);
  expect(await attach()).toEqual({
    said: expect.stringContaining('it stays on this phone'),
    bytes: camera.photo.length,
    uri: expect.stringMatching(/\.png$/),
  });
  camera.redrawn = 'smaller';
  expect(await attach()).toEqual({
    said: expect.stringMatching(/entered into analysis\.$/),
    bytes: 7,
    uri: expect.stringMatching(/\.jpg$/),
  });
  const before = [...files.contents.keys()];
  camera.width = 0;
  await expect(attach()).rejects.toThrow('This photo can’t be opened.');
  expect([...files.contents.keys()]).toEqual(before);
});
