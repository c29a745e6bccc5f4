/*
 * Turns one spoken transcript into a calculated solution or a proposed record change, and shows
 * and speaks the outcome. `handleVoiceTranscript` gets a draft from `interpret`; actions listed in
 * `PROPOSALS` are stored by `propose` and wait for the user, while other recognised ones must pass
 * a chain of checks before `solve` calculates. A failed check ends in `refuse`, which shows the
 * reason and may speak it. The caller's run tells whether a newer command has taken over, which is
 * asked after interpretation and after each readback step.
 */
import { applyManualEnvironmentEdit } from '../ballistics/environment/provenance';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { Session } from '../core/session';
import type { DocumentStore } from '../document/document-store';
import type { LocalData } from '../document/local-data';
import type { Dialogs } from '../platform/dialogs';
import { makeId } from '../shared/ids';
import type { Run } from '../shared/latest-run';
import { nowIso } from '../shared/times';
import { calculateSolution } from '../solution/calculate';
import { firingContext } from '../solution/firing-context';
import { profileQuestion } from '../solution/profile-doubts';
import { type ReadOutPorts, readOut } from '../solution/read-out';
import type { UnreadableConditions } from '../solution/unreadable-conditions';
import {
  hasUsableDistance,
  keepsDistance,
  saidInVain,
  VOICE_COMMAND_SCHEMA_VERSION,
  VOICE_FIELDS,
  type VoiceAction,
  type VoiceCommandDraft,
  validateVoiceCommand,
  voiceDraftEnvironment,
  voiceDraftEnvironmentPatch,
} from './intent/draft';
import { mergeConnectedVoiceIntent } from './intent/merge-intent';
import { parseLocalVoiceIntent } from './intent/parse-intent';
import { type OtherPair, otherPairNamed } from './other-pair';
import {
  buildPersistentProposalReadback,
  buildUnclearReadback,
  buildVoiceError,
  buildVoiceReadback,
} from './readback';
import { askVoiceIntent, describeVoiceServerError, type VoiceServerPorts } from './server-voice';
import type { VoiceStage, VoiceStore } from './voice-state';

/** The app's voice. A text that another one or `stop` has cut short counts as spoken. */
export interface Speaker {
  speakText: ReadOutPorts['speakText'];
  stop(): Promise<void>;
}

/**
 * Each store is narrowed to the members used here, so a test or another caller can pass a small
 * object.
 */
export interface CommandPorts
  extends VoiceServerPorts,
    Pick<ReadOutPorts, 'developedOf' | 'cautionsNow' | 'otherBoxNow'> {
  state: VoiceStore;
  documents: Pick<DocumentStore, 'latest' | 'update'>;
  session: Pick<Session, 'happened' | 'report'>;
  dialogs: Dialogs;
  speaker: Speaker;
  unreadable: Pick<UnreadableConditions, 'faults'>;
}

/**
 * `reviewPending` goes with `handled`, and `reason` is null exactly when `handled` is true.
 */
export interface VoiceTranscriptResult {
  /** The command was carried out, or became a proposal. */
  handled: boolean;
  /** A proposal waits for the user. */
  reviewPending: boolean;
  /** Why a transcript was not handled. */
  reason: string | null;
}

const handledVoiceTranscript = (reviewPending = false): VoiceTranscriptResult => ({
  handled: true,
  reviewPending,
  reason: null,
});
/**
 * A blank reason is replaced, so a rejected result always has something to tell.
 */
const rejectedVoiceTranscript = (reason: string): VoiceTranscriptResult => ({
  handled: false,
  reviewPending: false,
  reason: reason.trim() || 'The transcribed Range Mode command was not handled.',
});

/**
 * The reason given when a newer run took over during interpretation, before this one touched the
 * document.
 */
export const SUPERSEDED = 'The voice run was superseded.';

const ENGLISH = {
  chooseSetupTitle: 'Select active setup',
  chooseSetup: 'Select the exact active rifle and load before calculating the voice command.',
  distanceNeeded:
    'I heard the command, but not a usable target distance. Press VOICE again and say, for example: target 350 metres.',
};
/**
 * Typed after the English texts, so a sentence missing here fails to compile.
 */
const AFRIKAANS: typeof ENGLISH = {
  chooseSetupTitle: 'Kies aktiewe opstelling',
  chooseSetup: 'Kies eers die presiese aktiewe geweer en lading voordat die stemopdrag bereken word.',
  distanceNeeded:
    'Ek het die opdrag gehoor, maar nie ’n bruikbare teikenafstand nie. Druk weer VOICE en sê byvoorbeeld: teiken 350 meter.',
};

type ProposalRecord = LocalData['proposals'][number];

/**
 * This table decides the way a command takes: an action with an entry becomes a proposal, and one
 * without goes on to the calculation.
 */
const PROPOSALS: Partial<Record<VoiceAction, Pick<ProposalRecord, 'kind' | 'title'>>> = {
  create_reload_draft: { kind: 'reload', title: 'Reloading entry from voice' },
  create_dope_proposal: { kind: 'dope', title: 'DOPE observation from voice' },
  update_profile_proposal: { kind: 'profile', title: 'Profile change from voice' },
};

export interface CommandRun extends Run {
  /** The rifle and load that it was spoken of, where others may be in use by now. */
  pair?: Pick<LocalData, 'activeRifleId' | 'activeLoadId'>;
  /** The command is in the document from now on, whatever becomes of its readback; a solution tells its time. */
  used?(calculatedAt?: string): void;
  /** Whether the solution on the screen answers a newer question than this one. */
  isOutdated?(): boolean;
}

/** Interprets one transcript and carries it out. Only a calculation and a proposal change the document. */
export async function handleVoiceTranscript(
  ports: CommandPorts,
  transcript: string,
  run: CommandRun,
): Promise<VoiceTranscriptResult> {
  const { state, documents, speaker, developedOf, cautionsNow, otherBoxNow } = ports;
  const show = (stage: VoiceStage, message: string) => state.show(stage, message, transcript);
  show('interpreting', 'Transcript received. Interpreting the command for review.');
  const { draft, note } = await interpret(ports, transcript, run);
  // Interpreting may have waited for the server. Past this line the command changes shared state,
  // which an overtaken one must not do.
  if (!run.isLatest()) return rejectedVoiceTranscript(SUPERSEDED);

  // Read after the wait, so settings changed during it count.
  const { settings } = documents.latest();
  const { language } = settings;
  const texts = language === 'af' ? AFRIKAANS : ENGLISH;

  // `prefix` is shown but neither spoken nor returned. Speech follows the audible feedback setting
  // unless the caller passes `isSpoken`: true speaks even with feedback off, false stays silent.
  async function refuse(text: string, { prefix = '', isSpoken = settings.audibleFeedback } = {}) {
    show('error', `${prefix}${text}`);
    if (isSpoken) {
      // The sentence asks for another try, so VOICE must not wait for its end.
      state.set({ voicePhase: 'errorPrompt', voiceProcessing: false });
      await speaker.speakText(text);
    }
    return rejectedVoiceTranscript(text);
  }

  if (draft.action === 'unknown') {
    const [issue = 'A clear shooting distance was not heard.'] = draft.blockingIssues;
    return refuse(buildVoiceError([issue], language), { prefix: note });
  }
  const proposal = PROPOSALS[draft.action];
  // What is recorded belongs to what was shot then; clicks are for what is in use.
  const spokenOf = proposal && run.pair ? { ...documents.latest(), ...run.pair } : documents.latest();
  // For a proposal, names are compared with the pair the command was spoken of, for a calculation
  // with the one in use now.
  const other = otherPairNamed(transcript, spokenOf);
  if (proposal) {
    // The rifle was named but its load remains open, and a record must not be filed under a guess.
    if (other && !other.load) {
      return refuse(buildVoiceError([`Say which load of ${other.name} you mean.`], language));
    }
    // A pair named in the transcript wins over the one it was spoken of.
    const proposalId = propose(documents, proposal, transcript, draft, other ?? pairIn(spokenOf));
    if (!proposalId) {
      return refuse('The proposal could not be added to your record.');
    }
    // Told before the readback, because the proposal is stored already and stays so if the speech
    // is cut short.
    run.used?.();
    state.set({ proposalId });
    show('review', `${note}Transcript captured. Review the proposed record change before saving.`);
    if (settings.audibleFeedback) {
      await speaker.speakText(buildPersistentProposalReadback(draft.action, language));
    }
    return handledVoiceTranscript(true);
  }

  // Taken from the latest document and not from `run.pair`: clicks are dialled on what is in use.
  const { activeRifle, activeLoad } = firingContext(documents.latest());
  if (!activeRifle || !activeLoad) {
    // The dialog already asks for the choice, so the refusal is shown without being spoken.
    ports.dialogs.show({ title: texts.chooseSetupTitle, message: texts.chooseSetup });
    return refuse(texts.chooseSetup, { prefix: note, isSpoken: false });
  }
  // A calculation never switches the setup by itself. It would otherwise announce clicks for a
  // different rifle or load than the one named.
  if (other) {
    const isInUse = `You named ${other.name}, but ${activeRifle.name} / ${activeLoad.name} is in use.`;
    return refuse(buildVoiceError([`${isInUse} Choose it on the SOLUTION tab first.`], language), {
      isSpoken: true,
    });
  }
  // A draft passes with a usable distance of its own, or where `keepsDistance` accepts it without
  // one.
  if (!hasUsableDistance(draft) && !keepsDistance(draft)) {
    // "Wind twelve": it was the wind that wasn't understood.
    const [issue = ''] = draft.blockingIssues;
    // True when no distance was heard and the first issue isn't the distance's missing unit. For
    // "wind twelve" the issue about the wind is then spoken; otherwise the user is asked for the
    // distance.
    const isOther =
      draft.targetDistanceM.sourceText === null && issue !== VOICE_FIELDS.targetDistanceM.unitNeeded;
    return refuse(isOther && issue ? buildVoiceError([issue], language) : texts.distanceNeeded, {
      isSpoken: true,
    });
  }
  // A doubt about the profile comes first; what was said in vain is looked at only if there is
  // none. Either one stops the command before anything is calculated.
  const doubt = profileQuestion(documents.latest());
  const unsafe = doubt ? `${doubt.message} Press CALCULATE and answer.` : saidInVain(draft);
  if (unsafe) return refuse(buildVoiceError([unsafe], language), { isSpoken: true });
  // Comes after the checks, so an outdated command can still be refused. One that passes them
  // counts as used and handled, but leaves the newer solution alone.
  if (run.isOutdated?.()) {
    run.used?.();
    state.show('idle');
    ports.session.report('An older Range Mode command was left out: the solution on the screen is newer.');
    return handledVoiceTranscript();
  }

  const { solution, refusal } = await solve(ports, draft);
  if (!solution) return refuse(refusal);
  // By now the values and their solution are in the document, so this comes before any speech that
  // could be interrupted.
  run.used?.(solution.calculatedAt);
  const unclear = buildUnclearReadback(draft, documents.latest());
  // An empty `unclear` is filtered out, so no stray space is added to the spoken text.
  const readback = [buildVoiceReadback(draft, language, settings), unclear].filter(Boolean).join(' ');
  // The heard values come before the clicks, so the user can catch a misheard one first. `speak`
  // is a function because the second speech must not start until the first has ended.
  const steps = [
    {
      voicePhase: 'readingBack',
      message: `${note}${unclear && `${unclear} `}Applied the heard values and calculated the solution. Reading the values back now; press VOICE or your earbud button to record again.`,
      speak: () => speaker.speakText(readback),
    },
    {
      voicePhase: 'announcing',
      message:
        'Values read back. Announcing the calculated clicks; press VOICE or your earbud button to record again.',
      speak: () =>
        readOut({ documents, developedOf, cautionsNow, otherBoxNow, speakText: speaker.speakText }, solution),
    },
  ] as const;
  // The phase is set before its message is shown, and both before the speech, so the screen
  // matches what is being said.
  for (const { voicePhase, message, speak } of steps) {
    state.set({ voicePhase });
    show(voicePhase, message);
    await speak();
    // A newer command cuts the readback short; this one's values stay in use.
    if (!run.isLatest()) return handledVoiceTranscript();
  }
  // What was said in vain stays in sight beside the clicks, until the next solution.
  if (draft.blockingIssues.length > 0) show('error', unclear);
  else state.show('idle');
  return handledVoiceTranscript();
}

/** The phone's own reading, improved by the server's. Without the server it serves alone, and the note says so. */
async function interpret(
  { state, documents, ...server }: CommandPorts,
  transcript: string,
  run: Run,
): Promise<{ draft: VoiceCommandDraft; note: string }> {
  const document = documents.latest();
  const { language, distanceUnit } = document.settings;
  // Parsed before the server is asked, so a result is at hand when the request fails.
  const local = validateVoiceCommand(parseLocalVoiceIntent(transcript, language, distanceUnit));
  const { activeRifle, activeLoad } = firingContext(document);
  try {
    const connected = await askVoiceIntent(server, {
      schemaVersion: VOICE_COMMAND_SCHEMA_VERSION,
      transcript,
      locale: language === 'af' ? 'af-ZA' : 'en-ZA',
      activeRifleId: activeRifle?.id,
      activeLoadId: activeLoad?.id,
    });
    // The note is empty here, which leaves the later messages without a prefix.
    return { draft: mergeConnectedVoiceIntent(connected, local), note: '' };
  } catch (error) {
    // Any error thrown in the block ends here, one from merging included; the command then goes on
    // with the phone's own reading.
    const note = `${describeVoiceServerError(error)} Using the on-device command parser.`;
    // A late failure must not write over the message of a newer command.
    if (run.isLatest()) state.show('interpreting', note, transcript);
    // The trailing space lets the note stand directly in front of another message.
    return { draft: local, note: `${note} ` };
  }
}

/**
 * Turns the null of a missing rifle or load into undefined, the form that `propose` takes for
 * "none".
 */
function pairIn(document: LocalData): Partial<Pick<OtherPair, 'rifle' | 'load'>> {
  const { activeRifle, activeLoad } = firingContext(document);
  return { rifle: activeRifle ?? undefined, load: activeLoad ?? undefined };
}

/** Gives its id; null where the document didn't take it, and has told the user so. */
function propose(
  documents: CommandPorts['documents'],
  proposal: Pick<ProposalRecord, 'kind' | 'title'>,
  transcript: string,
  draft: VoiceCommandDraft,
  { rifle, load }: Partial<Pick<OtherPair, 'rifle' | 'load'>>,
): string | null {
  // A missing rifle or load leaves its key out of the payload altogether. The transcript is kept
  // as summary and notes, next to the draft, so the user can compare what was said with what was
  // understood.
  const record: ProposalRecord = {
    id: makeId('proposal'),
    ...proposal,
    summary: transcript,
    payload: {
      ...(rifle && { rifleId: rifle.id }),
      ...(load && { loadId: load.id }),
      notes: transcript,
      voiceDraft: draft,
    },
    source: 'voice',
    status: 'pending',
    createdAt: nowIso(),
  };
  // The newest proposal goes first in the list.
  documents.update((current) => ({ ...current, proposals: [record, ...current.proposals] }));
  // The update's own result isn't used; looking for the new id shows whether the record really got
  // in.
  return documents.latest().proposals.some(({ id }) => id === record.id) ? record.id : null;
}

/** Calculates as the button does. The heard values enter the document together with their solution, or not at all. */
async function solve(
  { documents, session, speaker, unreadable, developedOf, cautionsNow, otherBoxNow }: CommandPorts,
  draft: VoiceCommandDraft,
) {
  const heard = voiceDraftEnvironmentPatch(draft);
  // Stands until a dialog brings a more exact message, and is what the caller gets if none does.
  let refusal = 'The G7 solver could not calculate this voice command.';
  const solution: BallisticSolution | undefined = await calculateSolution(
    {
      documents: {
        latest: documents.latest,
        // Wraps the calculation's own update, so the provenance of the heard values is written in
        // the same step as its change. Two separate updates could leave one without the other.
        update: (change, markPending) =>
          documents.update((current) => {
            const next = change(current);
            const { environment, environmentProvenance } = next;
            // Works on `next`, the document after the calculation's change, and not on `current`,
            // so provenance set by that change is built upon.
            const { provenance } = applyManualEnvironmentEdit(environment, environmentProvenance, heard);
            return { ...next, environmentProvenance: provenance };
          }, markPending),
      },
      dialogs: {
        // No dialog opens during a voice command: its message is kept as the refusal, which the
        // caller shows and may speak. A dialog without a message leaves the earlier text in place.
        show: ({ message = refusal }) => {
          refusal = message;
        },
      },
      // The panel tells the refusal; what an earlier one left behind goes.
      report: () => session.report(''),
      developedOf,
      cautionsNow,
      otherBoxNow,
      speakText: speaker.speakText,
    },
    {
      environment: voiceDraftEnvironment(documents.latest().environment, draft),
      announce: false,
      unreadable: unreadable.faults(heard),
    },
  );
  // With no solution, `refusal` says why; with one, the caller ignores it.
  return { solution, refusal };
}
