import { StyleSheet, View } from 'react-native';
import { colour } from '../../design/theme.ts';
import { Picture } from '../components/pictures/Picture.web.tsx';

/** Shown while the app starts. The HTML page shows the same animation before the code has loaded. */
export const Splash = () => (
  <View style={styles.screen} pointerEvents="none">
    <View style={styles.assistant}>
      <Picture address="/assets/splash.svg" alt="" fit="contain" />
    </View>
  </View>
);

const styles = StyleSheet.create({
  screen: { flex: 1, alignItems: 'center', justifyContent: 'center', backgroundColor: colour.black },
  assistant: { width: 150, height: 150 },
});
