import { StyleSheet } from 'react-native';
import { getDocIcon } from '../../services/references/documentIcons.ts';
import { AppImage } from '../pictures/AppImage.tsx';
import { radius } from '../theme/theme.ts';

/** An icon for the type of a document. */
export const DocumentPicture = ({ fileName }: { fileName: string }) => (
  <AppImage source={getDocIcon(fileName)} style={styles.picture} />
);

const styles = StyleSheet.create({
  picture: { width: 42, height: 42, borderRadius: radius.m, backgroundColor: 'transparent' },
});
