import { grouped } from '../../../shared/grouped';
import { IS_MOVED } from './accounts';
import { MOVED_ZERO_RAD, OPEN_ZERO_RAD, SURE_ZERO_RAD } from './causes-of-miss';

/** How far a result went beside, and what may have sent it there. */
export interface Beside {
  missedRad: number;
  /** How far off its centre usually is by chance. */
  scatterRad: number;
  /** The same by a gust that met this group alone. */
  gustRad: number;
  /** The wind that it was shot in: whoever misjudges one does so at every distance. */
  wind: string;
  /** So much is usually misjudged of that. */
  windRad: number;
}

interface Seen extends Beside {
  /** By chance and gusts. */
  chanceRad: number;
}

/** A few that lie together may be luck: usual gusts count as much as so many of them. */
const USUAL_COUNTS = 1;

/** How gusty a wind was, its results show themselves: the less they differ from one to the next, the less a gust explains any of them. */
function withGustsSeen(results: readonly Beside[]): readonly Seen[] {
  const shareOf = new Map(
    [...grouped(results, ({ wind }) => wind)].map(([wind, inOneWind]) => {
      const apart = inOneWind.slice(1).map((each, index) => {
        const next = inOneWind[index]!;
        const usualRad = Math.hypot(each.scatterRad, each.gustRad, next.scatterRad, next.gustRad);
        return ((each.missedRad - next.missedRad) / usualRad) ** 2;
      });
      const seen = apart.reduce((sum, each) => sum + each, 0);
      return [wind, Math.min(1, Math.sqrt((USUAL_COUNTS + seen) / (USUAL_COUNTS + apart.length)))];
    }),
  );
  return results.map((each) => ({
    ...each,
    chanceRad: Math.hypot(each.scatterRad, shareOf.get(each.wind)! * each.gustRad),
  }));
}

/** How far off a scope may be to the side, and how odd that is. */
interface Scope {
  spreadRad: number;
  oddness: number;
}

/** Once a load was seen to hit at the zero, a scope that is off is rare, and a misjudged wind is common. */
const SURE: Scope = { spreadRad: SURE_ZERO_RAD, oddness: 0 };
const MOVED: Scope = { spreadRad: MOVED_ZERO_RAD, oddness: IS_MOVED };
const OPEN: Scope = { spreadRad: OPEN_ZERO_RAD, oddness: 0 };

/** One way in which results may have come about: what the scope is off by then, and how odd they are by it. */
interface Account {
  missedRad: number;
  spreadRad: number;
  oddness: number;
  /** How many of the results, the latest first, tell of the scope as it is. */
  count: number;
}

/**
 * A scope is off by the same angle everywhere, and what a wind does grows with the distance: so several groups in one wind tell the two
 * apart, and those in several winds the more.
 */
function explained(results: readonly Seen[], scope: Scope): Account {
  let [weight, weighed, oddness] = [1 / scope.spreadRad ** 2, 0, scope.oddness];
  for (const inOneWind of grouped(results, ({ wind }) => wind).values()) {
    let [shared, sharedMiss, sharedWind] = [0, 0, 1];
    for (const { missedRad, chanceRad, windRad } of inOneWind) {
      const each = 1 / chanceRad ** 2;
      weight += each;
      weighed += each * missedRad;
      oddness += each * missedRad ** 2;
      shared += each * windRad;
      sharedMiss += each * windRad * missedRad;
      sharedWind += each * windRad ** 2;
    }
    weight -= shared ** 2 / sharedWind;
    weighed -= (shared * sharedMiss) / sharedWind;
    oddness += Math.log(sharedWind) - sharedMiss ** 2 / sharedWind;
  }
  // What would explain any group is odder for that.
  oddness += Math.log(weight * scope.spreadRad ** 2) - weighed ** 2 / weight;
  return { missedRad: weighed / weight, spreadRad: weight ** -0.5, oddness, count: results.length };
}

/** So many tell enough. */
const MOST_RESULTS = 12;

const leastOdd = (accounts: readonly Account[]): Account =>
  accounts.reduce((best, each) => (each.oddness < best.oddness ? each : best));

/** How far off the scope is sideways by results, the latest first: each way counts, the less the odder it is. */
export function scopeBeside(results: readonly Beside[], isSure: boolean): Omit<Account, 'oddness'> {
  const latest = withGustsSeen(results.slice(0, MOST_RESULTS));
  const scopes = isSure ? [SURE, MOVED] : [OPEN];
  const accounts = scopes.map((scope) => explained(latest, scope));
  for (let count = 1; count < latest.length; count++) {
    const now = explained(latest.slice(0, count), MOVED);
    const before = leastOdd(scopes.map((scope) => explained(latest.slice(count), scope)));
    accounts.push({ ...now, oddness: now.oddness + before.oddness });
  }
  const likeliest = leastOdd(accounts);
  const weights = accounts.map(({ oddness }) => Math.exp((likeliest.oddness - oddness) / 2));
  const whole = weights.reduce((sum, weight) => sum + weight, 0);
  const mean = (of: (account: Account) => number) =>
    accounts.reduce((sum, account, index) => sum + weights[index]! * of(account), 0) / whole;
  const missedRad = mean((account) => account.missedRad);
  const variance = mean((account) => account.spreadRad ** 2 + (account.missedRad - missedRad) ** 2);
  return { missedRad, spreadRad: Math.sqrt(variance), count: likeliest.count };
}
