/**
 * Types each PNG import as an image source that React Native accepts.
 */
declare module '*.png' {
  const image: import('react-native').ImageSourcePropType;
  export default image;
}
