/*
 * Loads the horoscopes while the screen has focus and shows them over the sky. One horoscopes
 * object is created per screen, and its store drives the status message, the pages and the moon in
 * the background. Choosing to chat on a page builds an astrologer chat from that page and opens
 * it.
 */
import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { useStore } from 'zustand';
import { EmptyState } from '../../../components/layout/EmptyState.tsx';
import { Header } from '../../../components/layout/Header.tsx';
import { Screen } from '../../../components/layout/Screen.tsx';
import { disableDrawerOnEntry } from '../../../components/navigation/drawer.ts';
import type { ScreenProps } from '../../../components/navigation/routes.ts';
import { Spinner } from '../../../components/pictures/Spinner.tsx';
import { VEYRA_API_URL } from '../../../config/services.ts';
import { t } from '../../../i18n/translation.ts';
import { buildAstrologerChat } from '../../../services/horoscopes/astrologer.ts';
import { Horoscopes } from '../../../services/horoscopes/Horoscopes.ts';
import { HoroscopePages } from './HoroscopePages.tsx';
import { HoroscopeSky } from './HoroscopeSky.tsx';

export default function HoroscopesScreen({ navigation }: ScreenProps<'HoroscopesScreen'>) {
  const [horoscopes] = useState(() => new Horoscopes());
  const { isBusy, error, pages, date } = useStore(horoscopes.state);
  // The returned value serves as the cleanup when focus is lost. Without a server address nothing
  // is started and there is nothing to clean up.
  useFocusEffect(useCallback(() => (VEYRA_API_URL ? horoscopes.follow() : undefined), [horoscopes]));
  useFocusEffect(useCallback(() => disableDrawerOnEntry(navigation), [navigation]));
  // A missing server wins over the spinner, and the spinner over an error. The pages are tested
  // separately, so pages already loaded stay visible during a reload or beside an error. Their key
  // is the day, so a new date builds a new pager that starts at the first page again.
  return (
    <Screen>
      <HoroscopeSky hasMoon={pages !== null} />
      <Header title={t('My Horoscopes')} onBack={navigation.goBack} />
      {!VEYRA_API_URL ? (
        <EmptyState icon="ph:moon-stars">{t('The stars are silent: no server for horoscopes is set up.')}</EmptyState>
      ) : isBusy ? (
        <Spinner />
      ) : error ? (
        <EmptyState icon="ph:warning-circle" action={{ label: t('Try Again'), onPress: () => void horoscopes.load() }}>
          {`${t('Sorry, there was an error fetching horoscope data. Please try again later. Error: ')}${error}`}
        </EmptyState>
      ) : null}
      {pages ? (
        <HoroscopePages
          key={date.toDateString()}
          horoscopes={horoscopes}
          pages={pages}
          onChat={(page) => navigation.navigate('ChatScreen', buildAstrologerChat(page))}
        />
      ) : null}
    </Screen>
  );
}
