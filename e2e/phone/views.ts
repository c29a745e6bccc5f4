import type { Globals } from './engine';

/** The phone's screen in density-independent pixels, with the bars that lie over the app. */
export const SCREEN = { width: 412, height: 915, statusBar: 32, navigationBar: 24 };
const FRAME = {
  x: 0,
  y: SCREEN.statusBar,
  width: SCREEN.width,
  height: SCREEN.height - SCREEN.statusBar - SCREEN.navigationBar,
};
const MEASURES = [FRAME.x, FRAME.y, FRAME.width, FRAME.height] as const;

interface Props extends Record<string, unknown> {
  text?: string;
  accessibilityLabel?: string;
  accessibilityState?: { disabled?: boolean };
}

/** One of the phone's views. A changed one is a new object with the old tag. */
export interface View {
  tag: number;
  kind: string;
  props: Props;
  handle: unknown;
  children: View[];
}

type Measured = (...values: number[]) => void;

export const textOf = ({ kind, props, children }: View): string =>
  kind === 'RCTRawText' ? (props.text ?? '') : children.map(textOf).join('');

/** The views and all that they hold, without the hidden ones. */
function* within(views: readonly View[]): Generator<View> {
  for (const view of views) {
    if (view.props.display === 'none') continue;
    yield view;
    yield* within(view.children);
  }
}

/** No view is laid out here: each fills the place between the phone's bars. */
const measuring = {
  measure: (_: View, done: Measured) => done(...MEASURES, FRAME.x, FRAME.y),
  measureInWindow: (_: View, done: Measured) => done(...MEASURES),
  measureLayout: (_: View, _within: View, _failed: () => void, done: Measured) => done(...MEASURES),
  getBoundingClientRect: () => MEASURES,
};

/** The native side of React Native's renderer: it holds the views, and tells the app what happens to them. */
export function installViews(globals: Globals) {
  let shown: View[] = [];
  let dispatch = (_handle: unknown, _event: string, _payload: object) => {};
  const laidOut = new Set<number>();
  const changed = (view: View, change: Partial<View>): View => ({ ...view, ...change });

  const send = (view: View, event: string, payload: object = {}) =>
    dispatch(view.handle, event, { target: view.tag, ...payload });

  /** Every new view learns its place. */
  function layOut(): void {
    for (const view of [...within(shown)]) {
      if (laidOut.has(view.tag)) continue;
      laidOut.add(view.tag);
      if (view.kind === 'RNCSafeAreaProvider') {
        const insets = { top: SCREEN.statusBar, right: 0, bottom: SCREEN.navigationBar, left: 0 };
        send(view, 'topInsetsChange', { insets, frame: { ...SCREEN, x: 0, y: 0 } });
      }
      if (view.props.onLayout) send(view, 'topLayout', { layout: FRAME });
    }
  }

  globals.nativeFabricUIManager = {
    createNode: (tag: number, kind: string, _root: number, props: Props, handle: unknown): View => ({
      tag,
      kind,
      props: { ...props },
      handle,
      children: [],
    }),
    cloneNode: (view: View) => changed(view, {}),
    cloneNodeWithNewChildren: (view: View, children: View[] = []) =>
      changed(view, { children: [...children] }),
    cloneNodeWithNewProps: (view: View, props: Props) =>
      changed(view, { props: { ...view.props, ...props } }),
    cloneNodeWithNewChildrenAndProps(view: View, ...given: [Props] | [View[], Props]) {
      const [children, props] = given.length === 2 ? given : [[], given[0]];
      return changed(view, { children: [...children], props: { ...view.props, ...props } });
    },
    createChildSet: () => [],
    appendChild(parent: View, child: View) {
      parent.children.push(child);
      return parent;
    },
    appendChildToSet: (set: View[], child: View) => void set.push(child),
    completeRoot(_root: number, set: View[]) {
      shown = [...set];
      setTimeout(layOut, 0);
    },
    registerEventHandler: (handler: typeof dispatch) => {
      dispatch = handler;
    },
    ...measuring,
    configureNextLayoutAnimation() {},
    sendAccessibilityEvent() {},
    setNativeProps() {},
    setIsJSResponder() {},
    dispatchCommand() {},
    unstable_DefaultEventPriority: 32,
    unstable_DiscreteEventPriority: 2,
    unstable_ContinuousEventPriority: 8,
    unstable_IdleEventPriority: 268435456,
    unstable_getCurrentEventPriority: () => 32,
  };
  return {
    all: () => [...within(shown)],
    send,
    /** What the app asks of views that it holds. */
    NativeDOMCxx: { ...measuring, linkRootNode: () => ({}), setNativeProps() {} },
    /** Nobody watches what moves: every order is taken, and nothing is drawn. */
    NativeAnimatedModule: new Proxy({}, { get: () => () => {} }),
  };
}
