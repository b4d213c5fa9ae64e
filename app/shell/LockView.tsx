import { StyleSheet, View } from 'react-native';
import { Icon } from '../components/pictures/Icon.tsx';
import { Text } from '../components/text/Text.tsx';
import { colour, space } from '../components/theme/theme.ts';

/** While the lock asks who it is, and after a wrong answer. */
export const LockView = () => (
  <View style={styles.screen}>
    <Icon name="ph:lock-fill" size={100} />
    <Text style={styles.title}>Veyra is locked</Text>
    <Text style={styles.advice}>
      (If you've failed the biometric authentication, please try again by restarting Veyra.)
    </Text>
  </View>
);

const styles = StyleSheet.create({
  screen: { flex: 1, alignItems: 'center', gap: space.s, paddingTop: 100, backgroundColor: colour.black },
  title: { fontSize: 20, lineHeight: 28 },
  advice: { fontSize: 13, lineHeight: 18, textAlign: 'center', color: colour.secondaryText, maxWidth: 320 },
});
