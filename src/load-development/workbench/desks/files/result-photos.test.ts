/*
 * Checks how photos of shot targets are kept beside a run and taken away again, with files in
 * memory and a scripted camera, code scanner and dialogs. Each test starts from openRun, sets what
 * the camera gives and which buttons get pressed, then calls attach or remove. The outcome is read
 * in up to three places: the sentence that comes back, the evidence in the workbench's snapshot,
 * and the files left in memory. Where a photo is to be linked to a printed target, printTargets
 * has to record the printout first.
 */
import { expect, test } from 'vitest';
import { sha256Bytes } from '../../../../shared/sha256';
import { memoryFiles } from '../../../../testing/memory-files';
import { resultsTargetPhotoBindingsForRun } from '../../../capture/linked-targets';
import { savedTargetPhotos } from '../../../capture/manual-photo';
import { createDevelopmentTargetPack } from '../../../documents/targets/pack';
import type { DevelopmentRun } from '../../../model/records/run-types';
import { pointLabel } from '../../../run-editor/points';
import { requirePlace } from '../../place';
import { phoneWithRun } from '../../testing/phone-with-run';
import type { Workbench } from '../../workbench';
import { createResultPhotos } from './result-photos';

/**
 * Builds a new phone, workbench and file store on each call, so that no test sees another's
 * photos. The camera and answers that it returns are read only when a port is used: a test changes
 * them between two calls to script the next one.
 */
async function openRun() {
  const { run, start } = await phoneWithRun();
  const workbench = await start();
  const files = memoryFiles();
  const uri = `${files.cache}photo`;
  /** Null: the owner takes none. */
  const camera = {
    photo: 'photo' as string | null,
    redrawn: null as string | null,
    width: 1,
    codes: [] as string[],
  };
  const asked: string[] = [];
  const answers: string[] = [];
  const photos = createResultPhotos({
    workbench,
    files,
    codeScanner: { readCodes: async () => camera.codes },
    dialogs: {
      show({ message = '', buttons = [] }) {
        asked.push(message);
        const answer = answers.shift();
        // Presses the button that bears the next answer in line. Where none does, also because no
        // answer is left, find gives undefined and the call throws: a question that a test didn't
        // foresee can't go by in silence.
        buttons.find(({ label }) => label === answer)!.onPress?.();
      },
    },
    sha256: async (bytes) => sha256Bytes(bytes),
    photos: {
      async pick() {
        if (camera.photo === null) return null;
        // Each pick writes to the same address, as a picked copy that is still to be kept or
        // dropped. What stays has to be a file of its own elsewhere.
        await files.writeText(uri, camera.photo);
        return { uri, width: camera.width, height: 1, fileName: 'IMG 1.PNG', mediaType: null };
      },
    },
    async redrawPhoto() {
      // Without a redrawn photo the phone fails to make a smaller one. That lets a test see what
      // becomes of a photo that can't be shrunk.
      if (camera.redrawn === null) throw new Error('This photo can’t be read.');
      await files.writeText(`${uri}.jpg`, camera.redrawn);
      return `${uri}.jpg`;
    },
  });
  return { run, workbench, files, camera, photos, asked, answers };
}

/** The targets that were printed for the run, in the order of its test points. */
async function printTargets(workbench: Workbench, run: DevelopmentRun) {
  const { profile, revision } = requirePlace('run', workbench.place());
  const pack = createDevelopmentTargetPack({ profile, revision, run, density: 4 });
  const file = { uri: 'file:///targets.pdf', fileName: 'targets.pdf', sha256: 'ab'.repeat(32) };
  const metadata = { printBatchId: pack.printBatchId };
  const printed = { ...file, metadata, manifest: { ...pack }, kind: 'target_pdf' } as const;
  expect(await workbench.do.recordArtifact({ ...printed, revision, run })).toBe(true);
  // Read from the snapshot only after the artifact is recorded, since the bindings are found among
  // the artifacts there.
  const bindings = resultsTargetPhotoBindingsForRun(workbench.getState().snapshot.artifacts, run);
  return run.results.map(
    ({ testPointId }) => bindings.find(({ assignment }) => assignment.testPointId === testPointId)!,
  );
}

const labelsIn = (workbench: Workbench, run: DevelopmentRun) =>
  savedTargetPhotos(workbench.getState().snapshot.evidence, run, pointLabel).map(({ label }) => label);

test('the photo of another target is kept only where its owner wants it, and none for good', async () => {
  const { run, workbench, files, camera, photos, asked, answers } = await openRun();
  const targets = await printTargets(workbench, run);
  const codeOf = (place: number) => targets[place]!.printInstance.qrPayload;
  // The photo is meant for Point 1 and its target each time; only the codes seen in the picture
  // differ.
  const attach = (...codes: string[]) => {
    camera.codes = codes;
    return photos.attach('camera', run, run.results[0]!, targets[0]);
  };
  // Neither a code from elsewhere nor another target's code beside the right one raises a
  // question. Both photos end up linked to Point 1, as the labels below show.
  await attach('https://range.example');
  await attach(codeOf(1), codeOf(0));
  expect(asked).toEqual([]);
  const kept = files.contents.size;
  // Used up in this order: two photos that show only the code of Point 2, then two attempts to
  // remove the one that was kept.
  answers.push('DON’T KEEP IT', 'KEEP IT HERE', 'CANCEL', 'REMOVE IT');
  await workbench.do.createBatches();
  const box = workbench.getState().snapshot.developmentBatches.find(({ batchCode }) => /P2$/.test(batchCode));
  expect(await workbench.do.confirmBatch(box!.id, 5, 'New tin')).toBe(true);
  expect(await attach(codeOf(1))).toBe('');
  expect(asked).toEqual(['Its code is that of Point 2 · 41.5 gr · NOTED: “New tin” of this run.']);
  // The refused photo was written by the picker, so an equal count shows that its copy was dropped
  // and nothing was put in its place.
  expect(files.contents.size).toBe(kept);
  await attach(codeOf(1));
  const linked = 'Point 1 · 41 gr · QR linked · record only';
  const unlinked = 'Point 1 · 41 gr · unlinked · record only';
  expect(labelsIn(workbench, run)).toEqual([linked, linked, unlinked]);
  // Looks up the last evidence at each call. CANCEL records nothing, so the second call still
  // finds the unlinked photo.
  const remove = () => photos.remove(run, workbench.getState().snapshot.evidence.at(-1)!);
  await remove();
  expect(labelsIn(workbench, run)).toHaveLength(3);
  await remove();
  expect(labelsIn(workbench, run)).toEqual([linked, linked]);
});

test('photos of targets with a code and without are kept beside the run, and change nothing in it', async () => {
  const { run, workbench, files, camera, photos } = await openRun();
  const [binding] = await printTargets(workbench, run);

  // No code is read here, yet the photo is linked: the target that was handed in is enough when
  // the picture doesn't contradict it.
  expect(await photos.attach('camera', run, run.results[0]!, binding)).toContain('saved on this device');
  expect(await photos.attach('library', run, run.results[1]!)).toContain('Manual photo saved');
  camera.photo = null;
  expect(await photos.attach('library', run, run.results[1]!)).toBe('');
  const { run: after } = workbench.place();
  expect(labelsIn(workbench, run).sort()).toEqual([
    'Point 1 · 41 gr · QR linked · record only',
    'Point 2 · 41.5 gr · unlinked · record only',
  ]);
  expect(after?.results).toEqual(run.results);
  // Two photos were kept and the third pick gave none, so two files remain. Their ending comes
  // from the picked name, IMG 1.PNG.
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
    // The hash in the evidence has to be that of the kept bytes, also when the photo was redrawn
    // on the way.
    expect(payload.sourceSha256).toBe(sha256Bytes(kept));
    return { said, bytes: kept.length, uri: payload.durableOriginalUri };
  };
  // One byte more than 8 MiB, 8,388,609 in all, while redrawing still fails: the photo is kept
  // whole as a PNG, and the owner hears that it stays on the phone.
  camera.photo = 'x'.repeat(8 * 1024 * 1024 + 1);
  expect(await attach()).toEqual({
    said: expect.stringContaining('it stays on this phone'),
    bytes: camera.photo.length,
    uri: expect.stringMatching(/\.png$/),
  });
  // The same large photo can now be redrawn. The 7 bytes of this word are kept as a JPG, and the
  // sentence ends without the remark on size.
  camera.redrawn = 'smaller';
  expect(await attach()).toEqual({
    said: expect.stringMatching(/entered into analysis\.$/),
    bytes: 7,
    uri: expect.stringMatching(/\.jpg$/),
  });
  // A photo without width is refused, and the list of files has to be as before: not even the
  // picked copy may stay behind.
  const before = [...files.contents.keys()];
  camera.width = 0;
  await expect(attach()).rejects.toThrow('This photo can’t be opened.');
  expect([...files.contents.keys()]).toEqual(before);
});
