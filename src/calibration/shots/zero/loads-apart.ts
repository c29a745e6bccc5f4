import type { radToCentre } from '../../../ballistics/missing-at-zero';

export type Angles = ReturnType<typeof radToCentre>;

export const HITS: Angles = { elevation: 0, wind: 0 };

const plus = (one: Angles, other: Angles): Angles => ({
  elevation: one.elevation + other.elevation,
  wind: one.wind + other.wind,
});

export const less = (rad: Angles, by: Angles): Angles => ({
  elevation: rad.elevation - by.elevation,
  wind: rad.wind - by.wind,
});

/** What was seen of an angle, and with how many shots. */
export interface SeenAngles {
  rad: Angles;
  shotCount: number;
}

/**
 * What sets a rifle’s loads apart at the zero. Whoever turns or knocks its scope moves them all alike, which changes nothing between them: only
 * loads that were shot with the same zero tell of that.
 */
export function createLoadsApart() {
  const apart = new Map<string, SeenAngles>();
  let scopeRad = HITS;

  /** What a load misses by as the scope is; undefined where nothing tells. */
  const missingRad = (loadId: string): Angles | undefined => {
    const known = apart.get(loadId);
    return known && plus(known.rad, scopeRad);
  };

  /** The scope was moved, and a load that is known misses by so much since. */
  const moveScope = (loadId: string, nowRad: Angles) => {
    const known = apart.get(loadId);
    if (known) scopeRad = less(nowRad, known.rad);
  };

  /** Learns from what loads missed by while nobody touched the scope. Returns by how much that one was off beside what was thought. */
  const learn = (seen: ReadonlyMap<string, SeenAngles>): Angles => {
    const thoughtRad = scopeRad;
    const ofScope = [...seen].flatMap(([loadId, { rad, shotCount }]) => {
      const known = apart.get(loadId);
      // The fewer shots of both decide how well they tell.
      return known ? { rad: less(rad, known.rad), shotCount: 1 / (1 / shotCount + 1 / known.shotCount) } : [];
    });
    if (ofScope.length > 0) scopeRad = meanOf(ofScope).rad;
    for (const [loadId, { rad, shotCount }] of seen) {
      const now = { rad: less(rad, scopeRad), shotCount };
      const known = apart.get(loadId);
      apart.set(loadId, known ? meanOf([known, now]) : now);
    }
    return less(scopeRad, thoughtRad);
  };

  return { missingRad, moveScope, learn, forget: () => apart.clear() };
}

function meanOf(all: readonly SeenAngles[]): SeenAngles {
  const shotCount = all.reduce((sum, each) => sum + each.shotCount, 0);
  const mean = (turret: keyof Angles) =>
    all.reduce((sum, each) => sum + each.rad[turret] * each.shotCount, 0) / shotCount;
  return { rad: { elevation: mean('elevation'), wind: mean('wind') }, shotCount };
}
