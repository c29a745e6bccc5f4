import {
  listPublishedG7Options,
  type PublishedG7Option,
  publishedG7VelocityBandLabel,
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
    isOpen: !selected,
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
  const options = listPublishedG7Options(form.catalogReferences.projectile?.publishedFacts ?? []);
  const option = options.find((known) => known.factKey === factKey);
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
