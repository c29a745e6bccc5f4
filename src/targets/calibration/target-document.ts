import { fixedDocument, fixedPage, marked, pageDrawing } from '../../paper/fixed-pages';
import { isPngDataUri, logo } from '../../paper/logo';
import { decimal, element, escapeHtml } from '../../paper/markup';
import { compactTemplateQrSvg } from '../../paper/qr/qr-svg';
import { rectangle, text } from '../../paper/shapes';
import { getTargetPageSpec } from '../page-specs';
import { MODE_SHEETS } from './artwork';
import { codePlace, createPrintableTargetGeometry } from './geometry';
import { createPrintableTarget, type PrintableTarget, type PrintableTargetInput } from './printable-target';
import { fiducialMark, orientationMark, scaleBar } from './sheet-marks';
import { SHEET_STYLE } from './sheet-style';
import {
  LEGACY_PRINTABLE_TARGET_TEMPLATE_VERSION,
  type PrintableTargetTemplateIdentity,
  printableTargetTemplateIdentity,
} from './template';

/** Every text of a sheet passes through it: `element` does so by itself. */
export const escapePrintableTargetText = escapeHtml;

const MOST_COPIES = 50;

export interface PrintableTargetOutputOptions {
  /** The template that the sheet was first planned or printed with: its code and checksum stay the same. */
  template: PrintableTargetTemplateIdentity;
  /** Not needed by the legacy template. */
  tallowVaneLogoDataUri?: string;
  copies?: number;
}

const LOGO_BOX = { x: 12, y: 8, width: 48, height: 18 };
/** Above the texts, and clear of the mark in the corner: that one is looked for on photos. */
const LOGO = { ...LOGO_BOX, x: 14, width: 46 };

const fullLogo = () =>
  element(
    'g',
    marked({ 'print-bounds': Object.values(LOGO_BOX).join(',') }),
    rectangle([LOGO_BOX.x, LOGO_BOX.y], LOGO_BOX.width, LOGO_BOX.height, 'paper'),
    logo({ ...LOGO, role: 'tallowvane-target-logo' }),
  );

const HEADERS = {
  legacy: {
    brand: () => text('TALLOWVANE', [14, 17], { look: 'brand' }),
    title: [14, 23],
    instructionY: 28,
    contextY: [33, 37, 41],
    contextTop: 25,
    contextHeight: 16,
  },
  current: {
    brand: fullLogo,
    title: [64, 20],
    instructionY: 30,
    contextY: [35, 39, 43],
    contextTop: 27,
    contextHeight: 18,
  },
} as const;

/** Longer labels are cut off before they reach the code. */
function contextLines({ targetId, context }: PrintableTarget, header: Header, widthMm: number): string {
  const clip = `context-${targetId}`;
  const lines = [
    `PROFILE: ${context?.profileLabel ?? '_'.repeat(28)}`,
    `LOAD: ${context?.loadLabel ?? '_'.repeat(28)}`,
    `DISTANCE: ${context?.distanceLabel ?? '_'.repeat(12)}`,
  ];
  return (
    element(
      'clipPath',
      { id: clip },
      rectangle([14, header.contextTop], widthMm - 44 - 14, header.contextHeight),
    ) +
    element(
      'g',
      { 'clip-path': `url(#${clip})` },
      ...lines.map((line, index) => text(line, [14, header.contextY[index]!], { look: 'context' })),
    )
  );
}

type Header = (typeof HEADERS)[keyof typeof HEADERS];

const qrCode = (payload: string, { left, top, size }: ReturnType<typeof codePlace>) =>
  element(
    'g',
    marked({ 'qr-payload': payload, 'quiet-zone-modules': 4 }),
    compactTemplateQrSvg(payload)
      .replace('<svg ', `<svg x="${decimal(left)}" y="${top}" width="${size}" height="${size}" `)
      .replace('Template QR code', 'Target reference QR code'),
  );

function sheet(target: PrintableTarget, template: PrintableTargetTemplateIdentity): string {
  const { targetId, mode, paperSize } = target;
  const { templateVersion, templateChecksum, qrPayload } = template;
  const { page, content, scaleBars, fiducials } = createPrintableTargetGeometry(mode, paperSize);
  const { widthMm, heightMm } = page;
  const { title, instruction, artwork } = MODE_SHEETS[mode];
  const isLegacy = templateVersion === LEGACY_PRINTABLE_TARGET_TEMPLATE_VERSION;
  const header = isLegacy ? HEADERS.legacy : HEADERS.current;
  return fixedPage(
    { mode, paper: paperSize, 'template-version': templateVersion },
    pageDrawing(
      page,
      title,
      rectangle([0, 0], widthMm, heightMm, 'paper'),
      orientationMark(widthMm / 2),
      header.brand(),
      text(title, header.title, { look: 'title' }),
      text(`${instruction} • PRINT AT 100% / ACTUAL SIZE`, [14, header.instructionY], {
        look: 'instruction',
      }),
      contextLines(target, header, widthMm),
      artwork(content, target.context?.distanceM),
      ...scaleBars.map(scaleBar),
      ...fiducials.map(fiducialMark),
      qrCode(qrPayload, codePlace(page)),
      text(
        `TARGET ID: ${targetId} • TEMPLATE V${templateVersion} / ${templateChecksum} • ${page.label} PORTRAIT`,
        [18, heightMm - 4],
        { look: 'footer' },
      ),
    ),
  );
}

/** A sheet, in as many copies as wanted, at exactly its size. Refuses a template that would be drawn differently. */
export function createPrintableTargetHtml(
  input: PrintableTargetInput,
  { template, tallowVaneLogoDataUri, copies = 1 }: PrintableTargetOutputOptions,
): string {
  const target = createPrintableTarget(input);
  const drawn = printableTargetTemplateIdentity(target, template.templateVersion);
  if (drawn.templateChecksum !== template.templateChecksum || drawn.qrPayload !== template.qrPayload) {
    throw new Error('Printable target output metadata does not match its registered frozen renderer.');
  }
  const showsLogo = drawn.templateVersion !== LEGACY_PRINTABLE_TARGET_TEMPLATE_VERSION;
  if (showsLogo && !tallowVaneLogoDataUri) {
    throw new Error('Current printable targets require the approved full TallowVane logo.');
  }
  if (!Number.isInteger(copies) || copies < 1 || copies > MOST_COPIES) {
    throw new Error(`Target copies must be an integer from 1 to ${MOST_COPIES}.`);
  }
  if (showsLogo && !isPngDataUri(tallowVaneLogoDataUri)) {
    throw new Error('Printable targets require the approved embedded TallowVane PNG logo.');
  }
  const { widthMm, heightMm } = getTargetPageSpec(target.paperSize);
  const page = sheet(target, drawn);
  return fixedDocument({
    title: `${MODE_SHEETS[target.mode].title} ${target.targetId}`,
    widthMm,
    heightMm,
    style: SHEET_STYLE,
    pages: Array.from({ length: copies }, () => page),
    logoDataUri: showsLogo ? tallowVaneLogoDataUri : undefined,
  });
}
