import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useSubject } from '../../core/core-context';
import { Button, buttonStyles } from '../../ui/Button';
import { Empty } from '../../ui/Empty';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { connectLabel } from '../devices/ble-device';
import { createDevices } from '../devices/devices';
import { importStyles as styles } from './styles';

/** Looks for Bluetooth devices, and connects to one of them. */
export function BluetoothDevices() {
  const { state, connecting, scanBluetooth, connectBluetooth, disconnectBluetooth } =
    useSubject(createDevices);
  const { bleDevices, bleScanning, connectedDeviceId, deviceStatusText } = useStore(state);
  const isConnecting = useStore(connecting) !== null;
  return (
    <>
      <View style={buttonStyles.buttonRow}>
        <Button
          disabled={bleScanning}
          label={bleScanning ? 'SCANNING...' : 'SCAN BLUETOOTH'}
          onPress={scanBluetooth}
          style={buttonStyles.buttonGrow}
        />
        {connectedDeviceId && (
          <Button
            label="DISCONNECT"
            onPress={disconnectBluetooth}
            style={buttonStyles.buttonGrow}
            variant="danger"
          />
        )}
      </View>
      <Text aria-live="polite" style={styles.deviceStatus}>
        {deviceStatusText}
      </Text>
      {bleDevices.map((device) => {
        const { id, name, vendor, rssi } = device;
        return (
          <View
            key={id}
            style={[cardStyles.recordCard, id === connectedDeviceId && cardStyles.recordCardActive]}
          >
            <Text style={textStyles.cardTitle}>{name}</Text>
            <Text style={textStyles.cardMeta}>{vendor}</Text>
            <Text style={styles.deviceId}>
              {id} | RSSI {rssi ?? '-'}
            </Text>
            <Button
              disabled={isConnecting || connectedDeviceId !== null}
              label={connectLabel(device, connectedDeviceId)}
              onPress={() => connectBluetooth(device)}
              variant="secondary"
            />
          </View>
        );
      })}
      {bleDevices.length === 0 && <Empty text="No supported sensor advertisement has been selected." />}
    </>
  );
}
