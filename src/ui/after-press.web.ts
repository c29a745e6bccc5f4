let followed: Document | null = null;
/** Whether a mouse or finger is down. */
let isPressing = false;

const follow = ({ type }: Event) => {
  isPressing = type === 'mousedown';
};

export function followPresses(): void {
  if (followed === document) return;
  followed = document;
  for (const type of ['mousedown', 'mouseup']) document.addEventListener(type, follow, true);
}

/**
 * For what moves the page when a field is left. The press that left it would otherwise end beside the button that it
 * began on, and the browser takes it for none.
 */
export function afterPress(run: () => void): void {
  if (isPressing) document.addEventListener('mouseup', () => setTimeout(run), { capture: true, once: true });
  else run();
}
