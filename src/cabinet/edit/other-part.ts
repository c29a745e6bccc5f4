import { enterLoadText } from '../../records/forms/load-bullet';
import { loadFormOf } from '../../records/forms/load-form';
import { LOAD_LINES } from '../../records/forms/load-lines';
import { membersOfTexts } from '../../records/forms/record-lines';
import { rifleFormOf } from '../../records/forms/rifle-form';
import { clickInForce, enterRifleText } from '../../records/forms/rifle-scope';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { remembered } from '../../shared/remembered';
import type { Stored } from '../../shared/stored-values';
import type { EditField, NamedAnew } from './fields';

// What another part makes of a record, as the record's own form has it.

export function withBullet(load: Stored, bullet: string): NamedAnew {
  const { form, status } = enterLoadText(loadFormOf(load as unknown as LoadProfile), 'bullet', bullet);
  return { item: { ...load, ...membersOfTexts(LOAD_LINES, form) }, status };
}

export function withScope(rifle: Stored, scope: string): NamedAnew {
  const { form, status } = enterRifleText(rifleFormOf(rifle as unknown as RifleProfile), 'scope', scope);
  const published = {
    scopeNominalClickUnit: form.nominalClickUnit,
    scopeNominalClickValue: form.nominalClickValue,
  };
  return { item: { ...rifle, ...published, ...clickInForce(form) }, status };
}

/** The field with what is to be said of its new name. Each stays the same object, so that a key draws only its own field. */
export const tellingOfNewName = remembered((item: Stored) =>
  remembered((field: EditField): EditField => {
    const { namedAnew } = field;
    return namedAnew ? { ...field, note: (name) => namedAnew(item, name).status } : field;
  }),
);
