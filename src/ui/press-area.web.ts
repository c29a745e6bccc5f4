interface AreaEvent {
  target: Element;
  preventDefault(): void;
}

const isOnField = ({ target }: AreaEvent) => target.matches('input, textarea');

/**
 * Acts at the click, which ends a press. A finger that has left the screen is still to become one: a field that took the
 * focus before would open what there is to say of the last one, and the click would land on that.
 */
export const pressArea = (press: () => void): object => ({
  /** A press beside the control would first take the focus from it. */
  onMouseDown(event: AreaEvent) {
    if (!isOnField(event)) event.preventDefault();
  },
  onClick(event: AreaEvent) {
    if (!isOnField(event)) press();
  },
});

/** For a control within such an area: its own presses stay its own. */
export const keepsItsPresses: object = {
  onClick: (event: Event) => event.stopPropagation(),
};
