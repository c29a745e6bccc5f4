import { checksum } from '../../shared/checksum';
import { immutableSnapshot } from '../../shared/record-integrity';
import { getTargetPageSpec } from '../page-specs';
import {
  assertPrintableTargetMode,
  createPrintableTarget,
  type PrintableTargetInput,
} from './printable-target';

export const PRINTABLE_TARGET_TEMPLATE_VERSION = '1.1';
export const PRINTABLE_TARGET_LAYOUT_REVISION = '2026-08-17.1';
export const LEGACY_PRINTABLE_TARGET_TEMPLATE_VERSION = '1.0';
export const LEGACY_PRINTABLE_TARGET_LAYOUT_REVISION = '2026-08-16.1';

/** The digest of `assets/tallowvane-logo.png`: another logo is another template. */
export const PRINTABLE_TARGET_LOGO_ASSET_SHA256 =
  '5b3d647b78b8d254eb552c520d9554a4c67fa91cdafa59c96520fa27f96ddb0e';

/** Which exact drawing a sheet was printed with, and what its code says. */
export interface PrintableTargetTemplateIdentity {
  readonly templateVersion: string;
  readonly templateChecksum: string;
  readonly qrPayload: string;
}

const FIXED_PARTS = ['SCALE-H100-V100', 'FID-CIRCLE-TRIANGLE-CROSS-SQUARE'];

/** The layout of each version that can still be drawn. */
const LAYOUTS = new Map([
  [
    PRINTABLE_TARGET_TEMPLATE_VERSION,
    {
      revision: PRINTABLE_TARGET_LAYOUT_REVISION,
      parts: [
        ...FIXED_PARTS,
        `BRAND-TALLOWVANE-FULL-PNG-${PRINTABLE_TARGET_LOGO_ASSET_SHA256}`,
        'BRAND-PLACEMENT-X12-Y8-W48-H18',
      ],
    },
  ],
  [
    LEGACY_PRINTABLE_TARGET_TEMPLATE_VERSION,
    { revision: LEGACY_PRINTABLE_TARGET_LAYOUT_REVISION, parts: FIXED_PARTS },
  ],
]);

/** Names the exact layout: every sheet of the same version, mode and paper shares it. */
export function printableTargetTemplateChecksumForVersion(
  version: string,
  mode: string,
  paperSize: string,
): string {
  assertPrintableTargetMode(mode);
  const page = getTargetPageSpec(paperSize);
  const layout = LAYOUTS.get(version);
  if (!layout) throw new Error(`Unsupported printable target template version: ${version}.`);
  const size = `${page.widthMm}x${page.heightMm}mm`;
  return checksum(
    ['QUENLARK-TARGET', version, layout.revision, mode, page.key, size, ...layout.parts].join('|'),
  );
}

export const printableTargetTemplateChecksum = (mode: string, paperSize: string): string =>
  printableTargetTemplateChecksumForVersion(PRINTABLE_TARGET_TEMPLATE_VERSION, mode, paperSize);

export function printableTargetTemplateIdentity(
  input: PrintableTargetInput,
  templateVersion: string = PRINTABLE_TARGET_TEMPLATE_VERSION,
): PrintableTargetTemplateIdentity {
  const { targetId, mode, paperSize } = createPrintableTarget(input);
  const templateChecksum = printableTargetTemplateChecksumForVersion(templateVersion, mode, paperSize);
  const qrPayload = `QNT1|${checksum(`TARGET|${targetId}`)}|${templateChecksum.slice(-3)}`;
  return immutableSnapshot({ templateVersion, templateChecksum, qrPayload });
}

export const printableTargetQrPayloadForVersion = (
  target: PrintableTargetInput,
  templateVersion: string,
): string => printableTargetTemplateIdentity(target, templateVersion).qrPayload;

export const printableTargetQrPayload = (target: PrintableTargetInput): string =>
  printableTargetTemplateIdentity(target).qrPayload;
