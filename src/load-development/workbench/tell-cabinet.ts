import type { Core } from '../../core/core';
import type { LocalData } from '../../document/local-data';
import { type PublishedCharge, toldByPlans } from '../../records/charges/published/published-charges';
import { isSameContent } from '../../shared/same-content';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { withLands } from '../workflow/measured-lands';
import { NOTES_OF_ROUNDS, withRemarks } from '../workflow/noted-of-charges';
import { maximaToTell, publishedChargesIn } from '../workflow/published-by-plans';
import type { Workbench } from './workbench';

/** What tells what is published. */
const TELL_MAXIMA = ['rifles', 'begun', 'plans', 'profiles', 'revisions', 'parts', 'powders'] as const;

/** What other phones say is published by revisions of which this one hasn't heard yet. */
function untoldHere(
  { toldMaxima }: LocalData,
  { revisions }: Pick<LoadDevelopmentSnapshot, 'revisions'>,
): PublishedCharge[] {
  const known = new Set(revisions.map(({ id }) => id));
  return toldMaxima
    .filter(({ revisionId, mostGrains }) => mostGrains > 0 && !known.has(revisionId))
    .map(({ updatedAt: _, ...published }) => published);
}

/**
 * Nobody loads from a plan's page: whoever types a charge elsewhere is held to what the plans say is published, on whichever phone that
 * was said.
 */
export function tellCabinet({ documents }: Pick<Core, 'documents'>, workbench: Workbench): () => void {
  function tell(): void {
    const { snapshot } = workbench.getState();
    // A new phone has heard of its plans from another one before it holds them.
    if (snapshot.plans.length === 0) return;
    const document = documents.latest();
    const told = new Set(document.toldMaxima.map(({ id }) => id));
    const toTell = maximaToTell(snapshot).filter(({ id }) => !told.has(id));
    if (toTell.length > 0) {
      documents.update((current) => ({ ...current, toldMaxima: [...current.toldMaxima, ...toTell] }));
    }
    const publishedCharges = [
      ...withLands(withRemarks(publishedChargesIn(snapshot), snapshot), snapshot),
      ...untoldHere(document, snapshot),
    ];
    if (isSameContent(publishedCharges, toldByPlans(document.publishedCharges))) return;
    documents.update((current) => ({ ...current, publishedCharges }), false);
  }

  const stops = [
    workbench.subscribe(({ snapshot }, before) => {
      const isSame = ([...TELL_MAXIMA, ...NOTES_OF_ROUNDS] as const).every(
        (list) => snapshot[list] === before.snapshot[list],
      );
      if (!isSame) tell();
    }),
    documents.subscribe(({ document }, before) => {
      if (document.toldMaxima !== before.document.toldMaxima) tell();
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}
