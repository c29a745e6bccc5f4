import type { EntityProjection } from '../../commands/projections';

export type Projection = Pick<
  EntityProjection,
  'entityType' | 'entityId' | 'planId' | 'operation' | 'snapshot' | 'snapshotHash'
>;

/**
 * The records that phones sent whole, or deleted, in their latest version: by the server's word for their kind, a bar and
 * their id. What they say has been taken over already.
 */
export type Projections = ReadonlyMap<string, Projection>;

/** Whether a phone sent the record itself. Nothing is made in its place. */
export type IsSent = (entityType: string, id: string) => boolean;

export const sentIn =
  (projections: Projections): IsSent =>
  (entityType, id) =>
    projections.has(`${entityType}|${id}`);
