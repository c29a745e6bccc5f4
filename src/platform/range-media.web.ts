import type { RangeMedia } from './range-media';
import { createRangeMediaControl } from './range-media-control';

export const rangeMedia: RangeMedia = {
  control: createRangeMediaControl(() => {
    throw new Error('A browser gets no presses of an earbud button.');
  }),
  requestNotificationPermission: async () => false,
};
