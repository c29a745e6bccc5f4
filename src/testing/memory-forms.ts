import type { UnsavedForms } from '../core/unsaved-forms';

/** Unsaved forms in memory: what one screen leaves, the next one finds. */
export function memoryForms(): UnsavedForms {
  const forms = new Map<string, unknown>();
  const keep = (name: string, form: object | null) =>
    void (form ? forms.set(name, JSON.parse(JSON.stringify(form))) : forms.delete(name));
  return { read: (name) => forms.get(name), keep, remember: keep, begun: () => [...forms.keys()] };
}
