import { addNetworkStateListener } from 'expo-network';

export interface Network {
  /** Tells when the phone has a way to the internet again, without asking anybody; gives the function that removes it. */
  onReturn(listener: () => void): () => void;
}

export const network: Network = {
  onReturn(listener) {
    let wasThere = true;
    // Android also tells of each change in speed, say.
    const subscription = addNetworkStateListener(({ isConnected, isInternetReachable }) => {
      const isThere = isInternetReachable ?? isConnected ?? false;
      const isBack = isThere && !wasThere;
      wasThere = isThere;
      if (isBack) listener();
    });
    return () => subscription.remove();
  },
};
