import { useWindowDimensions } from 'react-native';

/** Also true for a phone at a zoom of 200 %. */
export const useIsNarrow = () => useWindowDimensions().width < 300;
