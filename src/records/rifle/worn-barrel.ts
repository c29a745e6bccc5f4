import type { DocumentChange } from '../../document/document-store';
import { nowAfter } from '../../shared/times';
import type { RifleProfile } from '../record-types';
import { withFormer } from './barrel';
import { saidOfRifle } from './rifle-change';
import { withoutLast } from './wrong-barrel';

// A worn barrel was replaced by one just like it: nothing that a form shows tells the two apart, so its owner says so.

const changed =
  (id: string, said: (rifle: RifleProfile) => Partial<RifleProfile>): DocumentChange =>
  (document) => {
    const rifle = document.rifles.find((each) => each.id === id);
    return rifle
      ? saidOfRifle(id, { ...said(rifle), updatedAt: nowAfter(rifle.updatedAt) })(document)
      : document;
  };

export const withNewBarrel = (id: string): DocumentChange =>
  changed(id, (rifle) => ({
    formerBarrels: withFormer(rifle, nowAfter(rifle.updatedAt), { isWorn: true }),
    correctedLength: undefined,
  }));

/** Where its owner has said so by mistake. */
export const withSameBarrel = (id: string): DocumentChange =>
  changed(id, (rifle) => {
    const former = rifle.formerBarrels?.at(-1);
    return former?.isWorn ? withoutLast(rifle, former) : {};
  });
