import { immutableSnapshot, requireText } from '../../shared/record-integrity';
import { remembered } from '../../shared/remembered';
import {
  createPrintableTarget,
  type PrintableTarget,
  type PrintableTargetInput,
} from '../calibration/printable-target';
import {
  type PrintableTargetTemplateIdentity,
  printableTargetTemplateIdentity,
} from '../calibration/template';

/** How the photo of a shot sheet finds the sheet that was printed. */
export type TargetLink = Pick<PrintableTarget, 'targetId' | 'mode' | 'paperSize' | 'context'> &
  PrintableTargetTemplateIdentity & {
    /** The distance that the paper names. Sheets of older releases don't say, and planned ones stand in their plan. */
    printedForM?: number;
    /** The load that it was printed for; whoever shoots another one has another paper on the frame. */
    printedForLoadId?: string;
  };

/** Whether a sheet has left the app since that is noted: a planned one is known by its code before anybody has printed it. */
export const isOnPaper = ({ printedForM, printedForLoadId }: TargetLink): boolean =>
  printedForM !== undefined || printedForLoadId !== undefined;

/** The link of a sheet that is printed as new sheets are now. */
export function createTargetPhotoTargetLink(input: PrintableTargetInput): TargetLink {
  const target = createPrintableTarget(input);
  const { targetId, mode, paperSize } = target;
  const link = { targetId, ...printableTargetTemplateIdentity(target), mode, paperSize };
  return immutableSnapshot(link, 'Target photo target link');
}

const KEY_FIELDS = [
  'targetId',
  'templateVersion',
  'templateChecksum',
  'qrPayload',
  'mode',
  'paperSize',
] as const satisfies readonly (keyof TargetLink)[];

/** The same for two links of the same printed sheet only. */
export const targetPhotoTargetLinkKey = remembered((link: TargetLink): string =>
  JSON.stringify(KEY_FIELDS.map((field) => link[field])),
);

export const targetPhotoTargetLinksMatch = (a: TargetLink, b: TargetLink): boolean =>
  targetPhotoTargetLinkKey(a) === targetPhotoTargetLinkKey(b);

/** What the code on a calibration sheet says. */
export const TARGET_REFERENCE = /^QNT1\|[A-Z0-9]{7}\|[A-Z0-9]{3}$/;

/** Templates of earlier versions stay valid: what was printed can't change any more. */
export function validateTargetLink(link: TargetLink): TargetLink {
  const read = {
    targetId: requireText(link.targetId, 'Target ID'),
    templateVersion: requireText(link.templateVersion, 'Target template version'),
    templateChecksum: requireText(link.templateChecksum, 'Target template checksum'),
    qrPayload: requireText(link.qrPayload, 'Target QR payload'),
    mode: link.mode,
    paperSize: link.paperSize,
  };
  if (!TARGET_REFERENCE.test(read.qrPayload)) {
    throw new Error('Target QR payload is not a compatible TallowVane QNT1 reference.');
  }
  createPrintableTarget({ targetId: read.targetId, mode: read.mode, paperSize: read.paperSize });
  return read;
}

/** Of what two phones printed on one sheet, all keep the same: the shorter distance, then the load and labels that come first. */
function isKeptBefore(link: TargetLink, known: TargetLink): boolean {
  const [distanceM, knownM] = [link, known].map(({ printedForM }) => printedForM ?? Infinity);
  if (distanceM !== knownM) return distanceM! < knownM!;
  const [printed, knownPrinted] = [link, known].map(({ printedForLoadId = '\uffff', context = {} }) =>
    JSON.stringify([printedForLoadId, ...Object.values(context)]),
  );
  return printed! < knownPrinted!;
}

/** The links with more after them, each kept once. */
export function withLinks(links: readonly TargetLink[], added: readonly TargetLink[]): TargetLink[] {
  const byKey = new Map<string, TargetLink>();
  for (const link of [...links, ...added]) {
    const key = targetPhotoTargetLinkKey(link);
    const known = byKey.get(key);
    if (!known || isKeptBefore(link, known)) byKey.set(key, link);
  }
  return [...byKey.values()];
}
