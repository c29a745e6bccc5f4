/*
 * Offers the retry button for synchronising and, after a press without a connection, tells the
 * owner to reconnect.
 */
import { useState } from 'react';
import { useStore } from 'zustand';
import { useCore } from '../../../core/core-context';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice } from '../../../ui/strong/panels';
import { useBench } from '../bench-context';

const RECONNECT = 'Reconnect this device, then retry reconciliation.';

export function RetrySync() {
  const { sync } = useBench();
  const isBusy = useStore(sync, (state) => state.isBusy);
  const isOnline = useStore(useCore().session, ({ transportOnline }) => transportOnline);
  // Stays true once pressed, so the hint depends on the connection from then on: it goes when the
  // server is heard and returns if the connection drops again.
  const [wasPressed, setPressed] = useState(false);
  const retry = () => {
    setPressed(true);
    sync.retry();
  };
  return (
    <>
      <LdButton disabled={isBusy} label={isBusy ? 'CONNECTING…' : 'RETRY'} onPress={retry} />
      {wasPressed && !isOnline && <LdNotice>{RECONNECT}</LdNotice>}
    </>
  );
}
