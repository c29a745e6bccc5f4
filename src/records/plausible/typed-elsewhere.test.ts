import { expect, test } from 'vitest';
import { createDefaultSettings } from '../../document/settings';
import { roundTo } from '../../shared/numbers';
import type { AllUnits } from '../../shared/units';
import { createSeenTexts, seenIn } from '../../ui/form/chosen-units';
import { numberField } from '../../ui/form/fields';
import { doubtOf, type Measure } from './plausible';
import { velocityDoubt } from './plausible-load';

// What was typed in one unit, is kept in another and is read in the first one again must be what was typed.

type Typed = readonly [from: number, to: number, decimals: number];

/** Some hundred values, with all last digits. */
function typedIn([from, to, decimals]: Typed): string[] {
  const step = Math.ceil(((to - from) * 10 ** decimals) / 300 / 10) * 10 + 1;
  const count = Math.floor(((to - from) * 10 ** decimals) / step);
  return Array.from({ length: count }, (_, i) =>
    String(roundTo(from + (i * step) / 10 ** decimals, decimals)),
  );
}

const SETTINGS: readonly [
  keyof AllUnits,
  storedIn: string,
  ...(readonly [code: string, name: string, Typed])[],
][] = [
  ['distanceUnit', 'm', ['m', 'm', [1, 2000, 0]], ['yd', 'yd', [1, 2000, 0]]],
  ['velocityUnit', 'fps', ['fps', 'fps', [850, 4200, 1]], ['mps', 'm/s', [260, 1280, 1]]],
  ['temperatureUnit', '°C', ['c', '°C', [-40, 55, 1]], ['f', '°F', [-40, 130, 1]]],
  ['pressureUnit', 'hPa', ['hpa', 'hPa', [600, 1080, 1]], ['inhg', 'inHg', [18, 32, 2]]],
  ['windUnit', 'km/h', ['kmh', 'km/h', [0, 80, 1]], ['mph', 'mph', [0, 50, 1]], ['mps', 'm/s', [0, 25, 1]]],
  ['angularUnit', 'MOA', ['moa', 'MOA', [0, 60, 2]], ['mil', 'MIL', [0, 20, 2]]],
];

const fieldIn = (unit: string, chosen: object, setting = '') =>
  seenIn({ ...createDefaultSettings(), ...chosen })(
    numberField('value', 'Value', { suffix: unit, unit: setting ? unit : undefined }),
  );
const shownIn = (field: ReturnType<typeof fieldIn>, stored: string) =>
  createSeenTexts().shown(field, 'value', stored);

const WAYS = SETTINGS.flatMap(([setting, storedIn, ...units]) =>
  units.flatMap(([code, name, typed]) =>
    units.map(([via]) => ({ setting, storedIn, code, name, typed, via })),
  ),
);

test.each(WAYS)('$name, where $via is chosen', ({ setting, storedIn, code, name, typed, via }) => {
  const [own, other] = [code, via].map((chosen) => fieldIn(storedIn, { [setting]: chosen }, setting));
  const changed = typedIn(typed).filter((text) => {
    const stored = createSeenTexts().entered(own!, 'value', text);
    const savedAgain = createSeenTexts().entered(other!, 'value', shownIn(other!, stored), stored);
    const withUnit = createSeenTexts().entered(other!, 'value', `${text} ${name}`);
    return [savedAgain, withUnit].some((each) => shownIn(own!, each) !== text);
  });
  expect(changed).toEqual([]);
});

test.each<[Measure, storedIn: string, chosen: Partial<AllUnits>, Typed]>([
  ['muzzleVelocityFps', 'fps', { velocityUnit: 'mps' }, [260, 849, 1]],
  ['temperatureC', '°C', { temperatureUnit: 'f' }, [56, 130, 1]],
  ['pressureHpa', 'hPa', { pressureUnit: 'inhg' }, [18, 32, 2]],
])('%s in %s, offered for what was typed as in another unit', (measure, storedIn, chosen, typed) => {
  const field = fieldIn(storedIn, chosen, measure);
  const offered = (text: string) => doubtOf(measure, Number(text))?.instead ?? '';
  expect(typedIn(typed).filter((text) => shownIn(field, offered(text)) !== text)).toEqual([]);
});

test('metres per second that would be the velocity of a subsonic load', () => {
  const load = {
    cartridge: '.308 Winchester',
    weightGrains: 168,
    diameterInches: 0,
    velocityFps: 0,
    chargeGrains: 0,
  };
  const field = fieldIn('fps', { velocityUnit: 'mps' }, 'velocityUnit');
  const offered = (text: string) => velocityDoubt(Number(text), load)?.instead ?? '';
  expect(typedIn([851, 1150, 1]).filter((text) => shownIn(field, offered(text)) !== text)).toEqual([]);
});

test.each([
  ['mm', 'in', 'm', [2, 90, 2]],
  ['in', 'mm', 'yd', [0.2, 3.2, 3]],
] as const)(
  'lengths in %s, typed into a field for %s, are told beneath it',
  (typedUnit, unit, distanceUnit, typed) => {
    const field = fieldIn(unit, { distanceUnit });
    const told = (text: string) =>
      field.field.note?.(shownIn(field, createSeenTexts().entered(field, 'value', `${text} ${typedUnit}`)));
    expect(typedIn(typed).filter((text) => told(text) !== `${text} ${typedUnit}`)).toEqual([]);
  },
);
