import { systemTimers } from '../shared/timers';
import { appState } from './app-state';
import { backButton } from './back-button';
import { bluetooth } from './bluetooth';
import { clock } from './clock';
import { codeScanner } from './code-scanner';
import { databases } from './database';
import { dialogs } from './dialogs';
import { documentPicker } from './document-picker';
import { files } from './files';
import { http } from './http';
import { links } from './links';
import { log } from './log';
import { logoFile } from './logo-file';
import { network } from './network';
import { photos } from './photos';
import type { Platform } from './platform';
import { position } from './position';
import { printing } from './printing';
import { rangeMedia } from './range-media';
import { recorder } from './recorder';
import { redrawPhoto } from './redraw-photo';
import { secureStore } from './secure-store';
import { sha256 } from './sha256';
import { sharing } from './sharing';
import { speech } from './speech';
import { textBody } from './text-body';
import { toast } from './toast';
import { updater } from './updater';

export const thisPlatform: Platform = {
  appState,
  backButton,
  bluetooth,
  clock,
  codeScanner,
  databases,
  dialogs,
  documentPicker,
  files,
  http,
  links,
  log,
  logoFile,
  network,
  photos,
  position,
  printing,
  rangeMedia,
  recorder,
  redrawPhoto,
  secureStore,
  sha256,
  sharing,
  speech,
  textBody,
  timers: systemTimers,
  toast,
  updater,
};
