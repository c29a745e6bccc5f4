import type { DocumentChange } from '../../document/document-store';
import type { LocalData } from '../../document/local-data';
import { isReadLater } from '../../shared/read-later';
import { rememberedBeside } from '../../shared/remembered';
import { measuredVelocityText } from '../../shared/units';
import { capitalized } from '../../shared/words';
import { answerTo } from '../called-right';
import type { FormRequest } from '../form-requests';
import type { LoadProfile, RifleProfile, VelocityOfShots } from '../record-types';
import { saidOfThisBarrel } from '../rifle/said-since';
import { formerRoundText } from '../rounds/former-recipes';
import { isKept, isKeptForRound, keptAsItIs, keptBeside, keptForShots } from './kept-velocity';
import { ENTERED_BEFORE, openOf, otherMean, sessionOfVelocity } from './measured-velocity';
import { isOtherVelocity } from './other-velocity';
import {
  type Developed,
  type DevelopedVelocity,
  entriesOfMeasured,
  type RetoldVelocity,
  retoldText,
  takenVelocityOf,
} from './retold-velocities';
import { ANOTHER_BARREL, UNKNOWN_BARREL } from './session-beside-load';
import { tooFastText } from './too-fast';
import { roundOfVelocity } from './velocity-time';

/** Why a load's velocity may not be that of what is fired now, and what only its owner can say of it. */
export interface OpenVelocity {
  /** What the shooter must know of it. */
  text: string;
  aloud: { doubt: 'other velocity' | 'former barrel' | 'other rounds' };
  question: { title: string; message: string };
  /** The load's form, where another one is entered. */
  other: { label: string; request: FormRequest };
  keep: string;
  /** What is kept once its owner has said that it holds: with the next barrel, round or session, that is another matter. */
  answers: string[];
}

type Held = Pick<LocalData, 'rifles' | 'chronographSessions' | 'confirmedChanges' | 'settings'>;

const WRONG = 'the clicks are wrong at every distance beyond the zero.';

/**
 * The one answer for every page that shows a load or shoots with it. Null where nothing speaks against its velocity, or its owner has said
 * that it holds.
 */
export function openVelocity(
  load: LoadProfile,
  document: Held,
  { measured, retold }: Developed = {},
): OpenVelocity | null {
  if (!(load.muzzleVelocityFps > 0)) return null;
  const moved = retold === undefined ? null : besideItsShots(load, document, retold);
  if (moved) return moved;
  if (measured?.isOfThisBarrel && !isOtherVelocity(measured.fps, load.muzzleVelocityFps)) return null;
  // Nobody waits for years of sessions, unless the load got its velocity with another barrel, or with rounds that it hasn’t any more.
  return isReadLater(document.chronographSessions) && !isOfOther(load, document)
    ? null
    : measured
      ? judge(document, load, measured)
      : judged(document, load);
}

/** The answers without which its owner would be asked about the velocity: one may have been given by mistake. */
export function answersOnVelocity(load: LoadProfile, document: Held, developed: Developed): string[] {
  const { confirmedChanges: answers } = document;
  const isOfLoad = (answer: string) => answer.startsWith(answerTo('', load.id));
  if (!answers.some(isOfLoad)) return [];
  const openWithout = (left: (answer: string) => boolean) =>
    openVelocity(load, { ...document, confirmedChanges: answers.filter((each) => !left(each)) }, developed);
  const open = openWithout(isOfLoad);
  const given = answers.filter((answer) => open?.answers.includes(answer));
  // The form of the load may have asked the same in other words.
  return given.length > 0 && openWithout((answer) => given.includes(answer)) ? given : [];
}

const isOfOther = (load: LoadProfile, document: Held): boolean =>
  !!rifleOf(load, document)?.formerBarrels?.length ||
  (roundOfVelocity(load) !== undefined && !isKeptForRound(load, document.confirmedChanges));

const rifleOf = ({ rifleId }: LoadProfile, { rifles }: Held) => rifles.find(({ id }) => id === rifleId);

const enterAnother = (id: string) => ({
  label: 'ENTER ANOTHER',
  request: { kind: 'load', id, doubtful: 'velocity' } as const,
});

const enter = (id: string, measured: VelocityOfShots, told: string) => ({
  label: `ENTER ${told}`,
  request: { kind: 'load', id, entries: entriesOfMeasured(measured) } as const,
});

/** In load development, the shots that gave the load its velocity were moved or left out. */
function besideItsShots(
  load: LoadProfile,
  { confirmedChanges, settings }: Held,
  retold: RetoldVelocity,
): OpenVelocity | null {
  const { id, muzzleVelocityFps } = load;
  const answer = answerTo(
    `${muzzleVelocityFps} fps holds beside ${retold?.fps ?? null} fps of its shots`,
    id,
  );
  if (confirmedChanges.includes(answer)) return null;
  const velocity = measuredVelocityText(muzzleVelocityFps, settings);
  const text = retoldText(load, retold);
  return {
    text,
    aloud: { doubt: 'other velocity' },
    question: {
      title: `Is ${velocity} right for this load?`,
      message: `${text} With a wrong velocity, ${WRONG}`,
    },
    other: retold ? enter(id, retold, measuredVelocityText(retold.fps, settings)) : enterAnother(id),
    keep: `YES, KEEP ${velocity}`,
    answers: [answer],
  };
}

/** What its owner can say of a velocity that counts as a former barrel's, also once they have kept it: the one of now was entered late. */
export function saidOfItsBarrel(
  load: LoadProfile,
  document: Held,
  { measured }: Developed,
): DocumentChange | null {
  const rifle = rifleOf(load, document);
  if (!rifle?.formerBarrels?.length) return null;
  const { chronographSessions } = document;
  if (openOf(load, chronographSessions, rifle, measured)?.of !== 'barrel') return null;
  const session = sessionOfVelocity(load, chronographSessions, rifle);
  return session ? saidOfThisBarrel(rifle, session) : null;
}

interface Judged extends Held {
  load: LoadProfile;
  rifle: RifleProfile | undefined;
  measured: DevelopedVelocity | undefined;
  /** The load's, as it is told. */
  velocity: string;
}

function besideLastSession(judged: Judged): OpenVelocity | null {
  const { load, rifle, velocity, chronographSessions, confirmedChanges, settings } = judged;
  const measured = otherMean(load, chronographSessions, rifle);
  const kept = measured && keptBeside(load, measured);
  if (!kept || measured.isOverruled || confirmedChanges.includes(kept)) return null;
  const measuredFps = measuredVelocityText(measured.fps, settings);
  const text = [
    `${capitalized(measured.by)} measured ${measuredFps}, and this load says ${velocity}.`,
    tooFastText(measured.fps, load.muzzleVelocityFps),
    measured.openWhy,
  ]
    .filter(Boolean)
    .join(' ');
  return {
    text,
    aloud: { doubt: 'other velocity' },
    question: {
      title: `Is ${measuredFps} right for this load?`,
      message: `${text} With a wrong velocity, ${WRONG}\n\nKeep ${velocity} if those were other rounds, such as a ladder’s, or the chronograph was off.`,
    },
    other: enter(load.id, measured, measuredFps),
    keep: `NO, KEEP ${velocity}`,
    // Whether it holds for the barrel and the rounds of now is another question.
    answers: [kept],
  };
}

const itHolds = ({ load, rifle }: Judged) => ({
  other: enterAnother(load.id),
  keep: 'IT HOLDS',
  answers: keptAsItIs(load, rifle),
});

/** A barrel that is back on may have been measured when it was on before. */
function ofThisBarrel({ load, rifle, measured, chronographSessions, settings }: Judged) {
  const other = otherMean(load, chronographSessions, rifle);
  const own = measured?.isOfThisBarrel
    ? { ...measured, by: 'load development' as const }
    : other?.isTakenBack || other?.openWhy
      ? undefined
      : other;
  return own && { ...own, told: measuredVelocityText(own.fps, settings) };
}

function ofFormerBarrel(judged: Judged): OpenVelocity | null {
  const { load, rifle, measured, velocity, chronographSessions, confirmedChanges } = judged;
  const open = openOf(load, chronographSessions, rifle, measured);
  if (open?.of !== 'barrel' || isKept(open, load, rifle, confirmedChanges)) return null;
  const own = ofThisBarrel(judged);
  const then =
    open === ENTERED_BEFORE
      ? `The barrel was changed since this load got its ${velocity}.`
      : open.gap === UNKNOWN_BARREL
        ? `It isn’t certain on which day this load’s ${velocity} was measured: it may be a former barrel’s.`
        : `This load’s ${velocity} was measured with a former barrel.`;
  const text = own ? `${then} ${capitalized(own.by)} measured ${own.told} with this one.` : then;
  return {
    text,
    aloud: { doubt: 'former barrel' },
    question: {
      title: `Does ${velocity} hold for this barrel?`,
      message: `${text} Another barrel, or a shorter one, gives another velocity, and then ${WRONG}\n\n${own ? 'If you' : 'Measure again with this one. If you have, or'} only corrected what the record says of the barrel, it holds.`,
    },
    ...itHolds(judged),
    ...(own && { other: enter(load.id, own, own.told) }),
  };
}

function ofOtherRounds(judged: Judged): OpenVelocity | null {
  const { load, rifle, measured, velocity, chronographSessions, confirmedChanges } = judged;
  const then = roundOfVelocity(load)?.round;
  if (!then || isKeptForRound(load, confirmedChanges) || !openOf(load, chronographSessions, rifle, measured))
    return null;
  const text = `This load got its ${velocity} with ${formerRoundText(then, load)}, and has ${formerRoundText(load, then)} now.`;
  return {
    text,
    aloud: { doubt: 'other rounds' },
    question: {
      title: `Does ${velocity} hold for these rounds?`,
      message: `${text} Other rounds have another velocity, and then ${WRONG}\n\nMeasure again with these. If you have, or they are the same but for their names, it holds.`,
    },
    ...itHolds(judged),
  };
}

/** Its owner has put the mean of a ladder into the load, or of rounds that turned out to be another load's. */
function ofOtherShots(judged: Judged): OpenVelocity | null {
  const { load, rifle, measured, velocity, chronographSessions, confirmedChanges } = judged;
  const open = openOf(load, chronographSessions, rifle, measured);
  if (open?.of !== 'shots' || isKept(open, load, rifle, confirmedChanges)) return null;
  const own = ofThisBarrel(judged);
  const isOfSender = takenVelocityOf(load)?.unsettled === open.gap;
  const isOfBarrel = [ANOTHER_BARREL, UNKNOWN_BARREL].includes(open.gap);
  const text = [
    `This load’s ${velocity} was ${open.gap}${isOfSender ? ', says its sender' : ': none of its own shots say so'}.`,
    own && `${capitalized(own.by)} measured ${own.told}.`,
  ]
    .filter(Boolean)
    .join(' ');
  return {
    text,
    aloud: { doubt: isOfBarrel ? 'former barrel' : 'other rounds' },
    question: {
      title: `Is ${velocity} right for this load?`,
      message: `${text} Only shots of ${isOfSender ? 'your own rifle and rounds' : 'its own rounds'} tell how fast it is. With a wrong velocity, ${WRONG}`,
    },
    other: own ? enter(load.id, own, own.told) : enterAnother(load.id),
    keep: `YES, KEEP ${velocity}`,
    answers: [keptForShots(load, open.gap), ...keptAsItIs(load, rifle)],
  };
}

function judge(document: Held, load: LoadProfile, measured?: DevelopedVelocity): OpenVelocity | null {
  const { rifles, chronographSessions, confirmedChanges, settings } = document;
  const velocity = measuredVelocityText(load.muzzleVelocityFps, settings);
  const rifle = rifleOf(load, document);
  const of = { rifles, chronographSessions, confirmedChanges, settings, load, rifle, measured, velocity };
  return besideLastSession(of) ?? ofFormerBarrel(of) ?? ofOtherShots(of) ?? ofOtherRounds(of);
}

const judged = rememberedBeside<Held, LoadProfile, OpenVelocity | null>(
  ['rifles', 'chronographSessions', 'confirmedChanges', 'settings'],
  (document, load) => judge(document, load),
);
