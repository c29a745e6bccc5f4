import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { exampleLoad, exampleRifle } from '../../ballistics/testing/firing-solution-examples';
import type { Core } from '../../core/core';
import { createSession } from '../../core/session';
import { createUnsavedForms } from '../../core/unsaved-forms';
import { createDefaultData } from '../../document/defaults';
import type { LocalData } from '../../document/local-data';
import { printingPhone } from '../../paper/testing/printing-phone';
import type { DialogRequest } from '../../platform/dialogs';
import { createFormRequests } from '../../records/form-requests';
import { memoryDocuments } from '../../records/testing/memory-documents';
import { utf8Bytes } from '../../shared/sha256';
import { systemTimers } from '../../shared/timers';
import { createChronograph } from '../chronograph';
import type { EvidenceSession } from '../session/evidence-session';
import { createFiredCharges } from '../session/fired-charges';
import { createWaitingRuns } from '../session/waiting-runs';

/**
 * Resolved from this folder, so the samples are found whatever directory the tests are started in.
 */
const SAMPLES = join(__dirname, '../../../samples');

/** The IMPORT tab of a shooter with one rifle and one load, whose phone had asked for the weather on the still day of the samples. */
export function importTab(changes: Partial<LocalData> = {}) {
  const { environment, environmentProvenance } = createDefaultData();
  // The same values become both the current environment and the last suggestion, so the two agree
  // unless `changes` replaces one of them.
  const values = { ...environment, temperatureC: 24, pressureHpa: 900, windSpeedKmh: 2 };
  // Months count from zero, so 4 is May; nine o'clock is local time, so the ISO text differs with
  // the time zone of the machine.
  const at = new Date(2026, 4, 1, 9).toISOString();
  const lastSuggestion = { receivedAt: at, provider: 'weather', observationAt: at, values };
  // `changes` is spread last and replaces whole top-level entries: a given `loads` takes the place
  // of the example load rather than joining it.
  const documents = memoryDocuments({
    rifles: [exampleRifle],
    loads: [exampleLoad],
    environment: values,
    environmentProvenance: { ...environmentProvenance, lastSuggestion },
    ...changes,
  });
  const printer = printingPhone();
  const { files, phone, sent: shared } = printer;
  const shown: DialogRequest[] = [];
  let chosen: { name: string; mediaType: string | null; bytes: Uint8Array } | null = null;
  /** Each time it gives a copy. */
  async function pick() {
    // No choice is answered like a picker that was closed.
    if (!chosen) return null;
    const { name, mediaType, bytes } = chosen;
    const uri = `file:///cache/${name}`;
    await files.writeBytes(uri, bytes);
    return [{ uri, name, mediaType, size: null }];
  }
  const session = createSession(() => '');
  const firedCharges = createFiredCharges();
  const waitingRuns = createWaitingRuns();
  const forms = new Map<string, unknown>();
  // Arrival is reported at once, so whatever waits for a screen to open runs within the same call.
  const navigation = { goTo: (_: unknown, arrived: () => void) => arrived() };
  const formRequests = createFormRequests({ session, navigation, documents } as unknown as Core);
  // Keyed by the factory functions themselves, as `core.subject` is asked for them; a factory that
  // is not listed here yields undefined.
  const subjects = new Map<unknown, unknown>([
    [createFormRequests, formRequests],
    [createFiredCharges, firedCharges],
    [createWaitingRuns, waitingRuns],
    [createUnsavedForms, { read: (name: string) => forms.get(name), keep: forms.set.bind(forms) }],
  ]);
  const core = {
    subject: (create: unknown) => subjects.get(create),
    documents,
    session,
    platform: {
      ...printer,
      timers: systemTimers,
      clock: { now: Date.now, monotonicMs: () => performance.now() },
      dialogs: { show: (request: DialogRequest) => shown.push(request) },
      documentPicker: { pick },
    },
  };
  const chronograph = createChronograph(core as unknown as Core);
  return {
    ...chronograph,
    documents,
    firedCharges,
    waitingRuns,
    formRequests,
    accountSession: session,
    shown,
    files,
    /** What was handed to the printer or to another app. */
    shared,
    // Changes the phone that the platform already holds, so it also works after the tab has been
    // built.
    refuseSharing() {
      phone.canShare = false;
    },
    /** What the picker will give; null: it is closed without a choice. */
    async choose(name: string | null, content?: Uint8Array | string, mediaType: string | null = null) {
      // Cleared first, so that a sample that can't be read leaves no earlier choice behind.
      chosen = null;
      if (name === null) return;
      // Only missing content is read from the samples; an empty text stays an empty file.
      const given = content ?? readFileSync(join(SAMPLES, name));
      chosen = { name, mediaType, bytes: typeof given === 'string' ? utf8Bytes(given) : given };
    },
    draft: () => chronograph.import.getState().draft,
    // Read from the latest document at each call, so it shows the load after a save; it needs at
    // least one load there.
    load: () => documents.latest().loads[0]!,
    sessions: () => documents.latest().chronographSessions as EvidenceSession[],
    /** Presses a button of the dialog that was shown last. */
    press: (label: string) =>
      shown
        .at(-1)
        ?.buttons?.find((button) => button.label === label)
        ?.onPress?.(),
    lastTitle: () => shown.at(-1)?.title,
  };
}
