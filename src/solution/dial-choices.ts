import { TURRET_SIDES } from '../ballistics/dial-text';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { ActualDial } from '../calibration/shots/entry/actual-dial';
import { markedClickMil } from '../records/rifle/scope-click';
import { fieldProblem, numberField } from '../ui/form/fields';
import { sidedText, sidedTextOf, withNamedSide, withSides } from '../ui/form/sides';
import { inUnit, namingUnit, unitNote, withAngleRead } from '../ui/form/typed-unit';
import {
  type Correction,
  clicksByResults,
  dialsBeside,
  isIncluded,
  signed,
  type ToldMiss,
} from './beside-clicks';

/** The turrets in clicks as the shooter typed them, each with its side: "-4" is 4 DOWN, or 4 LEFT. */
export interface DialTexts {
  elevation: string;
  wind: string;
}

const dialField = <Key extends keyof DialTexts>(key: Key, turret: keyof typeof TURRET_SIDES) =>
  withSides(numberField(key, `Actual ${key} dial`, { suffix: 'clicks', min: 0 }), TURRET_SIDES[turret]);

export const DIAL_FIELDS = [
  dialField('elevation', 'elevationClicks'),
  dialField('wind', 'windClicks'),
] as const;

const isUntyped = (text: string) => sidedText(text).size.trim() === '';

type DialField = (typeof DIAL_FIELDS)[number];

type Turret = Pick<BallisticSolution, 'inputs'>;

const withoutSide = ({ sides }: DialField, text: string) => (sides ? withNamedSide(text, sides) : text);

/** People write the unit, too, and type an angle that they were told. */
const plain = (field: DialField, text: string, { inputs }: Turret): string =>
  inUnit(withAngleRead(withoutSide(field, text), { clickMil: markedClickMil(inputs) }), field.suffix);

/** How many clicks of the solution's turret an angle is. */
export const dialNote = (field: DialField, text: string, { inputs }: Turret): string | undefined =>
  unitNote(sidedText(withoutSide(field, text)).size, field.suffix, { clickMil: markedClickMil(inputs) });

/** Why a text is no dial yet; `untyped` is what stood there before. */
export function dialProblem(
  field: DialField,
  text: string,
  untyped: string,
  turret: Turret,
): string | undefined {
  if (!isUntyped(text)) {
    const problem = fieldProblem(field, plain(field, text, turret));
    return problem && namingUnit(problem, text, field.suffix);
  }
  return isUntyped(untyped) ? undefined : 'Enter what the turret read when you fired.';
}

/** The solution's dial. Where something may have to be added to a turret's clicks, only the shooter knows what was set. */
export function untypedDial(solution: BallisticSolution, corrections: readonly Correction[]): DialTexts {
  const dials = dialsBeside(solution, corrections);
  const untyped = (turret: Correction['turret'], key: keyof ActualDial) => {
    const isOpen = corrections.some((correction) => correction.turret === turret && !isIncluded(correction));
    const texts = dials.map((dial) => sidedTextOf(dial[key]));
    if (!isOpen) return texts[0]!;
    const [side = '', ...others] = new Set(texts.map((text) => sidedText(text).sign));
    return others.length === 0 ? side : '';
  };
  return { elevation: untyped('elevation', 'elevationClicks'), wind: untyped('wind', 'windClicks') };
}

/** That of an earlier day stands in the shooter’s notebook, and nowhere in what is calculated now. */
export const dialOfEarlierDay = ({ elevationClicks }: BallisticSolution): DialTexts => ({
  elevation: elevationClicks < 0 ? '-' : '+',
  wind: '',
});

/** The dials that may have been set, as far as they aren't typed; one where nothing is open, or what was typed is no dial. */
export function dialChoices(
  solution: BallisticSolution,
  corrections: readonly Correction[],
  typed: DialTexts,
): DialTexts[] {
  const untyped = untypedDial(solution, corrections);
  const [elevation, wind] = DIAL_FIELDS.map((field) => {
    const text = plain(field, typed[field.key], solution);
    return fieldProblem(field, text) ? '' : String(field.read(text));
  }) as [string, string];
  const isOpen = (turret: keyof DialTexts) => isUntyped(untyped[turret]) && isUntyped(typed[turret]);
  const choices = dialsBeside(solution, corrections).map(({ elevationClicks, windClicks }) => ({
    elevation: isOpen('elevation') ? `${elevationClicks}` : elevation,
    wind: isOpen('wind') ? `${windClicks}` : wind,
  }));
  if (choices.some((dial) => dial.elevation === '' || dial.wind === '')) return [{ elevation, wind }];
  return eachDialOnce(choices);
}

export const eachDialOnce = (dials: readonly DialTexts[]): DialTexts[] => [
  ...new Map(dials.map((dial) => [`${dial.elevation}/${dial.wind}`, dial])).values(),
];

/** The dials of whoever followed their results, as far as no other one is typed; none without such. */
export function dialsByResults(
  solution: BallisticSolution,
  corrections: readonly Correction[],
  misses: readonly ToldMiss[],
  typed: DialTexts,
): DialTexts[] {
  const untyped = untypedDial(solution, corrections);
  const [ofCard] = dialChoices(solution, corrections, typed) as [DialTexts];
  const asked = (turret: keyof DialTexts) =>
    typed[turret] === untyped[turret] ? clicksByResults(turret, misses).map((each) => `${signed(each)}`) : [];
  const [elevations, winds] = [asked('elevation'), asked('wind')];
  if (elevations.length + winds.length === 0) return [];
  const [wind = ofCard.wind] = winds;
  return (elevations.length > 0 ? elevations : [ofCard.elevation])
    .map((elevation) => ({ elevation, wind }))
    .filter((dial) => dial.elevation !== '' && dial.wind !== '');
}
