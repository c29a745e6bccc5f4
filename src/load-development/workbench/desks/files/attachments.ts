/*
 * Lets the user choose PDF or image files, copies them into lasting storage and records them as
 * evidence of a run. `choose` drives the work file by file: the picked copy is checked and hashed,
 * compared with what the run has, copied, and then recorded. The list of evidence grows as files
 * are saved, so later files of the same choice are compared with earlier ones too. A save whose
 * outcome is unknown ends the choice and leaves its record in the store, where `retry` takes it
 * up. `originalOf` and `share` serve records that exist already.
 */
import { createStore } from 'zustand/vanilla';
import type { FitPhotoPorts } from '../../../../core/fit-photo';
import {
  dropPickedCopy,
  keepContent,
  type PickedFilePorts,
  readPickedFile,
} from '../../../../core/picked-file';
import type { DocumentPicker, PickedDocument } from '../../../../platform/document-picker';
import type { Sharing } from '../../../../platform/sharing';
import { errorText } from '../../../../shared/error-text';
import { fileEnding, safeFileName } from '../../../../shared/file-name';
import { makeId } from '../../../../shared/ids';
import { textOf } from '../../../../shared/stored-values';
import {
  type AttachmentDraft,
  createSupportingAttachmentEnvelope,
  mimeMatchesSupportingAttachmentBytes,
  retainedSupportingAttachmentDuplicate,
  SUPPORTING_ATTACHMENT_MAX_BYTES,
  supportingAttachmentMime,
} from '../../../capture/attachments';
import type { EvidenceEnvelope } from '../../../model/records/evidence-types';
import type { DevelopmentRun } from '../../../model/records/run-types';
import type { Workbench } from '../../workbench';
import { requireDone, WordsToChange } from '../../writes/require-done';
import { fitDocument } from './server-size';

const WRONG_SIZE = 'Cached file must be between 1 byte and 8 MiB for connected sync.';
const LIMIT = { bytes: SUPPORTING_ATTACHMENT_MAX_BYTES, refusal: WRONG_SIZE };
/**
 * The end of the answers of both `choose` and `retry`, so that a saved file is not taken for a
 * synced or analysed one.
 */
const RECORD_ONLY = 'record-only; server sync is separate and no analysis or QR verification occurred.';

export interface AttachmentPorts extends PickedFilePorts, FitPhotoPorts {
  workbench: Workbench;
  documentPicker: DocumentPicker;
  sharing: Sharing;
}

/** What there is to say of a choice of files; `isWhole` when none of them was refused. */
export interface AttachmentAnswer {
  text: string;
  isWhole: boolean;
  /** How many were kept now; of the others, some may have been kept before. */
  saved: number;
}

/**
 * Zero gives an empty text, so the sentence around it needs no case of its own; 2 with 'already
 * retained' gives '; 2 duplicates already retained'.
 */
const counted = (count: number, ending: string): string =>
  count > 0 ? `; ${count} duplicate${count === 1 ? '' : 's'} ${ending}` : '';

/** A reason in the middle of a longer sentence. */
const reasonOf = (error: unknown, otherwise: string): string =>
  errorText(error, otherwise).replace(/\.$/, '');

/** Keeps files with a run, one after the other: each is copied before it is recorded, and recorded before the next. */
export function createAttachments(ports: AttachmentPorts) {
  const { workbench, documentPicker, sharing, files, sha256 } = ports;
  /** The record whose save nobody has confirmed. */
  const store = createStore<{ pending: EvidenceEnvelope | null }>(() => ({ pending: null }));
  // Rejects when the write was not done. `choose` depends on the kind of error to tell a definite
  // refusal from an unknown outcome.
  const save = (evidence: EvidenceEnvelope) => requireDone(workbench, workbench.do.recordEvidence(evidence));

  // A picker that answers null gives an empty list, which `choose` treats as no choice. The
  // sentence added to an error holds because nothing has been read or copied at this point.
  async function pick(): Promise<PickedDocument[]> {
    try {
      const mediaTypes = ['application/pdf', 'image/*'];
      return (await documentPicker.pick({ mediaTypes, multiple: true })) ?? [];
    } catch (error) {
      throw new Error(
        `${errorText(error, 'Files were not selected.')} No attachment was saved from a cancelled picker.`,
      );
    }
  }

  // The checks run from cheap to costly: the claimed type, then the size, then the bytes
  // themselves. Any of them throws, which refuses this file alone.
  async function read(picked: PickedDocument) {
    const { uri, size } = picked;
    if (!supportingAttachmentMime(picked.mediaType, picked.name)) {
      throw new Error('Only PDF or image files are accepted.');
    }
    // A size of null means that the picker told none, so there is nothing to compare. Otherwise a
    // difference means that the cached copy is not the file that was picked.
    if (size !== null && size !== (await files.info(uri)).size) {
      throw new Error('Picker file size does not match the readable cached copy.');
    }
    const { name, mediaType } = await fitDocument(ports, picked);
    // The type is worked out again because `fitDocument` hands back a name and media type of its
    // own. The `!` relies on that result still being a PDF or an image.
    const mimeType = supportingAttachmentMime(mediaType, name)!;
    const content = await readPickedFile({ files, sha256 }, uri, LIMIT);
    if (content.bytes.length === 0) throw new Error(WRONG_SIZE);
    // Name and media type are just what the picker claims; here the content has to agree with them
    // before anything is copied.
    if (!mimeMatchesSupportingAttachmentBytes(mimeType, content.bytes)) {
      throw new Error('File bytes do not match its PDF/image type.');
    }
    return { name, mimeType, content };
  }

  /** Null for a file that is kept already. */
  async function kept(
    picked: PickedDocument,
    run: DevelopmentRun,
    draft: AttachmentDraft,
    evidence: readonly EvidenceEnvelope[],
  ): Promise<EvidenceEnvelope | null> {
    const { name, mimeType, content } = await read(picked);
    const { testPointIds } = draft;
    const wanted = { evidence, run, sourceSha256: content.sha256, testPointIds };
    // Asked before the copy is made, so a file that is kept already leaves no second copy behind.
    // The hash is that of the content, so a new file name does not hide a duplicate.
    if (retainedSupportingAttachmentDuplicate(wanted)) return null;
    // The copy gets a new id as its name and takes just the ending from the picked name, so two
    // files called the same don't meet in the folder.
    const { uri: durableOriginalUri } = await keepContent({ files }, content, {
      folder: `load-development-supporting-attachments/${safeFileName(run.accountId)}`,
      name: `${makeId('supporting')}.${fileEnding(name, 'bin')}`,
    });
    const original = { sourceUri: picked.uri, durableOriginalUri, sourceSha256: content.sha256 };
    try {
      const file = { ...original, sourceFileName: name, mimeType, byteSize: content.bytes.length };
      return createSupportingAttachmentEnvelope({ run, draft, ...file });
    } catch (error) {
      // Without an envelope no record would point to the copy, so it is removed. A failing delete
      // is swallowed to let the first error through, which tells the user why.
      await files.delete(durableOriginalUri).catch(() => {});
      throw error;
    }
  }

  // Spreading the store puts `getState` and `subscribe` beside the methods, so callers can watch
  // `pending`.
  return {
    ...store,

    /** Null when the user picked no file. */
    async choose(run: DevelopmentRun, draft: AttachmentDraft): Promise<AttachmentAnswer | null> {
      const picked = await pick();
      if (picked.length === 0) return null;
      // A copy of the list, because saved envelopes are pushed onto it below and the snapshot's
      // own array must stay as it is.
      const evidence = [...workbench.getState().snapshot.evidence];
      const refused: string[] = [];
      let saved = 0;
      let duplicates = 0;
      for (const [i, file] of picked.entries()) {
        const name = file.name || 'attachment';
        let envelope: EvidenceEnvelope | null;
        try {
          envelope = await kept({ ...file, name }, run, draft, evidence);
        } catch (error) {
          // Nothing has been recorded for this file yet, so its refusal is noted and the next one
          // gets its turn.
          refused.push(`${name}: ${reasonOf(error, 'not accepted')}`);
          continue;
        } finally {
          // Runs after success, duplicate and refusal alike, even past the `continue` above, so
          // the picker's copy doesn't stay in the cache.
          await dropPickedCopy({ files }, file.uri);
        }
        if (!envelope) {
          duplicates += 1;
          continue;
        }
        try {
          await save(envelope);
        } catch (error) {
          // This kind of error counts as a definite no: the record was not stored, so its copy can
          // go and the loop can move on.
          if (error instanceof WordsToChange) {
            refused.push(`${name}: ${reasonOf(error, '')}`);
            await files.delete(textOf(envelope.payload.durableOriginalUri)).catch(() => {});
            continue;
          }
          // Any other error leaves open whether the record was stored. Its copy therefore stays on
          // disk, the envelope is held for `retry`, and the loop ends instead of saving more on
          // uncertain ground.
          store.setState({ pending: envelope });
          // With five files and the third failing, i is 2 and 5 - 2 - 1 leaves 2 that were not
          // attempted.
          const rest = picked.length - i - 1;
          throw new Error(
            `${saved} saved${counted(duplicates, 'already retained')}. Save outcome unknown for ${name}: ${reasonOf(error, 'persistence rejected')}. No retry is offered until records refresh; ${rest} later selected file${rest === 1 ? ' was' : 's were'} definitely not attempted.`,
          );
        }
        // Pushed only once the save is confirmed: the same file picked twice in one go is saved
        // the first time and counted as a duplicate the second.
        evidence.push(envelope);
        saved += 1;
      }
      // One file saved, one known and one refused read '1 saved; 1 duplicate retained already; 1
      // not saved: …'. Duplicates don't make the answer less whole, refusals do.
      const unsaved = refused.length > 0 ? `; ${refused.length} not saved: ${refused.join(' | ')}` : '';
      return {
        text: `${saved} saved${counted(duplicates, 'retained already')}${unsaved}. Saved attachments are ${RECORD_ONLY}`,
        isWhole: refused.length === 0,
        saved,
      };
    },

    /** Saves the very same record once more: if it was stored, nothing happens. */
    async retry(): Promise<string> {
      const { pending } = store.getState();
      if (!pending) return '';
      try {
        // Sends the envelope that `choose` built, with its id and its copied file. When this
        // fails, `pending` stays set and `retry` can be called again.
        await save(pending);
      } catch (error) {
        throw new Error(
          `Save outcome is still unknown for the same retained record: ${reasonOf(error, 'persistence rejected')}. Retry uses the same record identity and never copies or picks the file again.`,
        );
      }
      store.setState({ pending: null });
      return `The same retained attachment record was confirmed saved. It remains ${RECORD_ONLY}`;
    },

    /** Where the original lies on this phone; null while only another one has it. */
    async originalOf({ id, payload, sourceFingerprint }: EvidenceEnvelope): Promise<string | null> {
      // The hash in the payload goes first; the record's fingerprint steps in when the payload has
      // none.
      const hash = textOf(payload.sourceSha256) || sourceFingerprint;
      const checked = await workbench.repository().findMediaLocation('evidence', id, hash);
      if (checked) return checked;
      const uri = textOf(payload.durableOriginalUri);
      // The location written in the record may be that of another phone, so it counts only as a
      // file address whose file exists here.
      return uri.startsWith('file://') && (await files.info(uri)).exists ? uri : null;
    },

    async share(uri: string, { payload }: EvidenceEnvelope): Promise<void> {
      if (!(await sharing.available())) {
        throw new Error('Opening attachments is unavailable on this device.');
      }
      await sharing.file(uri, { mediaType: textOf(payload.mimeType), dialogTitle: textOf(payload.title) });
    },
  };
}
