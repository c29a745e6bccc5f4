import type { UnsavedForms } from '../core/unsaved-forms';

/** Unsaved forms in memory: what one screen leaves, the next one finds. */
export function memoryForms(): UnsavedForms {
  const forms = new Map<string, unknown>();
  function keep(name: string, form: object | null): void {
    forms.delete(name);
    if (form) forms.set(name, JSON.parse(JSON.stringify(form)));
  }
  return { read: (name) => forms.get(name), keep, remember: keep, begun: () => [...forms.keys()] };
}
