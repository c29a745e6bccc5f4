import { useLayoutEffect } from 'react';
import { Modal, type ModalProps, Platform } from 'react-native';
import { ignoreSecondTap } from '../shared/second-tap';
import { SecondTapGuard } from './SecondTapGuard';

/** What lies over everything else: nothing behind it can be pressed, read out or reached with Tab. */
export function Overlay({ animationType, children, visible = true, ...modal }: ModalProps) {
  useLayoutEffect(() => {
    if (!visible) return;
    ignoreSecondTap();
    return ignoreSecondTap;
  }, [visible]);
  return (
    <Modal
      {...modal}
      // The browser's modal takes Escape, the back button and the focus only after its own animation.
      animationType={Platform.OS === 'web' ? 'none' : animationType}
      visible={visible}
    >
      {children}
      <SecondTapGuard />
    </Modal>
  );
}
