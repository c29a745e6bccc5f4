import { grouped } from '../../../shared/grouped';
import { IS_MOVED } from './accounts';
import { MOVED_ZERO_RAD, OPEN_ZERO_RAD, SURE_ZERO_RAD } from './causes-of-miss';

/** How far a result went beside, and what may have sent it there. */
export interface Beside {
  missedRad: number;
  /** How far off its centre usually is by chance. */
  scatterRad: number;
  /** The same by a gust that met this group alone, and as much again by a breeze that nobody felt all day. */
  gustRad: number;
  day: string;
  /** The wind that was entered: whoever misjudges one does so at every distance. */
  wind: string;
  /** So much is usually misjudged of that, right being positive. */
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

/** What may send groups beside, each being usual as 1: the scope, a breeze that nobody feels, and the wind that was entered; and how far they went. */
const [SCOPE, BREEZE, WIND, MISSED] = [0, 1, 2, 3] as const;

/** For each two of these, the sum of what all results have of both: the more, the surer they tell one beside the other. */
type Sums = number[][];

/** Takes what a cause may have done from all others, which is odder, the more it explains. */
function explainBy(cause: number, sums: Sums): number {
  const shared = sums[cause]!.slice();
  const sure = 1 + shared[cause]!;
  for (let row = 0; row < sums.length; row++) {
    for (let column = 0; column < sums.length; column++) {
      const isOfCause = row === cause || column === cause;
      sums[row]![column] = isOfCause ? 0 : sums[row]![column]! - (shared[row]! * shared[column]!) / sure;
    }
  }
  return Math.log(sure);
}

/**
 * A scope is off by the same angle on every day and everywhere, and what a wind does grows with the distance: so groups of several days
 * tell the two apart, and those of one only where they were shot at several distances, or near by. `countSince`: so many were shot since
 * another breeze came up on their day.
 */
function explained(results: readonly Seen[], scope: Scope, countSince = 0): Account {
  const sums: Sums = [SCOPE, BREEZE, WIND, MISSED].map(() => [0, 0, 0, 0]);
  let { oddness } = scope;
  for (let index = 0; index < results.length; index++) {
    const { day, wind, missedRad, chanceRad, gustRad, windRad } = results[index]!;
    const later = results[index - 1];
    if (later && later.wind !== wind) oddness += explainBy(WIND, sums);
    if (later && (later.day !== day || index === countSince)) oddness += explainBy(BREEZE, sums);
    const parts = [
      scope.spreadRad / chanceRad,
      gustRad / chanceRad,
      windRad / chanceRad,
      missedRad / chanceRad,
    ];
    for (let row = 0; row < parts.length; row++) {
      for (let column = 0; column < parts.length; column++)
        sums[row]![column]! += parts[row]! * parts[column]!;
    }
  }
  oddness += explainBy(WIND, sums) + explainBy(BREEZE, sums);
  const sure = 1 + sums[SCOPE]![SCOPE]!;
  const missedRad = (scope.spreadRad * sums[SCOPE]![MISSED]!) / sure;
  oddness += explainBy(SCOPE, sums);
  // What none of them explains is chance.
  oddness += sums[MISSED]![MISSED]!;
  return { missedRad, spreadRad: scope.spreadRad / Math.sqrt(sure), oddness, count: results.length };
}

/** So many tell enough. */
const MOST_RESULTS = 12;

const leastOdd = (accounts: readonly Account[]): Account =>
  accounts.reduce((best, each) => (each.oddness < best.oddness ? each : best));

/** How far off the scope is sideways by results, the latest first: each way counts, the less the odder it is. */
export function scopeBeside(results: readonly Beside[], isSure: boolean): Omit<Account, 'oddness'> {
  const latest = withGustsSeen(results.slice(0, MOST_RESULTS));
  const scopes = isSure ? [SURE, MOVED] : [OPEN];
  // A breeze that comes up during a day is no scope that was moved.
  const comesUp = latest.flatMap(({ day }, index) =>
    index > 0 && latest[index - 1]!.day === day ? index : [],
  );
  const accounts = scopes.map((scope) =>
    leastOdd([0, ...comesUp].map((countSince) => explained(latest, scope, countSince))),
  );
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
