import type { Doubt } from '../../ui/form/fields';
import { readTypedNumber } from '../../ui/form/typed-number';
import {
  listPublishedG7Options,
  type PublishedG7Option,
  publishedG7VelocityBandLabel,
  publishedInstead,
  universalPublishedG7Option,
} from '../catalog/g7-options';
import type { LoadForm } from './load-form';

/** What the form offers of its projectile's published G7 values. */
interface PublishedG7Choice {
  /** Empty when there is nothing to choose. */
  choices: { value: string; label: string }[];
  selectedKey: string;
  hint: string;
  /** There is still something for the user to do. */
  isOpen: boolean;
}

type Chosen = Pick<LoadForm, 'catalogReferences' | 'publishedG7FactKey' | 'velocity'>;

const optionsOf = ({ catalogReferences }: Chosen): PublishedG7Option[] =>
  listPublishedG7Options(catalogReferences.projectile?.publishedFacts ?? []);

const insteadOf = (form: Chosen) =>
  publishedInstead(optionsOf(form), form.publishedG7FactKey, readTypedNumber(form.velocity) ?? 0);

/** A published value that isn't for the velocity of its load. */
export function publishedBandDoubt(bcG7: number, form: Chosen): Doubt | undefined {
  const { chosen, right } = insteadOf(form) ?? {};
  if (!chosen || !right || chosen.value !== bcG7 || right.value === bcG7) return undefined;
  return {
    message: `${bcG7} is published for ${publishedG7VelocityBandLabel(chosen)}. For the velocity of this load, it is ${right.value}. Was that meant?`,
    instead: String(right.value),
    isBeside: true,
  };
}

export function publishedG7Choice(form: LoadForm, velocityUnit?: string): PublishedG7Choice | undefined {
  const { projectile } = form.catalogReferences;
  if (!projectile) return undefined;
  const options = listPublishedG7Options(projectile.publishedFacts);
  if (!options.length) {
    const hint =
      'No published G7 BC is available for this projectile. Enter and verify a G7 value yourself; G1 and unspecified BC data are not substituted.';
    return { choices: [], selectedKey: '', hint, isOpen: true };
  }
  const selected = options.find(({ factKey }) => factKey === form.publishedG7FactKey);
  const isSettled = options.length === 1 && selected?.isUniversal;
  const choices = options.map((option) => ({
    value: option.factKey,
    label: `G7 ${option.value.toFixed(3)} - ${publishedG7VelocityBandLabel(option, velocityUnit)}`,
  }));
  return {
    choices: isSettled ? [] : choices,
    selectedKey: selected?.factKey ?? '',
    hint: selected ? selectedG7Hint(selected, velocityUnit) : unselectedG7Hint(options),
    isOpen: !selected || insteadOf(form) !== undefined,
  };
}

function selectedG7Hint(option: PublishedG7Option, velocityUnit?: string): string {
  return `Catalog G7: ${option.value.toFixed(3)} for ${publishedG7VelocityBandLabel(option, velocityUnit)}. Source and conditions are retained with the catalog snapshot.`;
}

function unselectedG7Hint(options: readonly PublishedG7Option[]): string {
  return universalPublishedG7Option(options)
    ? 'Confirm the catalog G7 datum to retain its exact source and velocity context with this load.'
    : 'Choose the published G7 velocity band that contains your expected muzzle velocity. This app will not treat a banded value as universal.';
}

/** Takes a published value. A working value that the user measured stays. */
export function choosePublishedG7(form: LoadForm, factKey: string): LoadForm {
  const option = optionsOf(form).find((known) => known.factKey === factKey);
  if (!option) return form;
  const publishedBc = String(option.value);
  const isOwnWorkingValue = form.bc !== '' && form.bc !== form.publishedBc;
  return {
    ...form,
    bc: isOwnWorkingValue ? form.bc : publishedBc,
    publishedBc,
    publishedG7FactKey: option.factKey,
  };
}

/** The same by its number: whoever puts one published value in place of another has chosen its band. */
export function withOtherPublishedG7(form: LoadForm, typed: string): LoadForm | undefined {
  const { right } = insteadOf(form) ?? {};
  return right && String(right.value) === typed ? choosePublishedG7(form, right.factKey) : undefined;
}
