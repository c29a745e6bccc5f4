import { accountRoutes } from './accounts/account-routes';
import { signInRoutes } from './accounts/sign-in-routes';
import type { ApiRoutes } from './api';
import { assistantRoutes } from './assistant-routes';
import { catalogRoutes } from './catalog/catalog-routes';
import { environmentRoutes } from './environment-routes';
import { printRoutes } from './print/print-routes';
import { recordRoutes } from './record-routes';
import { voiceRoutes } from './voice/voice-routes';

export const publicRoutes: ApiRoutes[] = [signInRoutes];

export const signedInRoutes: ApiRoutes[] = [
  accountRoutes,
  recordRoutes,
  assistantRoutes,
  catalogRoutes,
  environmentRoutes,
  printRoutes,
  voiceRoutes,
];
