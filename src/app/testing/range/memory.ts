import { SHOTS_OF_GROUP } from '../../../calibration/shots/learned/told-miss';

/** What the shooter has done or seen. */
export type Happening =
  | Seen
  /** What was seen before says nothing of the zero any more. */
  | { what: 'turned' }
  /** The records say that scope or barrel are others, and so that nobody knows the zero. */
  | { what: 'remounted' }
  /** Somebody says where the rifle is zeroed, or that a load hits there. */
  | { what: 'zero said' }
  /** The rifle's record says from now on that it has this barrel. */
  | { what: 'barrel'; barrel: number }
  /** The next rounds of a load have another velocity, which was measured. */
  | { what: 'new lot'; loadId: string }
  | Measured
  | Recorded
  | Mistyped
  | { what: 'corrected'; mistyped: Mistyped };

/** A result that tells the truth of then. */
export interface Seen {
  what: 'seen';
  shotId: string;
  loadId: string;
  distanceM: number;
  shotCount: number;
  /** How far off sideways the scope may be all the same: a misjudged wind explains so much, and this one hid some of it. */
  openWindRad: number;
  /** How far up its crosswind usually sends a bullet. */
  liftRad: number;
  temperatureC: number;
  /** The one that the record said. */
  barrel: number;
}

interface Velocity {
  loadId: string;
  fps: number;
  barrel: number;
}

/** A velocity was entered. What was seen of the load before counted for another one. */
interface Measured extends Velocity {
  what: 'measured';
  temperatureC: number;
}

/** A session was saved, whatever became of it. */
interface Recorded extends Velocity {
  what: 'recorded';
}

/** What is true of the velocity that a load has in its record. */
export interface KnownVelocity {
  /** It is that of the barrel that the record tells; null where the record can't know. */
  isOfBarrel: boolean | null;
  /** How warm it was when it was measured, where somebody has said so. */
  temperatureC?: number;
  /** What sessions with this barrel have measured, whether the load got it or not. */
  sessionsFps: readonly number[];
  /** The last of them, if it came after the velocity. */
  measuredSinceFps?: number;
}

/** A result that tells something else than was seen. */
export interface Mistyped {
  what: 'mistyped';
  seen: Seen;
  /** Enters what is true. */
  correct(): void;
}

/** All that has happened, and what the phone in hand can know of it. */
export function createMemory(known: () => Set<Happening>) {
  const history: Happening[] = [];
  const isKnown = (happening: Happening): boolean => known().has(happening);
  const findLast = <What extends Happening['what']>(
    what: What,
    isMeant: (each: Extract<Happening, { what: What }>) => boolean = () => true,
  ) =>
    history.findLast(
      (each): each is Extract<Happening, { what: What }> =>
        each.what === what && isKnown(each) && isMeant(each as Extract<Happening, { what: What }>),
    );

  const memory = {
    /** Nobody tells a phone of it yet. */
    happens(happening: Happening) {
      history.push(happening);
    },
    learns: (happening: Happening) => void known().add(happening),
    hears(happening: Happening) {
      memory.happens(happening);
      memory.learns(happening);
    },
    /** What was entered wrongly is told as it was seen. */
    correct(mistyped: Mistyped) {
      mistyped.correct();
      memory.hears({ what: 'corrected', mistyped });
      memory.learns(mistyped.seen);
    },
    /** A wrong result that nobody has corrected, as far as the phone has heard. */
    mistyped: () =>
      findLast('mistyped', (each) => !findLast('corrected', ({ mistyped }) => mistyped === each)),
    /** Whether it has heard of each time that the scope was turned. */
    knowsZero: () => history.every((happening) => happening.what !== 'turned' || isKnown(happening)),
    /** Whether it has heard how fast the rounds of now are. */
    knowsLot(loadId: string): boolean {
      const last = history.findLast((each) => each.what === 'new lot' && each.loadId === loadId);
      return !last || isKnown(last);
    },
    /** Nobody has said or shot anything since the rifle was put together anew. */
    isJustRemounted: () =>
      history.findLast(
        (each) => isKnown(each) && ['remounted', 'zero said', 'seen', 'mistyped'].includes(each.what),
      )?.what === 'remounted',
    /** Whether the records there say all that was told of the rifles: nobody tells the next change of one that isn't known. */
    knowsRifles: () =>
      history.every((each) => (each.what !== 'barrel' && each.what !== 'remounted') || isKnown(each)),
    lastSeen: () => findLast('seen'),
    /** The one that the rifle has by its record. */
    barrel: () => findLast('barrel')?.barrel ?? 0,
    /** Whether the scope was turned since that shot. */
    isOfFormerZero(shotId: string): boolean {
      const shot = history.findIndex((each) => each.what === 'seen' && each.shotId === shotId);
      return history.slice(shot).some(({ what }) => what === 'turned');
    },
    /** What this load was seen to do from the zero of now. */
    shots(loadId: string): Seen[] {
      return history
        .slice(history.findLastIndex(({ what }) => what === 'turned') + 1)
        .flatMap((each) =>
          each.what === 'seen' && isKnown(each) && each.loadId === loadId && each.barrel === memory.barrel()
            ? each
            : [],
        );
    },
    /** Where groups were seen to hit or miss as they would with the velocity of now: a shot or two are soon forgotten. */
    seen(loadId: string): Seen[] {
      const measured = history.findLastIndex((each) => each.what === 'measured' && each.loadId === loadId);
      return memory
        .shots(loadId)
        .filter((each) => each.shotCount >= SHOTS_OF_GROUP && history.indexOf(each) > measured);
    },
    velocityOf(loadId: string): KnownVelocity {
      const isOfLoad = (each: Velocity) => each.loadId === loadId;
      /** A velocity keeps no barrel: it is that of its time, on whichever phone somebody told of that. */
      const barrelSaidAt = (then: Happening) =>
        findLast('barrel', (each) => history.indexOf(each) < history.indexOf(then))?.barrel ?? 0;
      const entered = findLast('measured', isOfLoad);
      const sessions = history.filter(
        (each): each is Recorded =>
          each.what === 'recorded' &&
          isKnown(each) &&
          isOfLoad(each) &&
          barrelSaidAt(each) === memory.barrel(),
      );
      const recorded = sessions.at(-1);
      const { barrel = 0, temperatureC } = entered ?? {};
      const barrelSaid = entered ? barrelSaidAt(entered) : 0;
      const isLater = recorded && (!entered || history.indexOf(recorded) > history.indexOf(entered));
      return {
        isOfBarrel: barrel === barrelSaid ? barrel === memory.barrel() : null,
        temperatureC,
        sessionsFps: sessions.map(({ fps }) => fps),
        measuredSinceFps: isLater ? recorded.fps : undefined,
      };
    },
  };
  return memory;
}

export type Memory = ReturnType<typeof createMemory>;
