import { lifecycleOf } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { linkedName } from '../../records/former-records';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { textOf } from '../../shared/stored-values';
import { parsedModelOf } from './calibration-events';
import type { EvidenceSession } from './evidence-session';

type Setups = Pick<LocalData, 'loads' | 'rifles'>;

/** What a session was shot with. That stays true when its load or rifle is put away. */
export function setupOf(
  { loadId, evidenceScope }: EvidenceSession,
  { loads, rifles }: Setups,
): { load?: LoadProfile; rifle?: RifleProfile } {
  const load = loads.find(({ id }) => id === loadId);
  const rifleId = evidenceScope?.rifleId ?? load?.rifleId;
  return { load, rifle: rifles.find(({ id }) => id === rifleId) };
}

/** "Range rifle / Match load · fired 14-05-2026" */
export function setupText(session: EvidenceSession, document: LocalData): string {
  const { load, rifle } = setupOf(session, document);
  const rifleName = rifle?.name ?? linkedName(document, 'rifle', session.evidenceScope?.rifleId);
  const loadName = load?.name ?? linkedName(document, 'load', session.loadId);
  const firedOn = textOf(session.facts?.firedOn) || textOf(session.labradarImport?.shots[0]?.date);
  const day = firedOn ? `fired ${firedOn}` : `saved ${textOf(session.capturedAt)}`;
  return [[rifleName, loadName].filter(Boolean).join(' / '), day].filter(Boolean).join(' · ');
}

/** Says that the rounds of a file are in the record already; empty where they aren't. */
export function savedBeforeText(
  imported: Pick<EvidenceSession, 'labradarImport' | 'garminShotViewImport'>,
  document: LocalData,
): string {
  const model = parsedModelOf(imported);
  const sessions = document.chronographSessions as EvidenceSession[];
  const saved = sessions.filter(
    (session) => model && parsedModelOf(session) === model && lifecycleOf(session).state !== 'trashed',
  );
  const places = saved.map((session) => setupText(session, document));
  return places.length > 0 ? `These rounds are saved already: ${places.join('; ')}.` : '';
}
