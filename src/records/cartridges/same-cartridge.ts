import type { CartridgeAnswer, RifleProfile } from '../record-types';
import { cartridgeKey, plainCartridge } from './cartridge-names';

/** Also one whose name says more, such as ".22 LR subsonic". */
export const isRimfire = (cartridge: string): boolean =>
  /rimfire|\b(?:lr|wmr|hmr|hm2|mach 2)\b|^22 (?:short|long)\b/.test(plainCartridge(cartridge));

/** Whether two names surely mean one cartridge, so that what is published for one holds for the other. */
export function isSameCartridge(one: string | null | undefined, other: string | null | undefined): boolean {
  const names = [one ?? '', other ?? ''] as const;
  const [key, otherKey] = names.map(cartridgeKey);
  const [a, b] = names.map(plainCartridge) as [string, string];
  return (key !== '' && key === otherKey) || isMeasuredAs(a, b) || isMeasuredAs(b, a);
}

/** "6.5x47" says as much as "6.5x47 Lapua": its measures tell a case, unless the other name tells of a rim or a blown-out one. */
const isMeasuredAs = (short: string, long: string): boolean =>
  /^\d+(?:\.\d+)?x\d+r?$/.test(short) &&
  long.startsWith(`${short} `) &&
  !/^(?:[ij]?rs?|ai|ackley|imp(?:roved)?)\b/.test(long.slice(short.length + 1));

type Answers = Pick<RifleProfile, 'cartridgeAnswers'>;

/** The last that the rifle's owner has said of the two names. */
export function answerAbout(
  { cartridgeAnswers }: Answers,
  one: string,
  other: string,
): CartridgeAnswer | undefined {
  const isAbout = (name: string) => isSameCartridge(name, one) || isSameCartridge(name, other);
  return cartridgeAnswers?.find(({ names }) => names.every(isAbout));
}

/** What the owner has said, without what they have said otherwise since. */
const standingAnswers = (rifle: Answers): CartridgeAnswer[] =>
  (rifle.cartridgeAnswers ?? []).filter((answer) => answerAbout(rifle, ...answer.names) === answer);

/** Whether the owner has said that they mean one cartridge; null where nobody has asked yet. */
export const saidToBeOne = (rifle: Answers, one: string, other: string): boolean | null =>
  answerAbout(rifle, one, other)?.isSame ?? null;

/** The same by what the rifle's owner has said of them, too; null while only they could tell. */
export const isOneCartridge = (rifle: Answers, one: string, other: string): boolean | null =>
  isSameCartridge(one, other) || saidToBeOne(rifle, one, other);

/**
 * Whether an answer only says that its rifle always fired the one, and was never for the other. That makes the two no single cartridge, in this
 * rifle or others.
 */
export const isOfOneRifle = ({ isSame, isCorrection, renamed, areTwoNames }: CartridgeAnswer): boolean =>
  isSame && !areTwoNames && (isCorrection === true || renamed !== undefined);

/** What else the owner has said of a cartridge's name. */
export interface OtherNames {
  /** What the rifle's owner has called another barrel's. */
  otherCartridges?: string[];
  /** What the owner has called the same cartridge: that holds in any rifle. */
  alsoCalled?: string[];
}

export function otherNamesOf(
  { rifleId, cartridge }: { rifleId: string; cartridge: string },
  rifles: readonly (Answers & Pick<RifleProfile, 'id'>)[],
): OtherNames {
  const isOwn = (name: string) => isSameCartridge(name, cartridge);
  const calledBy = (among: typeof rifles, wanted: boolean) =>
    among
      .flatMap(standingAnswers)
      .filter((answer) => answer.isSame === wanted && !isOfOneRifle(answer) && answer.names.some(isOwn))
      .flatMap(({ names }) => names.filter((name) => !isOwn(name)));
  const otherCartridges = calledBy(
    rifles.filter(({ id }) => id === rifleId),
    false,
  );
  const alsoCalled = calledBy(rifles, true);
  return {
    ...(otherCartridges.length > 0 && { otherCartridges }),
    ...(alsoCalled.length > 0 && { alsoCalled }),
  };
}
