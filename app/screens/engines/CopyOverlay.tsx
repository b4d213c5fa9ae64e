/*
 * Covers the screen with a dimmed backdrop and a progress ring while `copying` in the engine store
 * holds a number. The store alone drives it: a share from 0 to 1 shows the overlay and fills the
 * ring, and null hides it. There is no button here, so the overlay goes away when the store
 * returns to null.
 */
import { Modal, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Text } from '../../../design/Text.tsx';
import { colour, elevation, radius, shade, space } from '../../../design/theme.ts';
import { Ring } from '../../components/pictures/Ring.tsx';
import { t } from '../../i18n/translation.ts';
import type { EngineSettings } from '../../services/engines/EngineSettings.ts';

const NOTE =
  "Copying model to Veyra's storage. You can delete your original file to save space on your device afterwards.";

/** While a picked model is copied. */
export function CopyOverlay({ settings }: { settings: EngineSettings }) {
  // The selector picks one field, so other changes in the store don't render the overlay again.
  const copying = useStore(settings.state, (state) => state.copying);
  // When the copy ends, `copying` is null but the modal is still fading out, so the ring stays
  // full instead of jumping back. The percentage is rounded down: 0.996 shows as 99 %, and 100 %
  // appears only at a full share.
  const share = copying ?? 1;
  return (
    <Modal transparent visible={copying !== null} animationType="fade" aria-label={t(NOTE)}>
      <View style={styles.backdrop}>
        <View style={styles.card}>
          <Ring share={share} size={72} width={5} label={t('Copying')}>
            <Text as="strong" style={styles.blue}>{`${Math.floor(share * 100)} %`}</Text>
          </Ring>
          <Text style={styles.text}>{t(NOTE)}</Text>
        </View>
      </View>
    </Modal>
  );
}

const styles = StyleSheet.create({
  backdrop: { flex: 1, alignItems: 'center', justifyContent: 'center', backgroundColor: shade(0.7) },
  card: {
    alignItems: 'center',
    gap: space.l,
    width: '80%',
    maxWidth: 360,
    padding: 28,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.dialog,
    ...elevation.float,
  },
  text: { textAlign: 'center', color: colour.secondaryText },
  blue: { color: colour.primary },
});
