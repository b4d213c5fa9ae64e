/*
 * Lays out a single horoscope as a vertically scrolling page: picture, title, date, text, a
 * notification switch and a chat button. It holds no state of its own. The values come in as
 * props, and the two controls report back through callbacks, so the owner decides what a change
 * means.
 */
import { ScrollView, StyleSheet, View } from 'react-native';
import { Button } from '../../../../design/Button.tsx';
import { Text } from '../../../../design/Text.tsx';
import { colour, onPicture, radius, space } from '../../../../design/theme.ts';
import { SwitchRow } from '../../../components/controls/SwitchRow.tsx';
import { AppImage } from '../../../components/pictures/AppImage.tsx';
import { interfaceLanguage, t } from '../../../i18n/translation.ts';
import { type Horoscope, ownPictureOf, pictureOf, titleOf } from '../../../services/horoscopes/Horoscope.ts';

interface Props {
  page: Horoscope;
  /**
   * Printed in the interface language with the weekday, day, month and year.
   */
  date: Date;
  /**
   * The pager passes the same value to each page, so the switch is one setting and not one per
   * sign.
   */
  notifies: boolean;
  /**
   * Receives the wanted state, not a request to flip it. The switch shows the prop, so the owner
   * has to pass the new value back.
   */
  onNotify: (isOn: boolean) => void;
  onChat: () => void;
}

/** The horoscope of one sign, with its moon. */
export function HoroscopePage({ page, date, notifies, onNotify, onChat }: Props) {
  return (
    <ScrollView contentContainerStyle={styles.page}>
      <AppImage source={pictureOf(page)} fallback={ownPictureOf(page)} style={styles.sign} />
      <Text as="display" role="heading" style={onPicture}>
        {t(titleOf(page))}
      </Text>
      <Text as="note" style={onPicture}>
        {date.toLocaleDateString(interfaceLanguage(), { dateStyle: 'full' })}
      </Text>
      <Text as="chat" style={[onPicture, styles.text]}>
        {page.horoscope}
      </Text>
      <View style={styles.notify}>
        <SwitchRow label={t('Notify me of my horoscope every morning')} value={notifies} onValueChange={onNotify} />
      </View>
      <View style={styles.chat}>
        <Button icon="ph:chat-circle-dots-fill" onPress={onChat}>
          {t('Chat with your Astrologer')}
        </Button>
      </View>
    </ScrollView>
  );
}

/**
 * The growing page style makes the content at least as tall as the view. Without it, the automatic
 * margin would have no free space to take up.
 */
const styles = StyleSheet.create({
  page: { flexGrow: 1, alignItems: 'center', paddingHorizontal: space.xl, paddingTop: space.xl, paddingBottom: 28 },
  sign: { width: 200, height: 200, backgroundColor: 'transparent' },
  text: { marginVertical: space.xl },
  // Moves the last two elements to the bottom if the text is short.
  notify: {
    width: '100%',
    marginTop: 'auto',
    paddingHorizontal: space.l,
    paddingVertical: space.s,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
  },
  chat: { width: '100%', marginTop: space.m },
});
