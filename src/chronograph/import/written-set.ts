import type { FromBox } from '../../records/boxes';
import { isRecord, listOf, membersOf, numberOrNull, textOf } from '../../shared/stored-values';
import { placesOf } from '../left-out';
import { writtenAnalysis } from '../session-analysis';
import type { WrittenTexts } from '../written-velocities';
import type { ChronographImportDraft } from './import-file';

/** What was typed in place of a file. It is kept until its owner saves or discards it, with what they have said of it in its review. */
export interface WrittenSet extends WrittenTexts {
  said?: Said;
}

/** Who corrects the list has said it of these velocities, wherever they stand by then. */
interface Said extends Pick<ChronographImportDraft, 'targetLoadId' | 'fromBox'> {
  leftOutFps: number[];
}

export const isWritten = (draft: ChronographImportDraft | null): boolean => draft?.source === 'manual';

export const isBegun = (set: WrittenSet | null): boolean =>
  set !== null && (set.velocities + set.firedOn).trim() !== '';

export const withSaid = (
  set: WrittenSet,
  { targetLoadId, fromBox, leftOut, analysis }: ChronographImportDraft,
): WrittenSet => ({
  ...set,
  said: { targetLoadId, fromBox, leftOutFps: leftOut.map((place) => analysis.rawVelocitiesFps[place]!) },
});

/** The review as it was left. */
export function asSaid(draft: ChronographImportDraft, said: Said | undefined): ChronographImportDraft {
  if (!said) return draft;
  const { leftOutFps, ...chosen } = said;
  const { rawVelocitiesFps } = draft.analysis;
  const places = placesOf(leftOutFps, rawVelocitiesFps);
  const leftOut = places.length < rawVelocitiesFps.length ? places : [];
  return { ...draft, ...chosen, leftOut, analysis: writtenAnalysis(rawVelocitiesFps, leftOut) };
}

/** What was kept when the app ended. */
export function keptSet(kept: unknown): WrittenSet | null {
  if (!isRecord(kept)) return null;
  const { velocities, firedOn, said } = kept;
  const { targetLoadId, fromBox, leftOutFps } = membersOf(said);
  return {
    velocities: textOf(velocities),
    firedOn: textOf(firedOn),
    ...(isRecord(said) && {
      said: {
        targetLoadId: textOf(targetLoadId) || null,
        fromBox: fromBox as FromBox | undefined,
        leftOutFps: listOf(leftOutFps).flatMap((fps) => numberOrNull(fps) ?? []),
      },
    }),
  };
}
