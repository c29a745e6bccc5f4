import { isRecord, listOf, numberOrNull, textOf } from '../../shared/stored-values';
import {
  VALIDATION_ISSUES,
  VOICE_FIELD_NAMES,
  VOICE_FIELDS,
  type VoiceAction,
  type VoiceCommandDraft,
  type VoiceField,
  type VoiceFieldName,
  type VoiceLanguage,
  validateVoiceCommand,
} from './draft';

const LANGUAGES: readonly VoiceLanguage[] = ['af-ZA', 'en-ZA', 'mixed', 'unknown'];
/** "unknown" is missing: a server that understood nothing doesn't overrule the phone. */
const ACTIONS: readonly VoiceAction[] = [
  'calculate_solution',
  'create_reload_draft',
  'create_dope_proposal',
  'update_profile_proposal',
];

/** The phone's reading of a command, improved wherever the server's has a usable answer. */
export function mergeConnectedVoiceIntent(connected: unknown, local: VoiceCommandDraft): VoiceCommandDraft {
  if (!isRecord(connected)) return local;
  const merged: VoiceCommandDraft = {
    ...local,
    transcript: textOr(connected.transcript, local.transcript),
    language: LANGUAGES.find((language) => language === connected.language) ?? local.language,
    action: ACTIONS.find((action) => action === connected.action) ?? local.action,
  };
  for (const name of VOICE_FIELD_NAMES) merged[name] = connectedField(name, connected[name], local[name]);
  // What the server finds wrong with a value is found again, if the value still counts.
  const told = listOf(connected.blockingIssues)
    .map(textOf)
    .filter((issue) => issue && !VALIDATION_ISSUES.has(issue));
  return validateVoiceCommand({ ...merged, blockingIssues: [...issuesLeft(local, merged), ...told] });
}

/** What the phone found wrong with a value goes with that value; the rest stays. */
function issuesLeft(local: VoiceCommandDraft, merged: VoiceCommandDraft): string[] {
  const settled = VOICE_FIELD_NAMES.map(
    (name) => merged[name].reason !== local[name].reason && local[name].reason,
  );
  return local.blockingIssues.filter((issue) => !VALIDATION_ISSUES.has(issue) && !settled.includes(issue));
}

function connectedField(name: VoiceFieldName, connected: unknown, local: VoiceField): VoiceField {
  if (!isRecord(connected)) return local;
  const value = numberFrom(connected.value);
  if (value === null) return local;
  const confidence = numberFrom(connected.confidence);
  return {
    value,
    canonicalUnit: textOr(connected.canonicalUnit, VOICE_FIELDS[name].unit),
    sourceText: textOr(connected.sourceText, local.sourceText),
    confidence: confidence === null ? local.confidence : Math.min(1, Math.max(0, confidence)),
    reason: textOr(connected.reason, null),
  };
}

const textOr = <Fallback>(value: unknown, fallback: Fallback) =>
  typeof value === 'string' ? value : fallback;

/** The server may write a number as a text with a decimal comma. */
const numberFrom = (value: unknown) => numberOrNull(textOf(value).replace(',', '.'));
