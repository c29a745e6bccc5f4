import type { LocalData } from '../../document/local-data';
import { preferStored } from '../../shared/prefer-stored';
import { remembered } from '../../shared/remembered';
import { isSameContent } from '../../shared/same-content';
import { listOf } from '../../shared/stored-values';
import { INDIVIDUAL_ROUNDS_RELOAD_TEMPLATE } from './own-templates';
import {
  mergeReloadWorksheetRevisionHistory,
  uniqueReloadWorksheetTemplates,
  uniteRevisions,
} from './revisions';
import {
  isSameReloadWorksheet,
  normalizeReloadWorksheetTemplate,
  type ReloadWorksheetTemplate,
} from './template';

/** Where the settings keep the reloading forms. */
interface StoredWorksheets {
  reloadWorksheetTemplate?: unknown;
  reloadWorksheetTemplates?: unknown;
}

export interface WorksheetSettings {
  /** The current form: the one that the next sheet or batch begins with. */
  reloadWorksheetTemplate: ReloadWorksheetTemplate;
  /** Every revision that was ever current, printed or used for a batch. */
  reloadWorksheetTemplates: readonly ReloadWorksheetTemplate[];
}

/** The sound settings that any stored ones give; sound ones come back as the same objects. */
export function repairWorksheetSettings(stored: StoredWorksheets): WorksheetSettings {
  const current = stored.reloadWorksheetTemplate ?? INDIVIDUAL_ROUNDS_RELOAD_TEMPLATE;
  const reloadWorksheetTemplate = normalizeReloadWorksheetTemplate(current);
  const history = normalHistory(listOf(stored.reloadWorksheetTemplates));
  const isKnown = history.some((known) => isSameReloadWorksheet(known, reloadWorksheetTemplate));
  return {
    reloadWorksheetTemplate,
    reloadWorksheetTemplates: isKnown ? history : [...history, reloadWorksheetTemplate],
  };
}

const normalHistory = remembered((stored: readonly unknown[]): readonly ReloadWorksheetTemplate[] => {
  const templates = stored.map(normalizeReloadWorksheetTemplate);
  const isFirst = (template: ReloadWorksheetTemplate, place: number) =>
    templates.findIndex((other) => isSameReloadWorksheet(other, template)) === place;
  return preferStored(stored, templates.filter(isFirst));
});

/**
 * One history of two phones' settings, with the names of those that changed last. Phones without reception may have
 * given one number to two structures: both stay, because sheets of both were printed, and their code then asks.
 */
export function mergeWorksheetTemplateHistory(
  earlier: StoredWorksheets,
  later: StoredWorksheets,
): ReloadWorksheetTemplate[] {
  const sides = [earlier, later].map(repairWorksheetSettings);
  return uniteRevisions(
    sides.flatMap(({ reloadWorksheetTemplate: current, reloadWorksheetTemplates: history }) => [
      ...history,
      current,
    ]),
  );
}

export const currentWorksheet = ({ settings }: LocalData): ReloadWorksheetTemplate =>
  repairWorksheetSettings(settings).reloadWorksheetTemplate;

/** Every known revision once, the current one among them. */
export function knownWorksheets({ settings }: LocalData): ReloadWorksheetTemplate[] {
  const { reloadWorksheetTemplate, reloadWorksheetTemplates } = repairWorksheetSettings(settings);
  return uniqueReloadWorksheetTemplates(reloadWorksheetTemplate, reloadWorksheetTemplates);
}

/** The document with the form in its history: the code on its sheets is known then. */
export function withKnownWorksheet(document: LocalData, template: ReloadWorksheetTemplate): LocalData {
  const { reloadWorksheetTemplates } = repairWorksheetSettings(document.settings);
  if (reloadWorksheetTemplates.some((known) => isSameContent(known, template))) return document;
  const settings = {
    ...document.settings,
    reloadWorksheetTemplates: mergeReloadWorksheetRevisionHistory(reloadWorksheetTemplates, template),
  };
  return { ...document, settings };
}

/** The same with the form as the current one. */
export function withCurrentWorksheet(document: LocalData, template: ReloadWorksheetTemplate): LocalData {
  const known = withKnownWorksheet(document, template);
  return { ...known, settings: { ...known.settings, reloadWorksheetTemplate: template } };
}
