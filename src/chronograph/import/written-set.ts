import type { FromBox } from '../../records/rounds/boxes';
import { isRecord, listOf, numberOrNull, type Stored, textOf } from '../../shared/stored-values';
import { placesOf } from '../left-out';
import { writtenAnalysis } from '../session-analysis';
import type { WrittenTexts } from '../written-velocities';
import type { ChronographImportDraft } from './import-file';

/** What was typed in place of a file. It is kept until its owner saves or discards it, with what they have said of it in its review. */
export interface WrittenSet extends WrittenTexts {
  said?: Said;
}

/** Beside the texts that it was said of: who goes back to them has called them right. */
interface Said extends WrittenTexts, Pick<ChronographImportDraft, 'targetLoadId' | 'fromBox'> {
  /** Wherever they stand in a corrected list. */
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
  said: {
    ...textsOf({ ...set }),
    targetLoadId,
    fromBox,
    leftOutFps: leftOut.map((place) => analysis.rawVelocitiesFps[place]!),
  },
});

/** The review as it was left. */
export function asSaid(draft: ChronographImportDraft, said: Said | undefined): ChronographImportDraft {
  if (!said) return draft;
  const { leftOutFps, targetLoadId, fromBox } = said;
  const { rawVelocitiesFps } = draft.analysis;
  const places = placesOf(leftOutFps, rawVelocitiesFps);
  const leftOut = places.length < rawVelocitiesFps.length ? places : [];
  return { ...draft, targetLoadId, fromBox, leftOut, analysis: writtenAnalysis(rawVelocitiesFps, leftOut) };
}

const textsOf = ({ velocities, firedOn, temperatureC }: Stored): WrittenTexts => ({
  velocities: textOf(velocities),
  firedOn: textOf(firedOn),
  temperatureC: textOf(temperatureC),
});

/** What was kept when the app ended. */
export function keptSet(kept: unknown): WrittenSet | null {
  if (!isRecord(kept)) return null;
  const { said } = kept;
  if (!isRecord(said)) return textsOf(kept);
  return {
    ...textsOf(kept),
    said: {
      ...textsOf(said),
      targetLoadId: textOf(said.targetLoadId) || null,
      fromBox: said.fromBox as FromBox | undefined,
      leftOutFps: listOf(said.leftOutFps).flatMap((fps) => numberOrNull(fps) ?? []),
    },
  };
}
