import { act, fireEvent, render } from '@testing-library/react';
import type { LocalServer } from '../../../../local-server/server';
import type { LocalData } from '../../../document/local-data';
import { createDocumentStorage } from '../../../document/storage/document-storage';
import type { DatabaseConnection, Databases } from '../../../platform/database';
import { nodeDatabases } from '../../../platform/database.node';
import type { DialogRequest } from '../../../platform/dialogs';
import type { Files } from '../../../platform/files';
import type { Recorder } from '../../../platform/recorder';
import { atOnce } from '../../../shared/in-turns';
import { nowIso } from '../../../shared/times';
import * as trace from '../../../shared/trace';
import { memorySecureStore, testPlatform } from '../../../testing/test-platform';
import { onceDrawn } from '../../../ui/once-drawn';
import { QuenlarkApp } from '../../QuenlarkApp';

const CONTROLS = new Set(['button', 'tab', 'radio', 'checkbox', 'input', 'textarea']);
const isControl = (part: Element) =>
  CONTROLS.has(part.localName) || CONTROLS.has(part.getAttribute('role') ?? '');
/** After this time everything that was entered is stored. */
const SAVED_MS = 400;

/** What the server reads on a photographed worksheet: the first round, in the columns that somebody has filled in. */
function readingOf(request: unknown, written: Readonly<Record<string, string>>): object {
  const { worksheetTemplate } = JSON.parse(String(request));
  const cells = Object.entries(written).map(([fieldKey, rawText]) => ({
    ...{ fieldKey, rawText },
    proposedValue: Number(rawText),
    confidence: 0.99,
  }));
  return { observedTemplateHash: worksheetTemplate.hash, rows: [{ cells }] };
}

const HIDDEN = '[aria-hidden="true"]';
const settle = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const isCalled = (text: string, name: string | RegExp) =>
  typeof name === 'string' ? text === name : name.test(text);
const namesOf = (control: Element) => [
  control.getAttribute('aria-label') ?? control.textContent ?? '',
  control.getAttribute('data-testid') ?? '',
];

/** Hears that something was said, and leaves it to the server to know what. */
function listeningRecorder(files: Pick<Files, 'cache' | 'writeBytes'>): Recorder {
  let isRecording = false;
  const uri = `${files.cache}command.m4a`;
  return {
    requestPermission: async () => true,
    async start() {
      isRecording = true;
    },
    status: () => ({ isRecording, durationMs: 0, levelDb: -30 }),
    async stop() {
      isRecording = false;
      await files.writeBytes(uri, new Uint8Array([1]));
      return uri;
    },
  };
}

/** The whole app on a phone that a person holds: they see what is on the screen, and nothing else. */
export function phoneInHand(server: LocalServer, folder: string) {
  const files = nodeDatabases(folder);
  let isFull = false;
  const databases: Databases = {
    ...files,
    open(fileName) {
      const connection = files.open(fileName);
      const run: DatabaseConnection['run'] = (sql, values) => {
        if (isFull) throw new Error('The disk is full.');
        return connection.run(sql, values);
      };
      return { ...connection, run };
    },
  };
  const secureStore = memorySecureStore(
    new Map([['quenlark.server.address', 'https://range.example/api/v1']]),
  );
  const reader = createDocumentStorage({ databases: files, now: nowIso, trace });
  let said = '';
  let written: Readonly<Record<string, string>> = {};
  let unanswered = 0;

  /** An app that was ended does nothing more: its time stands still, and nobody hears it. */
  function startApp() {
    let isRunning = true;
    const device = testPlatform({
      databases,
      secureStore,
      http: async (url, request) => {
        if (!isRunning) throw new Error('The app was ended.');
        if (url.endsWith('/transcribe')) return Response.json({ text: said });
        if (url.endsWith('/reload-photo/extract')) return Response.json(readingOf(request?.body, written));
        unanswered += 1;
        try {
          const reply = await server.request(url, { ...request, signal: undefined });
          // The server has nobody who listens, but this phone.
          return reply.ok && url.endsWith('/me')
            ? Response.json({ ...(await reply.json()), speechRecognition: true })
            : reply;
        } finally {
          unanswered -= 1;
        }
      },
    });
    const { files } = device.platform;
    const recorder = listeningRecorder(files);
    const photos = {
      ...device.platform.photos,
      async pick() {
        const uri = `${files.cache}sheet.jpeg`;
        await files.writeText(uri, 'photo');
        return { uri, width: 3000, height: 4000, fileName: null, mediaType: null };
      },
    };
    const { container, unmount } = render(
      <QuenlarkApp platform={{ ...device.platform, photos, recorder }} />,
    );
    const end = () => {
      isRunning = false;
      unmount();
    };
    return { ...device, container, end };
  }
  let app = startApp();

  /** Not all that the app waits for keeps its time: some of it needs real milliseconds. */
  async function pass(ms: number, realMs = 0): Promise<void> {
    // A busy machine answers late: the app's clock, which runs ahead, would have given the server up by then.
    while (unanswered > 0) await act(() => settle(1));
    await act(async () => {
      app.time.pass(ms);
      await settle(realMs);
    });
  }

  /** The open ones, each above the last. They stand beside the app that has opened them. */
  const windows = () =>
    [...document.querySelectorAll('[aria-modal="true"]')].filter((each) => !each.closest(HIDDEN));
  /** What belongs to this phone while the other one is in hand. */
  let laidAside: Element[] = [];

  /** What a window covers is out of reach. */
  function isOnShow(control: Element): boolean {
    const open = windows().at(-1);
    return (
      (!open || open.contains(control)) &&
      !control.closest(HIDDEN) &&
      control.getAttribute('aria-disabled') !== 'true'
    );
  }

  /** By what is read aloud of them, or by their identifier where that says more. */
  const controls = (name: string | RegExp) =>
    // One selector for them all would take a quarter of the game's time.
    [...document.querySelectorAll<HTMLInputElement>('*')].filter(
      (part) => isControl(part) && namesOf(part).some((own) => isCalled(own, name)) && isOnShow(part),
    );

  return {
    pass,
    sees: (name: string | RegExp) => controls(name).length > 0,
    /** Whether this page of MY WORKSPACE is the one on show. */
    isOn: (page: string) => controls(`record-type-${page}`)[0]?.getAttribute('aria-selected') === 'true',
    /** Also while a window covers the line that tells it. */
    isInStep: () => app.container.querySelector('[aria-label*="no local edits queued"]') !== null,
    reads: (text: string | RegExp) =>
      [...document.querySelectorAll('[dir="auto"]')].some(
        (part) => isCalled(part.textContent ?? '', text) && isOnShow(part),
      ),

    async press(name: string | RegExp, place = 0): Promise<void> {
      const control = controls(name).at(place);
      if (!control) throw new Error(`Nothing on the screen is called ${name}.`);
      await act(async () => void fireEvent.click(control));
      await pass(1);
    },

    /** Presses a button of the card with this title, which must be on the screen. */
    async pressOnCard(title: string, name: string | RegExp): Promise<void> {
      // The strip above the page may say the same.
      const told = [...document.querySelectorAll('[dir="auto"]')].filter(
        (part) => isCalled(part.textContent ?? '', title) && isOnShow(part),
      );
      // Further down a card, a load tells its bullet, which may be another one's name.
      const card = told.findLast((part) => !part.previousElementSibling) ?? told.at(-1);
      const isBeneath = (control: Element) =>
        card && card.compareDocumentPosition(control) & Node.DOCUMENT_POSITION_FOLLOWING;
      await this.press(name, controls(name).findIndex(isBeneath));
    },

    /** What stands on the screen and looks like this. */
    textLike: (pattern: RegExp): string | undefined =>
      [...document.querySelectorAll('[dir="auto"]')].flatMap((part) => {
        const [found] = pattern.exec(part.textContent ?? '') ?? [];
        return found !== undefined && isOnShow(part) ? found : [];
      })[0],

    screenText: () => document.body.textContent?.slice(0, 500),

    /** What the app has just said. */
    news: () =>
      [...document.querySelectorAll('[aria-live], [role="alert"]')]
        .filter(isOnShow)
        .map(({ textContent }) => textContent)
        .filter(Boolean),

    textIn: (field: string | RegExp) => controls(field)[0]?.value,
    async type(field: string | RegExp, text: string): Promise<void> {
      const [input] = controls(field);
      if (!input) throw new Error(`The field ${field} isn't on the screen.`);
      // A finger touches the field first, which tells the page whose save button it needs.
      await act(async () => {
        fireEvent.mouseDown(input);
        input.focus();
        fireEvent.mouseUp(input);
      });
      // The same text again is typed, too: it stands for something else now.
      const steps = input.value === text ? ['', text] : [text];
      for (const value of steps) await act(async () => void fireEvent.change(input, { target: { value } }));
    },

    /** A list follows its search once the letters are drawn. */
    async search(field: string, text: string): Promise<void> {
      await this.type(field, text);
      await act(() => new Promise<void>(onceDrawn));
    },

    /** Speaks a command to the phone. */
    async say(command: string): Promise<void> {
      said = command;
      await this.press(/^VOICE/);
      await pass(1000);
      await this.press('STOP + SEND');
    },

    /** Takes a photo of a worksheet on which this is written. */
    async photograph(values: Readonly<Record<string, string>>): Promise<void> {
      written = values;
      await this.press('TAKE PHOTO');
    },

    /** The question that waits for an answer. */
    question: (): DialogRequest | undefined => app.shown.at(-1),
    async answer(label: string): Promise<void> {
      const asked = app.shown.pop();
      const button = asked?.buttons?.find((offered) => offered.label === label);
      if (!button && asked?.buttons?.length) throw new Error(`“${asked.title}” has no answer ${label}.`);
      await act(async () => button?.onPress?.());
      await pass(1);
    },

    async pressBack(): Promise<void> {
      await act(async () => void app.pressBack());
      await pass(1);
    },

    /** What the phone's storage holds. */
    async stored(): Promise<LocalData> {
      await pass(SAVED_MS);
      const [account] = reader.otherAccounts(null);
      const document = account && atOnce(reader.readBesideOpen(account.key));
      if (!document) throw new Error('The phone has no record of its account.');
      return document;
    },

    fillStorage(full: boolean): void {
      isFull = full;
    },

    async restart(): Promise<void> {
      await pass(SAVED_MS);
      app.end();
      app = startApp();
      await pass(1);
    },

    /** Only one phone is in hand. */
    async take(): Promise<void> {
      for (const part of laidAside) part.removeAttribute('aria-hidden');
      await act(async () => app.setAppState('active'));
      await pass(1);
    },
    async putAway(): Promise<void> {
      await act(async () => app.setAppState('background'));
      laidAside = [app.container, ...windows()];
      for (const part of laidAside) part.setAttribute('aria-hidden', 'true');
    },

    close(): void {
      app.end();
      reader.database().close();
    },
  };
}
