import { barrels, cartridges, rifles } from './firearms';
import { mounting } from './mounting';
import { optics } from './optics';
import { projectiles } from './projectiles';
import { type SampleItem, sampleItem } from './sample-item';

/** Invented makers and models with plausible values: enough to search, page and filter in. */
export const SAMPLE_CATALOG: readonly SampleItem[] = [
  ...rifles,
  ...barrels,
  ...cartridges,
  ...projectiles,
  ...optics,
  ...mounting,
].map(sampleItem);
