import { addNetworkStateListener } from 'expo-network';

export interface Network {
  /** Tells when the phone has a way to the internet again, without asking anybody; gives the function that removes it. */
  onReturn(listener: () => void): () => void;
}

export const network: Network = {
  onReturn(listener) {
    // An app that opens without a network hears only of its return. Android also tells of each change in speed, say.
    let wasThere = false;
    const subscription = addNetworkStateListener(({ isConnected, isInternetReachable }) => {
      const isThere = isInternetReachable ?? isConnected ?? false;
      const isBack = isThere && !wasThere;
      wasThere = isThere;
      if (isBack) listener();
    });
    return () => subscription.remove();
  },
};
