/** Metres per second squared. */
export const STANDARD_GRAVITY_MPS2 = 9.80665;
/** The density that every ballistic coefficient refers to. */
export const STANDARD_DENSITY_KG_M3 = 1.225;
export const FEET_TO_METRES = 0.3048;
export const METRES_TO_FEET = 3.280839895013123;
/** Feet per second squared lost per (ft/s)² of speed and unit of drag coefficient, at standard density and BC 1. */
export const G7_CD_TO_RETARD_ICAO = 0.000208551;

export const MOLAR_GAS_CONSTANT = 8.314472;
export const DRY_AIR_MOLAR_MASS_KG = 0.02896546;
/** One minus the molar mass of water over that of dry air. */
export const VAPOUR_LIGHTNESS = 0.37804267565576366;
export const DRY_AIR_GAS_CONSTANT = 287.0531;
export const SPECIFIC_HEAT_RATIO = 1.4;
export const WATER_CRITICAL_TEMPERATURE_K = 647.096;
export const WATER_CRITICAL_PRESSURE_HPA = 220640;
export const LAPSE_K_PER_M = -0.0065;
export const LAPSE_PRESSURE_EXPONENT = 5.255932362359814;

export const EARTH_ROTATION_RAD_S = 7.292115e-5;
/** Slower than this through the air, a projectile has no direction for drag to oppose. */
export const MINIMUM_DRAG_SPEED_MPS = 0.001;

export const ZERO_BRACKET_RAD = 0.12;
export const ZERO_TOLERANCE_M = 1e-6;
export const ZERO_HALVINGS = 56;
export const MINIMUM_STEP_S = 1e-5;
export const MAXIMUM_ATTEMPTS = 300000;
