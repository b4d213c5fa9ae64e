import { StyleSheet, Text, View } from 'react-native';
import { awaitsAnswer, bodyOf, isAlarm } from '../alarms.ts';
import type { Banner } from '../notices.tsx';
import { t } from '../translation.ts';
import { colour, float, radius, space, type } from './dialogTheme.ts';
import { Layer } from './Layer.tsx';
import { Button, GlyphButton, Press } from './Pressable.tsx';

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
          <View key={notice.id} style={styles.banner} role={awaitsAnswer(notice) ? 'alert' : 'status'}>
            <Press style={styles.content} onPress={() => onPress(notice.id)}>
              <img src={icon} alt="" width={40} height={40} style={{ borderRadius: 12, objectFit: 'cover' }} />
              <View style={styles.text}>
                <Text style={type.label} numberOfLines={1}>
                  {notice.title}
                </Text>
                {bodyOf(notice) ? (
                  <Text style={type.note} numberOfLines={2}>
                    {bodyOf(notice)}
                  </Text>
                ) : null}
              </View>
            </Press>
            {isAlarm(notice) ? (
              <View style={styles.stop}>
                <Button kind="main" label={t('Stop')} onPress={() => onDismiss(notice.id)} />
              </View>
            ) : (
              <GlyphButton glyph="close" label={t('Dismiss')} onPress={() => onDismiss(notice.id)} />
            )}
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
  stop: { flexDirection: 'row', width: 100 },
});
