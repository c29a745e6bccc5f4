import { rememberedText } from '../shared/remembered';
import { bareName } from '../shared/words';
import { normalizeChambering } from './chambering';
import type { CartridgeAnswer, RifleProfile } from './record-types';

/** What shooters call a cartridge for short. What several cartridges are called, such as "300", isn't here. */
const SHORT_NAMES: ReadonlyMap<string, string> = new Map([
  ['22', '22 lr'],
  ['22 mag', '22 wmr'],
  ['5.6x15r', '22 lr'],
  ['6.5 creed', '6.5 creedmoor'],
  ['6.5x48', '6.5 creedmoor'],
  ['6.5x55 se', '6.5x55'],
  ['6.5x55 swedish', '6.5x55'],
  ['7 rem mag', '7mm rem mag'],
  ['7.62 nato', '308 win'],
  ['7.62x51', '308 win'],
  ['7.62x63', '30-06 springfield'],
  ['30-06', '30-06 springfield'],
  ['223', '223 rem'],
  ['243', '243 win'],
  ['270', '270 win'],
  ['300 wm', '300 win mag'],
  ['308', '308 win'],
  ['338 lapua', '338 lapua mag'],
  ['338 lm', '338 lapua mag'],
]);

/** "308W", "Win. 308" and "7.62x51 NATO" are ".308 Winchester"; ".22 lfB" is what Germans call a ".22 Long Rifle". */
const plainName = rememberedText((cartridge) => {
  const name = normalizeChambering(cartridge)
    .replace(/\.(?!\d)/g, '')
    .replace(/^[ck]al | [ck]al$/g, '')
    .replace(/(\d)(?=(?:w|win|wm|lm|rem|lr|lfb|wmr|hmr)\b)/g, '$1 ')
    .replace(/\b(?:lfb|long rifle)\b/g, 'lr')
    .replace(/\bw\b/g, 'win')
    .replace(/(x\d+)mm\b/g, '$1')
    .replace(/(x\d+) nato$/, '$1')
    .replace(/^(win|rem) (\d+)$/, '$2 $1');
  return SHORT_NAMES.get(name) ?? name;
});

/** Also one whose name says more, such as ".22 LR subsonic". */
export const isRimfire = (cartridge: string): boolean =>
  /rimfire|\b(?:lr|wmr|hmr|hm2|mach 2)\b|^22 (?:short|long)\b/.test(plainName(cartridge));

/** Whether two names surely mean one cartridge, so that what is published for one holds for the other. */
export function isSameCartridge(one: string | null | undefined, other: string | null | undefined): boolean {
  const [a, b] = [plainName(one ?? ''), plainName(other ?? '')];
  return (bareName(a) !== '' && bareName(a) === bareName(b)) || isMeasuredAs(a, b) || isMeasuredAs(b, a);
}

/** "6.5x47" says as much as "6.5x47 Lapua": its measures tell a case. */
const isMeasuredAs = (short: string, long: string): boolean =>
  /^\d+(?:\.\d+)?x\d+r?$/.test(short) && long.startsWith(`${short} `);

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
      .filter(({ names, isSame, isCorrection }) => isSame === wanted && !isCorrection && names.some(isOwn))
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
