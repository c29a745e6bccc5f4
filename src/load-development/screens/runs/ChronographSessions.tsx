import { useEffect, useMemo, useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { rifleIdOf, setupOf, setupText } from '../../../chronograph/session/session-setup';
import { ask, isConfirmed, type Question } from '../../../core/asking';
import { useCore, useDocument, useSubject } from '../../../core/core-context';
import { createUnsavedForms } from '../../../core/unsaved-forms';
import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import type { DocumentSettings } from '../../../document/local-data';
import { sessionTime } from '../../../records/names/session-words';
import { nameOfBox } from '../../../records/rounds/boxes';
import type { ChronographSession } from '../../../records/velocity/chronograph-session';
import { membersOf } from '../../../shared/stored-values';
import { compareText } from '../../../shared/text-order';
import { counted, listed } from '../../../shared/words';
import { FewAtFirst } from '../../../ui/FewAtFirst';
import { useFormPage } from '../../../ui/form/FormPage';
import { onceDrawn } from '../../../ui/once-drawn';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdChoices } from '../../../ui/strong/LdChoices';
import { LdNotice } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { developmentNumericSummary } from '../../model/analysis/numeric-summary';
import { FIRING_ORDERS, type FiringOrder } from '../../model/records/plan-types';
import {
  reviewedSession,
  type SharedRound,
  seemsMisplaced,
  shareOut,
  withUnfired,
} from '../../run-editor/chronograph-rounds';
import { type FiredOrder, pointsInTurn } from '../../run-editor/firing-order';
import { type RoundChoices, sumOf } from '../../run-editor/known-rounds';
import { type MeasuredSession, measuredSession } from '../../run-editor/measured-sessions';
import type { OtherLoad } from '../../run-editor/other-load';
import { ALL_IN_RUNS, isKnownTo, sharedSoFar } from '../../run-editor/rounds-so-far';
import type { Places } from '../../workbench/place';
import { useBench, useIsLocked, useWorkbench } from '../bench-context';
import { useChosenUnits } from '../chosen-units';
import { Fold } from '../Fold';
import { usePlannedPowder, useWrittenWords } from '../written-words';
import { TakeBackRounds } from './OutlivedSessions';
import { RunsWithRounds } from './RunsWithRounds';
import { useRunContent } from './run-context';
import { roundText, SharedRounds, usePlaceLabel } from './SharedRounds';
import { useIsFiredHere, useOtherLoads } from './use-other-loads';

const ORDERS: Record<FiredOrder, string> = {
  ascending: 'SMALLEST FIRST',
  descending: 'GREATEST FIRST',
  round_robin: 'ROUND ROBIN',
  custom: 'POINT BY POINT, MY OWN ORDER',
  drawn: 'AS DRAWN IN THE PLAN',
  randomized: 'ALL MIXED',
};
const ORDER_OPEN =
  'The plan leaves the order open, so that nothing is shared out yet. Choose how you fired, or press a round and say where it belongs.';
const ONE_SERIES =
  'These may be the rounds of a single charge. Press one and say where it belongs, and the others follow; or choose how you fired.';
/** An order of their own may be any, such as a pass that was fired backwards. */
const unlikeText = (said: string, likely: FiringOrder, advice: string) =>
  likely === 'custom'
    ? `${said}, and these velocities don’t follow that. Choose how you fired, or what comes nearest, and move the rounds that stand wrong: only then does each round reach its charge.`
    : `${said}, and these velocities look like ${ORDERS[likely]}. ${advice}: only then does each round reach its charge.`;
const otherOrderText = (likely: FiringOrder, planned: FiringOrder) =>
  unlikeText(`The plan says ${ORDERS[planned]}`, likely, 'Choose how you fired');
const unlikeChosenText = (likely: FiringOrder, chosen: FiredOrder) =>
  unlikeText(`You chose ${ORDERS[chosen]}`, likely, 'If you fired so, choose that');
const misplacedText = (likely: FiringOrder) =>
  likely === 'custom'
    ? 'These rounds may stand at the wrong charges: their velocities don’t follow them. If you fired in another order, take them back, and add them once more as you fired them.'
    : `These rounds may stand at the wrong charges: their velocities look like ${ORDERS[likely]}. If you fired so, take them back, and add them once more in that order.`;
const MOVES = 'Press a round to move it or to leave it out, alone or with those after it.';
const FOLLOWS: Record<FiredOrder, string> = {
  ascending: MOVES,
  descending: MOVES,
  round_robin: MOVES,
  drawn: MOVES,
  custom: 'Press the first round of each test point and say where it belongs: those after it follow.',
  randomized: 'Press each round and say where it belongs.',
};
/** "ROUND ROBIN: 40.6 gr, 40.9 gr, 41.2 gr, one round each, and again." */
function inTurn(order: FiredOrder, points: readonly string[]): string {
  const turns = `${ORDERS[order]}: ${points.join(', ')}`;
  return order === 'round_robin' ? `${turns}, one round each, and again.` : `${turns}.`;
}
const AS_NOTED = 'Each round stands at the charge that is written of it in the chronograph.';
const atOtherCharge = (rounds: readonly SharedRound[]) =>
  `“${[...new Set(rounds.map(({ otherCharge }) => otherCharge))].join('”, “')}” is written in the chronograph of ${counted(rounds.length, 'round')} that this run has at another charge. If that is wrong, take them back, and add them once more.`;
const sightersText = (count: number) =>
  `${counted(count, 'round')} that you left out of the session ${count === 1 ? 'is' : 'are'} at no test point: as many as you loaded are left without ${count === 1 ? 'it' : 'them'}. If that is wrong, press ${count === 1 ? 'it' : 'one'} and say where it belongs.`;
const COUNT_DOUBT = {
  title: 'Is every round at its charge?',
  confirm: 'ADD THEM SO',
  cancel: 'LOOK AGAIN',
};

/** No answer is the usual one: whoever presses the main button out of habit adds no shot that was never fired. */
const unmeasured = (rounds: readonly string[]): Question => ({
  title: 'Fired, or not?',
  message: `The chronograph has no velocity of ${listed(rounds)}. A round that was fired counts for its group.`,
  confirm: 'NOT FIRED',
  cancel: 'LOOK AGAIN',
  isCancelFirst: true,
});

const otherRifleQuestion = (rifle: string, otherSetup: string): Question => ({
  title: `Were these rounds fired with ${rifle}?`,
  message: `They were saved for another rifle: ${otherSetup}. Here their velocities would count for the charges of ${rifle}.`,
  confirm: 'YES, ADD THEM',
  isDestructive: true,
  isCancelFirst: true,
});

interface SavedSession {
  session: ChronographSession;
  importData: MeasuredSession;
}

/** The sessions of which every round is known, the latest first. */
const withRounds = (sessions: readonly ChronographSession[]): SavedSession[] =>
  sessions
    .flatMap((session) => {
      const importData = isPersonalItemVisible(session) ? measuredSession(session) : null;
      return importData ? { session, importData } : [];
    })
    .sort((a, b) => compareText(b.session.updatedAt, a.session.updatedAt));

const nameOf = ({ fileName, source }: ChronographSession) =>
  fileName || (source === 'garmin' ? 'Garmin session' : 'LabRadar session');

/** "5 rounds · 1 left out · mean 2661.8 fps" */
function roundsText({ shots }: MeasuredSession, units: DocumentSettings): string {
  const counting = shots.filter(({ isLeftOut }) => !isLeftOut);
  const leftOut = shots.length - counting.length;
  const { mean } = developmentNumericSummary(counting.map(({ v0Fps }) => v0Fps));
  return [
    counted(shots.length, 'round'),
    ...(leftOut > 0 ? [`${leftOut} left out`] : []),
    `mean ${roundText(mean, units)}`,
  ].join(' · ');
}

const lookAgain = (misplaced: readonly SavedSession[]) =>
  `Some rounds may stand at charges that they weren’t fired with. Look at ${misplaced.map(({ session }) => `${nameOf(session)} (${sessionTime(session)})`).join(', ')}.`;

/** What a chronograph measured needn't be typed: its rounds are shared out to the test points. */
export function ChronographSessions({ place }: { place: Places['run'] }) {
  const sessions = useDocument(({ chronographSessions }) => chronographSessions);
  const loads = useDocument((document) => document.loads);
  const formerRecords = useDocument((document) => document.formerRecords);
  const saved = useMemo(() => withRounds(sessions), [sessions]);
  const { run, step, snapshot, profile } = place;
  const [known, misplaced, waiting] = useMemo(() => {
    const fired = { run, step, snapshot };
    return [
      new Set(saved.filter(({ importData }) => isKnownTo(fired, importData))),
      saved.filter(({ importData }) => seemsMisplaced(fired, importData)),
      new Set(
        saved.filter(({ importData, session }) => sharedSoFar(importData, session, snapshot).mayGoTo(run)),
      ),
    ];
  }, [saved, run, step, snapshot]);
  const wanted = useWantedSession();
  const otherLoadOf = useOtherLoads(place);
  if (saved.length === 0) return null;
  const isOfOther = ({ session }: SavedSession) =>
    (rifleIdOf(session, { loads, formerRecords }) ?? profile.rifle.id) !== profile.rifle.id;
  // What was added here can be taken back here, whichever rifle fired it.
  const ofRifle = saved.filter((each) => !isOfOther(each) || known.has(each));
  const others = saved.filter((each) => !ofRifle.includes(each));
  const own = ofRifle.filter((each) => known.has(each) || !otherLoadOf(each.session));
  const toShareOut = own.filter((each) => waiting.has(each)).length;
  const ofOtherLoads = ofRifle.filter((each) => !own.includes(each));
  const listOf = (items: readonly SavedSession[]) => (
    <FewAtFirst few={4} isInUse={({ session }) => session.id === wanted.sessionId} items={items}>
      {(each) => (
        <View key={each.session.id} ref={each.session.id === wanted.sessionId ? wanted.part : null}>
          <SessionPart
            isOfOtherRifle={isOfOther(each)}
            otherLoad={own.includes(each) ? null : otherLoadOf(each.session)}
            place={place}
            saved={each}
            startsOpen={each.session.id === wanted.sessionId}
          />
        </View>
      )}
    </FewAtFirst>
  );
  return (
    <Fold
      key={wanted.visits}
      startsOpen={wanted.visits > 0}
      notice={misplaced.length > 0 && <LdNotice warning>{lookAgain(misplaced)}</LdNotice>}
      summary={
        toShareOut > 0
          ? `${toShareOut} to share out · nothing to type`
          : own.length > 0
            ? `${own.length} imported`
            : ofOtherLoads.length > 0
              ? 'None of this load yet'
              : 'None of this rifle yet'
      }
      title="ROUNDS FROM THE CHRONOGRAPH"
    >
      {listOf([...own, ...ofOtherLoads])}
      {others.length > 0 && (
        <Fold summary={`${others.length} imported`} title="ROUNDS OF OTHER RIFLES">
          {listOf(others)}
        </Fold>
      )}
    </Fold>
  );
}

/** Whoever comes from a session on the chronograph's page finds its rounds open before them. */
function useWantedSession() {
  const { stages } = useBench();
  const asked = useStore(stages, ({ sessionId }) => sessionId);
  const page = useFormPage();
  const part = useRef<View>(null);
  const [wanted, setWanted] = useState({ sessionId: '', visits: 0 });
  useEffect(() => {
    if (!asked) return;
    setWanted(({ visits }) => ({ sessionId: asked, visits: visits + 1 }));
    stages.arrive();
    onceDrawn(() => part.current && page?.scrollTo(part.current, false));
  }, [asked, stages, page]);
  return { ...wanted, part };
}

interface SessionPartProps {
  saved: SavedSession;
  startsOpen: boolean;
  isOfOtherRifle: boolean;
  otherLoad: OtherLoad | null;
  place: Places['run'];
}

function SessionPart({
  saved: { session, importData },
  startsOpen,
  isOfOtherRifle,
  otherLoad,
  place,
}: SessionPartProps) {
  const units = useChosenUnits();
  const setup = useDocument((document) =>
    isOfOtherRifle
      ? setupText(session, document)
      : [sessionTime(session), setupOf(session, document).load?.name, nameOfBox(session)]
          .filter(Boolean)
          .join(' · '),
  );
  return (
    <Fold
      startsOpen={startsOpen}
      summary={`${setup} · ${roundsText(importData, units)}`}
      title={nameOf(session)}
    >
      <RoundSharing
        importData={importData}
        otherLoad={otherLoad}
        otherSetup={isOfOtherRifle ? setup : ''}
        place={place}
      />
    </Fold>
  );
}

interface Told {
  /** Where the rounds were fired in another order than planned. */
  order?: FiredOrder;
  rounds: RoundChoices;
  /** Those that were moved without the ones after them. */
  alone: readonly string[];
  leftOut: Readonly<Record<string, boolean>>;
}

const NOTHING_TOLD: Told = { rounds: {}, alone: [], leftOut: {} };

interface RoundSharingProps extends Pick<SavedSession, 'importData'> {
  place: Places['run'];
  /** With which other rifle and load the rounds were saved; empty for this rifle's. */
  otherSetup: string;
  otherLoad: OtherLoad | null;
}

function RoundSharing({ importData, place, otherSetup, otherLoad }: RoundSharingProps) {
  const { run, step, snapshot, profile } = place;
  const { do: bench } = useWorkbench();
  const { dialogs } = useCore().platform;
  const isFiredHere = useIsFiredHere(run);
  const isLocked = useIsLocked();
  const units = useChosenUnits();
  const placeLabel = usePlaceLabel(run);
  const unsaved = useSubject(createUnsavedForms);
  const formName = `development-rounds.v2 ${run.id} ${importData.parserManifest.sourceSetSha256}`;
  const [told, setTold] = useState<Told>(() => ({ ...NOTHING_TOLD, ...membersOf(unsaved.read(formName)) }));
  const typed = useRunContent(({ draft }) => draft.velocities);
  const powder = usePlannedPowder();
  const { mayStand } = useWrittenWords();
  const shared = useMemo(
    () =>
      shareOut({ run, step, snapshot, powder }, importData, {
        choices: told.rounds,
        alone: told.alone,
        leftOut: told.leftOut,
        order: told.order,
        typed,
      }),
    [run, step, snapshot, powder, importData, told, typed],
  );
  const { session, order, planned, otherOrder, rounds, files, otherRuns, isTold, sighters, doubt, missed } =
    shared;
  const waiting = rounds.filter(({ isCounted }) => !isCounted);
  const elsewhere = rounds.filter(
    ({ isCounted, testPointId, otherCharge }) => isCounted && testPointId && otherCharge,
  );
  const toAdd = waiting.flatMap((round) =>
    round.testPointId !== null && round.velocityFps !== null
      ? { ...round, testPointId: round.testPointId }
      : [],
  );

  function tell(next: Told) {
    setTold(next);
    unsaved.keep(formName, next);
  }

  function move(id: string, to: string | null, isAlone = false) {
    const others = told.alone.filter((each) => each !== id);
    tell({ ...told, rounds: { ...told.rounds, [id]: to }, alone: isAlone ? [...others, id] : others });
  }
  const velocityOf = (roundId: string) => rounds.find(({ id }) => id === roundId)?.velocityFps ?? null;

  async function add() {
    if (otherSetup && !(await isConfirmed(dialogs, otherRifleQuestion(profile.rifle.name, otherSetup))))
      return;
    if (!otherSetup && otherLoad && !(await isFiredHere(otherLoad))) return;
    if (doubt && !(await isConfirmed(dialogs, { ...COUNT_DOUBT, message: doubt }))) return;
    if (!(await mayStand(toAdd))) return;
    const untold = Object.entries(shared.untold).flatMap(([id, count]) =>
      count > 0 ? `${counted(count, 'round')} of ${placeLabel(id)}` : [],
    );
    if (untold.length > 0) {
      const another = { label: 'FIRED, NOT MEASURED', onPress: () => void save(session) };
      ask(dialogs, { ...unmeasured(untold), another }, () => void save(withUnfired(shared)));
    } else await save(session);
  }

  async function save(reviewed: typeof session) {
    if (!(await bench.addRounds(reviewedSession(run, reviewed, rounds)))) return;
    const left = { ...NOTHING_TOLD, order: told.order };
    setTold(left);
    unsaved.remember(formName, told.order ? left : null);
  }

  const turns = pointsInTurn(run.results, order).map((at) => placeLabel(run.results[at]!.testPointId));
  const isOrderAsked = !isTold && run.results.length > 1;
  const isOpen = told.order === undefined && (order === 'custom' || order === 'randomized');
  const openText = order === planned ? ORDER_OPEN : ONE_SERIES;
  return (
    <>
      <RunsWithRounds runs={otherRuns} snapshot={snapshot} />
      {waiting.length === 0 ? (
        <>
          {otherRuns.length === 0 && <Text style={common.text}>{ALL_IN_RUNS}</Text>}
          {otherOrder && <LdNotice warning>{misplacedText(otherOrder)}</LdNotice>}
          {elsewhere.length > 0 && <LdNotice>{atOtherCharge(elsewhere)}</LdNotice>}
        </>
      ) : (
        <>
          {isOrderAsked && (
            <LdChoices
              caption="IN WHICH ORDER DID YOU FIRE?"
              disabled={isLocked}
              labelOf={(each) => ORDERS[each]}
              onChoose={(chosen) => tell({ ...told, order: chosen })}
              options={planned === 'randomized' ? ['drawn', ...FIRING_ORDERS] : FIRING_ORDERS}
              value={isOpen ? ('' as FiredOrder) : order}
            />
          )}
          {isOrderAsked && turns.length > 0 && <Text style={common.text}>{inTurn(order, turns)}</Text>}
          {otherOrder ? (
            <LdNotice warning>
              {told.order ? unlikeChosenText(otherOrder, told.order) : otherOrderText(otherOrder, planned)}
            </LdNotice>
          ) : doubt ? (
            <>
              <LdNotice warning>{doubt}</LdNotice>
              {missed && (
                <LdButton
                  disabled={isLocked}
                  label={`A ROUND OF ${placeLabel(missed.testPointId)} IS MISSING, BEFORE ${roundText(velocityOf(missed.nextId), units)}`}
                  onPress={() => move(missed.nextId, missed.nextPointId)}
                />
              )}
            </>
          ) : (
            <Text style={common.muted}>{isTold ? AS_NOTED : isOpen ? openText : FOLLOWS[order]}</Text>
          )}
          {sighters > 0 && <Text style={common.muted}>{sightersText(sighters)}</Text>}
          <SharedRounds
            isRowRight={isTold || (doubt === '' && order !== 'custom')}
            onLeaveOut={(id, isOut) => tell({ ...told, leftOut: { ...told.leftOut, [id]: isOut } })}
            onMove={move}
            place={place}
            rounds={waiting}
          />
        </>
      )}
      {toAdd.length > 0 && (
        <LdButton
          disabled={isLocked}
          label={`ADD ${counted(toAdd.length, 'round').toUpperCase()} TO THIS RUN`}
          onPress={() => void add()}
          primary
        />
      )}
      {files.size > 0 && <TakeBackRounds importIds={[...files.keys()]} rounds={sumOf([...files.values()])} />}
    </>
  );
}
