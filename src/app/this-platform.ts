import { appState } from '../platform/app-state';
import { backButton } from '../platform/back-button';
import { clock } from '../platform/clock';
import { databases } from '../platform/database';
import { dialogs } from '../platform/dialogs';
import { documentPicker } from '../platform/document-picker';
import { files } from '../platform/files';
import { http } from '../platform/http';
import { links } from '../platform/links';
import { log } from '../platform/log';
import { position } from '../platform/position';
import { secureStore } from '../platform/secure-store';
import { sharing } from '../platform/sharing';
import { speech } from '../platform/speech';
import { toast } from '../platform/toast';
import { systemTimers } from '../shared/timers';
import type { Platform } from './platform';

export const thisPlatform: Platform = {
  appState,
  backButton,
  clock,
  databases,
  dialogs,
  documentPicker,
  files,
  http,
  links,
  log,
  position,
  secureStore,
  sharing,
  speech,
  timers: systemTimers,
  toast,
};
