import type { Core } from '../core/core';
import { createUnsavedForms } from '../core/unsaved-forms';
import { waitingDrafts } from '../reloading/book/lists';
import { counted, listed } from '../shared/words';
import { photosToMeasure } from '../targets/photos/photos-to-measure';

const isOfDevelopment = (form: string): boolean => /^(development|accepted-load)/.test(form);

/**
 * Tells what of the account only this phone has, and where it is finished; empty for nothing. Whoever gives the phone away
 * after signing out would learn it too late.
 */
export async function onlyHere({ documents, platform, subject }: Core): Promise<string> {
  const unsaved = subject(createUnsavedForms);
  const document = documents.latest();
  const countHere = async (uris: readonly string[]) => {
    const found = await Promise.all(uris.map((uri) => platform.files.info(uri).catch(() => null)));
    return found.filter((file) => file?.exists).length;
  };
  const forms = unsaved.begun();
  const ofDevelopment = forms.filter(isOfDevelopment).length;
  const worksheets = waitingDrafts(document).map(({ localImageUri }) => localImageUri);
  const left: [count: number, thing: string, way: string][] = [
    [await countHere(photosToMeasure(document, unsaved)), 'target photo', 'to measure (DOPE)'],
    [await countHere(worksheets), 'worksheet photo', 'to enter (RELOADING)'],
    [forms.length - ofDevelopment, 'begun form', 'to save (MY WORKSPACE)'],
    [ofDevelopment, 'begun form', 'to save (LOAD DEVELOPMENT)'],
  ];
  const told = left.flatMap(([count, thing, way]) => (count > 0 ? `${counted(count, thing)} ${way}` : []));
  return told.length > 0 ? `Only this phone has ${listed(told)}. Finish that before you give it away.` : '';
}
