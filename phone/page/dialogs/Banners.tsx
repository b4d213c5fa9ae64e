import { type RefObject, useEffect, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button } from '../../../design/Button.tsx';
import { CloseButton } from '../../../design/CloseButton.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, elevation, radius, space } from '../../../design/theme.ts';
import { t } from '../../../design/translation.ts';
import { awaitsAnswer, bodyOf, isAlarm } from '../alarms.ts';
import type { Banner } from '../notices.tsx';
import { Layer } from './Layer.tsx';

interface Props {
  banners: Banner[];
  onPress(id: string): void;
  onDismiss(id: string): void;
}

/** Notices inside the page, the newest on top. */
export function Banners({ banners, onPress, onDismiss }: Props) {
  const place = useRef<HTMLDivElement>(null);
  useWayOutOfDialogs(
    place,
    banners.some(({ notice }) => isAlarm(notice)),
  );
  return (
    <Layer>
      <div ref={place} style={{ display: 'contents' }}>
        <View style={styles.place}>
          {banners.toReversed().map(({ notice, icon }) => (
            <View key={notice.id} style={styles.banner} role={awaitsAnswer(notice) ? 'alert' : 'status'}>
              <Press style={styles.content} onPress={() => onPress(notice.id)}>
                <img src={icon} alt="" width={40} height={40} style={{ borderRadius: 12, objectFit: 'cover' }} />
                <View style={styles.text}>
                  <Text as="label" numberOfLines={1}>
                    {notice.title}
                  </Text>
                  {bodyOf(notice) ? (
                    <Text as="note" numberOfLines={2}>
                      {bodyOf(notice)}
                    </Text>
                  ) : null}
                </View>
              </Press>
              {isAlarm(notice) ? (
                <View style={styles.stop}>
                  <Button share onPress={() => onDismiss(notice.id)}>
                    {t('Stop')}
                  </Button>
                </View>
              ) : (
                <CloseButton label="Dismiss" onPress={() => onDismiss(notice.id)} />
              )}
            </View>
          ))}
        </View>
      </div>
    </Layer>
  );
}

/** Dialogs keep the focus. But an alarm can be stopped before a question is answered: it follows the last button. */
function useWayOutOfDialogs(place: RefObject<HTMLElement | null>, isNeeded: boolean): void {
  useEffect(() => {
    if (!isNeeded) return;
    const leadOut = (event: FocusEvent) => {
      const element = event.target;
      // The window itself gets the focus when the user comes back to it.
      if (!(element instanceof Element)) return;
      // An invisible element with which each dialog ends.
      const isEnd = element.matches('[role=presentation][tabindex]:last-child');
      if (!isEnd && !place.current?.contains(element)) return;
      // The dialog would take the focus back.
      event.stopImmediatePropagation();
      if (isEnd) place.current?.querySelector<HTMLElement>('button, [tabindex="0"]')?.focus();
    };
    addEventListener('focus', leadOut, { capture: true });
    return () => removeEventListener('focus', leadOut, { capture: true });
  }, [place, isNeeded]);
}

const styles = StyleSheet.create({
  place: {
    gap: space.s,
    margin: space.m,
    // Alarms stay until they are answered, so the buttons at the top of the screens remain free.
    marginTop: 66,
    pointerEvents: 'box-none',
  },
  banner: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'flex-end',
    alignItems: 'center',
    gap: space.s,
    padding: space.m,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.page,
    ...elevation.float,
  },
  content: { flex: 1, minWidth: 100, flexDirection: 'row', alignItems: 'center', gap: space.m },
  text: { flex: 1 },
  stop: { flexDirection: 'row', minWidth: 100 },
});
