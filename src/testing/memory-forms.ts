import type { UnsavedForms } from '../core/unsaved-forms';

/** Unsaved forms in memory: what one screen leaves, the next one finds. */
export function memoryForms(): UnsavedForms {
  const forms = new Map<string, unknown>();
  return {
    read: (name) => forms.get(name),
    keep: (name, form) =>
      void (form ? forms.set(name, JSON.parse(JSON.stringify(form))) : forms.delete(name)),
  };
}
