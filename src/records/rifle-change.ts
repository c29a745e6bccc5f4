import type { DocumentChange } from '../document/document-store';
import type { RifleProfile } from './record-types';

/** What its owner has said of a rifle, beside what they typed. */
export const saidOfRifle =
  (id: string, said: Partial<RifleProfile>): DocumentChange =>
  (document) => ({
    ...document,
    rifles: document.rifles.map((each) => (each.id === id ? { ...each, ...said } : each)),
  });
