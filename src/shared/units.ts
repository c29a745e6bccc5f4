import { roundTo } from './numbers';

// Stored values are in metres, feet per second, °C, hPa and km/h. A unit code that isn't named here shows and
// stores them unchanged.

export const METRES_PER_YARD = 0.9144;
export const METRES_PER_FOOT = 0.3048;
const HPA_PER_INHG = 33.8639;
const KMH_PER_MPH = 1.60934;
const KMH_PER_MPS = 3.6;

export function displayDistance(metres: number, unit: string): number {
  return roundTo(unit === 'yd' ? metres / METRES_PER_YARD : metres, 1);
}

export function storeDistance(value: number, unit: string): number {
  return unit === 'yd' ? value * METRES_PER_YARD : value;
}

export function displayVelocity(fps: number, unit: string): number {
  return roundTo(unit === 'mps' ? fps * METRES_PER_FOOT : fps, 0);
}

export function displayTemperature(celsius: number, unit: string): number {
  return roundTo(unit === 'f' ? (celsius * 9) / 5 + 32 : celsius, 1);
}

export function storeTemperature(value: number, unit: string): number {
  return unit === 'f' ? ((value - 32) * 5) / 9 : value;
}

export function displayPressure(hpa: number, unit: string): number {
  return unit === 'inhg' ? roundTo(hpa / HPA_PER_INHG, 2) : roundTo(hpa, 1);
}

export function storePressure(value: number, unit: string): number {
  return unit === 'inhg' ? value * HPA_PER_INHG : value;
}

export function displayWind(kmh: number, unit: string): number {
  return roundTo(kmh / kmhPerWindUnit(unit), 1);
}

export function storeWind(value: number, unit: string): number {
  return value * kmhPerWindUnit(unit);
}

function kmhPerWindUnit(unit: string): number {
  if (unit === 'mph') return KMH_PER_MPH;
  return unit === 'mps' ? KMH_PER_MPS : 1;
}
