import { StyleSheet } from 'react-native';
import { radius } from '../../../design/theme.ts';
import { getDocIcon } from '../../services/references/documentIcons.ts';
import { AppImage } from '../pictures/AppImage.tsx';

/** An icon for the type of a document. */
export const DocumentPicture = ({ fileName }: { fileName: string }) => (
  <AppImage source={getDocIcon(fileName)} style={styles.picture} />
);

const styles = StyleSheet.create({
  picture: { width: 42, height: 42, borderRadius: radius.m, backgroundColor: 'transparent' },
});
