/** What people write for a unit, beside its name. */
const WRITTEN: Readonly<Record<string, readonly string[]>> = {
  m: ['metre', 'metres', 'meter', 'meters'],
  yd: ['yds', 'yard', 'yards'],
  ft: ['feet'],
  cm: [],
  mm: ['millimetres', 'millimeters'],
  in: ['"', 'inch', 'inches'],
  thou: [],
  fps: ['ft/s'],
  'm/s': ['mps'],
  'km/h': ['kmh', 'kph'],
  mph: [],
  gr: ['grain', 'grains'],
  g: ['gram', 'grams'],
  deg: ['°', 'degree', 'degrees'],
  '°C': ['°', 'c'],
  '°F': ['°', 'f'],
  hPa: ['mbar'],
  inHg: [],
  MOA: [],
  MIL: ['mils', 'mrad'],
  '%': [],
  "o'clock": ['o’clock'],
  clicks: ['click'],
};

/** All up to the last digit, and what follows it. */
const WITH_UNIT = /^(.*\d[.,]?)\s*([^\d\s.,+-].*)$/;

const split = (typed: string) => {
  const [, number = '', written = ''] = WITH_UNIT.exec(typed.trim()) ?? [];
  const isIn = (unit: string) =>
    [unit, ...(WRITTEN[unit] ?? [])].some((name) => name.toLowerCase() === written.toLowerCase());
  return { number, isIn };
};

/** "2650" of "2650 fps" in a field that shows this unit; any other text stays as it was typed. */
export function withoutUnit(typed: string, unit = ''): string {
  const { number, isIn } = split(typed);
  return number && isIn(unit) ? number : typed;
}

/** What is told of a text that is no number; of "200 yd" in a field for metres, that it must be one in m. */
export function namingUnit(message: string, typed: string, unit = ''): string {
  const { number, isIn } = split(typed);
  const isOther = unit && number && !isIn(unit) && Object.keys(WRITTEN).some(isIn);
  return isOther ? message.replace('a valid number', `a number in ${unit}`) : message;
}
