import { createStore } from 'zustand/vanilla';
import type { Toast } from './toast';

const SHOWN_MS = 2500;

export const toastStore = createStore<{ text: string | null }>(() => ({ text: null }));

let timer: ReturnType<typeof setTimeout>;

export const toast: Toast = {
  show(text) {
    clearTimeout(timer);
    toastStore.setState({ text });
    timer = setTimeout(() => toastStore.setState({ text: null }), SHOWN_MS);
  },
};
