import { StyleSheet, Text, View } from 'react-native';
import type { Banner } from '../notices.tsx';
import { colour, float, radius, space, type } from './dialogTheme.ts';
import { Layer } from './Layer.tsx';
import { GlyphButton, Press } from './Pressable.tsx';

interface Props {
  banners: Banner[];
  onPress(id: string): void;
  onDismiss(id: string): void;
}

/** Notices inside the page, the newest on top. */
export function Banners({ banners, onPress, onDismiss }: Props) {
  return (
    <Layer>
      <View style={styles.place}>
        {banners.toReversed().map(({ notice, icon }) => (
          <View key={notice.id} style={styles.banner} role="status">
            <Press style={styles.content} onPress={() => onPress(notice.id)}>
              <img src={icon} alt="" width={40} height={40} style={{ borderRadius: 12, objectFit: 'cover' }} />
              <View style={styles.text}>
                <Text style={type.label} numberOfLines={1}>
                  {notice.title}
                </Text>
                {notice.body ? (
                  <Text style={type.note} numberOfLines={2}>
                    {notice.body}
                  </Text>
                ) : null}
              </View>
            </Press>
            <GlyphButton glyph="close" label="Dismiss" onPress={() => onDismiss(notice.id)} />
          </View>
        ))}
      </View>
    </Layer>
  );
}

const styles = StyleSheet.create({
  place: {
    gap: space.s,
    margin: space.m,
    pointerEvents: 'box-none',
  },
  banner: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.s,
    padding: space.m,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.notice,
    ...float,
  },
  content: { flex: 1, flexDirection: 'row', alignItems: 'center', gap: space.m },
  text: { flex: 1 },
});
