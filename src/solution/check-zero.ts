import { howToZero } from '../ballistics/missing-at-zero';
import { hasResultsSinceZeroed } from '../calibration/shots/zero/last-zeroed';
import { toldZero } from '../calibration/shots/zero/told-zero';
import {
  knockOf,
  withMissStanding,
  withWordOnZero,
  withWordTakenBack,
  wordOfHit,
  wordOnZero,
} from '../calibration/shots/zero/word-on-zero';
import { isStanding, type ZeroOfLoad, zeroOfLoad } from '../calibration/shots/zero/zero-of-load';
import { loadNameIn, zeroText } from '../calibration/shots/zero/zero-texts';
import { askZeroedSince, TURNED_SINCE } from '../calibration/shots/zero/zeroed-since';
import { askZeroedWhere } from '../calibration/shots/zero/zeroed-where';
import { ask } from '../core/asking';
import { dialogsInChosenUnits } from '../core/chosen-units';
import type { Core } from '../core/core';
import type { LocalData } from '../document/local-data';
import type { DialogButton } from '../platform/dialogs';
import type { FormRequest } from '../records/form-requests';
import { scopePartOf } from '../records/rifle/mounted';
import { withOwnScopes, withZeroDistance } from '../records/rifle/rifle-change';
import { isNearlyAt } from '../shared/near';
import { dayText, nowMs } from '../shared/times';
import { distanceText } from '../shared/units';
import { listed } from '../shared/words';

type Asker = Pick<Core, 'documents' | 'platform'>;

/** What there is to say of the zero, once it is known that the scope is on this rifle. */
export function checkZero(core: Asker, openForm: (request: FormRequest) => void): void {
  const document = core.documents.latest();
  const { lastSolution: solution } = document;
  if (!solution) return;
  const zero = zeroOfLoad(document, solution);
  const rifle = document.rifles.find(({ id }) => id === solution.rifleId);
  const other = zero?.state === 'unknown' ? zero.zeroedOn : undefined;
  if (!rifle || !other) {
    askOfZero(core);
    return;
  }
  const eachHasItsOwn = () => core.documents.update(withOwnScopes(scopePartOf(rifle)));
  const dialogs = dialogsInChosenUnits(core);
  const scope = rifle.scope || 'the scope';
  if (other.isWithoutIt) {
    dialogs.show({
      title: `Was ${scope} on ${other.name}?`,
      message: `${zeroText(document, solution)}\n\nIf ${other.name} had another one of that name, the zero here is as it was.`,
      dismissable: true,
      buttons: [
        { label: 'IT WAS THERE', onPress: () => askOfZero(core) },
        { label: 'THAT WAS ANOTHER ONE', look: 'cancel', onPress: eachHasItsOwn },
      ],
    });
    return;
  }
  dialogs.show({
    title: `Where is ${scope} now?`,
    message: `${zeroText(document, solution)}\n\nBy their records, both rifles have it. If it is on ${other.name}, enter what ${rifle.name} has now.`,
    dismissable: true,
    buttons: [
      // Pressed out of habit, the main button must say nothing of the zero.
      {
        label: 'ON THE OTHER RIFLE',
        onPress: () => openForm({ kind: 'rifle', id: rifle.id, doubtful: 'scope' }),
      },
      {
        label: 'EACH HAS ITS OWN',
        look: 'cancel',
        onPress: eachHasItsOwn,
      },
      { label: 'ON THIS RIFLE', look: 'cancel', onPress: () => askOfZero(core) },
    ],
  });
}

/** So long after a miss at the zero, the scope is still as it was, or has just been turned for it: its shooter knows. */
const FRESH_MS = 12 * 3_600_000;

/** The shot that has just missed at the zero, while nobody has said whether the scope was turned since: clicks for other distances depend on that. */
export function freshMissAtZero(document: LocalData): string | undefined {
  const { lastSolution: solution } = document;
  if (!solution || isNearlyAt(solution.distanceM, solution.inputs.zeroDistanceM)) return undefined;
  const zero = zeroOfLoad(document, solution);
  if (zero?.state !== 'misses' || isStanding(zero) || !('shot' in zero.result)) return undefined;
  const { id, usedAt } = zero.result.shot;
  return nowMs() - Date.parse(usedAt) < FRESH_MS ? id : undefined;
}

/** Whoever has just zeroed the scope with another load must not take this for the answer to that. */
const ZEROED_AGAIN = 'ZEROED AGAIN WITH THIS LOAD';

const scalesSetLabel = ({ result }: Extract<ZeroOfLoad, { state: 'misses' }>): string =>
  'zeroedWith' in result ? ZEROED_AGAIN : TURNED_SINCE;

const SAID_BY_MISTAKE = 'SAID BY MISTAKE';
const TAKEN_BACK = `press ${SAID_BY_MISTAKE}: then what was known of the zero before counts again.`;

/** Only the owner knows with which load the scope was zeroed; shots at that distance tell where another one hits. */
function askOfZero(core: Asker): void {
  const { documents } = core;
  const document = documents.latest();
  const { lastSolution: solution } = document;
  const zero = solution && toldZero(document, solution);
  if (!zero || zero.state === 'hits') return;
  const { zeroDistanceM } = solution.inputs;
  const hasResults = hasResultsSinceZeroed(document, solution);
  const dialogs = dialogsInChosenUnits(core);
  const keep = (isNew: boolean) => () => {
    if (!isNew) {
      documents.update((now) => withWordOnZero(now, solution, false));
      return;
    }
    askZeroedWhere(dialogs, documents.latest(), solution, (distanceM) => {
      const zeroed = { ...solution, inputs: { ...solution.inputs, zeroDistanceM: distanceM } };
      const atDistance =
        distanceM === zeroDistanceM ? undefined : withZeroDistance(solution.rifleId, distanceM);
      askZeroedSince(dialogs, documents.latest(), zeroed, (since) =>
        documents.update((now) => withWordOnZero(atDistance?.(now) ?? now, zeroed, true, { since })),
      );
    });
  };
  // Pressed out of habit, the main button must say nothing of the zero.
  const buttons: DialogButton[] = [{ label: 'LATER' }];
  // What was said by mistake goes on to say from where older shots count, also once the rifle was put right.
  const word = zero.state === 'misses' ? zero.word : wordOfHit(document, solution, zero.hit);
  if (word) {
    buttons.push({
      label: SAID_BY_MISTAKE,
      onPress: () => documents.update((now) => withWordTakenBack(now, word)),
    });
  }
  const notZeroedSince = {
    label: 'NOT ZEROED SINCE',
    onPress: () => documents.update((now) => withMissStanding(now, solution)),
  };
  if (zero.state === 'misses') {
    buttons.push(...(word ? [] : [notZeroedSince]), { label: scalesSetLabel(zero), onPress: keep(true) });
  } else if (zero.turn?.missed) {
    // It was seen to hit, and may have been turned for another load: the answers are to that.
    buttons.push(
      { label: ZEROED_AGAIN, onPress: keep(true) },
      { label: 'NOT ZEROED SINCE', onPress: keep(false) },
    );
  } else if (knockOf(zero)) {
    buttons.push(notZeroedSince, { label: ZEROED_AGAIN, onPress: keep(true) });
  } else {
    const isShared = zero.hitting.length > 0 || !!zero.zeroedOn;
    const isInDoubt = hasResults || !!zero.turn;
    // "Zeroed" is said of any load that hits: only a scope that was turned ends what is known of this zero.
    buttons.push(
      ...(isShared || isInDoubt
        ? [
            { label: ZEROED_AGAIN, onPress: keep(true) },
            { label: isShared ? 'IT HITS THERE, TOO' : 'IT HITS THERE', onPress: keep(false) },
          ]
        : [{ label: 'ZEROED WITH THIS LOAD', onPress: keep(true) }]),
    );
  }
  dialogs.show({
    title: `Does ${loadNameIn(document, solution)} hit at the ${distanceText(zeroDistanceM, document.settings)} zero?`,
    message: [
      zeroText(document, solution),
      whatToDo(zero, zeroDistanceM, hasResults),
      zero.state === 'unknown' &&
        word &&
        `If what you said on ${dayText(word.saidAt ?? word.at)} wasn’t so, ${TAKEN_BACK}`,
    ]
      .filter(Boolean)
      .join('\n\n'),
    dismissable: true,
    buttons,
  });
}

/** A wrong tap would silence every warning for good. */
export function checkWordOnZero({ documents, platform }: Pick<Core, 'documents' | 'platform'>): void {
  const document = documents.latest();
  const { lastSolution: solution } = document;
  const word = solution && wordOnZero(document, solution);
  if (!word) return;
  const loadName = loadNameIn(document, solution);
  const question = {
    title: `Does ${loadName} hit at the zero?`,
    message: `On ${dayText(word.saidAt ?? word.at)} you said that ${word.isNew ? `the scope was zeroed with ${loadName}` : `${loadName} hits there`}. If it wasn’t so, ${TAKEN_BACK}`,
    confirm: SAID_BY_MISTAKE,
    cancel: 'IT HITS THERE',
    isCancelFirst: true,
  };
  ask(dialogsInChosenUnits({ documents, platform }), question, () =>
    documents.update((now) => withWordTakenBack(now, word)),
  );
}

/** Clicks that are still dialled when the scale says so are no zero: without them, the load misses as before. */
function whatToDo(zero: ZeroOfLoad, zeroDistanceM: number, hasResults: boolean): string {
  if (zero.state === 'unknown' && zero.inOpenWind) {
    return 'Wind may have moved that group, and so may a scope that is off. Enter the wind, and shoot there again before you turn the scope sideways.';
  }
  if (knockOf(zero)) {
    return 'A knock moves all loads by the same angle, at every distance. If the scope wasn’t zeroed since, press NOT ZEROED SINCE: all clicks then make up for it.';
  }
  if (zero.state !== 'misses') {
    const { hitting = [], zeroedOn } = zero.state === 'unknown' ? zero : {};
    const others = [
      hitting.length > 0 ? 'the others' : [],
      zeroedOn && !zeroedOn.isWithoutIt ? `the zero of ${zeroedOn.name}` : [],
    ].flat();
    const confirmed =
      others.length > 0 && `${listed(others)} ${hitting.length > 0 ? 'have' : 'has'} to be confirmed again`;
    const ended = confirmed || (hasResults && 'what was shot before counts no longer');
    const turned = ended ? `\n\nIf you have turned the scope to zero it with this load, ${ended}.` : '';
    const isKnocked = zero.state === 'unknown' && !!zero.turn?.isKnocked;
    const why = isKnocked
      ? 'A knock moves all loads by the same angle, at every distance.'
      : `A load that hits elsewhere at ${zeroDistanceM} m misses by that angle at every distance.`;
    return `${why}\n\nTo find out, shoot this load there with the clicks for ${zeroDistanceM} m, press I USED / SHOT THIS SOLUTION and enter the result. What was shot last counts.${turned}`;
  }
  return `${asItStands(zero)}\n\n${howToZero(zero.result.missingClicks)} Only then press ${scalesSetLabel(zero)}: all clicks count from that 0. While the scales still show those clicks, they are needed at every distance.`;
}

function asItStands(zero: Extract<ZeroOfLoad, { state: 'misses' }>): string {
  const { word, result } = zero;
  if (word) return 'If it may have been zeroed since that shot, press SAID BY MISTAKE.';
  if ('zeroedWith' in result) {
    return 'The clicks for every distance make up for that. If the scope is still zeroed with the other load, press NOT ZEROED SINCE.';
  }
  if (isStanding(zero)) {
    return 'The clicks for every distance make up for that. If the scope is still as it was then, press NOT ZEROED SINCE.';
  }
  const asKnown =
    'shot' in result
      ? 'If the scope wasn’t zeroed since that shot'
      : 'If you have that very rifle, and it wasn’t zeroed since';
  // Many hunters zero a little high on purpose.
  const asMeant = result.missingClicks.elevation < 0 ? ', or is to hit high there' : '';
  return `${asKnown}${asMeant}, press NOT ZEROED SINCE: the clicks for every distance then make up for that miss.`;
}
