import type { HttpBindings } from '@hono/node-server';
import type { Hono } from 'hono';
import type { Account, Accounts } from './accounts/accounts';
import type { Invitations } from './accounts/invitations';
import type { Sessions } from './accounts/sessions';
import type { Visitors } from './accounts/visitors';
import type { Printer } from './print/printer';
import type { Store } from './store';

export interface ApiEnv {
  /** Empty when the server is called without a port. */
  Bindings: Partial<HttpBindings>;
  Variables: {
    /** Who is signed in; set for every route behind the sign-in. */
    account: Account;
    token: string;
    /** Refuses the request when its sign-in has ended since it began. */
    admit?: () => void;
    /** Counts a long reply before it is made: refuses the request when the account has too many that nobody reads. */
    makeRoom?: (bytes: number) => void;
  };
}

/** What route modules are made of. */
export interface ServerParts extends Store {
  accounts: Accounts;
  sessions: Sessions;
  invitations: Invitations;
  visitors: Visitors;
  /** Makes who registers with it the owner, as long as there is none. */
  ownerCode: string;
  /** Milliseconds from any beginning, whatever the clock is set to. */
  steadyNow: () => number;
  printer: Printer;
  /** False: what is left on the disk is for records. */
  hasRoomForFiles: () => boolean;
  weatherFile: string | undefined;
  noticeFile: string | undefined;
  releaseFolder: string | undefined;
}

export type ApiRoutes = (parts: ServerParts) => Hono<ApiEnv>;
