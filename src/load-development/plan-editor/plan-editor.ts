import { createStore } from 'zustand/vanilla';
import type { Question } from '../../core/asking';
import { errorText } from '../../shared/error-text';
import { nowIso } from '../../shared/times';
import { mayNameBullets } from '../model/plans/other-bullets';
import { type PowderPlan, saysOwnCharges } from '../model/plans/plan-powders';
import type { Powder } from '../model/plans/powder';
import { recipeCharge } from '../model/plans/recipe-charge';
import { roundCharges } from '../model/plans/round-charge';
import type {
  ChargeLimits,
  DevelopmentPlan,
  DevelopmentRevision,
  DevelopmentSafetyAcknowledgement,
  DevelopmentStep,
  RifleProjectileProfile,
} from '../model/records/plan-types';
import { grainsOf } from '../model/values/quantity';
import type { PlanEditorDraft, PlanEditorState } from '../store/plan-commits/plan-editor-draft';
import { type BehindBullet, bulletQuestion } from './bullet-question';
import { createDraftQueue, type DraftStatus } from './draft-queue';
import { contentOf, editingStateOf, isPending, type RevisionContent } from './editing-state';
import type { Edit } from './inputs';
import { withNamedLots } from './lots';
import { NotSaved } from './not-saved';
import { withNamedPowders } from './powder-places';
import { acknowledgeSafetyWithDurableDraftBoundary, linkAcknowledgement } from './safety-notice';
import { chargeQuestion, isNameless, type PowderQuestion, withStandingAnswers } from './same-charge-question';
import { withFiringOrder } from './steps';

/** Whoever compares powders and names none in the recipe would say yes to one charge for all of them. */
const NAMELESS =
  'Not saved. Name the powder in the recipe first. If a step compares powders, choose there that its values are powders.';

const CHOOSE_CHARGE = 'Choose at the step where its powder charge stands.';

/** Where each point has a charge of its own already, there is nothing to choose. */
const wayOnWith = ({ steps }: PowderQuestion): string =>
  steps.every(saysOwnCharges)
    ? 'Enter at each point the charge that is published for its bullet.'
    : 'Choose ANOTHER AT EACH POINT at that step, and enter the charge of each bullet.';

export interface EditorState {
  /** All that stands in the editor. */
  content: PlanEditorState;
  /** The field that was typed into last: there the work goes on. */
  typedLast: string;
  draft: DraftStatus;
  /** Why the draft isn't stored. */
  draftProblem: string;
  /** Why the last action failed. */
  problem: string;
  /** The field in which the owner wants to change something before a revision is made. */
  mendAt: string;
  /** From the press on SAVE until it has failed, or the next revision's editor has taken over. */
  isCommitting: boolean;
}

export interface PlanEditorPorts {
  /** Older revisions and given-up plans are for reading. */
  isReadOnly(): boolean;
  /** The rifle and bullet that its limits are for, as the cabinet knows them by now. */
  profile(): Pick<RifleProjectileProfile, 'rifle' | 'projectile'>;
  saveDraft(draft: PlanEditorDraft): Promise<void>;
  /** Asks the owner before a revision is made. */
  ask(question: Question): Promise<boolean>;
  /** What becomes of shots that would count no more: the change that their owner makes for them, or null where they go back to the plan. */
  settleShots?(content: RevisionContent): Promise<Edit | null>;
  /** Makes a revision of what was drafted; fails with the reason when it doesn't. */
  commit(content: RevisionContent, reason: string, draft: PlanEditorDraft): Promise<void>;
  acknowledge(): Promise<DevelopmentSafetyAcknowledgement>;
  /** What is published behind another bullet, where that is less than so much of the recipe's powder. */
  lessForOthers?(recipe: Powder, grains: number): string;
  behindBullet?: BehindBullet;
  /** The plan with the maxima that count for it by now: one may be lowered elsewhere while it lies open. */
  heldByNow?(content: PlanEditorState): PlanEditorState;
}

export interface OpenedPlan {
  plan: DevelopmentPlan;
  revision: DevelopmentRevision;
  restored: PlanEditorDraft | null;
  /** Typed while the revision was being made: it goes on from there. */
  carried?: PlanEditorState;
  /** All powders that the plan ever had: its names may tell of them. */
  everPlanned?: readonly string[];
  /** What saved plans say is published: nobody is asked twice whether their source says so. */
  limitsBefore?: readonly ChargeLimits[];
}

/** One revision of a plan while somebody changes it. Every key is stored at once, whether or not it is a value yet. */
export function createPlanEditor(opened: OpenedPlan, ports: PlanEditorPorts) {
  const { plan, revision, restored, carried, everPlanned, limitsBefore } = opened;
  const saved = editingStateOf(plan, revision);
  const store = createStore<EditorState>(() => ({
    content: carried ?? restored?.state ?? saved,
    typedLast: restored?.typedLast ?? '',
    draft: restored ? 'saved' : 'idle',
    draftProblem: '',
    problem: '',
    mendAt: '',
    isCommitting: false,
  }));
  const { getState, setState } = store;
  let sequence = restored?.sequence ?? 0;
  /** What a revision is being made of, or was. */
  let pressed: PlanEditorState | null = null;
  let accepting: Promise<void> | null = null;
  let isAsking = false;
  /** As the plan stood whenever the owner said which powder its bullets get. */
  const agreed: PowderPlan[] = [revision];
  const drafts = createDraftQueue({
    save: ports.saveDraft,
    told(draft, draftProblem) {
      // What failed for want of a stored draft has lost its reason once there is one.
      const isMended = draft === 'saved' && getState().draft === 'failed';
      setState({ draft, draftProblem, ...(isMended && { problem: '' }) });
    },
    restored,
  });

  /** Its own next revision overtakes nobody: keys still land here until that one's editor has opened. */
  const isReadOnly = () => !pressed && ports.isReadOnly();

  /** What the page says of the revision. One that only shows is never taken for what somebody has typed over it. */
  function shown(): PlanEditorState {
    const { content } = getState();
    return isReadOnly() && isPending(content) ? saved : content;
  }

  function keepDraft(): void {
    const { content: state, typedLast } = getState();
    sequence += 1;
    drafts.add({
      schemaVersion: 1,
      accountId: plan.accountId,
      rifleProjectileProfileId: plan.rifleProjectileProfileId,
      planId: plan.id,
      baseRevisionId: revision.id,
      sequence,
      state,
      typedLast,
      updatedAt: nowIso(),
    });
  }

  if (carried && isPending(carried)) keepDraft();

  /** An edit that can't be made says why, and changes nothing. */
  function edit(change: Edit, field = getState().typedLast): boolean {
    if (isReadOnly()) return false;
    const { content: before, typedLast } = getState();
    let content: PlanEditorState;
    try {
      // Whoever types elsewhere has finished the name of a powder.
      content = change(field === typedLast ? before : withNamedLots(withNamedPowders(before)));
    } catch (error) {
      setState({ problem: errorText(error, 'This could not be changed.') });
      return false;
    }
    if (content === before) return true;
    setState({ content, typedLast: field, problem: '' });
    // While a revision is made of the last draft, that one must stay the last.
    if (!pressed) keepDraft();
    return true;
  }

  /** Why no revision can be made of it now; empty when one can. */
  function commitHint(): string {
    const { content, isCommitting } = getState();
    const checks: [holdsUp: boolean, hint: string][] = [
      [isReadOnly(), 'Editing is currently unavailable.'],
      [isCommitting, 'Saving this immutable revision…'],
      [content.unappliedInputKeys.length > 0, 'Apply or correct retained inputs before saving a revision.'],
      [content.title.trim() === '', 'Enter a plan title before saving a revision.'],
      [!content.canonicalDirty, 'There are no plan changes to save as a new revision.'],
    ];
    return checks.find(([holdsUp]) => holdsUp)?.[1] ?? '';
  }

  const heldByNow = (content = getState().content) => ports.heldByNow?.(content) ?? content;

  const ofBullets = (steps?: readonly DevelopmentStep[]) =>
    bulletQuestion(heldByNow(), agreed, ports.profile().projectile, steps, ports.behindBullet);

  /** Why no answer would let these rounds through: one of them names a bullet that takes less powder. */
  function tooMuchIn(steps: readonly DevelopmentStep[]): string {
    const { content } = getState();
    const known = steps.flatMap((step) =>
      roundCharges(content, step).map((round) => ports.behindBullet?.(step, round)),
    );
    return known.find(Boolean) ?? '';
  }

  /**
   * What is still to be said of the powder in these steps. What their words say against its charge comes first; whoever is asked
   * about bullets says the rest with them.
   */
  function powderQuestion(among?: readonly DevelopmentStep[]): PowderQuestion | null {
    const held = heldByNow();
    const steps = among && held.steps.filter(({ id }) => among.some((step) => step.id === id));
    const ofCharge = chargeQuestion(held, steps, ports.profile().projectile.weightGrains);
    const asked = ofCharge?.doubt ? ofCharge : (ofBullets(steps) ?? ofCharge);
    const refused = asked && tooMuchIn(asked.steps);
    return refused ? { ...asked, beside: refused, isRefused: true } : withLessForOthers(asked);
  }

  /** No rule knows each name of a bullet: whoever reads this does. */
  function withLessForOthers(asked: PowderQuestion | null): PowderQuestion | null {
    const { fixedRecipe } = getState().content;
    const charge = recipeCharge(fixedRecipe);
    const less =
      charge && asked?.steps.some(mayNameBullets) && ports.lessForOthers?.(fixedRecipe, grainsOf(charge));
    if (!asked || !less) return asked;
    const { question, beside } = asked;
    return {
      ...asked,
      question: { ...question, message: `${question.message}\n\n${less}` },
      beside: `${beside} ${less}`,
    };
  }

  function agree({ steps, confirmed, doubt }: PowderQuestion): boolean {
    if (!doubt) agreed.push({ ...getState().content, steps });
    return edit(confirmed);
  }

  /** Whether the owner knows what this ends. */
  async function areShotsSettled(): Promise<boolean> {
    if (!ports.settleShots) return true;
    isAsking = true;
    const change = await ports.settleShots(contentOf(getState().content));
    isAsking = false;
    if (change) return edit(change);
    setState({ problem: 'Not saved. What was shot counts as before.' });
    return false;
  }

  /** Whether the owner stands by the powder in all rounds: the answer is saved with the revision. */
  async function areChargesSaid(): Promise<boolean> {
    const open = powderQuestion();
    if (!open) return true;
    if (isNameless(getState().content)) {
      setState({ problem: NAMELESS });
      return false;
    }
    if (open.isRefused) {
      setState({ problem: `Not saved. ${open.beside}` });
      return false;
    }
    isAsking = true;
    const isSaid = await ports.ask(open.question);
    isAsking = false;
    if (isSaid) return agree(open) && areChargesSaid();
    const bullets = open.doubt ? null : ofBullets();
    setState({ problem: `Not saved. ${bullets ? wayOnWith(bullets) : CHOOSE_CHARGE}` });
    return false;
  }

  return {
    ...store,
    plan,
    revision,
    isReadOnly,
    saved,
    shown,
    /** What the texts of a plan are judged beside. */
    seen: (content: PlanEditorState) => ({
      ...heldByNow(content),
      ...{ entered: content, everPlanned, limitsBefore, profile: ports.profile() },
    }),
    edit,
    commitHint,
    powderQuestion,
    agree,
    flush: drafts.flush,

    /** Whether changes wait to become a revision. One that is only read holds up nobody. */
    isPending: (): boolean => !isReadOnly() && isPending(getState().content),

    /** What a revision was made of, and what stands here now: the next revision's editor goes on with it. */
    handedOver: () => pressed && { made: pressed, typed: getState().content },

    /** Makes a revision of exactly what is stored. What is typed meanwhile stays. */
    async commit(): Promise<boolean> {
      setState({ mendAt: '' });
      if (commitHint() || isAsking) return false;
      if (accepting) {
        // The notice's own drafts would overtake the one that is committed.
        isAsking = true;
        await accepting;
        isAsking = false;
        if (getState().problem || commitHint()) return false;
      }
      edit(withNamedPowders);
      edit(withStandingAnswers);
      edit(withFiringOrder);
      if (!(await areShotsSettled()) || !(await areChargesSaid())) return false;
      pressed = getState().content;
      setState({ isCommitting: true, problem: '' });
      try {
        const draft = await drafts.flush();
        if (!draft) throw new Error('Save the local plan draft before committing its immutable revision.');
        const { state } = draft;
        await ports.commit(contentOf(state), state.revisionReason.trim() || 'Updated plan workflow', draft);
        return true;
      } catch (error) {
        const isTypedOn = getState().content !== pressed;
        pressed = null;
        setState({
          isCommitting: false,
          problem: errorText(error, 'The immutable revision was not committed.'),
          mendAt: error instanceof NotSaved ? error.mendAt : '',
        });
        if (isTypedOn) keepDraft();
        return false;
      }
    },

    async acceptSafetyNotice(): Promise<void> {
      // A second press by a glove is no second acceptance.
      if (isReadOnly() || pressed || accepting) return;
      setState({ problem: '' });
      accepting = acknowledgeSafetyWithDurableDraftBoundary({
        async persistCurrentDraft() {
          keepDraft();
          await drafts.flush();
        },
        recordAcknowledgement: ports.acknowledge,
        async persistAcknowledgementLink(acknowledgement) {
          edit(linkAcknowledgement(acknowledgement));
          await drafts.flush();
        },
      }).then(
        () => {},
        (error) => setState({ problem: errorText(error, 'The notice could not be accepted.') }),
      );
      await accepting;
      accepting = null;
    },

    /** Gives up what was changed, also what waits beneath a newer revision: this one shows as it was saved. */
    discard(): void {
      if (pressed) return;
      setState({ content: saved, typedLast: '', problem: '' });
      keepDraft();
    },
  };
}

export type PlanEditor = ReturnType<typeof createPlanEditor>;
