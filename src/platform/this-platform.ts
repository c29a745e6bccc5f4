import { systemTimers } from '../shared/timers';
import { appState } from './app-state';
import { backButton } from './back-button';
import { clock } from './clock';
import { databases } from './database';
import { dialogs } from './dialogs';
import { documentPicker } from './document-picker';
import { files } from './files';
import { http } from './http';
import { links } from './links';
import { log } from './log';
import { logoFile } from './logo-file';
import type { Platform } from './platform';
import { position } from './position';
import { printing } from './printing';
import { rangeMedia } from './range-media';
import { recorder } from './recorder';
import { secureStore } from './secure-store';
import { sharing } from './sharing';
import { speech } from './speech';
import { toast } from './toast';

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
  logoFile,
  position,
  printing,
  rangeMedia,
  recorder,
  secureStore,
  sharing,
  speech,
  timers: systemTimers,
  toast,
};
