import { createStore } from 'zustand/vanilla';
import { conditionField } from '../ballistics/condition-fields';
import type { Environment } from '../ballistics/environment/environment';
import {
  applyEnvironmentSuggestionPreservingManual,
  applyManualEnvironmentEdit,
  type TracedEnvironment,
  withCalledRight,
} from '../ballistics/environment/provenance';
import type { EnvironmentSuggestion } from '../ballistics/environment/suggestion';
import type { Condition } from '../ballistics/firing-solution-inputs';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { createCalibration } from '../calibration/calibration';
import { createResultRequests } from '../calibration/shots/entry/result-requests';
import { ask, type Notice } from '../core/asking';
import { dialogsInChosenUnits } from '../core/chosen-units';
import type { Core } from '../core/core';
import { createUnsavedForms } from '../core/unsaved-forms';
import type { DialogButton } from '../platform/dialogs';
import { activeLoad, withPair } from '../records/active-pair';
import { withConfirmed } from '../records/called-right';
import { createDopeParts } from '../records/dope-parts';
import { createFormRequests } from '../records/form-requests';
import { newerCopyOf } from '../records/profiles/newer-copy';
import type { LoadProfile } from '../records/record-types';
import { checkVelocity } from '../records/velocity/check-velocity';
import { developedOf } from '../records/velocity/retold-velocities';
import { numberOr } from '../shared/stored-values';
import type { Doubt } from '../ui/form/fields';
import { airAtTypedAltitude } from './altitude-typed';
import { calculateSolution } from './calculate';
import { checkCalibration } from './calibration-cautions';
import { checkWordOnZero, checkZero, freshMissAtZero } from './check-zero';
import {
  conditionDoubt,
  conditionsQuestion,
  type KnownConditions,
  refusedCondition,
} from './condition-doubts';
import type { DialTexts } from './dial-choices';
import { firingContext } from './firing-context';
import { otherMeasure } from './other-measure';
import { profileQuestion } from './profile-doubts';
import { readOut } from './read-out';
import { recordUsedSolution } from './record-used-solution';
import { createRoundsBeingShot } from './rounds-being-shot';
import { clicksWereSeen } from './seen-clicks';
import { createSolutionCard } from './solution-card';
import { createSpeaker } from './speech-playback';
import type { ToldClicks } from './told-clicks';
import { createUnreadableConditions } from './unreadable-conditions';
import { openInUse } from './velocity-in-use';
import { askZeroedWith, zeroWithoutLoad } from './zeroed-with';

/** The card of the conditions, which stays as the shooter left it, whatever is calculated. */
interface ConditionsCard {
  /** Null until it was opened or closed since the app's start. */
  isOpen: boolean | null;
  /** How often somebody came to it to type there. */
  visits: number;
  /** What they came for. */
  wanted: Condition;
  /** Whether they tell the pressure by how high they are. */
  isByAltitude: boolean;
}

/** That it is open outlives the app's end under this name. */
const OPEN_CONDITIONS = 'open conditions';

/** What the solution tab does, and what it remembers while another tab is shown. */
export function createSolution(core: Core) {
  const { documents, session, platform, subject } = core;
  const { speech, timers } = platform;
  const dialogs = dialogsInChosenUnits({ documents, platform });
  const { report } = session;
  const { enterResult } = subject(createResultRequests);
  const { leadTo } = subject(createDopeParts);
  const { endRangeDayEarly: endRangeDay, endCalibration, noteBesidePlan } = subject(createCalibration);
  const { open: openForm } = subject(createFormRequests);
  const unsaved = subject(createUnsavedForms);
  const { cardNow, enterShotOn, isDialOpen, sheetNow } = subject(createSolutionCard);
  const { roundsSaid, otherBoxNow, cautionsNow } = subject(createRoundsBeingShot);
  const speaker = createSpeaker({
    speech,
    timers,
    language: () => documents.latest().settings.language,
    report,
  });
  /** What reads clicks aloud, with all that there is to say of them. */
  const spoken = {
    speakText: speaker.speakText,
    developedOf: (loadId: string) => developedOf(core, loadId),
    cautionsNow,
    otherBoxNow,
  };
  const conditionsCard = createStore<ConditionsCard>(() => ({
    isOpen: null,
    visits: 0,
    wanted: 'targetDistanceM',
    isByAltitude: false,
  }));
  const unreadable = subject(createUnreadableConditions);
  /** What was asked about the conditions that the shooter said are right. */
  let settledDoubts: readonly string[] = [];

  /** A refusal is news until the conditions change that it was about. */
  let takeBackRefusal = () => {};
  const reportCalculation = (news: string) => {
    takeBackRefusal = report(news);
  };
  unreadable.typed.subscribe(() => takeBackRefusal());

  const areConditionsOpen = () => conditionsCard.getState().isOpen ?? Boolean(unsaved.read(OPEN_CONDITIONS));

  function showConditions(isOpen: boolean, wanted: Condition = 'targetDistanceM'): void {
    conditionsCard.setState(({ visits }) => ({ isOpen, visits: isOpen ? visits + 1 : visits, wanted }));
    unsaved.remember(OPEN_CONDITIONS, isOpen ? {} : null);
  }

  const enterCondition = (wanted: Condition) => showConditions(true, wanted);

  function enterPressure(isByAltitude: boolean): void {
    conditionsCard.setState({ isByAltitude });
    enterCondition('pressureHpa');
  }

  function knownConditions(): KnownConditions {
    const { environment, environmentProvenance: provenance, lastSolution } = documents.latest();
    return { environment, provenance, lastSolution };
  }

  function openDoubts() {
    if (unreadable.faults().length > 0) return null;
    return conditionsQuestion(knownConditions(), documents.latest().settings, settledDoubts);
  }

  function changeConditions(change: (current: TracedEnvironment) => TracedEnvironment): void {
    takeBackRefusal();
    documents.update((current) => {
      const { environment, environmentProvenance: provenance } = current;
      const changed = change({ environment, provenance });
      return { ...current, environment: changed.environment, environmentProvenance: changed.provenance };
    }, false);
  }

  const editConditions = (patch: Partial<Environment>) =>
    changeConditions((current) => {
      const edited = applyManualEnvironmentEdit(current.environment, current.provenance, patch);
      const air = airAtTypedAltitude(numberOr(patch.pressureHpa, 0), documents.latest().settings);
      // Whoever then enters what they are told is asked nothing about it.
      return air ? { ...edited, provenance: withCalledRight(edited.provenance, 'pressureHpa', air) } : edited;
    });

  /** What stands there of these is so. */
  const callRight = (conditions: readonly Condition[]) =>
    changeConditions(({ environment, provenance }) => ({
      environment,
      provenance: conditions.reduce(
        (known, condition) => withCalledRight(known, condition, numberOr(environment[condition], 0)),
        provenance,
      ),
    }));

  /** Whether to calculate with what is doubtful. Whoever wants to change it is led there. */
  const isRight = (
    { title, message }: Notice,
    ways: Readonly<Record<string, () => void>>,
  ): Promise<boolean> =>
    new Promise((answer) => {
      dialogs.show({
        title,
        message,
        dismissable: true,
        onDismiss: () => answer(false),
        buttons: [
          ...Object.entries(ways).map(([label, lead]) => ({
            label,
            look: 'cancel' as const,
            onPress() {
              answer(false);
              lead();
            },
          })),
          { label: 'CALCULATE WITH THEM', look: 'destructive', onPress: () => answer(true) },
        ],
      });
    });

  /** The last miss at the zero of which the shooter was asked whether it still holds. */
  let askedOfMiss = '';
  /** The last zero of which they were asked with which load it was found. */
  let askedOfZero = '';

  async function calculate(): Promise<void> {
    const doubt = profileQuestion(documents.latest());
    if (doubt) {
      if (!(await isRight(doubt, { 'CHANGE THEM': () => openForm(doubt.form) }))) return;
      documents.update(withConfirmed(doubt.answers));
    }
    // Who has told how high they are means the air there, however far it is from that of the last clicks.
    if (conditionsCard.getState().isByAltitude) callRight(['pressureHpa']);
    // The conditions may change while the question stands there.
    for (let question = openDoubts(); question; question = openDoubts()) {
      const { doubts } = question;
      const ways = {
        'CHANGE THEM': () => enterCondition(doubts[0]!.condition),
        ...(doubts.some(({ condition }) => condition === 'pressureHpa') && {
          'ENTER THE ALTITUDE': () => enterPressure(true),
        }),
      };
      if (!(await isRight(question, ways))) return;
      settledDoubts = [...settledDoubts, ...doubts.map(({ message }) => message)];
      callRight(doubts.map(({ condition }) => condition));
    }
    const ports = { documents, dialogs, report: reportCalculation, ...spoken };
    const known = knownConditions();
    const refused = unreadable.firstAtFault() ?? refusedCondition(known.environment);
    const slip = refused && slipIn(refused);
    const solution = await calculateSolution(ports, {
      // A limit in the other unit tells nobody that theirs was the wrong one.
      unreadable: slip?.instead ? [...unreadable.faults(), slip.message] : unreadable.faults(),
      ways: refused && [
        { label: 'OK', look: slip?.instead ? 'cancel' : undefined, onPress: () => enterCondition(refused) },
        ...(slip?.instead ? [insteadOf(refused, slip.instead)] : []),
      ],
    });
    const zero = solution && zeroWithoutLoad(documents.latest());
    if (zero && zero !== askedOfZero) {
      askedOfZero = zero;
      askZeroedWith(core);
      return;
    }
    const missed = solution && freshMissAtZero(documents.latest());
    if (missed && missed !== askedOfMiss) {
      askedOfMiss = missed;
      checkZero({ documents, platform }, openForm);
    }
  }

  /** What stands in the field of a condition, and was meant otherwise. */
  function slipIn(condition: Condition): Doubt | undefined {
    const { settings } = documents.latest();
    const known = knownConditions();
    return unreadable.isWithoutNumber(condition)
      ? otherMeasure(condition, unreadable.textIn(condition) ?? '', settings)
      : conditionDoubt(condition, known.environment[condition], settings, known);
  }

  /** In gloves, one press is better than a field. */
  function insteadOf(condition: Condition, meant: string): DialogButton {
    const { store, suffix } = conditionField(condition, documents.latest().settings);
    return {
      label: `CHANGE TO ${meant} ${suffix}`,
      onPress() {
        unreadable.mend(condition);
        editConditions({ [condition]: store(Number(meant)) });
        callRight([condition]);
        void calculate();
      },
    };
  }

  /** Whoever takes another load to shoot with wants its clicks, unless a dial is typed that isn't recorded yet. */
  async function shootWith(loadId: string): Promise<void> {
    if (documents.latest().activeLoadId === loadId) return;
    const isOpen = isDialOpen();
    documents.update((current) => {
      const { rifleId = current.activeRifleId } = current.loads.find(({ id }) => id === loadId) ?? {};
      return withPair(current, { rifleId, loadId });
    });
    if (!isOpen && firingContext(documents.latest()).profileReadiness.length === 0) await calculate();
  }

  const selectLoad = (activeLoadId: string) => documents.update((current) => ({ ...current, activeLoadId }));

  return {
    speaker,
    speechStatus: speaker.status,
    unreadable,

    conditionsCard,
    areConditionsOpen,
    toggleConditions: () => showConditions(!areConditionsOpen()),
    enterCondition,
    enterPressure,
    /** Whoever is sent to another distance wants its clicks, as `shootWith` does. */
    async shootAt(targetDistanceM: number): Promise<void> {
      const isOpen = isDialOpen();
      unreadable.mend('targetDistanceM');
      editConditions({ targetDistanceM });
      if (!isOpen) await calculate();
    },
    /** Whoever types the next distance before the last shot is recorded gets its clicks back as they stood. */
    backToDistanceOf({ inputs }: BallisticSolution): void {
      unreadable.mend('targetDistanceM');
      editConditions({ targetDistanceM: inputs.environment.targetDistanceM });
    },
    recordUsedSolution(dial: DialTexts): void {
      // Nobody fires with clicks that they haven't seen, however soon.
      const document = documents.latest();
      const { lastSolution } = document;
      if (lastSolution) clicksWereSeen(documents, lastSolution);
      const { shotOn, saidOfDay, isBesidePlan } = cardNow(document);
      const said = shotOn === undefined ? { recipe: roundsSaid(document) } : saidOfDay;
      const targetInUse = () => sheetNow(documents.latest());
      const openRangeDay = () => leadTo('range day');
      recordUsedSolution(
        {
          documents,
          dialogs,
          targetInUse,
          enterShotOn,
          enterResult,
          noteBesidePlan,
          enterCondition,
          openRangeDay,
          endRangeDay,
        },
        dial,
        { shotOn, saidOfDay: said, isBesidePlan },
      );
    },

    calculate,

    checkCalibration: (isKept: boolean, load?: LoadProfile) =>
      checkCalibration({ documents, dialogs, endCalibration, openForm }, isKept, load),
    checkZero: () =>
      zeroWithoutLoad(documents.latest())
        ? askZeroedWith({ documents, platform })
        : checkZero({ documents, platform }, openForm),
    checkWordOnZero: () => checkWordOnZero({ documents, platform }),
    checkVelocity(): void {
      const document = documents.latest();
      const open = openInUse(document, spoken.developedOf(document.activeLoadId));
      if (open) checkVelocity(core, open, openForm);
    },

    announce: (solution: BallisticSolution) => readOut({ documents, ...spoken }, solution),
    spoken,
    wereSeen: (solution: BallisticSolution, told: ToldClicks) => clicksWereSeen(documents, solution, told),

    editConditions,

    applySuggestion(suggestion: EnvironmentSuggestion, options: { overwriteManual: boolean }): void {
      changeConditions(({ environment, provenance }) =>
        applyEnvironmentSuggestionPreservingManual(environment, provenance, suggestion, options),
      );
      report(
        options.overwriteManual
          ? 'The latest internet suggestion replaced the protected manual weather fields by explicit request.'
          : 'Current conditions applied. Existing manual field overrides were preserved.',
      );
    },

    selectRifle: (activeRifleId: string) =>
      documents.update((current) => ({ ...current, activeRifleId, activeLoadId: '' })),

    /** The pair that was last in use, as far as it is there. */
    selectLastPair: () =>
      documents.update((current) => {
        const { rifleId = '', loadId = '' } = current.lastPair ?? {};
        return withPair(current, { rifleId, loadId });
      }),

    selectLoad,
    shootWith,

    /** Whoever shoots with a copy of somebody’s rifle hears that a newer one has come. */
    checkCopy(): void {
      const document = documents.latest();
      const load = activeLoad(document);
      const newer = load && newerCopyOf(load, document);
      if (!newer) return;
      const question = {
        title: 'Shoot with the newer copy?',
        message: `${newer.text} If its sender has turned the scope or measured the load since you got this one, only the newer copy’s clicks know of that.\n\nWhat you have shot with this one stays with it, and changes none of the newer copy’s clicks.`,
        confirm: 'USE THE NEWER COPY',
        another: {
          label: 'KEEP THIS ONE',
          look: 'cancel' as const,
          onPress: () => documents.update(withConfirmed([newer.answer])),
        },
      };
      ask(dialogs, question, () => shootWith(newer.load.id));
    },
  };
}
