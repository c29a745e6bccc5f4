import { sentText } from '../platform/sent-text';
import type { OutputButtonLook } from '../ui/OutputButtons';
import type { DocumentExport, KeptDocument } from './ways-out';

/** A button by which a document leaves the app. */
export interface OutputButton<Input extends unknown[] = []> extends OutputButtonLook {
  /** What the app is doing meanwhile. */
  doing: string;
  /** Sends the document, and says what came of it. */
  send(...input: Input): Promise<string>;
}

export const sharePdfButton = <Input extends unknown[]>(
  share: (...input: Input) => Promise<KeptDocument>,
): OutputButton<Input> => ({
  label: 'SHARE PDF',
  doing: 'Share PDF',
  send: async (...input) =>
    sentText(
      'share',
      `${(await share(...input)).fileName} was retained and the Android share sheet is open.`,
    ),
});

/** The `name` says what was exported, such as "target PDF". */
export const exportPdfButton = <Input extends unknown[]>(
  name: string,
  exportToFiles: (...input: Input) => Promise<DocumentExport>,
): OutputButton<Input> => ({
  label: 'EXPORT PDF TO FILES',
  doing: 'Export PDF',
  async send(...input) {
    const { status } = await exportToFiles(...input);
    return status === 'cancelled'
      ? 'Export cancelled. The retained PDF remains available in TallowVane.'
      : sentText('export', `The retained ${name} was exported to the Files location you selected.`);
  },
});
