/*
 * Sends the active rifle and load away as a JSON file, and takes such a file in as a separate
 * copy. On the way out the profile is built from the latest document, its sender is asked at most
 * once, and the file is written after a yes. On the way in the picked text is parsed and compared
 * with what is here, and the records are added from a button of the question. Both ways turn a
 * thrown error into a dialog, while giving up ends them without one.
 */
import { ask, type Question } from '../../core/asking';
import type { HearFirst } from '../../core/other-phones';
import { readPickedText } from '../../core/picked-file';
import type { DocumentStore } from '../../document/document-store';
import type { LocalData } from '../../document/local-data';
import { createWaysOut, type WaysOutPorts } from '../../paper/ways-out';
import type { Dialogs } from '../../platform/dialogs';
import type { DocumentPicker } from '../../platform/document-picker';
import type { Files } from '../../platform/files';
import { errorText } from '../../shared/error-text';
import { utf8Bytes } from '../../shared/sha256';
import { activeLoad } from '../active-pair';
import { ownBesideCopy } from './own-beside-copy';
import { toldOfFile } from './private-notes';
import { personalProfileCopy } from './profile-copy';
import { type PersonalProfileExport, personalProfileExport, profileFileName } from './profile-export';
import { calibrationNote, chargeNotices } from './profile-notices';
import { NOTHING_TOLD, type ToldOfProfile } from './told-of-profile';

/**
 * Spread last into the question, so its title and button win over those for notes and for missing
 * results.
 */
const TOO_MUCH = {
  title: 'Give this load to somebody else?',
  confirm: 'EXPORT IT ALL THE SAME',
  isDestructive: true,
  isCancelFirst: true,
};

const WITHOUT_RESULTS = { title: 'Export without these results?', confirm: 'EXPORT WITHOUT THEM' };

/** The profile as its sender gives it away, who is asked once, for all reasons together; null for not at all. */
function agreedProfile(
  profile: PersonalProfileExport,
  document: LocalData,
  dialogs: Dialogs,
  missing: string,
): Promise<PersonalProfileExport | null> {
  const { rifle, load, equipment: reloadingEquipment } = profile;
  // The notices look at the one pair that leaves, laid out in lists like those of a document.
  const notices = chargeNotices({ ...profile, rifles: [rifle], loads: [load], reloadingEquipment }, document);
  const { title, confirm, message, withoutNotes } = toldOfFile(profile);
  const told = [...notices, missing, message].filter(Boolean);
  // With nothing to tell there is no question, and the profile goes out unchanged.
  if (told.length === 0) return Promise.resolve(profile);
  return new Promise((answer) => {
    const question: Question = {
      ...(missing ? WITHOUT_RESULTS : { title, confirm }),
      ...(notices.length > 0 && TOO_MUCH),
      message: told.join('\n\n'),
      another: withoutNotes
        ? { label: 'LEAVE NOTES AND SERIALS OUT', onPress: () => answer(withoutNotes) }
        : undefined,
    };
    // A no has to settle the promise as well, since the export waits on it; null ends it before a
    // file is written.
    ask(
      dialogs,
      question,
      () => answer(profile),
      () => answer(null),
    );
  });
}

interface ProfileExportPorts extends WaysOutPorts {
  told?: Partial<ToldOfProfile>;
  documents: Pick<DocumentStore, 'latest'>;
  hearFirst: HearFirst;
  dialogs: Dialogs;
}

/** Writes the active rifle and load into a file and hands it to another app. */
export async function exportPersonalProfile({
  documents,
  hearFirst,
  dialogs,
  told,
  ...ports
}: ProfileExportPorts): Promise<void> {
  const waysOut = createWaysOut(ports, 'profile');
  try {
    // The document is read after this wait, so a change made meanwhile goes along.
    await hearFirst();
    const document = documents.latest();
    const all = personalProfileExport(document, told);
    // Callers may pass a part of told or none of it; NOTHING_TOLD fills the gaps, so missingDope
    // can be called.
    const { missingDope } = { ...NOTHING_TOLD, ...told };
    const missing = missingDope(document, all.rifle, all.load);
    const profile = await agreedProfile(all, document, dialogs, missing);
    if (!profile) return;
    const kept = await waysOut.keepFile({
      fileName: profileFileName(profile.rifle),
      folder: ports.files.cache,
      mediaType: 'application/json',
      bytes: utf8Bytes(JSON.stringify(profile, null, 2)),
    });
    const isShared = await waysOut.canShare();
    if (isShared) await waysOut.share(kept, 'Export TallowVane profile');
    // Once shared, a profile without a calibration note gives no dialog; where sharing is
    // impossible, the address tells where the file is.
    const news = [isShared ? '' : kept.uri, calibrationNote('Your', profile)].filter(Boolean);
    if (news.length > 0) dialogs.show({ title: 'Profile exported', message: news.join('\n\n') });
  } catch (error) {
    dialogs.show({
      title: 'Export failed',
      message: errorText(error, 'The profile could not be exported.'),
    });
  }
}

const PROFILE_LIMIT = {
  bytes: 1_000_000,
  refusal: 'This file is too large for a profile. Choose another one.',
};

/** Adds an independent copy of a profile file that the user picks, once they have seen what it holds. */
export async function importPersonalProfile({
  files,
  documentPicker,
  dialogs,
  documents,
  told,
}: {
  files: Files;
  documentPicker: DocumentPicker;
  dialogs: Dialogs;
  documents: Pick<DocumentStore, 'commit' | 'latest'>;
  told?: Partial<ToldOfProfile>;
}): Promise<void> {
  try {
    // No picked file, be it null or an empty list, ends the import without a dialog.
    const [picked] =
      (await documentPicker.pick({ mediaTypes: ['application/json', 'text/json', '*/*'] })) ?? [];
    if (!picked) return;
    const copy = personalProfileCopy(
      await readPickedText(files, picked.uri, PROFILE_LIMIT),
      documents.latest(),
    );
    const importCopy = (isToUse: boolean) => {
      // Works on the document that commit hands in, which may have changed while the question
      // stood open. The copy makes itself active, so keeping the present pair means putting its
      // two ids back.
      const add = (now: LocalData): LocalData => {
        const { activeRifleId, activeLoadId } = now;
        return { ...copy.addTo(now), ...(!isToUse && { activeRifleId, activeLoadId }) };
      };
      if (!documents.commit(add)) return;
      const message = "A personal copy was created. Future changes do not affect the sender's profile.";
      dialogs.show({ title: 'Profile imported', message });
    };
    const own = ownBesideCopy(documents.latest(), copy, told);
    // A maximum that the file brings is kept before the question, so it holds for the loads here
    // even if the copy is declined.
    if (own.maximum && !documents.commit(own.maximum.keep)) return;
    // Offered where a load is active here; otherwise there is nothing to keep active.
    const keepMine = { label: 'IMPORT, KEEP MINE ACTIVE', onPress: () => importCopy(false) };
    const question = {
      title: 'Import personal profile copy?',
      message: [
        copy.summary,
        own.maximum?.text,
        own.text,
        "Nothing has been imported yet. IMPORT COPY creates an independent local copy and makes this rifle/load active; future changes never affect the sender's profile.",
      ]
        .filter(Boolean)
        .join('\n\n'),
      confirm: 'IMPORT COPY',
      // Whoever has all of it already would only have it twice.
      ...(own.isSame && { cancel: 'DON’T IMPORT', isCancelFirst: true }),
      another: activeLoad(documents.latest()) && keepMine,
    };
    ask(dialogs, question, () => importCopy(true));
  } catch (error) {
    dialogs.show({
      title: 'Import failed',
      message: errorText(error, 'The profile could not be imported.'),
    });
  }
}
