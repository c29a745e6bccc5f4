import { useWindowDimensions } from 'react-native';

const ROOMY_HEIGHT = 700;

/** A small phone: bars above one another would leave the page half of it. Where nothing has a size, there is room. */
export function useLowScreen(): boolean {
  const { height } = useWindowDimensions();
  return height > 0 && height < ROOMY_HEIGHT;
}
