import { useWindowDimensions } from 'react-native';

const LOW = 480;

/** A phone on its side has no height for bars above one another, but width to put them beside each other. */
export function useLying(): boolean {
  const { width, height } = useWindowDimensions();
  return height < LOW && width > height;
}
