import { RADIANS_PER_MOA } from '../../ballistics/angles';
import { dialText } from '../../ballistics/dial-text';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { DocumentSettings, LocalData, StoredRecord } from '../../document/local-data';
import { asHeld } from '../../records/charges/held-rounds';
import { linkedLoadThen } from '../../records/names/load-then';
import type { RifleProfile } from '../../records/record-types';
import { clickTextOf } from '../../records/rifle/scope-click';
import { nameOfBox } from '../../records/rounds/boxes';
import { recipeWhenFired, roundThen } from '../../records/rounds/former-recipes';
import { firedAt, whenFiredText } from '../../records/shot-time';
import { roundTo } from '../../shared/numbers';
import { membersOf, numberOr, numberOrNull, type Stored, textOf } from '../../shared/stored-values';
import { dayText } from '../../shared/times';
import { distanceFirst, distanceText, moaFirst, pressureFirst, temperatureFirst } from '../../shared/units';
import { inChosenUnits, withChosenUnits } from '../../shared/units-in-text';
import { counted } from '../../shared/words';
import { findShot, observationsOf } from '../ledger/ledger-lookup';
import type { UsedSolutionShotEvent } from '../ledger/ledger-types';
import { effectiveObservationForShot } from '../ledger/shot-results';
import { exceptionsIn } from './dope-exceptions';
import { formerRoundsNote } from './entry/other-rounds';
import { shotOfRecord } from './entry/save-result';
import { asKnownNow, type Shots } from './flight-ledger';
import { writtenDayIn } from './learned/sent-shot';
import { SHOTS_OF_GROUP } from './learned/told-miss';
import { type OfWind, ofWind } from './learned/wind-then';
import { sizeText } from './result-cards';
import { formerClick, formerClickText, formerZeroText, zeroOfShot } from './scope/former-setup';
import {
  airOfShot,
  clicksFirst,
  dialOnTurret,
  impactText,
  type ListCard,
  measuredThen,
  slopeText,
  type Turret,
  windOfShot,
} from './shot-texts';
import { knownZeroings } from './zero/shown-zeroings';

export type Told = Shots & Pick<LocalData, 'settings'>;
type Sent = Told & Pick<LocalData, 'loads'>;

function shotIn(calibration: LocalData['calibration'], recordId: string): UsedSolutionShotEvent | undefined {
  const shotEventId = shotOfRecord({ calibration }, recordId);
  return shotEventId === undefined ? undefined : findShot(calibration, shotEventId);
}

/** The load of a flat record, with what was in its rounds. One that came with its load from a file tells nothing of these. */
export const loadOfResult = (document: LocalData, record: Stored): string =>
  linkedLoadThen(document, record.loadId, (load) => {
    const shot = knownShotOf(record, document);
    const held = shot && effectiveObservationForShot(document.calibration, shot.id);
    if (shot) return roundThen(asHeld(shot.snapshot.load, held ?? {}), load);
    const { observedAt, createdAt } = record;
    const isOfFile = textOf(createdAt) <= textOf(load.createdAt);
    return isOfFile
      ? null
      : recipeWhenFired(load, { createdAt: textOf(createdAt), capturedAt: textOf(observedAt) });
  });

/** At which slope a flat record's shot went, also where that stayed with somebody else; 0 where nobody knows. */
const slopeOf = (calibration: LocalData['calibration'], record: Stored) => ({
  shotAngleDeg: numberOr(
    (shotIn(calibration, textOf(record.id))?.snapshot.environment ?? membersOf(record.firedFor)).shotAngleDeg,
    0,
  ),
});

interface Angles {
  elevationMoa: unknown;
  windMoa: unknown;
  /** What stands in place of the second one, where a wind that was misjudged has made it. */
  ofWind?: OfWind | null;
}

/** The angles of a flat record: as its shot was dialled, by what a click is known to be now, unless somebody has edited them. */
export function anglesOf(record: Stored, document: Told): Angles {
  const { calibration } = document;
  const { elevationMoa, windMoa, firedFor } = record;
  const resultIn = (ledger: LocalData['calibration']) => {
    const shot = shotIn(ledger, textOf(record.id));
    const observation = shot && effectiveObservationForShot(ledger, shot.id);
    const { elevation, wind } = observation?.observedCorrection ?? {};
    return shot && { shot, observation, elevationMoa: elevation?.moa, windMoa: wind?.moa };
  };
  const saved = resultIn(calibration);
  if (!saved) return { elevationMoa, windMoa, ofWind: sentOfWind(firedFor) };
  if (saved.elevationMoa !== elevationMoa || saved.windMoa !== windMoa) return { elevationMoa, windMoa };
  const { shot, observation, ...angles } = resultIn(asKnownNow(document, calibration))!;
  return { ...angles, ofWind: observation && ofWind({ shot, observation }) };
}

/** What its sender’s phone knew of the wind of a result that came in a file. */
function sentOfWind(firedFor: unknown): OfWind | null {
  const { why, windMoa } = membersOf(membersOf(firedFor).ofWind);
  return why ? { why: textOf(why), windMoa: numberOrNull(windMoa) } : null;
}

/** With what is known by now of the scope and rounds that it was fired with. */
export const knownShotOf = ({ id }: Stored, document: Told) =>
  shotIn(asKnownNow(document, document.calibration), textOf(id));

/** From which former zero the clicks of a flat record count; empty where it is today's. */
export function formerZeroOf(
  record: Stored,
  document: Told,
  now: Partial<RifleProfile>,
  isKept = false,
): string {
  const shot = knownShotOf(record, document);
  const { zeroDistanceM, formerZero } = membersOf(record.firedFor);
  const then = shot
    ? zeroOfShot(shot)
    : { at: textOf(record.createdAt), zeroDistanceM: numberOr(zeroDistanceM, 0) };
  // What its sender has said of it holds for good: that zero is nobody's here.
  return formerZeroText(then, now, knownZeroings(document), isKept) || textOf(formerZero);
}

/** "spring '22", where its shooter or sender knows no more of a flat record's day. */
function writtenDayOf(record: Stored, calibration: LocalData['calibration']): string {
  const shot = shotIn(calibration, textOf(record.id));
  return shot ? textOf(shot.snapshot.writtenDay) : writtenDayIn(record);
}

/** When a flat record's shot was fired; empty where nobody knows. */
function dayOf(record: Stored, calibration: LocalData['calibration']): string {
  const shot = shotIn(calibration, textOf(record.id));
  // A day alone would be that before, west of Greenwich.
  const time = shot ? firedAt(shot) : `${textOf(record.observedAt).slice(0, 10)}T12:00`;
  return writtenDayOf(record, calibration) || (Number.isNaN(Date.parse(time)) ? '' : dayText(time));
}

/** The same as it stands in lists. */
export const dayInList = (record: Stored, { calibration }: Pick<LocalData, 'calibration'>): string =>
  writtenDayOf(record, calibration) || textOf(record.observedAt);

/** Whether nobody measured where it hit: the shooter dialled until it was the centre. */
function isDialled(calibration: LocalData['calibration'], { id, createdAt }: Stored): boolean {
  const shot = shotIn(calibration, textOf(id));
  const results = shot ? observationsOf(calibration, shot.id) : [];
  const told = results.find(({ observedAt }) => observedAt === createdAt);
  return told?.rawEvidence.method === 'dialled_to_centre';
}

const radians = (angleMoa: unknown): number => numberOr(angleMoa, Number.NaN) * RADIANS_PER_MOA;

/** What tells one flat record from the next: where the group was, and the clicks that would have centred it. */
export function recordFacts(record: Stored, document: Told, isBoxTold = true): string[] {
  // One that came from a spoken note holds 0 for what nobody has measured.
  if (record.confirmed === false) return ['not confirmed'];
  const [vertical, horizontal] = [record.impactVerticalCm, record.impactHorizontalCm].map(numberOrNull);
  const rifle = document.rifles.find(({ id }) => id === record.rifleId);
  const { elevationMoa, windMoa, ofWind } = anglesOf(record, document);
  const id = textOf(record.id);
  const exception = exceptionsIn(document).get(id);
  const slope = slopeOf(document.calibration, record);
  const formerZero = rifle ? inChosenUnits(formerZeroOf(record, document, rifle), document.settings) : '';
  const shot = knownShotOf(record, document);
  const windRad = ofWind ? null : radians(windMoa);
  const dial = rifle && dialOnTurret(rifle, radians(elevationMoa), windRad, shot?.actualInitialDial);
  const known = measuredThen(record, shot?.snapshot);
  const air = inChosenUnits(airOfShot(known), document.settings);
  const box = nameOfBox({ ...shot?.snapshot });
  const click = shot && rifle && !exception ? formerClick(shot, rifle) : '';
  const centredBy = [dial, click && `clicks of ${clickTextOf(rifle!)}`, air].filter(Boolean).join(' ');
  return [
    exception?.brief ?? [],
    isBoxTold && box ? `from “${box}”` : [],
    slopeText(slope) || [],
    inChosenUnits(windOfShot({ ...known, ...slope }), document.settings) || [],
    vertical == null || horizontal == null || isDialled(document.calibration, record)
      ? []
      : inChosenUnits(impactText(vertical, horizontal), document.settings),
    // Whoever looks for an old hit remembers the clicks of then.
    click
      ? `dialled ${dialText(shot!.actualInitialDial.elevationClicks, shot!.actualInitialDial.windClicks)} clicks of ${click}`
      : [],
    !exception && dial ? `${ofWind ? 'right height' : 'centred'} by ${centredBy}${formerZero}` : [],
  ].flat();
}

/** What the rounds of a box hit, as far as somebody has said that a shot came from it: "300 m on 1 May: 5 shots, 2 cm LOW". */
export const hitsOfBox = (document: Told, boxId: string): string[] =>
  document.dopeRecords.flatMap((record) => {
    const shot = knownShotOf(record, document);
    if (shot?.snapshot.fromBox?.id !== boxId || !isPersonalItemVisible(record)) return [];
    const { shotCount, size } = effectiveObservationForShot(document.calibration, shot.id)?.group ?? {};
    const distance = distanceText(numberOr(record.distanceM, 0), document.settings);
    const facts = [
      shotCount && counted(shotCount, 'shot'),
      size && sizeText(size, document.settings),
      ...recordFacts(record, document, false),
    ];
    return `${distance} ${whenFiredText(shot)}: ${facts.filter(Boolean).join(', ')}`;
  });

/** A shot or two confirm nothing. */
function confirmedBy({ id, firedFor }: StoredRecord, { calibration }: Told): string {
  const shot = shotIn(calibration, id);
  const group = shot ? effectiveObservationForShot(calibration, shot.id)?.group : membersOf(firedFor).group;
  const shotCount = numberOr(membersOf(group).shotCount, SHOTS_OF_GROUP);
  return shotCount < SHOTS_OF_GROUP ? `by ${counted(shotCount, 'shot')}` : 'confirmed';
}

type First = (told: string, value: number | number[], settings: DocumentSettings) => string;

/** A flat record, which an older release or an imported profile may have left without some of its numbers. */
export function dopeRecordCard(record: StoredRecord, document: Sent, turret: Turret): ListCard {
  const { settings } = document;
  const exception = exceptionsIn(document).get(record.id);
  // One that came from a spoken note holds 0 for a correction that nobody has measured.
  const standing =
    exception?.brief ?? (record.confirmed === false ? 'not confirmed' : confirmedBy(record, document));
  const { elevationMoa, ofWind, ...observed } = anglesOf(record, document);
  const { windMoa } = ofWind ?? observed;
  const windRad = ofWind?.windMoa === null ? null : radians(windMoa);
  const fired = knownShotOf(record, document)?.actualInitialDial;
  const clicks = clicksFirst(turret, radians(elevationMoa), windRad, fired);
  const rounded = (value: unknown, decimals = 1) =>
    typeof value === 'number' ? roundTo(value, decimals) : value;
  const told = (value: unknown, unit: string, first: First) =>
    first(`${textOf(rounded(value)) || '—'} ${unit}`, numberOrNull(value) ?? [], settings);
  const moa = (value: unknown) => {
    const angle = numberOrNull(value);
    return angle == null ? '— MOA' : moaFirst(angle, settings);
  };
  const shown = (value: unknown) => textOf(rounded(value, 2)) || '—';
  const impact = isDialled(document.calibration, record)
    ? 'dialled to centre'
    : withChosenUnits(
        `impact V ${shown(record.impactVerticalCm)} cm / H ${shown(record.impactHorizontalCm)} cm`,
        settings,
      );
  const slope = slopeOf(document.calibration, record);
  const shot = knownShotOf(record, document);
  const known = measuredThen(record, shot?.snapshot);
  const wind = withChosenUnits(windOfShot({ ...known, ...slope }), settings);
  const day = dayOf(record, document.calibration);
  const load = document.loads.find(({ id }) => id === record.loadId);
  const formerRounds = !exception && shot ? formerRoundsNote(shot.snapshot, load) : '';
  const formerClick = !exception && clicks && shot ? formerClickText(shot, turret) : '';
  return {
    id: record.id,
    title: [told(record.distanceM, 'm', distanceFirst), slopeText(slope), standing].filter(Boolean).join(' '),
    lines: [
      exception?.text ??
        `${clicks}${moa(elevationMoa)} elevation${windRad === null ? '' : ` | ${moa(windMoa)} wind`}${withChosenUnits(formerZeroOf(record, document, turret), settings)}`,
      `${day && `${day} | `}${told(known.temperatureC, 'C', temperatureFirst)} | ${told(known.pressureHpa, 'hPa', pressureFirst)} | ${wind && `${wind} | `}${impact}`,
      ...[!exception && ofWind && withChosenUnits(ofWind.why, settings), formerRounds, formerClick]
        .filter((line) => !!line)
        .map(String),
    ],
  };
}
