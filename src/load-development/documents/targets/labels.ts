import { isByTheApp, labelText, variedAt } from '../../model/plans/point-words';
import {
  type ChargeWarnings,
  chargeLine,
  loadedLine,
  type RoundCharge,
  roundCharges,
  unloadedText,
} from '../../model/plans/round-charge';
import { depthBlank } from '../../model/plans/round-lengths';
import { bulletName } from '../../model/plans/workspace';
import type {
  DevelopmentRevision,
  DevelopmentStep,
  DevelopmentTestPoint,
  RifleProjectileProfile,
} from '../../model/records/plan-types';
import type { DevelopmentRun } from '../../model/records/run-types';
import { roundsAsHeld } from '../../model/runs/held-charge';
import { chargeText } from '../../model/values/quantity';

/** What a cell says of its rounds. */
export interface CellTexts {
  /** In large print: what is tested there, and beside that what else is in the rounds. */
  readonly headline: readonly string[];
  /** What is shot there, as the owner entered it. */
  readonly purposeLabel: string;
  /** Whether the owner could have written anything there. */
  readonly isOwnWords?: boolean;
  /** "41.5 gr Kestrel N 150". */
  readonly charge?: string;
  /** "ABOVE THE PUBLISHED 40.9 gr": who reads the paper doesn't see the app's warnings. */
  readonly warning?: string;
  /** The same where it is so of the rounds themselves, and not of what is written beside them: nobody may fire them. */
  readonly danger?: string;
  /** "NOTED: “dropped 41.6 gr twice”": however long it is, no warning is drawn smaller for it. */
  readonly noted?: string;
}

/** What there is to say of the rounds, by test point. */
export interface SaidOfRounds {
  warnings?: ChargeWarnings;
  /** Why nobody may fire them. */
  notToFire?: ChargeWarnings;
  /** What was noted of the rounds in their boxes. */
  noted?: ChargeWarnings;
}

/** `results`: of the run that the target is for, whose rounds may hold something else than planned. */
export function cellTexts(
  revision: DevelopmentRevision,
  step: DevelopmentStep,
  { warnings, notToFire, noted: notes }: SaidOfRounds,
  results: DevelopmentRun['results'] = [],
): (point: DevelopmentTestPoint) => CellTexts {
  const rounds = new Map(
    roundsAsHeld(roundCharges(revision, step), results).map((round) => [round.point.id, round]),
  );
  const blank = depthBlank(revision, step);
  return (point) => {
    const { text, isOwnWords } = variedAt(point);
    const round = rounds.get(point.id);
    const charge = round && [loadedLine(round), blank].filter(Boolean).join(' · ');
    const danger = notToFire?.[point.id];
    const warning = danger ?? warnings?.[point.id];
    const noted = notes?.[point.id];
    return {
      headline: round
        ? headlineOf(text, round, [round.seated || blank, round.jammed].filter(Boolean).join(' · '))
        : [text],
      purposeLabel: text,
      ...(isOwnWords && { isOwnWords }),
      ...(charge && { charge }),
      ...(warning && { warning }),
      ...(danger && { danger }),
      ...(noted && { noted }),
    };
  };
}

/** A charge is what is tested on a ladder of them, and where nothing varies. "Point 1" tells a shooter nothing. */
function headlineOf(tested: string, round: RoundCharge, seated: string): string[] {
  const isUnloaded = unloadedText(round) !== '';
  if (!round.charge && !isUnloaded) return [tested];
  const loaded = isUnloaded ? [chargeLine(round)] : [chargeText(round.charge)!, round.powder];
  const isCharge = round.by === 'value' || isByTheApp(tested);
  const lines = isCharge ? [...loaded, seated] : [tested, ...(seated ? [loaded.join(' '), seated] : loaded)];
  return lines.filter(Boolean);
}

/**
 * The small text beneath it: "Point 2 · POWDER 41.5 gr Kestrel N 150 · 5 SHOTS". Where a warning or note stands above, it says what else is shot
 * there: "Point 2 · 20 thou · 5 SHOTS".
 */
export function cellLabel(
  label: string,
  plannedShots: number,
  { purposeLabel, charge, isOwnWords, warning, noted }: CellTexts,
): string {
  const beside =
    warning || noted
      ? labelText(purposeLabel, { text: purposeLabel, isOwnWords })
      : charge && !isOwnWords && `POWDER ${charge}`;
  const name = labelText(label, { text: purposeLabel, isOwnWords });
  return [...new Set([name, beside, `${plannedShots} SHOTS`])].filter(Boolean).join(' · ');
}

export const workspaceLabels = ({ rifle, projectile }: RifleProjectileProfile) => ({
  rifleLabel: rifle.name,
  projectileLabel: bulletName(projectile),
});
