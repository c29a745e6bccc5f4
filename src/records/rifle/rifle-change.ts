import type { DocumentChange } from '../../document/document-store';
import { nowAfter } from '../../shared/times';
import type { RifleProfile } from '../record-types';
import { scopePartOf } from './mounted';

/** What its owner has said of a rifle, beside what they typed. */
export const saidOfRifle =
  (id: string, said: Partial<RifleProfile>): DocumentChange =>
  (document) => ({
    ...document,
    rifles: document.rifles.map((each) => (each.id === id ? { ...each, ...said } : each)),
  });

/** The owner's word that each of the rifles with this scope has one of that name: what is done with one says nothing of the others. */
export const withOwnScopes =
  (scopePart: string | undefined): DocumentChange =>
  (document) => ({
    ...document,
    rifles: document.rifles.map((rifle) =>
      scopePart && scopePartOf(rifle) === scopePart
        ? { ...rifle, ownScope: scopePart, updatedAt: nowAfter(rifle.updatedAt) }
        : rifle,
    ),
  });

/** The owner's word on where the scope is zeroed, after its record had it elsewhere. */
export const withZeroDistance =
  (id: string, zeroDistanceM: number): DocumentChange =>
  (document) => ({
    ...document,
    rifles: document.rifles.map((rifle) =>
      rifle.id === id ? { ...rifle, zeroDistanceM, updatedAt: nowAfter(rifle.updatedAt) } : rifle,
    ),
  });
