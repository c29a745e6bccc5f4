/*
 * Sets out how a part is edited. Its lines are made by a function, because the specification
 * fields differ from item to item. Those fields, the reading of them in `complete` and the check
 * in `problem` come from one module and have to be changed together.
 */
import { partKind } from '../../../records/catalog/categories';
import { secondRecordDoubt } from '../../../records/parts/part-questions';
import { keptByUsers } from '../../../records/parts/part-users';
import type { ComponentRecord } from '../../../records/record-types';
import { ABOUT } from '../../../records/record-words';
import { textOf } from '../../../shared/stored-values';
import { NOTES, text } from '../fields';
import { besidePublished, wordsAbout } from '../judged-fields';
import { readSpecifications, specificationFields, specificationProblem } from '../specifications';
import type { EditKind } from './edit-kind';

export const PART: EditKind = {
  title: 'Edit part or component',
  ...wordsAbout(ABOUT.component),
  // The heading goes in together with the specification fields, so an item that has none shows no
  // empty section.
  lines(item) {
    const specifications = specificationFields(item);
    const kind = partKind(textOf(item.categoryCode));
    return [
      text('categoryCode', 'Category', 'Component category is required.', {
        hint: 'Open-ended category, for example primer, powder, brass, projectile or scope.',
        // The form shows `kind`, and `read` compares the typed text with that same `kind`. Left
        // alone, even with spaces around it, the field gives back the stored code; "primer" typed
        // over another kind is stored as "primer". If the two used different values, saving an
        // untouched form would overwrite the code.
        load: () => kind,
        // A part that came with a rifle keeps the catalogue's own code.
        read: (typed) => (typed.trim() === kind ? item.categoryCode : typed.trim()),
      }),
      text('name', 'Item name', 'Component name is required.', {
        // A second record is only looked for once the published words raise nothing, and with the
        // typed name laid over the part.
        doubtAmong: (name, part, document) =>
          besidePublished(ABOUT.component)(name, part, document) ??
          secondRecordDoubt(document, { ...(part as unknown as ComponentRecord), name: textOf(name) }),
      }),
      text('manufacturer', 'Manufacturer'),
      text('model', 'Model'),
      text('partNumber', 'Part number / SKU'),
      ...(specifications.length > 0 ? ['Specifications and measurements', ...specifications] : []),
      NOTES,
    ];
  },
  complete: readSpecifications,
  note: ({ id }, document) => keptByUsers(document, textOf(id)),
  problem: specificationProblem,
};
