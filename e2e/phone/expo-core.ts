type Listener = (...values: unknown[]) => void;

/** What every native module and object of Expo can do. */
export class EventEmitter {
  private readonly listeners = new Map<string, Set<Listener>>();
  addListener(name: string, listener: Listener) {
    this.listeners.set(name, (this.listeners.get(name) ?? new Set()).add(listener));
    return { remove: () => this.removeListener(name, listener) };
  }
  removeListener(name: string, listener: Listener) {
    this.listeners.get(name)?.delete(listener);
  }
  removeAllListeners(name: string) {
    this.listeners.delete(name);
  }
  listenerCount(name: string) {
    return this.listeners.get(name)?.size ?? 0;
  }
  emit(name: string, ...values: unknown[]) {
    for (const listener of [...(this.listeners.get(name) ?? [])]) listener(...values);
  }
}
export class NativeModule extends EventEmitter {}
export class SharedObject extends EventEmitter {
  release() {}
}
export class SharedRef extends SharedObject {}

export const nativeModule = <Members extends object>(members: Members) =>
  Object.assign(new NativeModule(), members);
