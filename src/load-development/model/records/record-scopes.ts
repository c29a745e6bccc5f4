// Where a record belongs: each step narrows the one before.

export interface WorkspaceScope {
  accountId: string;
  rifleProjectileProfileId: string;
}

export interface RevisionScope extends WorkspaceScope {
  planId: string;
  revisionId: string;
}

export interface RunScope extends RevisionScope {
  runId: string;
}
