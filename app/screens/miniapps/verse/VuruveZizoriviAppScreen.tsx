/*
 * Shows a verse for the day above suggested questions and a message field covered by a loading
 * notice. A VerseOfTheDay is created with the screen and holds the verse, the typed text and the
 * loading estimate, so this component keeps no copies of them. Its begin method starts from an
 * effect, and the store's changes then redraw the screen. Typing and pressing a suggestion both go
 * through one function that writes back to the same store.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../../design/Button.tsx';
import { radius, space, textScale } from '../../../../design/theme.ts';
import { Composer, ComposerCover } from '../../../components/controls/Composer.tsx';
import { Body } from '../../../components/layout/Body.tsx';
import { Header } from '../../../components/layout/Header.tsx';
import { Screen } from '../../../components/layout/Screen.tsx';
import type { ScreenProps } from '../../../components/navigation/routes.ts';
import { t } from '../../../i18n/translation.ts';
import { MINISTER } from '../../../services/verse/MINISTER.ts';
import { VerseOfTheDay } from '../../../services/verse/VerseOfTheDay.ts';
import { VerseBox } from './VerseBox.tsx';

/**
 * Kept in English and translated when drawn and when pressed, so the field receives the same
 * wording that the button shows.
 */
const SUGGESTIONS = ['What does this verse mean?', 'Tell me the story behind this verse.'];

export default function VuruveZizoriviAppScreen({ navigation }: ScreenProps<'VuruveZizoriviAppScreen'>) {
  // The function form constructs one VerseOfTheDay on the first render. A bare new here would
  // build another on each redraw.
  const [day] = useState(() => new VerseOfTheDay());
  const { verse, hasNoPassages, loadEstimate, inputText } = useStore(day.state);
  // What begin returns is passed on to React as the effect's cleanup, so it must stay a function
  // or undefined.
  useEffect(() => day.begin(), [day]);
  // Zustand merges this object into the state, so the verse and the estimate survive a keystroke.
  const write = (text: string) => day.state.setState({ inputText: text });
  // The leading space separates this from the loading text: an estimate of 12 gives " (ETA 12s)"
  // in English, while 0 gives an empty string.
  const left = loadEstimate > 0 ? ` ${t('(ETA {{seconds}}s)', { seconds: loadEstimate })}` : '';
  return (
    <Screen picture={MINISTER.backgroundImageName} focus="80%" cover={0.7}>
      <Header
        title={t('Vuruve Zizorivi')}
        text={t('Spiritual Guidance with a Vuruve Zizorivi!')}
        onBack={navigation.goBack}
      />
      <Body gap={space.m}>
        <VerseBox>
          {verse ?? t(hasNoPassages ? 'There is no file with passages on this device.' : "Preparing today's verse...")}
        </VerseBox>
        {verse === null
          ? null
          : SUGGESTIONS.map((suggestion) => (
              <Button key={suggestion} kind="quiet" onPress={() => write(t(suggestion))}>
                {t(suggestion)}
              </Button>
            ))}
      </Body>
      <View style={styles.foot}>
        <Composer
          waits
          value={inputText}
          onChangeText={write}
          onSend={() => {}}
          placeholder={t('Type your message here')}
          above={
            <View style={styles.loading}>
              <ComposerCover detail={t('(Only loads slowly the first time)')}>
                {`${t('Loading model...')}${left}`}
              </ComposerCover>
            </View>
          }
        />
      </View>
    </Screen>
  );
}

const styles = StyleSheet.create({
  foot: { paddingTop: space.xs, paddingBottom: 25 },
  loading: {
    minHeight: 48 * textScale,
    marginHorizontal: space.m,
    marginBottom: space.s,
    borderRadius: radius.l,
    overflow: 'hidden',
  },
});
