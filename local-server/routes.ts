/*
 * Sorts the route groups by whether they need a sign-in. The server mounts the public ones first,
 * then the checks for sign-in and memory, then the others, so the list a group stands in decides
 * which checks it passes.
 */
import { accountRoutes } from './accounts/account-routes';
import { invitationRoutes } from './accounts/invitation-routes';
import { signInRoutes } from './accounts/sign-in-routes';
import type { ApiRoutes } from './api';
import { assistantRoutes } from './assistant-routes';
import { catalogRoutes } from './catalog/catalog-routes';
import { environmentRoutes } from './environment-routes';
import { developmentRoutes } from './load-development/development-routes';
import { developmentSessionRoutes } from './load-development/session-routes';
import { noticeRoutes } from './notice-routes';
import { printRoutes } from './print/print-routes';
import { recordRoutes } from './record-routes';
import { releaseRoutes } from './releases/release-routes';
import { reloadPhotoRoutes } from './reload-photo/reload-photo-routes';
import { voiceRoutes } from './voice/voice-routes';

/** Without a sign-in, or with a token of their own. */
export const publicRoutes: ApiRoutes[] = [signInRoutes, developmentRoutes, noticeRoutes];

/**
 * Handlers here may read `account` from the context without testing for it. In the public list, a
 * group that does so would find none.
 */
export const signedInRoutes: ApiRoutes[] = [
  accountRoutes,
  invitationRoutes,
  developmentSessionRoutes,
  recordRoutes,
  assistantRoutes,
  catalogRoutes,
  environmentRoutes,
  printRoutes,
  voiceRoutes,
  releaseRoutes,
  reloadPhotoRoutes,
];
