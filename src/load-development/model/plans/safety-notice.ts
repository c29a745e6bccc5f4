import type {
  DevelopmentSafetyAcknowledgement,
  RifleProjectileProfile,
  SafetyEnvelope,
} from '../records/plan-types';
import { type Instant, isoTime } from '../values/creation';
import { developmentFingerprint, immutableDevelopmentSnapshot } from '../values/fingerprint';
import { createDevelopmentId, type RandomSource } from '../values/ids';

/** Another version or another text asks every owner again, for every workspace. */
export const LOAD_DEVELOPMENT_SAFETY_NOTICE_VERSION = 'load-development-safety-2026-08-17.2';

export const LOAD_DEVELOPMENT_SAFETY_NOTICE = [
  'Handloading can cause firearm or property damage, serious injury, or death.',
  'TallowVane is a planning, recordkeeping, and analysis tool.',
  'TallowVane does not supply or verify load data, chamber pressure, powder charges, component compatibility, firearm safety, or certify any load.',
  'You are solely responsible for independently verifying every component, dimension, seating depth, and charge against current applicable pressure-tested published data and manufacturer instructions; for all loading operations; and for use of the resulting ammunition.',
  'Entered, imported, scanned, and calculated information can contain errors.',
  'A chronograph reading, case or primer appearance, or candidate pattern is not a pressure or safety determination.',
  'Stop if any condition is uncertain.',
].join(' ');

export const LOAD_DEVELOPMENT_SAFETY_NOTICE_FINGERPRINT = developmentFingerprint({
  version: LOAD_DEVELOPMENT_SAFETY_NOTICE_VERSION,
  text: LOAD_DEVELOPMENT_SAFETY_NOTICE,
});

/** The proof that the owner accepted the present notice for one workspace. */
export function createDevelopmentSafetyAcknowledgement(acceptance: {
  profile: Pick<RifleProjectileProfile, 'id' | 'accountId'>;
  acceptedAt?: Instant;
  locale?: string;
  randomSource?: RandomSource;
}): DevelopmentSafetyAcknowledgement {
  const { profile, acceptedAt, locale, randomSource } = acceptance;
  return immutableDevelopmentSnapshot({
    schemaVersion: 1,
    id: createDevelopmentId('safety_ack', randomSource),
    accountId: profile.accountId,
    rifleProjectileProfileId: profile.id,
    noticeVersion: LOAD_DEVELOPMENT_SAFETY_NOTICE_VERSION,
    noticeFingerprint: LOAD_DEVELOPMENT_SAFETY_NOTICE_FINGERPRINT,
    locale: locale || 'en',
    responsibilityConfirmed: true,
    scopeConfirmed: true,
    acceptedAt: isoTime(acceptedAt),
  });
}

/** Whether it was the notice as it reads today that was accepted. */
export const isOfThisNotice = (accepted: DevelopmentSafetyAcknowledgement): boolean =>
  accepted.noticeVersion === LOAD_DEVELOPMENT_SAFETY_NOTICE_VERSION &&
  accepted.noticeFingerprint === LOAD_DEVELOPMENT_SAFETY_NOTICE_FINGERPRINT &&
  accepted.responsibilityConfirmed === true &&
  accepted.scopeConfirmed === true;

/** What a revision says of the notice that it is loaded under. */
export const noticeLink = ({ id, noticeVersion, acceptedAt }: DevelopmentSafetyAcknowledgement) =>
  ({
    safetyNoticeVersion: noticeVersion,
    safetyAcknowledgementId: id,
    userConfirmedResponsibilityAt: acceptedAt,
  }) satisfies Partial<SafetyEnvelope>;

/** It is accepted for a rifle and projectile, not for each of their plans: a new one begins with that. */
export function acceptedNotice(
  { id, accountId }: Pick<RifleProjectileProfile, 'id' | 'accountId'>,
  acknowledgements: readonly DevelopmentSafetyAcknowledgement[],
): Partial<SafetyEnvelope> {
  const latest = acknowledgements.findLast(
    (each) => each.rifleProjectileProfileId === id && each.accountId === accountId && isOfThisNotice(each),
  );
  return latest ? noticeLink(latest) : {};
}
