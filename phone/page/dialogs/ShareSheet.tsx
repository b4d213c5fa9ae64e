import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import { t } from '../../../design/translation.ts';
import { Sheet } from './Sheet.tsx';

interface Props {
  title: string;
  /** What is shared, in a few words. */
  what: string;
  path?: string;
  message?: string;
  onChoose(choice: 'download' | 'copy' | null): void;
}

export function ShareSheet({ title, what, path, message, onChoose }: Props) {
  return (
    <Sheet title={title} onClose={() => onChoose(null)}>
      <Text as="note" style={styles.what} numberOfLines={3}>
        {what}
      </Text>
      <View style={styles.tiles}>
        {path ? <Tile glyph="ph:download-simple" label={t('Download')} onPress={() => onChoose('download')} /> : null}
        {message || !path ? <Tile glyph="ph:copy" label={t('Copy')} onPress={() => onChoose('copy')} /> : null}
      </View>
    </Sheet>
  );
}

function Tile({ glyph, label, onPress }: { glyph: IconName; label: string; onPress(): void }) {
  return (
    <Press style={styles.tile} onPress={onPress}>
      <Icon name={glyph} size={28} color={colour.primary} />
      <Text as="strong">{label}</Text>
    </Press>
  );
}

const styles = StyleSheet.create({
  what: { textAlign: 'center', marginBottom: space.l },
  tiles: { flexDirection: 'row', justifyContent: 'center', gap: space.m },
  tile: {
    width: 112,
    minHeight: 112,
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.s,
    borderRadius: radius.l,
    backgroundColor: colour.raised,
  },
});
