const takes = () => true;

/** Lets a whole area act for the one control in it, without being a control of its own. */
export const pressArea = (press: () => void): object => ({
  onStartShouldSetResponder: takes,
  onResponderRelease: press,
});

/** For a control within such an area: its own presses stay its own. */
export const keepsItsPresses: object = { onStartShouldSetResponder: takes };
