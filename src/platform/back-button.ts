import { BackHandler } from 'react-native';

export interface BackButton {
  /**
   * Asks the handler at each press; the newest handler first, and the first that returns true ends the press.
   * Gives the function that removes it.
   */
  add(handler: () => boolean): () => void;
  exitApp(): void;
}

export const backButton: BackButton = {
  add(handler) {
    const subscription = BackHandler.addEventListener('hardwareBackPress', handler);
    return () => subscription.remove();
  },
  exitApp: () => BackHandler.exitApp(),
};
