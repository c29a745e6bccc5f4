import { expect, test, vi } from 'vitest';
import { sha256Bytes } from '../../../../shared/sha256';
import { memoryFiles } from '../../../../testing/memory-files';
import type { EvidenceEnvelope } from '../../../model/records/evidence-types';
import { phoneWithRun } from '../../testing/phone-with-run';
import { createAttachments } from './attachments';

const DRAFT = { title: '', shootingDate: '', notes: '', testPointIds: [] };

async function openRun() {
  const { run, start } = await phoneWithRun();
  const workbench = await start();
  const files = memoryFiles();
  let picked: readonly [name: string, text: string][] = [];
  const attachments = createAttachments({
    workbench,
    files,
    sha256: async (bytes) => sha256Bytes(bytes),
    async redrawPhoto(uri) {
      await files.writeBytes(`${uri}.jpg`, Uint8Array.of(0xff, 0xd8, 0xff));
      return `${uri}.jpg`;
    },
    sharing: { available: async () => false, file: async () => {}, text: async () => 'cancelled' },
    documentPicker: {
      pick: async () =>
        Promise.all(
          picked.map(async ([name, text], i) => {
            const uri = `${files.cache}${i}`;
            await files.writeText(uri, text);
            return { uri, name, mediaType: null, size: null };
          }),
        ),
    },
  });
  const choose = (...wanted: typeof picked) => {
    picked = wanted;
    return attachments.choose(run, DRAFT);
  };
  const saved = () => workbench.getState().snapshot.evidence;
  return { workbench, files, attachments, choose, saved };
}

test('files are kept one by one: a wrong one is named, and the same one isn’t kept twice', async () => {
  const { files, attachments, choose, saved } = await openRun();
  const answer = await choose(
    ['log.pdf', '%PDF-1'],
    ['again.pdf', '%PDF-1'],
    ['table.csv', 'a,b'],
    ['scan.png', '%PDF-2'],
    ['empty.pdf', ''],
  );
  expect(answer).toEqual({
    isWhole: false,
    saved: 1,
    text: '1 saved; 1 duplicate retained already; 3 not saved: table.csv: Only PDF or image files are accepted | scan.png: File bytes do not match its PDF/image type | empty.pdf: Cached file must be between 1 byte and 8 MiB for connected sync. Saved attachments are record-only; server sync is separate and no analysis or QR verification occurred.',
  });
  expect(saved()).toHaveLength(1);
  const original = await attachments.originalOf(saved()[0]!);
  expect(await files.readText(original!)).toBe('%PDF-1');
  await files.delete(original!);
  expect(await attachments.originalOf(saved()[0]!)).toBeNull();
});

test('a file whose name its owner doesn’t stand by is left out, and the others are kept', async () => {
  const { attachments, choose, saved } = await openRun();
  const answer = await choose(['Load 45.5 gr.pdf', '%PDF-1'], ['log.pdf', '%PDF-2']);
  expect(answer?.text).toMatch(/^1 saved; 1 not saved: Load 45\.5 gr\.pdf: Not saved/);
  expect([saved().length, attachments.getState().pending]).toEqual([1, null]);
});

test('a picture that is too large for the server is kept as a smaller one, and a document is refused', async () => {
  const { files, choose, saved } = await openRun();
  const tooMuch = ' '.repeat(8 * 1024 * 1024);
  const answer = await choose(['scan.png', `PNG${tooMuch}`], ['log.pdf', `%PDF-${tooMuch}`]);
  expect(answer?.text).toMatch(/^1 saved; 1 not saved: log\.pdf: Cached file must be/);
  const [{ payload }] = saved() as [EvidenceEnvelope];
  expect(payload).toMatchObject({ mimeType: 'image/jpeg', sourceFileName: 'scan.png.jpg', byteSize: 3 });
  expect([...files.contents.keys()]).toEqual([payload.durableOriginalUri]);
});

test('a save that failed is tried again with the very same record', async () => {
  const { workbench, attachments, choose, saved } = await openRun();
  vi.spyOn(workbench.repository(), 'write').mockRejectedValueOnce(new Error('The disk is full.'));
  await expect(choose(['log.pdf', '%PDF-1'], ['next.pdf', '%PDF-2'])).rejects.toThrow(
    '0 saved. Save outcome unknown for log.pdf: The disk is full. No retry is offered until records refresh; 1 later selected file was definitely not attempted.',
  );
  const { pending } = attachments.getState();
  expect(await attachments.retry()).toContain('confirmed saved');
  expect(saved().map(({ id }) => id)).toEqual([pending!.id]);
});
