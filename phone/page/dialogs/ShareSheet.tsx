import { StyleSheet, Text, View } from 'react-native';
import { t } from '../translation.ts';
import { colour, radius, space, type } from './dialogTheme.ts';
import { Glyph, type GlyphName } from './Glyph.tsx';
import { Press } from './Pressable.tsx';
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
      <Text style={[type.note, styles.what]} numberOfLines={3}>
        {what}
      </Text>
      <View style={styles.tiles}>
        {path ? <Tile glyph="download" label={t('Download')} onPress={() => onChoose('download')} /> : null}
        {message || !path ? <Tile glyph="copy" label={t('Copy')} onPress={() => onChoose('copy')} /> : null}
      </View>
    </Sheet>
  );
}

function Tile({ glyph, label, onPress }: { glyph: GlyphName; label: string; onPress(): void }) {
  return (
    <Press style={styles.tile} onPress={onPress}>
      <Glyph name={glyph} size={28} color={colour.primary} />
      <Text style={type.strong}>{label}</Text>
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
