import type { StoreApi } from 'zustand/vanilla';
import { ask, isConfirmed, type Notice, type Question } from '../../core/asking';
import type { Busy } from '../../core/busy';
import { dialogsInChosenUnits } from '../../core/chosen-units';
import type { Core } from '../../core/core';
import { perform } from '../../core/long-action';
import { createUnsavedForms, type UnsavedForms } from '../../core/unsaved-forms';
import { printedElsewhere } from '../../paper/qr/printed-codes';
import type { PhotoSource } from '../../platform/photos';
import { membersOf } from '../../shared/stored-values';
import { nowIso } from '../../shared/times';
import { createTargets } from '../targets';
import { capturePhoto, type PendingPhotoCapture } from './capture';
import type { PhotoResults } from './finish-review';
import { CLEAR_DESK, type PhotoDesk } from './photo-desk';
import {
  isMistake,
  isSheetOfOthers,
  NO_SHEET,
  noShotText,
  provesSheet,
  SHEET_OF_OTHERS,
  secondShotQuestion,
  shotQuestion,
  shotsAtSheet,
  unprovenSheetQuestion,
  whichSheetQuestion,
} from './photo-tie';
import type { PhotographedShot } from './photographed-shot';
import {
  createManualTargetResolution,
  qrResolutionFromLookup,
  resolveTargetQrPayload,
} from './qr-resolution';
import type { ResolvedSheet } from './resolve-photo';
import { inPlaceOf } from './swapped-sheet';
import {
  createTargetPhotoTargetLink,
  TARGET_REFERENCE,
  type TargetLink,
  targetPhotoTargetLinkKey,
  withLinks,
} from './target-link';

/** Under this name the photo outlives the app's end. */
const FORM = 'target-photo';

const UNRESOLVED = {
  ambiguous: 'That QR matches more than one retained target. Choose the printed target manually.',
  unmatched: 'This sheet was printed by another version of the app. Confirm its printed ID below.',
};

const REPLACE_PHOTO: Question = {
  title: 'A photo still waits for its sheet',
  message: 'It is of another shot. Tie it to its sheet first, or give it up for the new one.',
  confirm: 'GIVE IT UP',
  isDestructive: true,
};

const DISCARD_PHOTO: Question = {
  title: 'Delete this photo?',
  message: 'It belongs to no result yet. The shot goes on waiting for its own.',
  confirm: 'DELETE PHOTO',
  isDestructive: true,
};

/** The photo that waited when the app ended. */
export function keptPhoto(unsaved: Pick<UnsavedForms, 'read'>): PendingPhotoCapture | null {
  const photo = unsaved.read(FORM);
  return membersOf(photo).id ? (photo as PendingPhotoCapture) : null;
}

/** A photo that is known by now, with the sheet by which its shot is measured. */
interface TiedPhoto {
  photo: PendingPhotoCapture;
  sheet: ResolvedSheet;
}

/** Ties the photo to its shot; null where nothing was stored. */
type Way = () => TiedPhoto | null;

/** A sheet whose ID somebody has read on the paper. */
function confirmedSheet(target: TargetLink, rawPayload: string | null): ResolvedSheet {
  const at = nowIso();
  const reason = 'User inspected the paper and explicitly confirmed the printed TallowVane target ID.';
  const targetResolution = createManualTargetResolution(target, { rawPayload, reason, resolvedAt: at });
  return { target, targetResolution, at };
}

interface WaitingPhotoPorts {
  desk: StoreApi<PhotoDesk>;
  busy: Busy;
  /** Begins the review of a photo whose sheet and shot are known; false when it can't. */
  beginReview(photo: PendingPhotoCapture, sheet: ResolvedSheet): boolean;
}

/** The photo that was taken last, until it is known which sheet it shows, and so which shot. */
export function createWaitingPhoto(
  { documents, platform, subject }: Core,
  { desk, busy, beginReview }: WaitingPhotoPorts,
) {
  const dialogs = dialogsInChosenUnits({ documents, platform });
  const { inUse } = subject(createTargets);
  const unsaved = subject(createUnsavedForms);

  const refuse = (title: string, message: string) => dialogs.show({ title, message });
  const targetInUse = () => createTargetPhotoTargetLink(inUse.getState());

  /** Every sheet that a photo may show. */
  const knownTargets = () =>
    withLinks(documents.latest().targetPhotoWorkspace.printedTargets, [targetInUse()]);

  /** The sheet that a shot was fired at; undefined where it was none of ours. */
  const sheetOf = (shot: Pick<PhotographedShot, 'targetId'>): TargetLink | undefined =>
    knownTargets().find(({ targetId }) => targetId === shot.targetId);

  /** Whether a photo of the shot may show one of our sheets: its code tells which, also where none was noted. */
  const mayShowSheet = (shot: PhotographedShot): boolean =>
    sheetOf(shot) !== undefined || documents.latest().targetPhotoWorkspace.printedTargets.length > 0;

  function wait(pending: PendingPhotoCapture | null): void {
    desk.setState({ pending });
    unsaved.remember(FORM, pending);
  }

  const deleteFile = ({ uri }: PendingPhotoCapture) => platform.files.delete(uri).catch(() => {});

  /** True unless the user says no, or has gone on with another photo meanwhile. */
  async function agreed(question: Question): Promise<boolean> {
    const { pending } = desk.getState();
    return (await isConfirmed(dialogs, question)) && desk.getState().pending === pending;
  }

  /** The one of these shots that the user says the photo is of; null for none. */
  const askWhichShot = (
    photo: PendingPhotoCapture,
    target: TargetLink,
    [shot, ...others]: readonly PhotographedShot[],
  ): Promise<PhotographedShot | null> =>
    new Promise((answer) => {
      const cancel = () => answer(null);
      const goOn = () => answer(askWhichShot(photo, target, others));
      dialogs.show({
        ...shotQuestion(documents.latest(), photo, target, shot!, others),
        dismissable: true,
        onDismiss: cancel,
        buttons: [
          ...(others.length > 0
            ? [{ label: 'NO, ANOTHER SHOT', look: 'cancel' as const, onPress: goOn }]
            : []),
          { label: 'CANCEL', look: 'cancel', onPress: cancel },
          { label: 'YES, LINK IT THERE', onPress: () => answer(shot!) },
        ],
      });
    });

  /** The photo as that of this shot, which was noted at the sheet on it. */
  function withShot(photo: PendingPhotoCapture, sheet: ResolvedSheet, shotEventId: string): TiedPhoto {
    const linked = { ...photo, shotEventId, shotTargetId: sheet.target.targetId };
    wait(linked);
    return { photo: linked, sheet };
  }

  /** How the chosen shot goes with a sheet that wasn't noted for it; null where its photo can't measure it. */
  function wayToOther(
    photo: PendingPhotoCapture,
    sheet: ResolvedSheet,
    noteAtSheet: PhotoResults['noteAtSheet'],
  ): Way | null {
    const note = noteAtSheet?.(photo.shotEventId, sheet.target);
    if (note) {
      return () => {
        const notedId = note();
        return notedId ? withShot(photo, sheet, notedId) : null;
      };
    }
    const swapped = inPlaceOf(sheetOf({ targetId: photo.shotTargetId }), sheet);
    return swapped && (() => ({ photo, sheet: swapped }));
  }

  /**
   * How the chosen shot goes with each sheet that its photo may show, by their IDs: the one whose code was read, and the one that was noted,
   * whose own code may have a hole.
   */
  function waysToChosen(
    photo: PendingPhotoCapture,
    sheet: ResolvedSheet,
    noteAtSheet: PhotoResults['noteAtSheet'],
  ): Map<string, Way> {
    const ways = new Map<string, Way>();
    if (isMistake(documents.latest().calibration, photo.shotEventId)) return ways;
    const toOther = wayToOther(photo, sheet, noteAtSheet);
    if (toOther) ways.set(sheet.target.targetId, toOther);
    const noted = sheetOf({ targetId: photo.shotTargetId });
    if (noted) ways.set(noted.targetId, () => ({ photo, sheet: confirmedSheet(noted, null) }));
    return ways;
  }

  /** The photo with the sheet that its owner says the chosen shot was fired at; null for none. */
  const askWhichSheet = (
    photo: PendingPhotoCapture,
    { target }: ResolvedSheet,
    ways: ReadonlyMap<string, Way>,
  ): Promise<TiedPhoto | null> =>
    new Promise((answer) => {
      const cancel = () => answer(null);
      const takeWay = (way: Way) => answer(desk.getState().pending === photo ? way() : null);
      dialogs.show({
        ...whichSheetQuestion(documents.latest(), photo, target, ways.has(target.targetId)),
        dismissable: true,
        onDismiss: cancel,
        buttons: [
          { label: 'CANCEL', look: 'cancel', onPress: cancel },
          ...[...ways].map(([sheetId, way]) => ({ label: `IT WAS ${sheetId}`, onPress: () => takeWay(way) })),
        ],
      });
    });

  /** The photo with the shot that it shows: the chosen one, unless others may be meant. */
  async function withItsShot(
    sheet: ResolvedSheet,
    noteAtSheet: PhotoResults['noteAtSheet'],
  ): Promise<TiedPhoto | null> {
    const { pending } = desk.getState();
    if (!pending) return null;
    const { target } = sheet;
    const document = documents.latest();
    const shots = shotsAtSheet(document, pending, target.targetId);
    const isChosen = ({ id }: Pick<PhotographedShot, 'id'>) => id === pending.shotEventId;
    if (shots.length === 1 && isChosen(shots[0]!)) return { photo: pending, sheet };
    const ways = shots.some(isChosen) ? new Map<string, Way>() : waysToChosen(pending, sheet, noteAtSheet);
    if (shots.length === 0) {
      if (ways.size > 0) return askWhichSheet(pending, sheet, ways);
      refuse('Target resolution failed', noShotText(document, pending, target));
      return null;
    }
    const chosen = ways.size > 0 ? document.calibration.shotEvents.filter(isChosen) : [];
    const shot = await askWhichShot(pending, target, [...shots, ...chosen]);
    if (!shot || desk.getState().pending !== pending) return null;
    if (ways.size === 0 || !isChosen(shot)) return withShot(pending, sheet, shot.id);
    const [onlyWay, second] = ways.values();
    return second ? askWhichSheet(pending, sheet, ways) : onlyWay!();
  }

  /** Ties the photo to this sheet, and to its shot. */
  async function tie(resolved: ResolvedSheet, noteAtSheet: PhotoResults['noteAtSheet']): Promise<boolean> {
    const tied = await withItsShot(resolved, noteAtSheet);
    if (!tied) return false;
    const { photo, sheet } = tied;
    const twice = secondShotQuestion(documents.latest(), photo);
    if ((twice && !(await agreed(twice))) || !beginReview(photo, sheet)) return false;
    wait(null);
    desk.setState({
      status: `Target ${sheet.target.targetId} linked to historical shot ${photo.shotEventId}.`,
    });
    return true;
  }

  /** The code on the photo itself, as far as it could be read, knows better than what somebody enters. */
  function codeOnPhoto(entered: string): string {
    const code = desk.getState().pending?.code ?? '';
    return TARGET_REFERENCE.test(code) ? code : entered.trim().toUpperCase();
  }

  /** Ties the photo to the sheet whose code it shows; true once its review is open. */
  async function resolveQr(payload: string, noteAtSheet?: PhotoResults['noteAtSheet']): Promise<boolean> {
    const [code, known] = [codeOnPhoto(payload), knownTargets()];
    const lookup = resolveTargetQrPayload(code, known);
    if (lookup.status === 'resolved') {
      const at = nowIso();
      const targetResolution = qrResolutionFromLookup(lookup, at);
      return tie({ target: lookup.target, targetResolution, at }, noteAtSheet);
    }
    const reason = lookup.status === 'invalid' ? lookup.reason : UNRESOLVED[lookup.status];
    const elsewhere = printedElsewhere(code, 'QNT1')?.message;
    refuse('QR not resolved', elsewhere ?? (isSheetOfOthers(code, known) ? SHEET_OF_OTHERS : reason));
    return false;
  }

  /** Whether the code of the shot's own sheet was read, and nothing about the photo is left to ask. */
  function isClear(photo: PendingPhotoCapture): boolean {
    const lookup = resolveTargetQrPayload(photo.code, knownTargets());
    if (lookup.status !== 'resolved' || lookup.target.targetId !== photo.shotTargetId) return false;
    const document = documents.latest();
    const [shot, other] = shotsAtSheet(document, photo, photo.shotTargetId);
    return shot?.id === photo.shotEventId && !other && !secondShotQuestion(document, photo);
  }

  return {
    kept: () => keptPhoto(unsaved),

    actions: {
      knownTargets,
      sheetOf,
      mayShowSheet,
      resolveQr,

      /** The sheet that the shot was fired at; the one in use while that one isn't known. */
      targetOfShot: (targetId: string): TargetLink => sheetOf({ targetId }) ?? targetInUse(),

      async capture(source: PhotoSource, shot: PhotographedShot | undefined): Promise<void> {
        if (!shot) {
          refuse('Historical solution required', 'Select a pending I USED / SHOT THIS SOLUTION row first.');
          return;
        }
        const sheet = sheetOf(shot);
        if (!mayShowSheet(shot)) {
          dialogs.show(NO_SHEET);
          return;
        }
        const { pending: waiting } = desk.getState();
        if (waiting && waiting.shotEventId !== shot.id && !(await agreed(REPLACE_PHOTO))) return;
        const action = {
          doing: 'Keeping the photo…',
          failure: { title: 'Target photo failed', message: 'The target photo could not be retained.' },
        };
        const tell = (failure: Notice) => {
          desk.setState({ status: failure.message });
          dialogs.show(failure);
        };
        const pending = await perform({ busy, timers: platform.timers, tell }, action, () =>
          capturePhoto(platform, source, { id: shot.id, targetId: sheet?.targetId ?? '' }, sheet?.qrPayload),
        );
        if (!pending) return;
        const { pending: replaced } = desk.getState();
        wait(pending);
        desk.setState({
          status: `Original copied privately and SHA-256 recorded. Resolve ${sheet ? `target ${sheet.targetId}` : 'its target'}.`,
        });
        if (replaced) await deleteFile(replaced);
        if (desk.getState().pending === pending && isClear(pending)) await resolveQr(pending.code);
      },

      /** The same as `resolveQr`, for a sheet whose printed id the user has read on the paper. */
      async confirmTarget(
        linkKey: string,
        typedId: string,
        rawPayload: string,
        noteAtSheet?: PhotoResults['noteAtSheet'],
      ): Promise<boolean> {
        const target = knownTargets().find((link) => targetPhotoTargetLinkKey(link) === linkKey);
        if (!target) {
          refuse('Target required', 'Choose the exact printed target first.');
          return false;
        }
        if (typedId.trim().toUpperCase() !== target.targetId) {
          refuse('Target ID does not match', `Enter the printed ID exactly: ${target.targetId}`);
          return false;
        }
        const code = codeOnPhoto(rawPayload);
        const known = knownTargets();
        // The ID was typed in already: where several sheets may be on the photo, one press says too little.
        if (!provesSheet(code, target) && (code || known.length > 1)) {
          const { status } = resolveTargetQrPayload(code, known);
          if (status === 'resolved' || status === 'ambiguous') return resolveQr(code, noteAtSheet);
          if (!(await agreed(unprovenSheetQuestion(code, target)))) return false;
        }
        return tie(confirmedSheet(target, rawPayload), noteAtSheet);
      },

      discardPhoto: (then?: () => void) =>
        ask(dialogs, DISCARD_PHOTO, () => {
          const { pending } = desk.getState();
          wait(null);
          desk.setState({ status: CLEAR_DESK.status });
          if (pending) void deleteFile(pending);
          then?.();
        }),
    },
  };
}
