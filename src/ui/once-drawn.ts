/** Runs it when what was just asked for is on the screen and has its place: that takes two frames. */
export function onceDrawn(run: () => void): void {
  requestAnimationFrame(() => requestAnimationFrame(run));
}
