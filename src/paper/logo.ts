import { element } from './markup';

const DEFINITION = 'tallowvane-logo';
const PNG_DATA_URI = /^data:image\/png;base64,[A-Za-z\d+/]+={0,2}$/;

export const isPngDataUri = (value: unknown): value is string =>
  typeof value === 'string' && PNG_DATA_URI.test(value);

/** The one copy of the picture that a document holds, however often its pages show it. */
export const logoDefinition = (dataUri: string): string =>
  element(
    'svg',
    { 'aria-hidden': 'true', width: 0, height: 0, style: 'position:absolute' },
    element('symbol', { id: DEFINITION }, element('image', { width: '100%', height: '100%', href: dataUri })),
  );

interface LogoBox {
  x?: number;
  y?: number;
  /** Plain numbers inside a drawing; with a unit, such as "25.3mm", elsewhere. */
  width: number | string;
  height: number | string;
  /** What the logo is on its page, for those who look for it there. */
  role: string;
}

/** The whole logo, fitted into its box and centred in it. */
export const logo = ({ role, ...box }: LogoBox): string =>
  element(
    'svg',
    {
      ...box,
      role: 'img',
      'aria-label': 'TallowVane full logo',
      'data-role': role,
      'data-asset': 'assets/tallowvane-logo.png',
    },
    element('use', { href: `#${DEFINITION}` }),
  );
