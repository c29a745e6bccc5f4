const takes = () => true;

/** In the browser a press beside the control would first take the focus from it. */
const keepsFocus: object = {
  onMouseDown(event: { target: Element; preventDefault(): void }) {
    if (!event.target.matches('input, textarea')) event.preventDefault();
  },
};

/** Lets a whole area act for the one control in it, without being a control of its own. */
export const pressArea = (press: () => void) => ({
  ...keepsFocus,
  onStartShouldSetResponder: takes,
  onResponderRelease: press,
});

/** For a control within such an area: its own presses stay its own. */
export const keepsItsPresses = { onStartShouldSetResponder: takes };
