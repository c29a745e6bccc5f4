import { createStore } from 'zustand/vanilla';
import { ask } from '../../core/asking';
import type { Core } from '../../core/core';
import { errorText } from '../../shared/error-text';
import { latestRun } from '../../shared/latest-run';
import { addressForOthers } from '../../shared/server-address';
import { ServerRequestError } from '../../shared/server-request';
import { nowIso, nowMs } from '../../shared/times';
import { createAccount } from '../account';
import type { AccountOutcome } from '../account-settings';
import type { InvitationRecord } from './invitation';
import { type InvitationIssue, type InvitationRegister, mergeInvitationMutation } from './register';
import { createInvitationRegisterClient } from './register-client';
import {
  applyComposerOutcome,
  buildEmailComposerUrl,
  buildInvitationSharePayload,
  buildWhatsAppComposerUrl,
  type ComposerOutcome,
  invitationRegisterActions,
} from './sharing';

interface InvitationsState {
  register: InvitationRegister;
  /** By invitation. The server keeps only digests of the codes, and the phone forgets them with the account. */
  codes: Readonly<Record<string, InvitationIssue | null>>;
  loading: boolean;
}

interface Composed {
  channel: ComposerOutcome['channel'];
  /** Null: the phone has told the user already. */
  message: string | null;
}

const NONE: InvitationsState = { register: { invitations: [] }, codes: {}, loading: false };

const NO_ADDRESS =
  '\n\nThe message can’t say where to register: you use the server by an address that works on this machine alone. Tell your friend another one.';

/** What is typed for a new invitation, among the app's drafts. */
export const FRIENDS_EMAIL = "friend's email";

/** Takes an answer into the register; `issue` replaces the code that is held, null drops it. */
type Take = (record: InvitationRecord, issue?: InvitationIssue | null) => void;

/** The owner's register of who may join the server. */
export function createInvitations(core: Core) {
  const { session, request, drafts, platform } = core;
  const { links, sharing, dialogs } = platform;
  const client = createInvitationRegisterClient(request, () => addressForOthers(session.signedInServer()));
  const { perform } = core.subject(createAccount);
  const { getState, getInitialState, subscribe, setState } = createStore<InvitationsState>(() => NONE);
  const refreshes = latestRun();

  async function refreshInvitations(): Promise<void> {
    const { isLatest } = refreshes.begin();
    setState({ loading: true });
    try {
      const register = await client.list();
      if (isLatest()) setState({ register });
    } catch (error) {
      const reason = errorText(error, 'The server did not answer.');
      if (isLatest()) session.report(`Invitation register unavailable: ${reason}`);
    }
    if (isLatest()) setState({ loading: false });
  }

  /** A friend may have come since the register was read. */
  const look = () => void (session.getState().transportOnline && refreshInvitations());

  /** Runs one action at a time, and says why when it fails. */
  const act = (failed: string, otherwise: string, work: (take: Take) => Promise<AccountOutcome | null>) =>
    perform(async () => {
      const { verifiedAccountId } = session.getState();
      const take: Take = (record, issue) => {
        // The answer may come after its account was left.
        if (session.getState().verifiedAccountId !== verifiedAccountId) return;
        setState(({ register, codes }) => ({
          register: mergeInvitationMutation(register, record),
          codes: issue === undefined ? codes : { ...codes, [record.id]: issue },
        }));
        // The list that is on its way was made before this change.
        if (getState().loading) void refreshInvitations();
      };
      try {
        return await work(take);
      } catch (error) {
        // The server knows something that the register doesn't say yet.
        if (error instanceof ServerRequestError) look();
        return { done: false, title: failed, message: errorText(error, otherwise) };
      }
    });

  /** Hands the message to the channel's app, or to any that can send it; null: the user sent it with none. */
  async function compose(issue: InvitationIssue, channel: 'email' | 'whatsapp'): Promise<Composed | null> {
    if (channel === 'email') {
      await links.open(buildEmailComposerUrl(issue)).catch(() => {
        throw new Error('No email composer is available on this phone.');
      });
      return { channel, message: 'Email composer opened. Delivery has not been confirmed.' };
    }
    const message = 'Share sheet opened. Delivery has not been confirmed.';
    try {
      await links.open(buildWhatsAppComposerUrl(issue));
      return { channel, message };
    } catch {
      const { title, message: text } = buildInvitationSharePayload(issue);
      const outcome = await sharing.text(text, { dialogTitle: title });
      if (outcome === 'cancelled') return null;
      return { channel: 'system-share', message: outcome === 'shared' ? message : null };
    }
  }

  return {
    getState,
    getInitialState,
    subscribe,
    refreshInvitations,
    look,

    createInvitation: () =>
      act('Invitation failed', 'The invitation could not be created.', async (take) => {
        const typed = drafts.getState()[FRIENDS_EMAIL] ?? '';
        if (!typed.trim()) {
          const message = 'Enter the email address that will use this invitation.';
          return { done: false, title: 'Email required', message };
        }
        const issue = await client.createOrReissue(getState().register, typed);
        const hasAddress = issue.registrationUrl || issue.serverAddress;
        take(issue.invitation, issue);
        drafts.setState({ [FRIENDS_EMAIL]: issue.invitation.email });
        return {
          done: true,
          title: 'Invitation created',
          message: `The invitation is saved in the administrator register. Use EMAIL or WHATSAPP below to open a prepared message. Delivery is not claimed.${hasAddress ? '' : NO_ADDRESS}`,
        };
      }),

    reissueInvitation: (record: InvitationRecord) =>
      act('Reissue failed', 'The invitation could not be reissued.', async (take) => {
        const issue = await client.reissue(record);
        take(issue.invitation, issue);
        drafts.setState({ [FRIENDS_EMAIL]: issue.invitation.email });
        session.report(`A fresh invitation code is ready for ${issue.invitation.email}.`);
        return null;
      }),

    openInvitationComposer: (record: InvitationRecord, channel: 'email' | 'whatsapp') =>
      act('Sharing unavailable', 'The message composer could not be opened.', async (take) => {
        const held = getState().codes[record.id];
        const action = invitationRegisterActions(record, Boolean(held), nowMs()).find(
          ({ id }) => id === channel,
        );
        if (!action?.enabled) throw new Error(action?.reason ?? 'This invitation cannot be shared.');
        let issue = held;
        if (!issue || action.requiresNewCode) {
          issue = await client.reissue(record);
          take(issue.invitation, issue);
        }
        const composed = await compose(issue, channel);
        const title = 'Invitation sharing';
        if (!composed) {
          const message = 'Sharing was cancelled. The invitation remains in the register.';
          return { done: false, title, message };
        }
        const outcome = { channel: composed.channel, occurredAt: nowIso() };
        const noted = await client.recordComposerOutcome(issue.invitation, outcome).catch(() => {
          session.report('Composer opened; its audit timestamp will refresh from the server later.');
          return applyComposerOutcome(issue.invitation, outcome);
        });
        take(noted);
        return composed.message ? { done: true, title, message: composed.message } : null;
      }),

    revokeInvitation(record: InvitationRecord): void {
      const revoke = () =>
        act('Revoke failed', 'The invitation could not be revoked.', async (take) => {
          take(await client.revoke(record), null);
          return null;
        });
      const question = {
        title: 'Revoke invitation?',
        message: `The current code for ${record.email} will stop working immediately. The register row will remain.`,
        confirm: 'Revoke',
        cancel: 'Cancel',
        isDestructive: true,
      };
      ask(dialogs, question, revoke);
    },

    /** Keeps the register for as long as an owner is signed in; gives the function that stops it. */
    watch: () =>
      session.subscribe(({ accountRole, authPhase }, before) => {
        if (accountRole === before.accountRole && authPhase === before.authPhase) return;
        refreshes.cancel();
        setState(NONE, true);
        if (accountRole === 'owner' && authPhase === 'signedIn') void refreshInvitations();
      }),
  };
}
