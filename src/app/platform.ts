/*
 * Gathers the services of the phone or browser into one contract made of types alone, so importing
 * it loads no implementation. `createRoot` receives a `Platform` and hands its members on to the
 * stores and controllers that it builds. A test can therefore replace a single service, such as
 * `http` or `databases`, and run the same app logic on the result.
 */
import type { AppState } from '../platform/app-state';
import type { BackButton } from '../platform/back-button';
import type { Clock } from '../platform/clock';
import type { Databases } from '../platform/database';
import type { Dialogs } from '../platform/dialogs';
import type { DocumentPicker } from '../platform/document-picker';
import type { Files } from '../platform/files';
import type { Http } from '../platform/http';
import type { Links } from '../platform/links';
import type { Log } from '../platform/log';
import type { Position } from '../platform/position';
import type { SecureStore } from '../platform/secure-store';
import type { Sharing } from '../platform/sharing';
import type { Speech } from '../platform/speech';
import type { Toast } from '../platform/toast';
import type { Timers } from '../shared/timers';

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
  position: Position;
  secureStore: SecureStore;
  sharing: Sharing;
  speech: Speech;
  timers: Timers;
  toast: Toast;
}
