import { StyleSheet, View } from 'react-native';
import { Icon } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, roomForText, space, textRow } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import type { TTSVoice } from '../../models/TTSVoices.ts';

interface Props {
  label: string;
  /** Undefined for the device's default voice. */
  voice: TTSVoice | undefined;
  onPress: () => void;
}

/** Shows the selected voice. A press opens the list. */
export function VoiceRow({ label, voice, onPress }: Props) {
  return (
    <Press onPress={onPress} style={styles.row}>
      <Text as="strong" style={styles.label}>
        {label}
      </Text>
      <View style={styles.voice}>
        <Text as="strong" style={styles.name}>
          {voice?.name ?? t('Google/iOS Default')}
        </Text>
        <Icon name="ph:repeat" size={18} color={colour.primary} />
      </View>
    </Press>
  );
}

const styles = StyleSheet.create({
  row: { ...textRow, gap: space.m, minHeight: 44 },
  label: roomForText(),
  voice: { flexShrink: 1, flexDirection: 'row', alignItems: 'center', gap: space.s },
  name: { flexShrink: 1, color: colour.primary },
});
