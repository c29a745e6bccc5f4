import type { Timers } from '../shared/timers';
import type { AppState } from './app-state';
import type { BackButton } from './back-button';
import type { Clock } from './clock';
import type { Databases } from './database';
import type { Dialogs } from './dialogs';
import type { DocumentPicker } from './document-picker';
import type { Files } from './files';
import type { Http } from './http';
import type { Links } from './links';
import type { Log } from './log';
import type { LogoFile } from './logo-file';
import type { Position } from './position';
import type { Printing } from './printing';
import type { RangeMedia } from './range-media';
import type { Recorder } from './recorder';
import type { SecureStore } from './secure-store';
import type { Sharing } from './sharing';
import type { Speech } from './speech';
import type { Toast } from './toast';

/** What the app uses of the phone or the browser; a test hands in its own. */
export interface Platform {
  appState: AppState;
  backButton: BackButton;
  clock: Clock;
  databases: Databases;
  dialogs: Dialogs;
  documentPicker: DocumentPicker;
  files: Files;
  http: Http;
  links: Links;
  log: Log;
  logoFile: LogoFile;
  position: Position;
  printing: Printing;
  rangeMedia: RangeMedia;
  recorder: Recorder;
  secureStore: SecureStore;
  sharing: Sharing;
  speech: Speech;
  timers: Timers;
  toast: Toast;
}
