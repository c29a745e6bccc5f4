/*
 * Composes a message of up to two paragraphs: work that can still be finished on this phone, and
 * photos that would be lost although their work is done. The document only names candidates; a
 * photo counts when its file exists here, whereas begun forms are counted directly.
 */
import type { Core } from '../core/core';
import { createUnsavedForms } from '../core/unsaved-forms';
import { waitingDrafts } from '../reloading/book/lists';
import { photoDrafts } from '../reloading/photo/stored-drafts';
import { counted, listed } from '../shared/words';
import { photosToMeasure } from '../targets/photos/photos-to-measure';

/** What is measured and entered from them goes to all phones of their owner. */
export const PHOTOS_STAY = 'Photos of calibration sheets and worksheets stay on the phone that took them.';

/**
 * Goes by the start of the form's name: `rifle` is counted under MY WORKSPACE, a name that starts
 * with `accepted-load` under LOAD DEVELOPMENT.
 */
const isOfDevelopment = (form: string): boolean => /^(development|accepted-load)/.test(form);

/**
 * Tells what of the account only this phone has, and where it is finished; empty for nothing. Whoever gives the phone away
 * after signing out would learn it too late.
 */
export async function onlyHere({ documents, platform, subject }: Core): Promise<string> {
  const unsaved = subject(createUnsavedForms);
  const document = documents.latest();
  // A file whose lookup fails counts as absent, so one failure does not cost the whole message.
  const countHere = async (uris: readonly string[]) => {
    const found = await Promise.all(uris.map((uri) => platform.files.info(uri).catch(() => null)));
    return found.filter((file) => file?.exists).length;
  };
  const forms = unsaved.begun();
  const ofDevelopment = forms.filter(isOfDevelopment).length;
  const targets = photosToMeasure(document, unsaved);
  const worksheets = waitingDrafts(document).map(({ localImageUri }) => localImageUri);
  // Photos that still wait are taken out by their address, so none is told both as work to do and
  // as a loss.
  const done = [
    ...document.targetPhotoWorkspace.originals.map(({ originalUri }) => originalUri),
    ...photoDrafts(document).map(({ localImageUri }) => localImageUri),
  ].filter((uri) => ![...targets, ...worksheets].includes(uri));
  // With three begun forms, one of them of load development, the last two rows count 2 and 1.
  const left: [count: number, thing: string, way: string][] = [
    [await countHere(targets), 'target photo', 'to measure (DOPE)'],
    [await countHere(worksheets), 'worksheet photo', 'to enter (RELOADING)'],
    [forms.length - ofDevelopment, 'begun form', 'to save (MY WORKSPACE)'],
    [ofDevelopment, 'begun form', 'to save (LOAD DEVELOPMENT)'],
  ];
  // A count of zero gives an empty list, which flatMap drops.
  const told = left.flatMap(([count, thing, way]) => (count > 0 ? `${counted(count, thing)} ${way}` : []));
  const kept = await countHere(done);
  // An empty paragraph is filtered out before joining, so a lone second one has no blank lines
  // above it and two empty ones give an empty string.
  return [
    told.length > 0 ? `Only this phone has ${listed(told)}. Finish that before you give it away.` : '',
    kept > 0
      ? `${PHOTOS_STAY} With this one, ${counted(kept, 'photo')} would be lost, but nothing that was measured or entered.`
      : '',
  ]
    .filter(Boolean)
    .join('\n\n');
}
