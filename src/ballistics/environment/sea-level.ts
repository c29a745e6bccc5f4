/** More than the weather changes at one place, and less than 300 m of height do. */
export const WEATHER_HPA = 30;
/** Few storms make it less: what is below is the air of a place that lies higher. */
const LEAST_AT_SEA_LEVEL_HPA = 980;

/** Whether somebody may have typed the pressure of the weather report, which is told for sea level, at a range that has another. */
export const mayBeForSeaLevel = (typedHpa: number, atRangeHpa: number): boolean =>
  typedHpa >= LEAST_AT_SEA_LEVEL_HPA && typedHpa - atRangeHpa > WEATHER_HPA;
