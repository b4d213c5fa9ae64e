/*
 * Draws the home screen from the shared home store and shows the quick actions when the route
 * carries a text. Each time the screen gets the focus, it refreshes the store and reads the
 * start-screen setting, which may open the history drawer. Until the character and the state of
 * the profile are known, an empty screen is drawn. The hero and the quick actions both reach a
 * chat through openChat, which guards against opening it twice.
 */
import { useFocusEffect } from '@react-navigation/native';
import { useCallback } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { IconButton } from '../../../design/IconButton.tsx';
import { Text } from '../../../design/Text.tsx';
import { edge, onPicture, space } from '../../../design/theme.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { useGlobalState } from '../../components/GlobalState.tsx';
import { Card } from '../../components/layout/Card.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { openHistory } from '../../components/navigation/drawer.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { LocalisedText } from '../../components/text/LocalisedText.tsx';
import { t } from '../../i18n/translation.ts';
import { buildChatScreenParamsFromCharacter } from '../../services/characters/buildChatScreenParams.ts';
import type { ChatScreenParams } from '../../services/chat/ChatScreenParams.ts';
import { UserSettingKey } from '../../services/settings/UserSettingKey.ts';
import { UserSettingsService } from '../../services/settings/UserSettingsService.ts';
import { home, refreshHome } from '../../services/welcome/home.ts';
import { Hero } from './Hero.tsx';
import { QuickActions } from './QuickActions.tsx';

/** Home: the default character, shortcuts, and actions for a text from another app. */
export default function WelcomeScreen({ route, navigation }: ScreenProps<'WelcomeScreen'>) {
  // Goes before the character's own background; null or undefined means that none is chosen.
  const { wallpaper } = useGlobalState().globalState;
  const { character, isProfileEdited } = useStore(home);
  // The text from another app. The quick actions are shown as long as it is set, and closing them
  // sets the parameter to undefined.
  const { qaContext } = route.params;

  // The callback has to stay the same between renders: useFocusEffect runs its effect again for a
  // new function, so without useCallback each render in focus would refresh the store and read the
  // setting once more.
  useFocusEffect(
    useCallback(() => {
      // The setting may arrive after the user has moved on; this flag then keeps the drawer from
      // opening over another screen.
      let isFocused = true;
      void refreshHome();
      // Read at each focus and not just at the start, so with 'history' the drawer also opens when
      // the user returns to this screen.
      UserSettingsService.getSetting(UserSettingKey.START_SCREEN).then(
        (screen) => isFocused && screen === 'history' && openHistory(navigation),
        console.error,
      );
      return () => {
        isFocused = false;
      };
    }, [navigation]),
  );

  // The layout depends on both. They are known within a few milliseconds.
  if (!character || isProfileEdited === undefined) return <Screen>{null}</Screen>;

  // Navigating takes the focus from this screen, so a second call finds isFocused() false and does
  // nothing. The check comes after the parameters are built, which also covers a user who has gone
  // elsewhere in the meantime.
  const openChat = (params: ChatScreenParams) => {
    // Ignores a second tap while the chat is being opened.
    if (navigation.isFocused()) navigation.navigate('ChatScreen', params);
  };
  // Two quick taps may both build parameters, but only the first to finish navigates. The haptic
  // feedback is not awaited, so it does not delay the chat.
  const startChat = async () => {
    void phone.haptics.selection();
    openChat(await buildChatScreenParamsFromCharacter(character));
  };
  return (
    <Screen picture={wallpaper ?? character.backgroundImageName}>
      <Text role="heading" aria-level={1} style={styles.name}>
        Veyra
      </Text>
      <ScrollView contentContainerStyle={styles.column}>
        <Hero character={character} onPress={startChat} />
        <View style={styles.advice}>
          <LocalisedText as="note" style={onPicture}>
            To get the most out of Veyra
          </LocalisedText>
          <LocalisedText as="heading" style={onPicture}>
            Try the following
          </LocalisedText>
        </View>
        {isProfileEdited ? null : (
          <Card
            opens
            lead="ph:pencil-simple"
            title={t('Edit profile')}
            detail={t('It looks like this is your first time using Veyra. Tell her a bit about yourself!')}
            onPress={() => navigation.navigate('ProfileScreen')}
          />
        )}
        <Card
          opens
          lead="ph:users-three"
          title={t('Choose personalities')}
          detail={t('Try talking to Veyra as a different character')}
          onPress={() => navigation.navigate('CharacterSelectionScreen')}
        />
        <Card
          opens
          lead="ph:squares-four"
          title={t('Your apps')}
          detail={t('Add features to Veyra in the form of "mini-apps"')}
          onPress={() => navigation.navigate('AppsScreen')}
        />
        <Card opens lead="ph:gear-six" title={t('Settings')} onPress={() => navigation.navigate('SettingsScreen')} />
      </ScrollView>
      <IconButton
        icon="ph:clock-counter-clockwise"
        label={t('Chat history')}
        hasBackground
        style={styles.history}
        onPress={() => openHistory(navigation)}
      />
      {qaContext ? (
        <QuickActions
          text={qaContext}
          onClose={() => navigation.setParams({ qaContext: undefined })}
          onChat={openChat}
        />
      ) : null}
    </Screen>
  );
}

/**
 * The history button lies outside the scrolling column and keeps its place at the top right, while
 * the column's upper padding of 72 scrolls away with its content.
 */
const styles = StyleSheet.create({
  // For screen readers only.
  name: { position: 'absolute', opacity: 0 },
  column: { gap: space.m, paddingHorizontal: edge.screen, paddingTop: 72, paddingBottom: 30 },
  advice: { alignItems: 'center', marginBottom: space.m },
  history: { position: 'absolute', top: 17, right: 20 },
});
