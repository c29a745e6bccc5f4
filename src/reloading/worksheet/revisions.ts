import {
  isSameReloadWorksheet,
  normalizeReloadWorksheetTemplate,
  type ReloadWorksheetTemplate,
  sameReloadWorksheetStructure,
} from './template';

type Templates = readonly unknown[];

/** The history with the template in it: a revision that it holds already only takes over the name. */
export function mergeReloadWorksheetRevisionHistory(
  history: Templates,
  template: unknown,
): ReloadWorksheetTemplate[] {
  const known = history.map(normalizeReloadWorksheetTemplate);
  const added = normalizeReloadWorksheetTemplate(template);
  const held = known.find((candidate) => isSameReloadWorksheet(candidate, added));
  return held ? known.map((candidate) => (candidate === held ? added : candidate)) : [...known, added];
}

/** Every revision once: where it stands first, as it is called last. */
export const uniteRevisions = (templates: Templates): ReloadWorksheetTemplate[] =>
  templates.reduce<ReloadWorksheetTemplate[]>(
    (known, template) => mergeReloadWorksheetRevisionHistory(known, template),
    [],
  );

export const uniqueReloadWorksheetTemplates = (
  current: unknown,
  history: Templates,
): ReloadWorksheetTemplate[] => uniteRevisions([...history, current]);

/** The known revision that makes the candidate's form, else the candidate as the next revision of its id. */
export function resolveReloadWorksheetRevision(
  current: unknown,
  history: Templates,
  candidate: unknown,
): ReloadWorksheetTemplate {
  const template = normalizeReloadWorksheetTemplate(candidate);
  const known = uniqueReloadWorksheetTemplates(current, history);
  const match = known.reverse().find((other) => sameReloadWorksheetStructure(other, template));
  if (match) return { ...match, name: template.name };
  const revisions = known.filter(({ id }) => id === template.id).map(({ revision }) => revision);
  return { ...template, revision: Math.max(0, ...revisions) + 1 };
}
