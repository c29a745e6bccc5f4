export type ProposalKind = 'reload' | 'dope' | 'profile' | 'note';

/** A record change that waits for the user's decision. */
export interface ProposalRecord {
  id: string;
  kind: ProposalKind;
  title: string;
  summary: string;
  payload: Record<string, unknown>;
  source: 'voice' | 'photo' | 'chat';
  status: 'pending' | 'approved' | 'rejected';
  imageUri?: string;
  createdAt: string;
}
