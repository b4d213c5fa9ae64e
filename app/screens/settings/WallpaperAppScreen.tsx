/*
 * Edits the wallpaper and the look of chats, held by two separate objects. `ChatLook` keeps the
 * colours, the opacity and the voice chat switch: each control passes its change to `look.change`,
 * and the new values and errors return through the store. `Wallpaper` picks and removes the image
 * by itself. The body appears when both have loaded, and the leave guard watches the look alone.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { Icon } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import { NumberRow } from '../../components/controls/NumberRow.tsx';
import { SwitchRow } from '../../components/controls/SwitchRow.tsx';
import { useReloadGlobalStateOnLeave } from '../../components/GlobalState.tsx';
import { Body } from '../../components/layout/Body.tsx';
import { Group } from '../../components/layout/Group.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { disableDrawerOnEntry } from '../../components/navigation/drawer.ts';
import { goBackOrHome } from '../../components/navigation/goBackOrHome.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { useLeaveGuard } from '../../components/navigation/useLeaveGuard.ts';
import { AppImage } from '../../components/pictures/AppImage.tsx';
import { t } from '../../i18n/translation.ts';
import { ChatLook, type ColourKey } from '../../services/settings/ChatLook.ts';
import { UserSettingKey } from '../../services/settings/UserSettingKey.ts';
import { Wallpaper } from '../../services/settings/Wallpaper.ts';
import { ColourRow } from './ColourRow.tsx';

/**
 * One row per colour setting. `key` selects the value and the error in the state of `ChatLook`,
 * and `usual` is the colour that the button and the picker show while the value isn't a complete
 * colour. Labels and texts are translation keys, because `ColourRow` translates them.
 */
const COLOURS: { key: ColourKey; label: string; usual: string; text: string }[] = [
  {
    key: UserSettingKey.CHAT_TEXT_COLOUR,
    label: 'Chat Text Colour',
    usual: colour.text,
    text: 'Colour of the text when chatting with characters. Leave empty to use the default colour (white).',
  },
  {
    key: UserSettingKey.CHAT_TEXT_ACCENT_COLOUR,
    label: 'Chat Text Accent Colour',
    usual: colour.accent,
    text: 'Colour of the accented text when chatting with characters, for example character actions such as *smiles*. Leave empty to use the default colour (grey).',
  },
  {
    key: UserSettingKey.CHAT_TEXT_CHAR_COLOUR,
    label: 'Chat Character Text Colour',
    usual: colour.text,
    text: 'Colour of text written by characters when chatting. Leave empty to use the "chat text colour" setting.',
  },
];

/**
 * Short names for the two settings that have their own controls below. They serve as computed keys
 * both for reading the values and for building the changes.
 */
const { CHAT_BG_COVER_OPACITY, UI_VOICE_CHAT_MINIMISE_CHAT } = UserSettingKey;

/** Settings for the wallpaper and the colours of chats. */
export default function WallpaperAppScreen({ navigation }: ScreenProps<'WallpaperAppScreen'>) {
  // Kept for the life of the screen, like the wallpaper below. Another `ChatLook` on a later
  // render would drop what the user has entered.
  const [look] = useState(() => new ChatLook());
  const [picture] = useState(() => new Wallpaper());
  // `values` can hold input that isn't valid yet, such as a half-typed colour; `errors` has the
  // message under the same key.
  const { isLoaded, values, errors } = useStore(look.state);
  // Despite its name, `hasPicture` just says that loading has finished. Whether there is an image
  // is told by `wallpaper`, which is falsy if none is set.
  const { isLoaded: hasPicture, wallpaper } = useStore(picture.state);
  useEffect(() => {
    look.load();
    picture.load();
  }, [look, picture]);
  // The arrow function returns the result of the call, and React uses that as the cleanup. With
  // `void` or braces, as in the other effects, it would be lost.
  useEffect(() => disableDrawerOnEntry(navigation), [navigation]);
  // Gets `look` but not `picture`, so changes of the wallpaper are no concern of the guard.
  useLeaveGuard(navigation, look);
  useReloadGlobalStateOnLeave();
  // Shared by the button and the preview, so a tap on the image opens the same choice.
  const choose = () => void picture.selectCharacterBgImage();
  // `key` is taken out of the colour entries before the rest is spread, as React wants it passed
  // explicitly and doesn't hand it to the component. An emptied colour field arrives at
  // `look.change` as an empty text. The error of a colour is passed untranslated, since
  // `ColourRow` calls `t` itself, while the opacity's error is translated here; the `&&` keeps `t`
  // from being called without a message.
  return (
    <Screen picture="apps/wallpaper/thumbnail.jpg" cover={0.7}>
      <Header
        title={t('UI Settings')}
        text={t('Customize the look and feel of Veyra')}
        onBack={goBackOrHome(navigation)}
      />
      {isLoaded && hasPicture ? (
        <Body>
          <Section title={t('Wallpaper')}>
            <Button icon="ph:image" onPress={choose}>
              {t('Choose an image')}
            </Button>
            <Press onPress={choose} aria-label={t('Wallpaper')} style={styles.preview}>
              {wallpaper ? (
                <AppImage source={wallpaper} style={styles.picture} />
              ) : (
                <>
                  <Icon name="ph:image" size={48} color={colour.muted} />
                  <Text style={styles.words}>{t('No image selected')}</Text>
                </>
              )}
            </Press>
            {wallpaper ? (
              <Button soft kind="danger" onPress={() => void picture.removeWallpaper()}>
                {t('Remove')}
              </Button>
            ) : null}
            <Hint>
              {t(
                'Choose an image from your gallery below. This image will be displayed as the background when chatting with all characters. The image chosen will override any preset images used by characters.',
              )}
            </Hint>
          </Section>
          <Section title={t('Colours')}>
            <Group>
              {COLOURS.map(({ key, ...row }) => (
                <ColourRow
                  key={key}
                  {...row}
                  value={values[key]}
                  error={errors[key]}
                  onChange={(value) => look.change({ [key]: value })}
                />
              ))}
            </Group>
          </Section>
          <Section title={t('Misc')}>
            <Group>
              <View style={styles.control}>
                <NumberRow
                  label={t('Chat Background Cover Opacity')}
                  value={values[CHAT_BG_COVER_OPACITY]}
                  error={errors[CHAT_BG_COVER_OPACITY] && t(errors[CHAT_BG_COVER_OPACITY])}
                  onChangeText={(text) => look.change({ [CHAT_BG_COVER_OPACITY]: text })}
                />
                <Hint>
                  {t(
                    'Amount that covers the chat background image with a dark overlay. A value of 0 means no cover, while a value of 1 means a fully opaque cover.',
                  )}
                </Hint>
              </View>
              <View style={styles.control}>
                <SwitchRow
                  label={t('Minimise Text Chat when Voice Chat is Active')}
                  value={values[UI_VOICE_CHAT_MINIMISE_CHAT]}
                  onValueChange={(isOn) => look.change({ [UI_VOICE_CHAT_MINIMISE_CHAT]: isOn })}
                />
                <Hint>
                  {t(
                    'When starting a voice chat, by default the text chat is minimised to focus more on the character image. Toggle this off to keep the text chat open during voice chats.',
                  )}
                </Hint>
              </View>
            </Group>
          </Section>
        </Body>
      ) : null}
    </Screen>
  );
}

/**
 * The preview has the same height with and without an image, so choosing one doesn't resize the
 * box. The image has no corner radius of its own and relies on `overflow: 'hidden'` to follow the
 * rounded frame.
 */
const styles = StyleSheet.create({
  preview: {
    height: 250,
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.m,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
    overflow: 'hidden',
  },
  picture: { width: '100%', height: '100%' },
  words: { color: colour.secondaryText },
  control: { gap: space.xs, paddingBottom: space.s },
});
