import { lifecycleOf } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { formerLoad, linkedName } from '../../records/names/former-records';
import { nameThen } from '../../records/names/load-then';
import { nameAmong } from '../../records/names/name-among';
import { sessionTime } from '../../records/names/session-words';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { nameOfBox } from '../../records/rounds/boxes';
import { toldRecipe } from '../../records/rounds/charges-in-file';
import type { ChronographSession } from '../../records/velocity/chronograph-session';
import { firedRounds, placesAmong } from '../same-rounds';
import type { EvidenceSession } from './evidence-session';

type Setups = Pick<LocalData, 'loads' | 'rifles'>;

type Fired = Pick<ChronographSession, 'loadId' | 'evidenceScope'>;

/** The rifle that a session was shot with, whatever became of it; undefined where nobody has said. */
export const rifleIdOf = (
  { loadId, evidenceScope }: Fired,
  document: Pick<LocalData, 'loads' | 'formerRecords'>,
): string | undefined =>
  evidenceScope?.rifleId ??
  (document.loads.find(({ id }) => id === loadId) ?? formerLoad(document, loadId))?.rifleId;

/** What a session was shot with. That stays true when its load or rifle is put away. */
export function setupOf(
  { loadId, evidenceScope }: Fired,
  { loads, rifles }: Setups,
): { load?: LoadProfile; rifle?: RifleProfile } {
  const load = loads.find(({ id }) => id === loadId);
  const rifleId = evidenceScope?.rifleId ?? load?.rifleId;
  return { load, rifle: rifles.find(({ id }) => id === rifleId) };
}

/** What tells each from its namesakes stands behind its name. */
export const setupNames = (
  { load, rifle }: ReturnType<typeof setupOf>,
  { loads, rifles, settings }: Setups & Partial<Pick<LocalData, 'settings'>>,
): [rifle: string | undefined, load: string | undefined] => [
  rifle && nameAmong('rifle', rifle, { rifles, settings }),
  load && nameAmong('load', load, { loads, settings }),
];

/** "Range rifle / Match load / August box · fired 2026-05-14" */
export function setupText(session: ChronographSession, document: LocalData): string {
  const { loads, settings } = document;
  const { load, ...setup } = setupOf(session, document);
  const [rifle] = setupNames(setup, document);
  const rifleName = rifle ?? linkedName(document, 'rifle', rifleIdOf(session, document));
  const loadName = load
    ? nameThen(load, toldRecipe(load, session), { loads, settings })
    : linkedName(document, 'load', session.loadId);
  return [[rifleName, loadName, nameOfBox(session)].filter(Boolean).join(' / '), sessionTime(session)]
    .filter(Boolean)
    .join(' · ');
}

/** Says that the rounds of a file, or some of them, are in the record already; empty where they aren't. */
export function savedBeforeText(
  {
    analysis,
    ...imported
  }: Pick<EvidenceSession, 'labradarImport' | 'garminShotViewImport' | 'facts'> & {
    analysis: Pick<EvidenceSession, 'rawVelocitiesFps'>;
  },
  document: LocalData,
): string {
  const rounds = firedRounds({ ...imported, ...analysis });
  const known = new Set<number>();
  const places = (document.chronographSessions as EvidenceSession[]).flatMap((session) => {
    if (lifecycleOf(session).state === 'trashed') return [];
    const shared = placesAmong(firedRounds(session), rounds).flatMap((place, i) => (place === null ? [] : i));
    for (const i of shared) known.add(i);
    return shared.length > 0 ? setupText(session, document) : [];
  });
  if (places.length === 0) return '';
  const which = known.size < rounds.length ? `${known.size} of these ${rounds.length}` : 'These';
  return `${which} rounds are saved already: ${places.join('; ')}.`;
}
