import { isoTimeOrNull, isSealed } from '../../shared/record-integrity';
import { isSameContent } from '../../shared/same-content';
import { textOf } from '../../shared/stored-values';
import type { LedgerLinks, Unchecked } from './ledger-links';
import type { CalibrationProfileVersion } from './ledger-types';
import { isSameProfileVersion } from './profile-versions';

/**
 * What is said when a record breaks the rule, and whether it does. `<id>` stands for the record's id. Where the
 * fault lies with a part of the record, the answer names that part and takes the place of `<part>`. A seal is a
 * fingerprint over the whole record, which takes a phone milliseconds to compare.
 */
export type Rule<Subject, Links = LedgerLinks> = readonly [
  message: string,
  isBroken: (subject: Subject, links: Links) => boolean | string | undefined,
  kind?: 'seal',
];

export const withoutSeals = <Subject>(rules: readonly Rule<Subject>[]): readonly Rule<Subject>[] =>
  rules.filter(([, , kind]) => kind !== 'seal');

/** Refuses a record with the message of the first rule that it breaks. */
export function check<Subject, Links>(
  id: string,
  subject: Subject,
  rules: readonly Rule<Subject, Links>[],
  links: Links,
): void {
  for (const [message, isBroken] of rules) {
    const fault = isBroken(subject, links);
    if (!fault) continue;
    // A damaged id can be anything, also what can't be made a text.
    throw new Error(message.replace(/<(id|part)>/g, (_, name) => textOf(name === 'id' ? id : fault)));
  }
}

/** Hears which records break a rule. */
export type Blame = (records: readonly object[], error: unknown) => void;

/** Without anybody to hear of it, the first broken rule ends the test. */
export const refuse: Blame = (_, error) => {
  throw error;
};

/** Blames the records if the test fails. */
export function testFor(records: readonly object[], blame: Blame, test: () => void): void {
  try {
    test();
  } catch (error) {
    blame(records, error);
  }
}

export function idRules<Subject>(
  name: string,
  idsOf: (subject: Subject) => readonly unknown[],
): Rule<Subject, unknown>[] {
  const isMissing = (id: unknown) => typeof id !== 'string' || !id.trim();
  return [
    [`${name} contains a missing ID.`, (subject) => idsOf(subject).some(isMissing)],
    [
      `${name} IDs must be unique.`,
      (subject) => {
        const ids = idsOf(subject);
        return new Set(ids).size < ids.length;
      },
    ],
  ];
}

type UncheckedProfile = Unchecked<CalibrationProfileVersion> | null | undefined;

export function profileRules<Subject>(
  name: string,
  profileOf: (subject: Subject) => UncheckedProfile,
): Rule<Subject>[] {
  return [
    [`${name} has an unsupported schema version.`, (subject) => profileOf(subject)?.schemaVersion !== 1],
    [
      `${name} integrity fingerprint failed.`,
      (subject, links) => !isSealedProfile(profileOf(subject), links),
      'seal',
    ],
    [`${name} creation time must be an ISO date/time.`, (subject) => !isTime(profileOf(subject)?.createdAt)],
    [
      `${name} has incomplete identity.`,
      (subject) => {
        const profile = profileOf(subject);
        return !(profile?.id && profile.rifleId && profile.loadId);
      },
    ],
  ];
}

/** Every shot holds a copy of its profile: what says the same as the registered one needs no digest of its own. */
function isSealedProfile(profile: UncheckedProfile, { profiles }: LedgerLinks): boolean {
  const registered = profiles.get(profile?.id);
  return isSealed(isSameContent(profile, registered) ? registered : profile, 'fingerprint');
}

export function isRegistered(profile: UncheckedProfile, { profiles }: LedgerLinks): boolean {
  const registered = profiles.get(profile?.id);
  // Both have passed the profile rules by now.
  return (
    !!registered &&
    isSameProfileVersion(registered as CalibrationProfileVersion, profile as CalibrationProfileVersion)
  );
}

export function isTime(value: unknown): boolean {
  return isoTimeOrNull(value) !== null;
}
