import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button } from '../../design/Button.tsx';
import { Icon } from '../../design/Icon.tsx';
import { Text } from '../../design/Text.tsx';
import { colour, space } from '../../design/theme.ts';
import { phone } from '../../phone/ports/phone.ts';
import { t } from '../i18n/translation.ts';

/** Shown until the user has unlocked the app. Without `onUnlock`, the browser is asking. */
export function LockView({ onUnlock }: { onUnlock?: () => void }) {
  const [browser, setBrowser] = useState<string | null>(null);
  useEffect(() => {
    phone.biometrics.enrolledIn().then(setBrowser, console.error);
  }, []);
  return (
    <View style={styles.screen}>
      <Icon name="ph:lock-fill" size={100} />
      <Text role="heading" aria-level={1} style={styles.title}>
        {t('Veyra is locked')}
      </Text>
      {onUnlock ? <Button onPress={onUnlock}>{t('Unlock')}</Button> : null}
      {browser ? (
        <Text style={styles.advice}>
          {t('Only the browser in which the lock was switched on can open it: {{browser}}.', { browser })}
        </Text>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, alignItems: 'center', gap: space.l, paddingTop: 100, backgroundColor: colour.black },
  title: { fontSize: 20, lineHeight: 28 },
  advice: { fontSize: 13, lineHeight: 18, textAlign: 'center', color: colour.secondaryText, maxWidth: 320 },
});
