/*
 * Gathers the services of the phone or the browser in one type, so that code which is handed a
 * Platform needs no service module itself. The imports are types only: naming a service here loads
 * nothing of it. Whoever builds a Platform has to supply each member, so a new one concerns the
 * tests' own platforms too.
 */
import type { Timers } from '../shared/timers';
import type { AppState } from './app-state';
import type { BackButton } from './back-button';
import type { Bluetooth } from './bluetooth';
import type { Clock } from './clock';
import type { CodeScanner } from './code-scanner';
import type { Databases } from './database';
import type { Dialogs } from './dialogs';
import type { DocumentPicker } from './document-picker';
import type { Files } from './files';
import type { Http } from './http';
import type { Links } from './links';
import type { Log } from './log';
import type { LogoFile } from './logo-file';
import type { Photos } from './photos';
import type { Position } from './position';
import type { Printing } from './printing';
import type { RangeMedia } from './range-media';
import type { Recorder } from './recorder';
import type { RedrawPhoto } from './redraw-photo';
import type { SecureStore } from './secure-store';
import type { Sha256 } from './sha256';
import type { Sharing } from './sharing';
import type { Speech } from './speech';
import type { TextBody } from './text-body';
import type { Toast } from './toast';
import type { Updater } from './updater';

/** What the app uses of the phone or the browser; a test hands in its own. */
export interface Platform {
  appState: AppState;
  backButton: BackButton;
  bluetooth: Bluetooth;
  clock: Clock;
  codeScanner: CodeScanner;
  databases: Databases;
  dialogs: Dialogs;
  documentPicker: DocumentPicker;
  files: Files;
  http: Http;
  /**
   * In a browser, only http, https and mailto addresses open; others fail.
   */
  links: Links;
  log: Log;
  logoFile: LogoFile;
  /**
   * Order matters: when recover has found a photo, the next pick returns that one and opens
   * neither camera nor library.
   */
  photos: Photos;
  /**
   * In a browser, asking for permission means taking a fix, so it can last as long as one.
   */
  position: Position;
  /**
   * The function that asks the server matters to the browser alone; the phone makes its PDF files
   * without it.
   */
  printing: Printing;
  rangeMedia: RangeMedia;
  recorder: Recorder;
  redrawPhoto: RedrawPhoto;
  secureStore: SecureStore;
  sha256: Sha256;
  sharing: Sharing;
  speech: Speech;
  textBody: TextBody;
  timers: Timers;
  toast: Toast;
  /** Null in a browser, where the page itself is the newest version. */
  updater: Updater | null;
}
