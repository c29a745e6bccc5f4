import { createStore } from 'zustand/vanilla';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { UsedSolutionShotEvent } from '../calibration/ledger/ledger-types';
import { withSight } from '../calibration/ledger/sight-then';
import { shotOfSolution } from '../calibration/shots/entry/mistake';
import { createRecordedAgain } from '../calibration/shots/entry/recorded-again';
import type { Core } from '../core/core';
import { createUnsavedForms } from '../core/unsaved-forms';
import type { LocalData } from '../document/local-data';
import { markedClickText } from '../records/rifle/scope-click';
import { isRecord } from '../shared/stored-values';
import { localDateOnly } from '../shared/times';
import type { PrintableTarget } from '../targets/calibration/printable-target';
import { createTargets } from '../targets/targets';
import { sidedTextOf } from '../ui/form/sides';
import type { DialTexts } from './dial-choices';
import { type SaidOfDay, withAirTyped } from './earlier-day';
import type { SaidOfShot } from './record-used-solution';
import { createRoundsBeingShot } from './rounds-being-shot';
import { likelySheet } from './sheet-being-shot';

/** What was opened and typed on the card of one solution. */
interface CardState extends SaidOfShot {
  details: boolean;
  /** What of the dial was typed. Null until the shooter corrects what stands there. */
  dial: Partial<DialTexts> | null;
  /** The shooter said which sheet hangs on the frame. */
  isSheetNamed: boolean;
  solutionAt?: string;
}

const AS_CALCULATED: CardState = { details: false, dial: null, isSheetNamed: false };

/** The card with a typed dial outlives the app's end under this name, as its solution does. */
const TYPED_DIAL = 'actual dial';

const isDial = (kept: unknown): boolean =>
  isRecord(kept) && Object.values(kept).every((text) => typeof text === 'string');

const isTypedCard = (kept: unknown): kept is CardState =>
  isRecord(kept) && (isDial(kept.dial) || (kept.dial === null && typeof kept.shotOn === 'string'));

/** Whether one is calculated anew for the shot of the other: the next target is another one, and so is the next day. */
const isSameShot = (one: BallisticSolution | null, other: BallisticSolution | null): boolean =>
  !!one &&
  !!other &&
  one.rifleId === other.rifleId &&
  one.loadId === other.loadId &&
  one.distanceM === other.distanceM &&
  localDateOnly(new Date(one.calculatedAt)) === localDateOnly(new Date(other.calculatedAt));

/** What was typed for a shot of an earlier day, in clicks as they are known by now. What was said of its rifle is true of no other one. */
function typedOf(fired: UsedSolutionShotEvent, { lastSolution, rifles }: LocalData) {
  const { usedAt, snapshot } = fired;
  const rifle = rifles.find(({ id }) => id === snapshot.rifle.id);
  const { actualInitialDial: dial } = rifle ? withSight(fired, rifle) : fired;
  return {
    shotOn: snapshot.writtenDay ?? localDateOnly(new Date(usedAt)),
    saidOfDay:
      snapshot.rifle.id === lastSolution?.rifleId
        ? { zero: `${snapshot.calculation.inputs.zeroDistanceM}`, click: markedClickText(dial) }
        : undefined,
    dial: { elevation: sidedTextOf(dial.elevationClicks), wind: sidedTextOf(dial.windClicks) },
  };
}

/** What its shooter has opened, typed and said on the card of the solution that stands there, until they record the shot. */
export function createSolutionCard({ documents, subject }: Core) {
  const unsaved = subject(createUnsavedForms);
  const { inUse, isUntouched } = subject(createTargets);
  const { roundsSaidSince, boxNow } = subject(createRoundsBeingShot);
  const recordedAgain = subject(createRecordedAgain);
  /** It belongs to the solution that stood there: a new one begins anew. */
  const card = createStore<CardState>(() => AS_CALCULATED);
  /** No printed sheet hangs on the frame, shot after shot, until another one than this is taken. */
  let sheetPutAway: PrintableTarget | null = null;

  /** What was said last was said beside this one. */
  let saidBeside: BallisticSolution | null = null;

  /** The card of a new solution, for the day that was said beside the former one. */
  let goingOn = AS_CALCULATED;

  function cardNow(document: LocalData): CardState {
    const { lastSolution, calibration } = document;
    const state = card.getState();
    const solutionAt = lastSolution?.calculatedAt;
    if (state.solutionAt === solutionAt) return state;
    const kept = unsaved.read(TYPED_DIAL);
    if (isTypedCard(kept) && kept.solutionAt === solutionAt) return kept;
    const { dial, shotOn, saidOfDay, solutionAt: saidAt = '' } = state;
    if (shotOn === undefined || !isSameShot(saidBeside, lastSolution)) return AS_CALCULATED;
    // Whoever calculates with the weather of an earlier day still means that day, until a shot is recorded.
    const isRecorded = calibration.shotEvents.some(
      ({ snapshot }) => snapshot.calculation.calculatedAt >= saidAt,
    );
    if (isRecorded) return AS_CALCULATED;
    if (goingOn.shotOn !== shotOn || goingOn.solutionAt !== solutionAt) {
      const said = withAirTyped(document, saidOfDay, saidAt);
      goingOn = { ...AS_CALCULATED, dial, shotOn, saidOfDay: said, solutionAt };
    }
    return goingOn;
  }

  function changeCard(change: (now: CardState) => Partial<CardState>): void {
    const document = documents.latest();
    const now = cardNow(document);
    const next = { ...now, ...change(now), solutionAt: document.lastSolution?.calculatedAt };
    saidBeside = document.lastSolution;
    // Whole: what was said of the shot before must not come back.
    card.setState(next, true);
    const { details, isSheetNamed, ...typed } = next;
    const isTyped = typed.dial !== null || typed.shotOn !== undefined;
    unsaved.remember(TYPED_DIAL, isTyped ? { ...AS_CALCULATED, ...typed } : null);
  }

  /** Null where none that was printed hangs at the solution's distance. */
  function sheetNow(document: LocalData): PrintableTarget | null {
    const sheet = inUse.getState();
    const { lastSolution } = document;
    // Who has printed nothing shoots at no sheet. The one in use may still be printed, for other shots.
    if (sheet === sheetPutAway || isUntouched()) return null;
    const isKnown = cardNow(document).isSheetNamed || !lastSolution;
    return isKnown ? sheet : likelySheet(document, lastSolution, sheet);
  }

  /** Whether a dial is typed that no shot was recorded with yet. */
  function isDialOpen(): boolean {
    const document = documents.latest();
    const { calibration, lastSolution } = document;
    const isTyped = cardNow(document).dial !== null && lastSolution !== null;
    return isTyped && !shotOfSolution(calibration, lastSolution);
  }

  return {
    card,
    cardNow,
    isDialOpen,
    toggleDetails: () => changeCard((now) => ({ details: !now.details })),
    enterDial: (change: Partial<DialTexts>) => changeCard(({ dial }) => ({ dial: { ...dial, ...change } })),
    /** The box that was chosen for this shot already stays, if it was there on that day. What is recorded again was right but for a slip. */
    beginEarlierDay(): void {
      const document = documents.latest();
      const again = recordedAgain.open();
      if (again) {
        changeCard(() => typedOf(again, document));
        return;
      }
      const [said, box] = [roundsSaidSince(document), boxNow(document)];
      changeCard(() => ({ shotOn: '', saidOfDay: box?.id === said ? { recipe: said } : undefined }));
    },
    /** What came along from a shot is true of its own day. */
    enterShotOn: (shotOn: string) =>
      changeCard(({ saidOfDay }) => ({ shotOn, saidOfDay: recordedAgain.open() ? undefined : saidOfDay })),
    /** What was said of an earlier day says nothing of today. */
    endEarlierDay: () => changeCard(() => ({ shotOn: undefined, saidOfDay: undefined })),
    sayOfDay: (said: SaidOfDay) => changeCard(({ saidOfDay }) => ({ saidOfDay: { ...saidOfDay, ...said } })),
    sheetNow,
    /** Null: no printed sheet hangs on the frame. */
    nameSheet(sheet: PrintableTarget | null): void {
      if (sheet) inUse.setState(sheet, true);
      sheetPutAway = sheet ? null : inUse.getState();
      changeCard(() => ({ isSheetNamed: true }));
    },
    shootBesidePlan: (isBesidePlan: boolean) => changeCard(() => ({ isBesidePlan })),
  };
}
