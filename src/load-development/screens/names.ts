import type { DevelopmentProjectile } from '../model/records/plan-types';

export const projectileName = ({ manufacturer, model, weightGrains }: DevelopmentProjectile): string =>
  `${manufacturer} ${model} ${weightGrains} gr`;

export const shownTime = (time: string): string => new Date(time).toLocaleString();
