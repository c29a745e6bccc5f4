/*
 * Puts an accepted load into the command that tells the server of it. The recipe's components and
 * quantities go through the senders of accepted-load-members, the provenance becomes the source,
 * and the whole record travels along as a snapshot. Replaying the command changes nothing.
 */
import type { AcceptedLoad } from '../../model/records/outcome-types';
import type { DevelopmentQuantity } from '../../model/values/quantity';
import type { SeatingBasis } from '../quantities';
import type { ServerCommand } from '../server-command';
import { firstTime } from '../times';
import { sentComponent, sentQuantity } from './accepted-load-members';

/**
 * A measure that wasn't given stays null. The basis goes with the number, because coal, cbto and
 * jump are otherwise sent in the same form.
 */
const seating = (quantity: DevelopmentQuantity | null, basis: SeatingBasis) =>
  quantity && sentQuantity(quantity, basis);

export const acceptLoadFromDecision: ServerCommand<AcceptedLoad> = {
  type: 'accept_load_from_decision',
  // Each version has a key of its own, so two versions of one load don't share one.
  key: ({ loadVersionId }) => loadVersionId,
  // The record's creation dates the command; the time of acceptance goes separately, in the
  // payload.
  occurredAt: ({ createdAt }) => createdAt,
  // The rifle is taken from the workspace's receipt, not from the load. Empty interpretations and
  // comments are sent as null.
  payload(load, { receipt }) {
    const { recipe, provenance } = load;
    return {
      loadId: load.loadId,
      loadVersionId: load.loadVersionId,
      name: load.name,
      recipe: {
        rifleId: receipt.scope.rifleId,
        projectile: sentComponent(recipe.projectile),
        powder: sentComponent(recipe.powder),
        powderLotId: recipe.powderLotId,
        primerLotId: recipe.primerLotId,
        brassLotId: recipe.brassLotId,
        charge: sentQuantity(recipe.powderCharge),
        coal: seating(recipe.coal, 'coal'),
        cbto: seating(recipe.cbto, 'cbto'),
        jump: seating(recipe.jump, 'jump'),
        // Other phones take the load from here.
        recordSnapshot: load,
      },
      source: {
        planId: provenance.planId,
        revisionId: provenance.revisionId,
        analysisRunId: provenance.analysisRunId,
        decisionId: provenance.decisionId,
        candidateWindowId: provenance.candidateId,
        analysisInputHash: provenance.analysisInputHash,
        userInterpretation: provenance.userInterpretation || null,
        comments: provenance.comments || null,
      },
      notes: recipe.notes,
      contentHash: load.contentFingerprint,
      acceptedAt: firstTime(provenance.acceptedAt),
    };
  },
  mayDiffer: [],
  // The server lists accepted loads beside its history.
  replay() {},
};
